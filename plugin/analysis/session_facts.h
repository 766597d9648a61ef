#pragma once

#include "plugin/reports/figures/report_texts.h"

class CKestoAutoSettings;
class DeviceSession;
class PeriodAnalysis;

/// The session of the analysis period that ran at that time; null when there is none.
const DeviceSession *sessionAt(const PeriodAnalysis &analysis, const CMyOleDateTime &time);

// Of one whole session: nothing is excluded.

/// Start, durations, state, means and counts of events. Pressures have the unit of the present settings.
ReportRows sessionRows(const DeviceSession &session, const CKestoAutoSettings &present);

/// How its minutes were spread over the pressures; of a bilevel device, over the respiratory rates.
struct TimeShares {
    QString quantity;
    int firstClass = 0;          ///< it takes what lies below it too, the last one what lies above
    std::vector<double> percent; ///< empty when the mask was never on
};
TimeShares timeShares(const DeviceSession &session);
