#pragma once

#include "common/controls/dialogs/dialog_base.h"

class DeviceSession;

/// One session: its figures and settings, beside its time by pressure or by respiratory rate.
class SessionDialog : public CQDVDialog
{
    Q_OBJECT
public:
    /// The session is read during this call only.
    explicit SessionDialog(const DeviceSession &session, QWidget *parent = nullptr);
};
