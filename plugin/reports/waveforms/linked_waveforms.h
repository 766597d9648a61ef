#pragma once

#include "plugin/reports/pages/device_report_page.h"
#include "plugin/reports/waveforms/waveform_channels.h"

class CTabloidBarTitledWaveForm;
class CWaveFormGraph;
class CZoomedBarTitledWaveForm;

/// What the pages of the waveforms and of the flow share: the condensed view above the larger one, their
/// keys, the memorised views, and the position that one page leaves for the other.
class LinkedWaveformsPage : public CKestoAutoReportChildWnd
{
    Q_OBJECT
public:
    /// Goes to the pending position, which is then used up.
    void Display() override;
    /// Leaves the minute under the cursor pending.
    void UpDateParentViewPosition() override;
    /// "20220601@22H31_8h0min.": where the window begins, and its length.
    QString GetCurrentDateAndDuration() const override;
    /// At another amplitude or offset.
    bool isChangedByHand() const override;
    /// The window of the larger view, on the current page.
    void ExportScreenViewPDF(CPDFDocument &document, bool curvesOnly) override;
    void memoriseView() override;
    void openMemorisedViews() override;
    /// Whether the item would put curves on paper.
    virtual bool hasCurvesFor(const PrintItem &item) const;
    QSize minimumSizeHint() const override;

protected:
    /// Of the condensed view, in pixels.
    struct Heights {
        int first, other;
    };

    LinkedWaveformsPage(PeriodAnalysis &analysis, PageChannels channels, int samplesAMinute, Heights heights,
                        QWidget *parent);

    CTabloidBarTitledWaveForm &condensed() const { return *m_condensed; }
    CZoomedBarTitledWaveForm &larger() const { return *m_larger; }
    const WaveSeries &series() const { return m_series; }
    bool hasSamples() const { return m_series.times.size() > 0; }
    /// In both views; the larger one shows its middle at the chosen scale.
    void showSeries(WaveSeries series);
    /// The larger view's channels with other samples, for paper.
    CWaveFormGraph largerGraphOf(const WaveSeries &series) const;

    /// Gives the keys to the larger view; while that is hidden, to the condensed one.
    void focusCurves();

    void SizeView(int width, int height) override;
    void keyPressEvent(QKeyEvent *event) override;

    /// Between the parts of the page, in pixels.
    static constexpr int gap = 4;

private:
    CMyOleDateTime minuteUnderCursor() const;

    const PageChannels m_channels;
    const int m_samplesAMinute;
    CTabloidBarTitledWaveForm *m_condensed;
    CZoomedBarTitledWaveForm *m_larger;
    WaveSeries m_series;
};
