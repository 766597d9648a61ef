#pragma once

#include "plugin/settings/pages/settings_page.h"

class LeakField;

/// The page with the patient's circuit, the leak of the mask and, where the device has them, the humidifier
/// and the heated tube.
class CKestoDLGCircuitMask : public CKestoDLGBase
{
    Q_OBJECT
public:
    explicit CKestoDLGCircuitMask(SettingsEdit &edit, QWidget *parent = nullptr);

    void finishInput() override;

private:
    QWidget *circuit();
    QWidget *maskLeak();
    void chooseMask();
    QWidget *accessory(Txt title, const QString &name, Group group, Value level, const QString &highest);

    LeakField *m_leak = nullptr;
};
