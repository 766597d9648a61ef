#include "plugin/reports/figures/compliance_rows.h"

#include "common/foundation/files/shared_names.h"
#include "common/foundation/values/device_values.h"
#include "plugin/reports/figures/period_analysis.h"
#include "plugin/reports/figures/period_spreads.h"

#include <algorithm>

namespace
{

int dayCount(const PeriodAnalysis &analysis)
{
    return static_cast<int>(analysis.selectedDays().size());
}

int usageMinutes(const PeriodAnalysis &analysis)
{
    return wholeMinutes(analysis.period().GetUsageDuration());
}

QString hoursPerDay(int minutes, int days)
{
    return hoursText(days > 0 ? std::optional(minutes / days) : std::nullopt);
}

QString joined(Txt first, Txt second)
{
    return text(first) + " / " + text(second);
}

/// A number of days and its share of the selected ones.
QString daysText(const PeriodAnalysis &analysis, int days, const char *pattern, const QString &withoutDays)
{
    if (dayCount(analysis) == 0)
        return withoutDays;
    return formatText(QString::fromLatin1(pattern), days, CDM::Round(days * 100.0 / dayCount(analysis)));
}

int daysWithEnoughUsage(const PeriodAnalysis &analysis)
{
    return analysis.daysOfUse(60 * static_cast<int>(analysis.parameters().getObsHours()));
}

ReportRow daysByUsage(const PeriodAnalysis &analysis, const char *comparison, int days)
{
    return {formatText(QStringLiteral("%s %s %u %s"), text(Txt::DaysOfUsage), comparison,
                       analysis.parameters().getObsHours(), text(Txt::HD)),
            daysText(analysis, days, "%d (%d %%)", "-")};
}

EventTime eventTime(const PeriodAnalysis &analysis, double meanSeconds, unsigned outsideRamp, unsigned inRamp)
{
    if (!analysis.hasMinutes())
        return {};
    const DevicePeriod &period = analysis.period();
    const bool withRamp = !analysis.excludesRamp();
    const double usage = period.GetUsageDuration().GetTotalSeconds() -
                         (withRamp ? 0 : period.GetTimeInRamp().GetTotalSeconds());
    const double seconds = outsideRamp + (withRamp ? inRamp : 0);
    return {meanSeconds, usage > 0 ? Figure(seconds * 100 / usage) : std::nullopt};
}

} // namespace

ReportRow usagePerSelectedDay(const PeriodAnalysis &analysis)
{
    return {joined(Txt::UsageDurationHD, Txt::Period),
            hoursPerDay(usageMinutes(analysis), dayCount(analysis))};
}

ReportRow totalUsage(const PeriodAnalysis &analysis)
{
    return {joined(Txt::TotalUsageTime, Txt::Period), hoursText(usageMinutes(analysis))};
}

ReportRow GetUsageUnderLimitLeak(const PeriodAnalysis &analysis)
{
    const int minutes =
        std::min(usageMinutes(analysis), wholeMinutes(analysis.period().GetUsageUnderLimitLeak()));
    return {text(Txt::UsageDurationLimitLeakHD), hoursPerDay(minutes, dayCount(analysis))};
}

ReportRow GetUsageDuration_vs_UsageUnderLimitLeak(const PeriodAnalysis &analysis)
{
    return {joined(Txt::UsageDurationHD, Txt::UsageDurationLimitLeakHD),
            usagePerSelectedDay(analysis).value + " / " + GetUsageUnderLimitLeak(analysis).value};
}

ReportRow GetDaysWithUtilisation(const PeriodAnalysis &analysis)
{
    return {text(Txt::DaysOfUsage), daysText(analysis, analysis.daysOfUse(), "%d (%d%%)", "0")};
}

ReportRow GetDaysNoUtilisation(const PeriodAnalysis &analysis)
{
    return {text(Txt::DaysWithoutUtilization),
            daysText(analysis, dayCount(analysis) - analysis.daysOfUse(), "%d (%d%%)", g_NoValueText)};
}

ReportRow GetDurationByDaysWithUtilisation(const PeriodAnalysis &analysis)
{
    return {joined(Txt::UsageDurationHD, Txt::DaysOfUsage),
            hoursPerDay(usageMinutes(analysis), analysis.daysOfUse())};
}

ReportRow GetDurationInRamp(const PeriodAnalysis &analysis)
{
    return {text(Txt::TimeInRampHD),
            hoursPerDay(wholeMinutes(analysis.period().GetTimeInRamp()), dayCount(analysis))};
}

ReportRow GetDurationInf01(const PeriodAnalysis &analysis)
{
    return {text(Txt::MaskDisconnected), hoursText(wholeMinutes(analysis.period().GetINFO1Duration()))};
}

ReportRow GetON_OFF_Sessions(const PeriodAnalysis &analysis)
{
    QString caption = text(Txt::TotalNumberOfSessions);
    if (!isJapaneseInterface())
        caption += ' ' + text(Txt::ON) + '/' + text(Txt::OFF);
    const int sessions = analysis.period().GetSessionCount(), days = analysis.daysOfUse();
    const Figure perDay = days > 0 ? Figure(static_cast<double>(sessions) / days) : std::nullopt;
    return {caption,
            formatText(QStringLiteral("%d (%s)"), sessions, numberText(perDay, 1, text(Txt::Day_3185)))};
}

ReportRow GetPercentageOfDaysWithUtilisationIsGTH(const PeriodAnalysis &analysis)
{
    return daysByUsage(analysis, ">=", daysWithEnoughUsage(analysis));
}

ReportRow GetPercentageOfDaysWithUtilisationIsLTH(const PeriodAnalysis &analysis)
{
    return daysByUsage(analysis, "<", analysis.daysOfUse() - daysWithEnoughUsage(analysis));
}

ReportRow GetMaxUtilisationDuration(const PeriodAnalysis &analysis)
{
    return {text(Txt::MaxUsageDurationHD),
            analysis.daysOfUse() > 0 ? hoursText(wholeMinutes(analysis.period().GetMaxUsageDuration()))
                                     : QStringLiteral("0h00")};
}

ReportRow analysisPeriod(const PeriodAnalysis &analysis)
{
    const CMyOleDateTime &first = analysis.selectedDays().at(0), &last = analysis.selectedDays().back();
    if (dayCount(analysis) == 1)
        return {text(Txt::AnalysisPeriod),
                formatText(QStringLiteral("%s (1 %s)"), dateText(first), text(Txt::Day_3235))};
    return {text(Txt::AnalysisPeriod),
            formatText(QStringLiteral(" %d %s / %d %s  %s - %s"), dayCount(analysis), text(Txt::SelectedDayS),
                       (last - first).GetDays() + 1, text(Txt::Days), dateText(first), dateText(last))};
}

Figure percentOverLimitLeak(const PeriodAnalysis &analysis)
{
    return analysis.excludesOverLimitLeak() ? std::nullopt : shareOverLimitLeak(analysis.period());
}

ReportRow GetIAHDuringOverTimeOverLimitLeak(const PeriodAnalysis &analysis)
{
    Figure index;
    if (analysis.hasMinutes() && !analysis.excludesOverLimitLeak())
        // The hours of the index beside it, of which this is a part.
        index = analysis.period().Get_AH_OVLK() * 60.0 / analysis.period().Get_Current_Index_Denominator();
    return {text(Txt::AHIOverLimitLeak), GetEvtsPerHourString(index)};
}

ReportRow timeOverLimitLeak(const PeriodAnalysis &analysis)
{
    const QString caption = text(Txt::OfTimeOverTheLimitLeak);
    const Figure share = percentOverLimitLeak(analysis);
    if (!share)
        return {caption, g_NoValueText};
    const unsigned minutesPerDay =
        analysis.period().GetLeakOverLLKByUtilDayInMin(static_cast<unsigned>(analysis.daysOfUse()));
    return {caption, formatText(QStringLiteral("%s (%u %s)"), numberText(share, 1, "%"), minutesPerDay,
                                text(Txt::MinD))};
}

EventTime apnoeaTime(const PeriodAnalysis &analysis)
{
    const DevicePeriod &period = analysis.period();
    return eventTime(analysis,
                     analysis.excludesRamp() ? period.Get_AverageDurationApnea()
                                             : period.Get_AverageDurationApneaIncludingRampe(),
                     period.GetSecondInApneaCounter(), period.GetSecondInApneaCounterJustInRampe());
}

EventTime hypopnoeaTime(const PeriodAnalysis &analysis)
{
    const DevicePeriod &period = analysis.period();
    return eventTime(analysis,
                     analysis.excludesRamp() ? period.Get_AverageDurationHypopnea()
                                             : period.Get_AverageDurationHypopneaIncludingRampe(),
                     period.GetSecondInHypopneaCounter(), period.GetSecondInHypopneaCounterJustInRampe());
}
