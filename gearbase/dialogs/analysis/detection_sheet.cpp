#include "gearbase/dialogs/analysis/detection_sheet.h"

#include "common/controls/style/look.h"
#include "common/controls/widgets/group_check.h"
#include "gearbase/dialogs/fields/number_field.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>

namespace
{

using P = AlgoAdvParameters;

QLayout *numberRow(const QString &label, NumberField *field, Txt unit)
{
    constexpr int labelWidth = 170, unitWidth = 24;
    auto *before = new QLabel(label), *after = new QLabel(text(unit));
    before->setMinimumWidth(labelWidth);
    after->setMinimumWidth(unitWidth);
    auto *row = new QHBoxLayout;
    row->setSpacing(look::gap);
    row->addWidget(before, 1);
    row->addWidget(field);
    row->addWidget(after);
    return row;
}

/// The numbers of a group that is not ticked are checked all the same.
class AlgoDetectedEvent : public ValuesPage
{
public:
    explicit AlgoDetectedEvent(AlgoAdvParameters &p)
        : ValuesPage(text(Txt::AnalysisModule)), m_groups(columnWithMargins(this))
    {
        const Txt seconds = Txt::DetectionSecondsUnit, percent = Txt::PercentSign;
        addGroup("apnoea", Txt::Apnoea, {p, &P::getAPNDetector, &P::setAPNDetector});
        addRow("apnoeaDuration", Txt::MinimalDuration, {p, &P::getAPNMinDuration, &P::setAPNMinDuration},
               {2, 20}, seconds);
        addGroup("hypopnoea", Txt::Hypopnoea, {p, &P::getHYPDetector, &P::setHYPDetector});
        addRow("hypopnoeaDecrease", Txt::AmplitudeDecrease, {p, &P::getHYPDecreaseAmp, &P::setHYPDecreaseAmp},
               {10, 60}, percent);
        addRow("hypopnoeaDuration", Txt::MinimalDuration, {p, &P::getHYPMinDuration, &P::setHYPMinDuration},
               {2, 20}, seconds);
        addGroup("desaturation", Txt::Desaturation, {p, &P::getDESATDetector, &P::setDESATDetector});
        addRow("desaturationDepth", Txt::AmplitudeDecrease, {p, &P::getDesatValue, &P::setDesatValue},
               {1, 15}, percent);
        addGroup("link", Txt::LinkWithDesaturation, {p, &P::getLinkWDesat, &P::setLinkWDesat});
        addRow("linkDelay", Txt::DelayAfterEvent, {p, &P::getDurationLinkWDesat, &P::setDurationLinkWDesat},
               {1, 100}, seconds);
    }

private:
    void addGroup(const QString &name, Txt title, const Value &on)
    {
        auto *group = new CGroupCheck(text(title));
        group->setObjectName(name);
        group->setTickShown(true);
        bindSwitch(group, on);
        m_rows = new QVBoxLayout(group);
        m_rows->setSpacing(look::gap);
        m_groups->addWidget(group);
    }

    void addRow(const QString &name, Txt label, const Value &value, Bounds bounds, Txt unit)
    {
        m_rows->addLayout(numberRow(text(label), addNumber(name, value, bounds), unit));
    }

    QVBoxLayout *m_groups;
    QVBoxLayout *m_rows = nullptr; ///< of the group that was added last
};

} // namespace

AlgoSelection::AlgoSelection(const AlgoAdvParameters &parameters, QWidget *parent)
    : CQDVPropSheet(text(Txt::AnalysisModule), parent), m_parameters(parameters)
{
    AddPage(new AlgoDetectedEvent(m_parameters));
    setMinimumWidth(400);
}

AlgoAdvParam::AlgoAdvParam(AlgoAdvParameters &p) : ValuesPage(text(Txt::AnalysisModule))
{
    constexpr int spareFields = 5;
    const std::pair<QString, Value> sensitivities[] = {
        {"FlowInspDetSens", {p, &P::getFlowInspDetSens, &P::setFlowInspDetSens}},
        {"FlowExpDetSens", {p, &P::getFlowExpDetSens, &P::setFlowExpDetSens}},
        {"THO_ABDInspDetSens", {p, &P::getTHO_ABDInspDetSens, &P::setTHO_ABDInspDetSens}},
        {"THO_ABDExpDetSens", {p, &P::getTHO_ABDExpDetSens, &P::setTHO_ABDExpDetSens}}};
    auto *layout = columnWithMargins(this);
    layout->setSpacing(look::gap);
    for (const auto &[name, value] : sensitivities)
        layout->addLayout(numberRow(name, addNumber(name, value), Txt{}));
    for (int i = 1; i <= spareFields; ++i)
        layout->addLayout(numberRow(text(Txt::DetectionSpareValue),
                                    new NumberField(QString("spare%1").arg(i), 0, 9), Txt{}));
}

AlgoLinkEvent::AlgoLinkEvent(AlgoAdvParameters &p) : ValuesPage(text(Txt::EventsLinks))
{
    auto *link =
        addSwitch("link", text(Txt::LinkWithDesaturation), {p, &P::getLinkWDesat, &P::setLinkWDesat});
    auto *delay = addNumber("linkDelay", {p, &P::getDurationLinkWDesat, &P::setDurationLinkWDesat}, {1, 100});
    delay->setEnabled(link->isChecked());
    connect(link, &QCheckBox::toggled, delay, &QWidget::setEnabled);
    auto *layout = columnWithMargins(this);
    layout->addWidget(link);
    layout->addLayout(numberRow(text(Txt::DelayAfterEvent), delay, Txt::DetectionSecondsUnit));
    layout->addStretch(1);
}
