#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "plugin/device/settings/settings_record.h"

class CDeviceSDcard;
class SettingsPages;

/// The dialog in which the practitioner edits a copy of one device's settings, for the device itself or,
/// group by group, for a memory card. It talks to neither.
class CKestoDlgSet : public CQDVDialog
{
    Q_OBJECT
public:
    /// `defaults`: the same device type; it gives the limits too. OK sets the eleven groups of `card`.
    CKestoDlgSet(const CKestoAutoSettings &edited, const CKestoAutoSettings &defaults, CDeviceSDcard *card,
                 QWidget *parent = nullptr);

    /// Offers the advanced settings.
    void ActivateHiddenOptions(bool on);
    /// Asks for the access code, then shows the expert settings.
    void OnExpertSettings();
    CKestoAutoSettings GetNewSettings() const;

protected:
    bool takeBack() override;

private:
    void editAdvancedSettings();

    CKestoAutoSettings m_defaults;
    CDeviceSDcard *m_card;
    SettingsPages *m_pages;
    QPushButton *m_advanced;
};
