#pragma once

#include "gearbase/dialogs/card/settings_view_base.h"
#include "plugin/device/settings/settings_record.h"

class SettingsPages;

/// The settings editor as a form in the main pane: the pages of the dialog, under the same rules. With a
/// memory card OK hands the record back; without one the host reads it with GetNewSettings().
class CKestoAutoSettingsView : public CKestoBaseSettingsView
{
    Q_OBJECT
public:
    explicit CKestoAutoSettingsView(Shell &shell, QWidget *parent = nullptr);

    /// "Default" then takes the values of a new record of that type.
    void setSettings(std::shared_ptr<CKestoBaseSettings> settings) override;
    /// Before the form is first shown.
    void SetDeviceSettings(const CKestoAutoSettings &edited, const CKestoAutoSettings &defaults);
    CKestoAutoSettings GetNewSettings();
    Back goBack() override;
    void runExpertKey(ExpertKey key) override;

protected:
    QWidget *buildForm(QLabel *cardLabel) override;

private:
    void save();

    Shell &m_shell;
    std::shared_ptr<CKestoAutoSettings> m_callersRecord;
    CKestoAutoSettings m_edited, m_defaults;
    SettingsPages *m_pages = nullptr;
};
