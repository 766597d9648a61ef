#pragma once

#include "plugin/settings/pages/pressure_page.h"

/// The Parameters page of the auto-CPAP family: pressures and ramp, HC+, Presso Start and, once the access
/// code has been given, the expert settings.
class CKestoDLGParameters : public PressurePage
{
    Q_OBJECT
public:
    explicit CKestoDLGParameters(SettingsEdit &edit, QWidget *parent = nullptr);

    void unlockExpertSettings() override;

private:
    QWidget *pressures();
    QWidget *comfort();
    std::vector<Entry> comfortChoices() const;
    QWidget *expertSettings();

    bool m_expertUnlocked = false;
};
