#include "plugin/analysis/compliance_calendar.h"

#include "common/graphs/calendars/calendar_graph.h"
#include "gearbase/analysis/pages/report_page.h"
#include "plugin/reports/figures/period_analysis.h"
#include "plugin/reports/groups/report_styles.h"

#include <algorithm>
#include <cmath>

void fillComplianceCalendar(CCalendarGraph &calendar, const PeriodAnalysis &analysis)
{
    constexpr double leastHours = 8, hourStep = 2;
    calendar.ResetGraph();
    if (analysis.allDays().empty())
        return;

    CCurve usage;
    usage.SetChart(CURVE_CHART::Histogram);
    usage.SetColor(reportStyle::accent);
    double longest = leastHours;
    for (const PeriodAnalysis::Night &night : analysis.nights()) {
        const CMyOleDateTime noon = night.figures->GetDateTime();
        const double hours = wholeMinutes(night.figures->GetUsageDuration()) / 60.0;
        usage.AddItem(noon, hours);
        longest = std::max(longest, hours);
        if (night.figures->GetDatesChangeSettingsCount() > 0)
            calendar.AddSettingChange(noon);
    }
    std::map<CMyOleDateTime, QString> recordings;
    if (const CSLDataOxyIndex *index = analysis.data().GetOxyIndex())
        index->GetDates(recordings);
    calendar.SetOxyDates(recordings);
    calendar.SetFlowHRLastDate(analysis.data().GetLastFlowHR());
    calendar.ShowSettingsChangedSymbol(SettingsSymbols::UnderLabels);

    const QString font = CKestoReportChildWnd::GetLanguageFont();
    calendar.SetXAxisFont(font);
    calendar.SetYAxisFont(font);
    calendar.SetXAxisRange(analysis.allDays().front(), analysis.allDays().back());
    calendar.SetYAxisRange(text(Txt::UsageDurationHD), 0, std::ceil(longest / hourStep) * hourStep, hourStep,
                           "%.f");
    calendar.AddCurve(std::move(usage));
}
