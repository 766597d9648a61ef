#pragma once

#include "common/foundation/texts/texts.h"
#include "common/foundation/therapy/respiratory_event.h"

#include <functional>
#include <optional>
#include <vector>

class CKestoAutoOxyReportSrcCalculator;
class CKestoAutoSettings;
class CSLDataPatient;
class RecordingAnalysis;
struct RecordingReport;

// The report of the polygraphy accessory: events scored by hand or by the automatic analysis.

void AddReportCDXSynthesisGroup(const RecordingReport &report, RecordingAnalysis &recording,
                                const CKestoAutoOxyReportSrcCalculator &figures,
                                const CKestoAutoSettings &settings);
void AddReportCDXConclusionGroup(const RecordingReport &report, const CSLDataPatient &patient);
void AddReportCDXDoctorGroup(const RecordingReport &report, const CSLDataPatient &patient);
/// On paper it starts a page.
void addPolygraphyHeading(const RecordingReport &report);
/// By kind, by position and by pressure, for the auto-CPAP family.
void AddCORDIXEventTables(const RecordingReport &report, const CKestoAutoOxyReportSrcCalculator &figures);

// What the tables of both families are made from

/// The indexes of one subclass. Each gets its share with a desaturation below it; a missing one a grey cell.
struct EventColumn {
    EventSubClass subClass;
    std::optional<QString> apnoeas, hypopnoeas, both;
};
/// A mixed column directly follows the obstructive one, in whose total its events are.
void addEventTable(const RecordingReport &report, const CKestoAutoOxyReportSrcCalculator &figures,
                   const std::vector<EventColumn> &columns);

struct PositionRow {
    Txt title;
    std::function<QString(POSITION_FILTER)> cell;
};
/// The shares of time, the two given rows, the unqualified events and the total.
void addPositionTable(const RecordingReport &report, const CKestoAutoOxyReportSrcCalculator &figures,
                      const PositionRow &obstructive, const PositionRow &central,
                      const QString &legendEnd = {});

QString totalIndexTitle(const CKestoAutoOxyReportSrcCalculator &figures);
/// "07:30:00 (450 min.)"
QString analysisDurationText(const CKestoAutoOxyReportSrcCalculator &figures);
