#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "plugin/settings/rules/settings_edit.h"

#include <map>

class QCheckBox;
class QLabel;
class SettingBar;
struct CommandContext;

/// The main settings of a bilevel device on seven bars, to be tried while its curves run. It edits a copy
/// and has no OK: whoever opened it programs the device, on Apply and after Close.
class CBrivoBilevelRealCurvesSettings : public CQDVDialog
{
    Q_OBJECT
public:
    CBrivoBilevelRealCurvesSettings(const CKestoAutoSettings &settings, const CKestoAutoSettings &limits,
                                    QWidget *parent = nullptr);

    CKestoAutoSettings settings() const { return m_edit.result(); }

signals:
    void applyRequested();

private:
    SettingBar *addBar(SettingsEdit::Value value, const char *name, Txt caption);
    QLayout *backupRow();
    void showValues();

    SettingsEdit m_edit;
    std::map<SettingsEdit::Value, SettingBar *> m_bars;
    QCheckBox *m_backup;
    QLabel *m_warning;
};

/// Runs that dialog, with its upper right corner at `corner` of the screen. What differs after Close is
/// confirmed and programmed; Cancel at this question programs the settings that the dialog opened with.
void OnRealCurveSettings(CommandContext &context, const QPoint &corner);
