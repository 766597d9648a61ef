#pragma once

#include "common/controls/widgets/wheel_turn.h"
#include "plugin/reports/waveforms/flow_series.h"
#include "plugin/reports/waveforms/linked_waveforms.h"

/// The flow that the device recorded in the analysis period, breath by breath, beside the minute values.
class CKestoAutoFlowHRReport : public LinkedWaveformsPage
{
    Q_OBJECT
public:
    explicit CKestoAutoFlowHRReport(PeriodAnalysis &analysis, QWidget *parent = nullptr);

    /// No parameter acts on the flow.
    void UpdateReport() override {}
    /// Whatever days it is given, it shows and selects all nights that have flow.
    void UpdateSelection(const Days &days) override;
    /// Of the nights that UpdateSelection() was given alone.
    void ExportPDF(CPDFDocument &document, double &y, const PrintItem &item) override;
    bool hasCurvesFor(const PrintItem &item) const override;
    /// Warns when there is nothing to show.
    void Display() override;

protected:
    /// Changes the time scale.
    void wheelEvent(QWheelEvent *event) override;

private:
    /// The start and the samples of each recording in the views.
    using Shown = std::vector<std::pair<CMyOleDateTime, std::size_t>>;

    FlowRecordings recordingsToPrint() const;
    WaveSeries seriesOf(const FlowRecordings &recordings) const;

    Days m_daysToPrint;
    Shown m_shown;
    WheelTurn m_wheel;
    std::optional<quint64> m_scaleTurned; ///< when, by the clock of the events
};
