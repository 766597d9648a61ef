#include "plugin/settings/pages/pressure_page.h"

#include "common/controls/style/look.h"
#include "common/controls/widgets/group_check.h"
#include "plugin/settings/pages/value_bar.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QLabel>

QWidget *PressurePage::pressuresAndRamp(const SecondMode &second)
{
    auto *area = new QWidget;
    auto *rows = new QVBoxLayout(area);
    rows->setContentsMargins({});
    rows->setSpacing(look::gap);

    const bool hasModes = m_edit.record().IsNuvoAuto() || m_edit.record().IsBilevel();
    if (hasModes)
        rows->addWidget(row(Txt::Mode, radios({{text(Txt::CPAP), int(Mode::Cpap), "cpap"}, second.radio},
                                              {[this] { return int(m_edit.mode()); },
                                               [this](int mode) { m_edit.setMode(Mode(mode)); }})));
    ValueBar *fixed = bar(Value::Pressure, text(Txt::Pressure), "pressure");
    for (ValueBar *pressure : {fixed, second.lower, second.upper})
        rows->addWidget(pressure);
    if (hasModes)
        keepRoomFor(second.upper);
    whenShown([this, fixed, second] {
        const bool hasTwo = m_edit.mode() == second.mode;
        (hasTwo ? fixed : second.lower)->hide(); // first, or the dialog would grow by a row
        (hasTwo ? second.lower : fixed)->show();
        second.upper->setVisible(hasTwo);
    });

    addRamp(*rows);
    rows->addStretch();
    alignCaptions(*area);
    return area;
}

void PressurePage::addRamp(QBoxLayout &rows)
{
    rows.addWidget(heading(Txt::Ramp));
    rows.addWidget(row(Txt::Practitioner, list("rampLimit", [this] { return rampLimits(); },
                                               {[this] { return m_edit.rampLimit(); },
                                                [this](int limit) { m_edit.setRampLimit(limit); }})));
    rows.addWidget(row(Txt::Patient, list("rampTime", [this] { return rampTimes(); },
                                          {[this] { return m_edit.rampTime(); },
                                           [this](int minutes) { m_edit.setRampTime(minutes); }})));
    ValueBar *start = bar(Value::RampStart, text(Txt::RampPressure), "rampStart");
    rows.addWidget(start);
    whenShown([this, start] { start->setEnabled(m_edit.rampLimit() != 0); });
}

std::vector<CKestoDLGBase::Entry> PressurePage::rampLimits() const
{
    std::vector<Entry> entries{{text(Txt::OFF), 0}};
    if (!m_edit.record().IsBilevel())
        entries.push_back({text(Txt::AutoRamp), SettingsEdit::autoRamp});
    for (int time = SettingsEdit::rampStep; time <= SettingsEdit::longestRamp; time += SettingsEdit::rampStep)
        entries.push_back(
            {formatText(Txt::RampLimitEntry, text(Txt::TimedRamp), time, text(Txt::Min_2284)), time});
    return entries;
}

std::vector<CKestoDLGBase::Entry> PressurePage::rampTimes() const
{
    std::vector<Entry> entries{{text(Txt::OFF), 0}};
    if (m_edit.rampLimit() == SettingsEdit::autoRamp)
        entries.push_back({text(Txt::ON), SettingsEdit::longestRamp});
    for (int time = SettingsEdit::rampStep; time <= m_edit.rampLimit(); time += SettingsEdit::rampStep)
        entries.push_back(
            {formatText(QStringLiteral("%s %d %s"), text(Txt::TimedRamp), time, text(Txt::Min_2284)), time});
    return entries;
}

QWidget *PressurePage::pressoStart()
{
    const Box start = box(Txt::PressoStart, "pressoStartGroup", Group::AutoStart);
    start.rows->addWidget(radios(
        {{text(Txt::ON), true, "pressoStartOn"}, {text(Txt::OFF), false, "pressoStartOff"}},
        {[this] { return m_edit.record().GetAutoOn(); }, [this](int on) { m_edit.setPressoStart(on); }}));
    return start.frame;
}

QWidget *PressurePage::heading(Txt title)
{
    auto *area = new QWidget;
    area->setFixedHeight(look::controlHeight);
    auto *label = new QLabel(text(title));
    label->setFont(look::font(10, true));
    auto *line = new QWidget;
    line->setFixedHeight(1);
    line->setStyleSheet("background: " + look::softBorder.name());
    auto *layout = new QHBoxLayout(area);
    layout->setContentsMargins({});
    layout->setSpacing(look::gap);
    layout->addWidget(label);
    layout->addWidget(line, 1);
    return area;
}

void PressurePage::keepRoomFor(QWidget *control)
{
    QSizePolicy policy = control->sizePolicy();
    policy.setRetainSizeWhenHidden(true);
    control->setSizePolicy(policy);
}
