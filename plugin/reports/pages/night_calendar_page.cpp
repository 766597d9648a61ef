#include "plugin/reports/pages/night_calendar_page.h"

#include "common/graphs/calendars/night_calendar.h"
#include "plugin/reports/figures/night_values.h"

#include <algorithm>

namespace
{

void setColourScale(CNightCalendar &calendar, bool bilevel)
{
    if (bilevel)
        calendar.SetXAxisRange(text(Txt::RespiratoryRateBpm), 5, 30, 1, "%.f");
    else
        calendar.SetXAxisRange(text(Txt::PressureCmH2O), 4, 20, 1, "%.f");
    calendar.LoadShadingPalette(BASIC_COLOR::Cyan, BASIC_COLOR::Yellow, BASIC_COLOR::Red, bilevel ? 5 : 4,
                                bilevel ? 30 : 21);
}

void addNight(CNightCalendar &calendar, const PeriodAnalysis::Night &night)
{
    const DevicePeriod &figures = *night.figures;
    // A night without a measured minute must not look like a good one.
    if (figures.Get_Current_Index_Denominator() > 0)
        calendar.CheckIndicators_byDay(figures.GetDateTime(), night.index, night.leakPercentile,
                                       figures.GetLeakOverflowPct(), figures.GetDUTpercentage());
    if (figures.GetDatesChangeSettingsCount() > 0)
        calendar.AddSettingChange(figures.GetDateTime());
}

} // namespace

void UpdateNightCalendar(CNightCalendar &calendar, const PeriodAnalysis &analysis)
{
    calendar.ResetGraph();
    if (analysis.allDays().empty())
        return;
    setColourScale(calendar, analysis.isBilevel());
    calendar.SetYAxisRange(analysis.allDays().front(), analysis.allDays().back());
    calendar.SetAnalyzeValues(analysis.parameters(), analysis.GetIAHTypeString());
    for (const HourBlock &block : hourBlocks(analysis))
        calendar.AddItem({block.start, block.end, block.level});
    for (const PeriodAnalysis::Night &night : analysis.nights())
        addNight(calendar, night);

    calendar.SetFlowHRLastDate(analysis.data().GetLastFlowHR());
    std::map<CMyOleDateTime, QString> recordings;
    if (const CSLDataOxyIndex *index = analysis.data().GetOxyIndex())
        index->GetDates(recordings);
    calendar.SetOxyDates(recordings);
}

NightCalendarPage::NightCalendarPage(PeriodAnalysis &analysis, QWidget *parent)
    : CKestoAutoReportChildWnd(analysis, parent), m_calendar(new CNightCalendar(this))
{
    m_calendar->setObjectName("nightCalendar");
    const QString font = GetLanguageFont();
    m_calendar->SetTitleFont(font);
    m_calendar->SetXAxisFont(font, 8);
    m_calendar->SetYAxisFont(font, 8);
    m_calendar->SetDaysFont(font);
    m_calendar->SetCurvesLegendsFont(font, 8, TXT_FONT_STYLE::Normal);

    if (const auto used = analysis.data().nightsInUse())
        m_calendar->OpenOn(used->last);

    connect(m_calendar, &CNightCalendar::selectionChanged, this, &NightCalendarPage::takeCalendarSelection);
    connect(m_calendar, &CNightCalendar::withdrawClicked, this, &NightCalendarPage::OnWithdrawReport);
    connect(m_calendar, &CNightCalendar::symbolDoubleClicked, this, &NightCalendarPage::recordingRequested);
    connect(m_calendar, &CNightCalendar::itemDoubleClicked, this, [this](const CNightCalendarItem &block) {
        // Its start may also be the end of the session before.
        emit sessionRequested(block.GetStartDateTime() + CMyOleDateTimeSpan::fromSeconds(1));
    });
}

void NightCalendarPage::UpdateReport()
{
    UpdateNightCalendar(*m_calendar, analysis());
    m_calendar->SelectItems(analysis().selectedDays(), false);
    FillReport();
    takeSelectionUpdate();
}

void NightCalendarPage::UpdateSelection(const Days &days)
{
    if (!takeSelectionUpdate())
        return;
    // The same selection leaves the nights where they stand.
    if (!std::ranges::equal(m_calendar->GetSelectedItems(), days, {}, &CMyOleDateTime::value,
                            &CMyOleDateTime::value))
        m_calendar->SelectItems(days);
    FillReport();
}

void NightCalendarPage::takeCalendarSelection()
{
    if (!analysis().select(m_calendar->GetSelectedItems()))
        return;
    FillReport();
    takeSelectionUpdate(); // selecting has marked every page, this one too
}
