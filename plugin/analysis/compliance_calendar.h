#pragma once

class CCalendarGraph;
class PeriodAnalysis;

/// The hours of use of each day of the analysis period, with the changes of settings and the recordings.
void fillComplianceCalendar(CCalendarGraph &calendar, const PeriodAnalysis &analysis);
