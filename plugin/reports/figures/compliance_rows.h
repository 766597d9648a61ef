#pragma once

#include "plugin/reports/figures/report_texts.h"

class PeriodAnalysis;

// How much the device was used in the selected days. Usage and days do not depend on the exclusions.

ReportRow usagePerSelectedDay(const PeriodAnalysis &analysis);
ReportRow totalUsage(const PeriodAnalysis &analysis);
ReportRow GetUsageUnderLimitLeak(const PeriodAnalysis &analysis);
ReportRow GetUsageDuration_vs_UsageUnderLimitLeak(const PeriodAnalysis &analysis);
ReportRow GetDaysWithUtilisation(const PeriodAnalysis &analysis);
ReportRow GetDaysNoUtilisation(const PeriodAnalysis &analysis);
ReportRow GetDurationByDaysWithUtilisation(const PeriodAnalysis &analysis);
ReportRow GetDurationInRamp(const PeriodAnalysis &analysis);
ReportRow GetDurationInf01(const PeriodAnalysis &analysis);
ReportRow GetON_OFF_Sessions(const PeriodAnalysis &analysis);
ReportRow GetPercentageOfDaysWithUtilisationIsGTH(const PeriodAnalysis &analysis);
ReportRow GetPercentageOfDaysWithUtilisationIsLTH(const PeriodAnalysis &analysis);
ReportRow GetMaxUtilisationDuration(const PeriodAnalysis &analysis);
/// The selected days and their dates; there must be one.
ReportRow analysisPeriod(const PeriodAnalysis &analysis);

// About the time over the limit leak: no value when that time is excluded.

Figure percentOverLimitLeak(const PeriodAnalysis &analysis);
ReportRow GetIAHDuringOverTimeOverLimitLeak(const PeriodAnalysis &analysis);
ReportRow timeOverLimitLeak(const PeriodAnalysis &analysis);

/// How long the apnoeas, or the hypopnoeas, of the selection lasted; without the ramp when it is excluded.
struct EventTime {
    Figure meanSeconds; ///< 0 without an event
    Figure percentOfUsage;
};
EventTime apnoeaTime(const PeriodAnalysis &analysis);
EventTime hypopnoeaTime(const PeriodAnalysis &analysis);
