#pragma once

#include "common/controls/dialogs/dialog_base.h"

/// A form with a key letter and a signal for each kind of event that is made by hand. It holds no values.
class CDlgEvtCreation : public CQDVDialog
{
    Q_OBJECT
public:
    explicit CDlgEvtCreation(QWidget *parent = nullptr);
};
