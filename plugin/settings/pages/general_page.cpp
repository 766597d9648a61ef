#include "plugin/settings/pages/general_page.h"

#include "common/controls/dialogs/dialog_base.h"
#include "common/controls/style/look.h"
#include "common/controls/widgets/group_check.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>

CKestoDLGGeneral::CKestoDLGGeneral(SettingsEdit &edit, QWidget *parent) : CKestoDLGBase(edit, parent)
{
    QVBoxLayout *column = columnWithMargins(this);
    column->setSpacing(look::gap);
    column->addWidget(unit());
    column->addWidget(brightness());
    column->addWidget(patientLock());
    column->addStretch();
}

QWidget *CKestoDLGGeneral::unit()
{
    const Box unit = box(Txt::PressureUnit, "unitGroup", Group::PressureUnitGroup);
    unit.rows->addWidget(
        radios({{text(Txt::CmH2OChoice), false, "cmH2O"}, {text(Txt::HPa), true, "hPa"}},
               {[this] { return m_edit.record().GetPressureUnit() != CPAP_PRESSURE_UNIT::CmH2O; },
                [this](int isHPa) {
                    m_edit.setUnit(isHPa ? CPAP_PRESSURE_UNIT::HPa : CPAP_PRESSURE_UNIT::CmH2O);
                }}));
    return unit.frame;
}

QWidget *CKestoDLGGeneral::brightness()
{
    const auto levels = [this] {
        std::vector<Entry> entries;
        const SettingsEdit::Range range = m_edit.range(Value::Brightness);
        for (int level = range.lowest; level <= range.highest; ++level)
            entries.push_back({QString::number(level), level});
        return entries;
    };
    QComboBox *level = list("brightness", levels,
                            {[this] { return m_edit.value(Value::Brightness); },
                             [this](int chosen) { m_edit.set(Value::Brightness, chosen); }});
    level->setAccessibleName(text(Txt::DisplayBrightness));
    level->setFixedWidth(96);
    const Box brightness = box(Txt::DisplayBrightness, "brightnessGroup", Group::Brightness);
    brightness.rows->addWidget(level, 0, Qt::AlignLeft);
    return brightness.frame;
}

QWidget *CKestoDLGGeneral::patientLock()
{
    QStringList functions{' ' + text(Txt::RampPressure)};
    if (!m_edit.record().IsBilevel())
        functions += ' ' + text(Txt::HalcyComfort);
    functions += ' ' + text(Txt::PressoStart);
    const Box lock = box(Txt::EditableByThePatient, "lockGroup", Group::PatientLock);
    lock.rows->addWidget(checkBox(functions.join('\n'), "editable",
                                  {[this] { return !m_edit.record().IsLockON(); },
                                   [this](int editable) { m_edit.setLocked(!editable); }}),
                         0, Qt::AlignLeft);
    return lock.frame;
}
