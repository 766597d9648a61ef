#pragma once

#include "common/controls/dialogs/dialog_base.h"

class CKestoAutoSettings;
class DeviceSession;

/// One session: its figures and settings, beside its time by pressure or by respiratory rate.
class SessionDialog : public CQDVDialog
{
    Q_OBJECT
public:
    /// Session and settings, those of the device at present, are read during this call only.
    SessionDialog(const DeviceSession &session, const CKestoAutoSettings &present, QWidget *parent = nullptr);
};
