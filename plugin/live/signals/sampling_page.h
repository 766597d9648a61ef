#pragma once

#include "plugin/live/signals/recording_page.h"
#include "plugin/live/signals/sampling_drawing.h"

/// A device's signals sample by sample, for either family: eight channels that the worker polls, or the
/// stream, which can be recorded. The curves begin anew when they reach the edge or the page changes size.
class Page_SamplingView : public RecordingPage
{
    Q_OBJECT
public:
    explicit Page_SamplingView(const CKestoAutoData &data, QWidget *parent = nullptr);

    /// Begins with empty plots: for a stream of that rate, or without one for polled samples.
    void StartAcquisition(std::optional<int> framesPerSecond);
    void OnWorkerData(const WorkerResult &result) override;
    bool hasSignals() const { return m_stream ? m_stream->newest.has_value() : !m_samples.empty(); }
    /// The polled channels on show: a bit each, the first in the lowest.
    std::uint8_t displayChannels() const { return m_displayChannels; }

protected:
    RecordingLayout recordingLayout() const override;
    void recordingChanged() override;
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    void takeSample(const QByteArray &bytes);
    void takeFrame(const QByteArray &bytes);
    void chooseChannels();
    StreamTexts streamTexts() const;

    QPushButton *m_chooseChannels;
    std::uint8_t m_displayChannels = 0xFF;
    std::vector<PolledChannels> m_samples;
    std::optional<StreamPicture> m_stream; ///< none while samples are polled
    FrameBlocks m_blocks;
};

using Page_SamplingViewAuto = Page_SamplingView;
using Page_SamplingViewBilevel = Page_SamplingView;
