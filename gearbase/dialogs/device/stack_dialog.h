#pragma once

#include "common/controls/dialogs/dialog_base.h"

class CKestoBaseData;

/// Lists what a device, its humidifier and its accessories have noted: informations and errors.
class CKestoInfosErrorsDlg : public CQDVDialog
{
    Q_OBJECT
public:
    /// The data are read during this call only. The lists stay empty when nobody knows what the device holds.
    explicit CKestoInfosErrorsDlg(const CKestoBaseData &data, QWidget *parent = nullptr, bool isKnown = true);
};
