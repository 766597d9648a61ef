#include "plugin/settings/pages/setting_bar.h"

#include <QScopedValueRollback>

SettingBar::SettingBar(const QString &caption, SettingsEdit &edit, SettingsEdit::Value value, QWidget *parent)
    : ValueBar(caption, parent), m_edit(edit), m_taken(edit), m_value(value)
{
    connect(this, &ValueBar::taken, this, [this] { m_taken = m_edit; });
    connect(this, &ValueBar::dragged, this, [this](int number) {
        const QScopedValueRollback own(m_isDragged, true);
        m_edit = m_taken;
        if (!isBack(number))
            m_edit.set(m_value, number);
        emit edited();
    });
    connect(this, &ValueBar::stepped, this, [this](int direction) {
        m_edit.step(m_value, direction);
        emit edited();
    });
}

void SettingBar::showSetting()
{
    if (!m_isDragged) // another control's edit stays, though the thumb is held
        m_taken = m_edit;
    const SettingsEdit::Range range = m_edit.range(m_value);
    showValue(m_edit.value(m_value), range.lowest, range.highest, range.step, m_edit.valueText(m_value));
}
