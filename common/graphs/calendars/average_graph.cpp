#include "common/graphs/calendars/average_graph.h"

namespace
{

CCurve emptyCurve(CURVE_CHART chart, const CColor &color, double width, Txt legend)
{
    CCurve curve;
    curve.SetChart(chart, color, width);
    curve.SetLegend(text(legend));
    return curve;
}

constexpr Txt unnamed = Txt::ChartPlaceholder;

} // namespace

CAverageGraph::CAverageGraph(const Subject &subject, QWidget *parent)
    : CCalendarGraph(parent), m_subject(subject)
{
    m_style.kind = DayChartKind::Average;
    m_style.settingsSymbols = SettingsSymbols::UnderLabels;
    setDefaults();
}

CAverageGraph::CAverageGraph(QWidget *parent)
    : CAverageGraph({unnamed, unnamed, 20, unnamed, unnamed, unnamed}, parent)
{
}

CAverageGraph::CAverageGraph(double, double, const CMyOleDateTime &, const CMyOleDateTime &, QWidget *parent)
    : CAverageGraph(parent)
{
    m_style.settingsSymbols = SettingsSymbols::None;
}

void CAverageGraph::ResetGraph()
{
    CCalendarGraph::ResetGraph();
    setDefaults();
}

void CAverageGraph::setDefaults()
{
    CCurve set = emptyCurve(CURVE_CHART::Histogram, CColor(255, 240, 170), 0.25, m_subject.setLegend);
    set.SetHistogramItemsSpace(0);
    CCurve measured =
        emptyCurve(CURVE_CHART::Histogram, BASIC_COLOR::DarkGrey, 0.25, m_subject.measuredLegend);
    measured.SetHistogramRectHatched(true);
    m_data.curves.add(set);
    m_data.curves.add(measured);
    m_data.curves.add(
        emptyCurve(CURVE_CHART::HistogramOutline, BASIC_COLOR::DarkBlue, 2, m_subject.averageLegend));

    m_style.dayNumbers = false;
    m_data.title.text = text(m_subject.title);
    SetXAxisRange(text(Txt::Days), {}, {});
    SetYAxisRange(text(m_subject.caption), 0, m_subject.highestValue, 1, "%.f");
}

void CAverageGraph::AddItem(const CMyOleDateTime &date, double average, double minSet, double maxSet,
                            double minMeasured, double maxMeasured, bool settingsChanged)
{
    AddItem({date, average, minSet, maxSet, minMeasured, maxMeasured, settingsChanged});
}

void CAverageGraph::AddItem(const CAverageGraphItem &item)
{
    append(item);
    changed();
}

void CAverageGraph::SetItems(const std::vector<CAverageGraphItem> &items)
{
    m_data.curves.removeItems();
    m_data.settingChangeDays.clear();
    for (const CAverageGraphItem &item : items)
        append(item);
    if (items.empty())
        SetXAxisRange({}, {});
    else
        SetXAxisRange(items.front().GetDate(), items.back().GetDate());
}

void CAverageGraph::append(const CAverageGraphItem &item)
{
    const CMyOleDateTime &date = item.GetDate();
    m_data.curves.addItem(SetCurve, {date, item.GetMinSetValue(), item.GetMaxSetValue()});
    m_data.curves.addItem(MeasuredCurve, {date, item.GetMinMeasuredValue(), item.GetMaxMeasuredValue()});
    m_data.curves.addItem(AverageCurve, {date, item.GetAverageValue()});
    if (const auto day = dayIfSet(date); day && item.GetSettingsChanged())
        m_data.settingChangeDays.insert(*day);
}

void CAverageGraph::setColor(CurveIndex curve, const CColor &color)
{
    m_data.curves.setColor(curve, color);
    changed();
}

void CAverageGraph::setLegendOfSetValue(const QString &legend)
{
    m_data.curves.setLegend(SetCurve, legend);
    changed();
}

CPressureGraph::CPressureGraph(QWidget *parent)
    : CAverageGraph({Txt::PressureGraph, Txt::PressureCmH2O, 20, Txt::PrescribedPressure,
                     Txt::PressureMeasured, Txt::AveragePressure},
                    parent)
{
}

CRespiratoryRateGraph::CRespiratoryRateGraph(QWidget *parent)
    : CAverageGraph({Txt::RespiratoryRateGraph, Txt::RespiratoryRateBpm, 30, Txt{}, Txt::MeasuredRespirRate,
                     Txt::AverageRespiratoryRate},
                    parent)
{
}
