#pragma once

#include "plugin/settings/pages/value_bar.h"
#include "plugin/settings/rules/settings_edit.h"

/// The bar of one value of a prescription, which it edits. Values that a dragged thumb pushes aside come back
/// with it.
class SettingBar : public ValueBar
{
    Q_OBJECT
public:
    /// `edit` outlives the bar.
    SettingBar(const QString &caption, SettingsEdit &edit, SettingsEdit::Value value,
               QWidget *parent = nullptr);

    /// After an edit, this bar's or another's.
    void showSetting();

signals:
    void edited();

private:
    SettingsEdit &m_edit;
    SettingsEdit m_taken; ///< as it was when the thumb was taken
    const SettingsEdit::Value m_value;
    bool m_isDragged = false; ///< it tells of its own edit
};
