#include "plugin/live/signals/sampling_page.h"

#include "common/foundation/values/clock.h"
#include "gearbase/dialogs/device/maintenance_dialogs.h"
#include "plugin/device/download/download_data.h"

#include <QPainter>
#include <QPointer>
#include <QPushButton>
#include <QResizeEvent>

#include <algorithm>

Page_SamplingView::Page_SamplingView(const CKestoAutoData &data, QWidget *parent)
    : RecordingPage(data, parent), m_chooseChannels(addButton(Txt::SamplingDisplayChannel, "displayChannels"))
{
    setObjectName("samplingPage");
    connect(m_chooseChannels, &QPushButton::clicked, this, &Page_SamplingView::chooseChannels);
    addButton(Txt::PauseSampling, "pauseSampling"); // has no effect
}

void Page_SamplingView::StartAcquisition(std::optional<int> framesPerSecond)
{
    m_samples.clear();
    m_blocks = {};
    m_stream.reset();
    if (framesPerSecond)
        m_stream = StreamPicture{m_data.GetDeviceType(), *framesPerSecond, {}, {}};
    offerRecording(m_stream.has_value());
    m_chooseChannels->setVisible(!m_stream);
    update();
}

void Page_SamplingView::OnWorkerData(const WorkerResult &result)
{
    if (const auto *sample = std::get_if<PolledSample>(&result))
        takeSample(sample->bytes);
    else if (const auto *frame = std::get_if<StreamedFrame>(&result); frame && m_stream)
        takeFrame(frame->bytes);
    update();
}

void Page_SamplingView::takeSample(const QByteArray &bytes)
{
    PolledChannels sample;
    if (bytes.size() != std::ssize(sample))
        return;
    std::ranges::copy(bytes, sample.begin());
    if (std::ssize(m_samples) >= polledPlotWidth(drawingArea()))
        m_samples.clear();
    m_samples.push_back(sample);
}

void Page_SamplingView::takeFrame(const QByteArray &bytes)
{
    const std::optional<StreamFrame> frame = StreamFrame::decode(bytes, m_stream->type);
    if (!frame)
        return;
    for (const RecordedBlock &block : m_blocks.add(*frame))
        record([&](Recording &recording) { recording.append(block); });

    const int events = shownEvents(frame->events, m_stream->newest ? m_stream->newest->events : 0);
    m_stream->newest = {*frame, events, m_blocks.hasBegunBlock()};
    if (std::ssize(m_stream->columns) >= streamPlotWidth(drawingArea()))
        m_stream->columns.clear();
    m_stream->columns.push_back(*m_stream->newest);
}

void Page_SamplingView::chooseChannels()
{
    const QPointer page(this);
    CBDDChannelDisplaySelect dialog(m_displayChannels, window());
    if (dialog.exec() != QDialog::Accepted || !page)
        return;
    m_displayChannels = dialog.channels();
    update();
}

RecordingLayout Page_SamplingView::recordingLayout() const
{
    return streamLayout(m_stream.value().framesPerSecond);
}

void Page_SamplingView::recordingChanged()
{
    m_blocks = {};
    update();
    if (m_recording)
        m_recording->setStart(Clock::now());
}

StreamTexts Page_SamplingView::streamTexts() const
{
    StreamTexts texts;
    if (m_stream->newest)
        texts.settings = m_stream->newest->frame.settingsLines(m_data.currentSettings());
    if (m_recording) {
        const auto duration = CMyOleDateTimeSpan::fromSeconds(m_recording->seconds());
        texts.recording = {m_recording->name(),
                           text(Txt::AcquisitionDuration) + duration.Format(" : %H:%M:%S")};
    }
    return texts;
}

void Page_SamplingView::resizeEvent(QResizeEvent *event)
{
    if (!event->oldSize().isValid()) // only shown for the first time
        return;
    m_samples.clear();
    if (m_stream)
        m_stream->columns.clear();
}

void Page_SamplingView::paintEvent(QPaintEvent *event)
{
    RecordingPage::paintEvent(event);
    QPainter painter(this);
    if (m_stream)
        paintStream(painter, drawingArea(), *m_stream, streamTexts());
    else
        paintPolledSamples(painter, drawingArea(), m_samples, m_displayChannels);
}
