#include "common/graphs/calendars/profile_graph.h"

#include "common/foundation/texts/texts.h"

CProfileGraph::CProfileGraph(QWidget *parent) : CCalendarGraph(parent)
{
    m_style.kind = DayChartKind::Profile;
    setDefaults();
}

void CProfileGraph::ResetGraph()
{
    CCalendarGraph::ResetGraph();
    setDefaults();
}

void CProfileGraph::setDefaults()
{
    m_style.dayNumbers = false;
    m_data.title.text.clear();
    SetXAxisRange(text(Txt::Days), {}, {});
    SetYAxisRange({}, 0, 20, 1, "%.f");
}

int CProfileGraph::firstDay() const
{
    const auto layout = screenLayout();
    return layout ? layout->scrolled() : 0;
}

void CProfileGraph::updateControls()
{
    CCalendarGraph::updateControls();
    if (const auto layout = screenLayout())
        emit daysInView(layout->daysPerPage, layout->period.count() >= layout->daysThatFit);
}
