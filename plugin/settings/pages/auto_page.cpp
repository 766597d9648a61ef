#include "plugin/settings/pages/auto_page.h"

#include "common/controls/style/look.h"
#include "common/controls/widgets/group_check.h"
#include "plugin/settings/pages/value_bar.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>

namespace
{

using Comfort = SettingsEdit::Comfort;

int keyOf(Comfort comfort)
{
    return comfort.when * SettingsEdit::comfortLevels + comfort.level;
}

Comfort comfortOf(int key)
{
    return {Comfort::When(key / SettingsEdit::comfortLevels), key % SettingsEdit::comfortLevels};
}

} // namespace

CKestoDLGParameters::CKestoDLGParameters(SettingsEdit &edit, QWidget *parent) : PressurePage(edit, parent)
{
    auto *grid = new QGridLayout(this);
    grid->setContentsMargins(look::margin, look::margin, look::margin, look::margin);
    grid->setHorizontalSpacing(look::margin);
    grid->setVerticalSpacing(look::gap);
    grid->addWidget(pressures(), 0, 0, 2, 1);
    grid->addWidget(comfort(), 0, 1);
    grid->addWidget(pressoStart(), 1, 1);
    grid->addWidget(expertSettings(), 2, 0, 1, 2);
    grid->setColumnStretch(0, 3);
    grid->setColumnStretch(1, 2);
    grid->setRowStretch(0, 1);
    grid->setRowStretch(1, 1);
}

void CKestoDLGParameters::unlockExpertSettings()
{
    m_expertUnlocked = true;
    showRecord();
}

QWidget *CKestoDLGParameters::pressures()
{
    const Box pressure = box(Txt::Pressure, "pressureGroup", Group::Pressures);
    pressure.rows->addWidget(pressuresAndRamp({Mode::Automatic,
                                               {text(Txt::APAP), int(Mode::Automatic), "apap"},
                                               bar(Value::Minimum, text(Txt::MinPressure), "minimum"),
                                               bar(Value::Maximum, text(Txt::MaxPressure), "maximum")}));
    return pressure.frame;
}

QWidget *CKestoDLGParameters::comfort()
{
    const Box comfort = box(Txt::HalcyComfortGroup, "comfortGroup", Group::HcPlus);
    comfort.rows->addWidget(
        row(Txt::Practitioner, list("comfort", [this] { return comfortChoices(); },
                                    {[this] { return keyOf(m_edit.comfort()); },
                                     [this](int key) { m_edit.setComfort(comfortOf(key)); }})));
    const auto offAndOn = [] { return std::vector<Entry>{{text(Txt::OFF), false}, {text(Txt::ON), true}}; };
    QWidget *patient =
        row(Txt::Patient,
            list("comfortOn", offAndOn,
                 {[this] { return m_edit.isComfortOn(); }, [this](int on) { m_edit.setComfortOn(on); }}));
    comfort.rows->addWidget(patient);
    whenShown([this, patient] { patient->setEnabled(m_edit.comfort().when != Comfort::Never); });
    alignCaptions(*comfort.frame);
    return comfort.frame;
}

std::vector<CKestoDLGBase::Entry> CKestoDLGParameters::comfortChoices() const
{
    std::vector<Entry> entries{{text(Txt::Never), keyOf({})}};
    const auto addLevels = [&](Comfort::When when, Txt name) {
        for (int level = 0; level < SettingsEdit::comfortLevels; ++level)
            entries.push_back(
                {formatText(QStringLiteral("%s - %s %d"), text(name), text(Txt::Level), level + 1),
                 keyOf({when, level})});
    };
    addLevels(Comfort::EntireSession, Txt::EntireSession);
    if (m_edit.offersComfortDuringRamp())
        addLevels(Comfort::DuringRamp, Txt::DuringRamp);
    return entries;
}

QWidget *CKestoDLGParameters::expertSettings()
{
    const Box expert = box(Txt::ExpertSettings, "expertGroup", Group::AdvancedAuto);
    expert.rows->addWidget(row(Txt::SpeedOfPressureDecrease,
                               radios({{text(Txt::Fast), false, "fast"}, {text(Txt::Slow), true, "slow"}},
                                      {[this] { return m_edit.isDecreaseSlow(); },
                                       [this](int slow) { m_edit.setDecreaseSlow(slow); }})));
    expert.rows->addWidget(checkBox(text(Txt::CommandOnFlowLimitationRun), "flowLimitation",
                                    {[this] { return m_edit.followsFlowLimitation(); },
                                     [this](int on) { m_edit.setFollowsFlowLimitation(on); }}));
    expert.rows->addWidget(bar(Value::ApnoeaLimit, text(Txt::MaxPressureForCommandOnApnoea), "apnoeaLimit"));
    alignCaptions(*expert.frame);

    QWidget *controls = expert.rows->parentWidget();
    keepRoomFor(controls);
    whenShown([this, frame = expert.frame, controls] {
        const bool applies = m_edit.mode() == Mode::Automatic;
        frame->setTitle(text(applies ? Txt::ExpertSettings : Txt::ExpertSettingsAPAPModeOnly));
        frame->setTickShown(applies && m_edit.isForCard());
        frame->setChecked(m_edit.isTicked(Group::AdvancedAuto));
        controls->setVisible(applies);
        frame->setVisible(m_expertUnlocked);
    });
    return expert.frame;
}
