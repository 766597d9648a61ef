#pragma once

#include <QString>

class CKestoAutoOxyReportSrcCalculator;
struct RecordingReport;

/// The groups about ventilation that the report of a bilevel recording has in place of the auto-CPAP ones.
class CBrivoBilevelOxyReportPart
{
public:
    explicit CBrivoBilevelOxyReportPart(const CKestoAutoOxyReportSrcCalculator &figures) : m_figures(figures)
    {
    }

    // Of the device
    void AddMainElementsTable(const RecordingReport &report) const;
    void AddRespiratoryRateGroup(const RecordingReport &report) const;
    void AddSpontaneousCyclesGroup(const RecordingReport &report) const;
    void AddTidalVolumeGroup(const RecordingReport &report) const;
    void AddRespiratoryEventsGroup(const RecordingReport &report, const QString &title) const;

    // Of the polygraphy accessory
    void AddCDXRespiratoryEventsTable(const RecordingReport &report) const;
    void AddCDXBodyPositionTable(const RecordingReport &report) const;
    void AddAsynchronyGroup(const RecordingReport &report) const;

private:
    const CKestoAutoOxyReportSrcCalculator &m_figures;
};
