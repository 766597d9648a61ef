#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "common/foundation/files/profile_settings.h"

class QComboBox;
class QRadioButton;

/// Chooses how devices are reached: by USB, with its speed, or by Bluetooth. A serial port of an older
/// profile stays stored.
class CDlgRSLinkSetup : public CQDVDialog
{
    Q_OBJECT
public:
    explicit CDlgRSLinkSetup(QWidget *parent = nullptr);

    /// For an open link: its kind cannot be changed.
    void ChangeSpeedOnly();
    /// Of the accepted choice; 0 for a link other than USB.
    int GetSpeed() const;
    /// Stores the accepted choice; false when that failed.
    bool SaveInConfigurationFile();

protected:
    bool takeBack() override;

private:
    CIniMgr m_iniMgr;
    CIniMgr::Connection m_connection;
    QRadioButton *m_usb, *m_bluetooth;
    QComboBox *m_usbSpeed;
};
