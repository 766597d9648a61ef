#include "gearbase/dialogs/analysis/compliance_sheet.h"

#include "common/controls/style/look.h"
#include "gearbase/dialogs/fields/colour_sample.h"
#include "gearbase/dialogs/fields/number_field.h"
#include "gearbase/dialogs/fields/values_page.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QRadioButton>

namespace
{

using A = AnalyzeParameters;

QString cpapOnly(Txt caption)
{
    return text(caption) + ' ' + text(Txt::CPAPAutoCPAPOnly);
}

QGroupBox *groupOf(const QString &title, std::initializer_list<QWidget *> rows)
{
    auto *box = new QGroupBox(title);
    auto *layout = new QVBoxLayout(box);
    layout->addStrut(box->fontMetrics().horizontalAdvance(title) + look::margin); // room for the whole title
    layout->setSpacing(look::gap);
    for (QWidget *row : rows)
        layout->addWidget(row);
    return box;
}

/// A row of a grid: a field between two texts.
void addSentence(QGridLayout &grid, int row, QWidget *before, QWidget *field, const QString &after)
{
    grid.setSpacing(look::gap);
    grid.setColumnStretch(2, 1);
    grid.addWidget(before, row, 0);
    grid.addWidget(field, row, 1);
    grid.addWidget(new QLabel(after), row, 2);
}

/// The field takes the place of the sentence's number; in a translation without one it follows the sentence.
void addSentence(QGridLayout &grid, int row, Txt pattern, QWidget *field)
{
    const QString sentence = formatText(pattern, 90), number = " 90 ";
    addSentence(grid, row, new QLabel(sentence.section(number, 0, 0)), field, sentence.section(number, 1));
}

/// The thresholds and exclusions by which the nights are judged.
class CSetComplianceValuesObsPge : public ValuesPage
{
public:
    CSetComplianceValuesObsPge(AnalyzeParameters &parameters, CSetComplianceValuesPSh::Options options)
        : ValuesPage(text(Txt::Compliance)), m_parameters(parameters), m_options(options)
    {
        auto *reports = new QVBoxLayout;
        reports->setSpacing(look::margin);
        auto *columns = new QHBoxLayout;
        columnWithMargins(this)->addLayout(columns);
        columns->setSpacing(look::margin);
        columns->addLayout(reports, 1);
        reports->addWidget(buildUsage());
        reports->addWidget(buildDuration());
        reports->addWidget(buildPressureGraph());
        reports->addWidget(buildCentralEvents());
        columns->addWidget(buildCalendar());
    }

private:
    /// The two bounds that part three colours of the night calendar.
    struct Classes {
        NumberField *low, *high;
        QString lowHint, highHint, unit;
        QString between; ///< pattern for both bounds
    };

    QWidget *buildUsage()
    {
        auto *box = new QGroupBox(text(Txt::AnalysisParameters));
        auto *grid = new QGridLayout(box);
        addSentence(*grid, 0, new QLabel(text(Txt::DaysOfUsage)),
                    addNumber("hours", {m_parameters, &A::getObsHours, &A::setObsHours}, {1, 23}),
                    text(Txt::HourS));
        addSentence(*grid, 1, Txt::PressureEfficientOfTime,
                    addNumber("pressurePercent",
                              {m_parameters, &A::getPercentOfTimeAtPr, &A::setPercentOfTimeAtPr}, {1, 99}));
        addSentence(*grid, 2, Txt::LeakReachedOfTime,
                    addNumber("leakPercent",
                              {m_parameters, &A::getPercentOfTimeAtLk, &A::setPercentOfTimeAtLk}, {1, 99}));
        return box;
    }

    QWidget *buildDuration()
    {
        auto *ramp = addSwitch("excludeRamp", text(Txt::ExcludingRamp_2791),
                               {m_parameters, &A::getExcludeEvtInRamp, &A::setExcludeEvtInRamp});
        auto *leak =
            addSwitch("excludeLeak", text(Txt::ExcludeLeakOverLimitLeak),
                      {m_parameters, &A::getExcludeTimeOverLimitLeak, &A::setExcludeTimeOverLimitLeak});
        return groupOf(text(Txt::AnalysisDuration) + text(Txt::ReportsOnly), {ramp, leak});
    }

    QWidget *buildPressureGraph()
    {
        auto *all = addSwitch("allEvents", text(Txt::ViewingSnoringsAndFLRuns),
                              {m_parameters, &A::getDispAllEvents, &A::setDispAllEvents});
        all->setEnabled(m_options.cpapOnly);
        return groupOf(cpapOnly(Txt::EventsIndexByPressureLevelGraph), {all});
    }

    QWidget *buildCentralEvents()
    {
        auto *hypopnoeas = addSwitch("withoutCentralHypopnoeas", text(Txt::ExcludeCentralHypopnoeas),
                                     {m_parameters, &A::getDispWO_HypnoneaCNT, &A::setDispWO_HypnoneaCNT});
        auto *apnoeas = addSwitch("withoutCentralApnoeas", text(Txt::ExcludeCentralApnoeas),
                                  {m_parameters, &A::getDispWO_ApneaCNT, &A::setDispWO_ApneaCNT});
        for (QCheckBox *box : {hypopnoeas, apnoeas})
            box->setEnabled(m_options.centralEvents && m_options.cpapOnly);
        return groupOf(cpapOnly(Txt::RespiratoryEvents), {hypopnoeas, apnoeas});
    }

    QWidget *buildCalendar()
    {
        QWidget *ahi = buildAhi();
        return groupOf(text(Txt::DisplayInTheNightCalendar), {ahi, buildLeaks()});
    }

    QWidget *buildAhi()
    {
        constexpr quint32 highestAhi = 50;
        auto *low =
            addNumber("ahiLow", {m_parameters, &A::getAHIDisplayLowTH, &A::setAHIDisplayLowTH}, {0, 20});
        auto *high = addNumber("ahiHigh", {m_parameters, &A::getAHIDisplayHighTH, &A::setAHIDisplayHighTH},
                               {15, highestAhi});
        addCheck([=, this] {
            return checkRange(*high, static_cast<quint32>(low->value().value_or(0)), highestAhi);
        });
        return groupOf(text(Txt::AHI_2749),
                       {buildClasses("ahiBetween", {low, high, "[ 0...20]", "[15...50]", text(Txt::EvtsH),
                                                    text(Txt::ClassOfEventsBetween)})});
    }

    QWidget *buildLeaks()
    {
        auto *overLimit = new QRadioButton(text(Txt::OfTimeOverTheLimitLeak));
        auto *unintentional = new QRadioButton(text(Txt::UnintentionalLeakL90L95));
        overLimit->setObjectName("timeOverLimitLeak");
        unintentional->setObjectName("unintentionalLeak");
        auto *low = addNumber("leakLow", {m_parameters, &A::getPCTOVLLLowTH, &A::setPCTOVLLLowTH}, {0, 5});
        auto *high =
            addNumber("leakHigh", {m_parameters, &A::getPCTOVLLHighTH, &A::setPCTOVLLHighTH}, {10, 100});
        QWidget *classes = buildClasses(
            "leakBetween", {low, high, "[ 0...5]", "[10...100]", text(Txt::PercentSign), "%s - %s%%"});
        QWidget *box = groupOf(text(Txt::Leaks), {overLimit, classes, unintentional});
        overLimit->setChecked(true);
        bindSwitch(unintentional, {m_parameters, &A::getLeakDisplay, &A::setLeakDisplay});
        return box;
    }

    static QWidget *buildClasses(const QString &name, const Classes &classes)
    {
        auto *between = new QLabel;
        between->setObjectName(name);
        between->setMinimumHeight(look::controlHeight);
        between->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred); // it repeats what is typed
        const auto showBounds = [between, classes] {
            between->setText(formatText(classes.between, classes.low->text(), classes.high->text()));
        };
        showBounds();

        auto *rows = new QWidget;
        auto *grid = new QGridLayout(rows);
        grid->setContentsMargins(look::icon, 0, 0, 0);
        grid->setSpacing(look::gap);
        grid->setColumnStretch(3, 1);
        const auto addBound = [&](int row, const QColor &colour, const QString &sign, NumberField *field,
                                  const QString &hint) {
            grid->addWidget(new CColorRect(colour), row, 0);
            grid->addWidget(new QLabel(sign), row, 1);
            grid->addWidget(field, row, 2);
            grid->addWidget(new QLabel(classes.unit), row, 3);
            grid->addWidget(new QLabel(hint), row, 4, Qt::AlignRight);
            connect(field, &QLineEdit::textChanged, between, showBounds);
        };
        addBound(0, {212, 235, 128}, "<=", classes.low, classes.lowHint);
        grid->addWidget(new CColorRect(QColor(255, 174, 98)), 1, 0);
        grid->addWidget(between, 1, 2, 1, 3);
        addBound(2, {255, 0, 0}, ">", classes.high, classes.highHint);
        return rows;
    }

    AnalyzeParameters &m_parameters;
    const CSetComplianceValuesPSh::Options m_options;
};

/// The thresholds of the heart rate are not offered: they stay as they are.
class CSetComplianceValuesOxyPge : public ValuesPage
{
public:
    explicit CSetComplianceValuesOxyPge(OxyAnalyzeParameters &oximetry) : ValuesPage(text(Txt::SpO2_2978))
    {
        auto *layout = columnWithMargins(this);
        auto *desaturation = addSwitch("desaturationOn", text(Txt::Desaturation), oximetry.desaturationOn);
        layout->addWidget(
            buildGroup(Txt::SPO2AndPulseAutomaticAnalysisParameters, desaturation,
                       addNumber("desaturation", oximetry.desaturation, {1, 99}, desaturation)));
        auto *zones = addSwitch("invalidZonesOn", text(Txt::SpO2_2978) + " <", oximetry.saturationZoneOn);
        layout->addWidget(buildGroup(Txt::AutomaticInvalidZones, zones,
                                     addNumber("invalidBelow", oximetry.saturationZone, {1, 99}, zones)));
        layout->addStretch(1);
    }

private:
    static QWidget *buildGroup(Txt title, QCheckBox *on, NumberField *percent)
    {
        auto *box = new QGroupBox(text(title));
        auto *grid = new QGridLayout(box);
        grid->setColumnMinimumWidth(0, 140);
        addSentence(*grid, 0, on, percent, text(Txt::PercentSign));
        return box;
    }
};

} // namespace

CSetComplianceValuesPSh::CSetComplianceValuesPSh(const AnalyzeParameters &parameters, Options options,
                                                 QWidget *parent)
    : CQDVPropSheet(text(Txt::AnalysisParameters), parent), m_parameters(parameters),
      m_oximetry(parameters.GetOxyAnalyzeParameters())
{
    AddPage(new CSetComplianceValuesObsPge(m_parameters, options));
    if (options.spO2Page)
        AddPage(new CSetComplianceValuesOxyPge(m_oximetry));
}

bool CSetComplianceValuesPSh::takeBack()
{
    if (!CQDVPropSheet::takeBack())
        return false;
    m_parameters.SetOxyAnalyzeParameters(m_oximetry);
    return true;
}
