#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "plugin/settings/sets/set_list.h"

class SetRow;

/// Shows the sets that a device keeps. It is accepted when they have been changed, in a dialog of their own.
class ConfigSetVisuDlg : public CQDVDialog
{
    Q_OBJECT
public:
    /// `current`: its configuration date is the device's clock. `places`: 5 at most.
    ConfigSetVisuDlg(const CKestoAutoSettings &current, const CKestoAutoSettings &defaults,
                     std::vector<ConfigSet> sets, int places, int inForce, QWidget *parent = nullptr);

    /// The base set, then the changes by date.
    const std::vector<ConfigSet> &sets() const { return m_sets; }

private:
    void modify();

    CKestoAutoSettings m_current, m_defaults;
    std::vector<ConfigSet> m_sets;
    int m_places;
};

/// Adds, changes and deletes the planned changes of a device's settings.
class ConfigSettingsDlg : public CQDVDialog
{
    Q_OBJECT
public:
    ConfigSettingsDlg(const CKestoAutoSettings &current, const CKestoAutoSettings &defaults,
                      const std::vector<ConfigSet> &sets, int places, QWidget *parent = nullptr);

    const std::vector<ConfigSet> &sets() const { return m_list.sets(); }

private:
    void addSet();
    void ModifySettingsSet(int number);
    void UpdateSetsDisplay();

    SetList m_list;
    CKestoAutoSettings m_defaults;
    std::vector<SetRow *> m_rows;
    QPushButton *m_delete;
};
