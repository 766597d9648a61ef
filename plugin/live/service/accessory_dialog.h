#pragma once

#include "common/controls/dialogs/dialog_base.h"

class AccessoryConfig;
class QFormLayout;

/// Captions and what a device has reported under them.
using ReportedRows = std::vector<std::pair<Txt, QString>>;
/// Adds the rows to an empty form; in one that has them, it renews their values.
void showReported(QFormLayout &form, const ReportedRows &rows);

/// What a device reports of its polygraph link or its modem; only to be read.
class CAccessoryCFG : public CQDVDialog
{
    Q_OBJECT
public:
    explicit CAccessoryCFG(const AccessoryConfig &accessory, QWidget *parent = nullptr);
};
