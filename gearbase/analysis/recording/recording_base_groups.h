#pragma once

#include "common/graphs/canvas/text_box.h"

#include <functional>

class CKestoBaseData;
class CKestoBaseSettings;
class CKestoOxyReportSrcCalculator;
class CSLDataPatient;
class RecordingAnalysis;
class ReportWriter;

/// Puts groups and rows into one report of a recording, in the styles of the device family.
struct RecordingReport {
    ReportWriter &writer;
    CTextBox item;
    CTextBox highlighted;

    enum class Border { Underline, Frame };
    /// Its graph, if it gets one, stands beside the rows.
    int AddGroup(const QString &title, Border border = Border::Underline, int valueColumns = 1) const;
    void addRow(int group, const QString &caption, const QString &value = {}) const;
    void addHighlightedRow(int group, const QString &caption, const QString &value) const;
    void addBlankRow(int group) const;
    /// A row for each line; one empty row without a text.
    void addNotes(const QString &title, const QString &notes) const;
};

// The groups that every device family shows. A figure without a sample reads "--".

void AddReportPatientGroup(const RecordingReport &report, const CSLDataPatient &patient);
void AddReportNotesGroup(const RecordingReport &report, const CSLDataPatient &patient);
void AddReportRecordGroup(const RecordingReport &report, const CKestoOxyReportSrcCalculator &figures);
void AddReportSatGroup(const RecordingReport &report, RecordingAnalysis &recording);
void AddReportPulseGroup(const RecordingReport &report, const CKestoOxyReportSrcCalculator &figures);
/// Answers the group, to which the device family adds.
int AddReportLeakGroup(const RecordingReport &report, const CKestoOxyReportSrcCalculator &figures);
/// Each record in force during the recording, the oldest first; `addRows` writes it under its date.
void AddReportSettingGroup(const RecordingReport &report, const CKestoBaseData &data,
                           const std::function<void(int group, const CKestoBaseSettings &)> &addRows);

/// "ODI (3%)" has this beside it: the index with its count.
QString desaturationIndexText(RecordingAnalysis &recording);
/// "Automatic invalid Zones: SpO2 < 80 %", empty while no low values are left out.
QString excludedSaturationText(RecordingAnalysis &recording);
/// "12.5 % (60.0 min)"
QString timeBelow90Text(const CKestoOxyReportSrcCalculator &figures);
