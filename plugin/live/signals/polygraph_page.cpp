#include "plugin/live/signals/polygraph_page.h"

#include "common/controls/style/look.h"
#include "common/foundation/values/clock.h"
#include "plugin/device/download/download_data.h"
#include "plugin/live/signals/polygraph_drawing.h"
#include "plugin/live/signals/running_plot.h"

#include <QApplication>
#include <QLabel>
#include <QPainter>
#include <QPointer>
#include <QPushButton>

using namespace std::chrono_literals;

namespace
{

constexpr std::size_t blocksKept = 32; // more than the widest screen shows

} // namespace

Page_RLTView::Page_RLTView(const CKestoAutoData &data, QWidget *parent)
    : RecordingPage(data, parent), m_status(new QLabel(this))
{
    setObjectName("polygraphPage");
    m_status->setObjectName("status");
    m_status->setTextFormat(Qt::PlainText);
    m_status->setIndent(look::gap);
    connect(addButton(Txt::Settings, "polygraphSettings"), &QPushButton::clicked, this,
            &Page_RLTView::settingsRequested);
    connect(&m_blink, &QTimer::timeout, this, [this] {
        m_showsStatusText = !m_showsStatusText;
        showStatus();
    });
}

void Page_RLTView::StartAcquisition(const CMyOleDateTimeSpan &clockOffset)
{
    m_clockOffset = clockOffset;
    m_blocks.clear();
    m_lastCounter.reset();
    m_hasLostData = false;
    m_blink.start(1s);
    showStatus();
    update();
}

void Page_RLTView::left()
{
    m_blink.stop();
    RecordingPage::left();
}

// Blocks

/// The worker hands the same block over until the device has a new one.
void Page_RLTView::OnWorkerData(const WorkerResult &result)
{
    const auto *answer = std::get_if<RealTimeBlock>(&result);
    if (!answer || m_asksAboutJump)
        return;
    std::optional<PolygraphBlock> block = PolygraphBlock::decode(answer->bytes, m_data.GetDeviceType());
    if (!block || block->counter == m_lastCounter)
        return;
    const BlockStep step = BlockStep::between(m_lastCounter, block->counter);
    if (!step.isJump || askAboutJump())
        takeBlock(std::move(*block), step);
}

bool Page_RLTView::askAboutJump()
{
    const QPointer page(this);
    m_asksAboutJump = true;
    StopRecording();
    if (page)
        m_asksAboutJump = false;
    return page && !isHidden();
}

void Page_RLTView::takeBlock(PolygraphBlock block, const BlockStep &step)
{
    const DeviceType type = m_data.GetDeviceType();
    if (m_recording && step.fillers > 0)
        QApplication::beep();
    for (int filler = 0; filler < step.fillers && m_recording; ++filler)
        WriteBlock(fillerBytes(type));
    if (m_recording)
        WriteBlock(recordedBytes(block, type));
    m_lastCounter = block.counter;
    m_hasLostData = step.isLoss;

    // A recording begins with the block that is on show already.
    if (m_blocks.empty() || m_blocks.back().counter != block.counter)
        m_blocks.push_back(std::move(block));
    if (m_blocks.size() > blocksKept)
        m_blocks.pop_front();
    showStatus();
    update();
}

// Recording

RecordingLayout Page_RLTView::recordingLayout() const
{
    return polygraphLayout(m_data.GetDeviceType());
}

QString Page_RLTView::presetName() const
{
    QString reference = RecordingPage::presetName();
    while (isBilevel(m_data.GetDeviceType()) && reference.endsWith(' '))
        reference.chop(1);
    return reference;
}

void Page_RLTView::recordingChanged()
{
    if (m_recording)
        m_lastCounter.reset();
    m_hasLostData = false;
    showStatus();
}

void Page_RLTView::WriteBlock(const RecordedBlock &bytes)
{
    record([&](Recording &recording) {
        if (!recording.start().isSet())
            recording.setStart(Clock::now() + m_clockOffset);
        recording.append(bytes);
    });
}

// What is shown

QString Page_RLTView::statusText() const
{
    if (m_hasLostData)
        return text(Txt::LossOfData);
    if (m_recording)
        return text(Txt::RecordingOf) + m_recording->name() + text(Txt::OnDiskInProcess);
    return text(isBilevel(m_data.GetDeviceType()) ? Txt::PolygraphIdleBilevel : Txt::PolygraphIdle);
}

void Page_RLTView::showStatus()
{
    QString line;
    if (const int seconds = m_recording ? m_recording->seconds() : 0; seconds > 0)
        line = text(Txt::StartTime) + m_recording->start().Format(" : %H:%M:%S - ") +
               text(Txt::AcquisitionDuration) +
               formatText(QStringLiteral(" : %d:%02d:%02d"), seconds / 3600, seconds / 60 % 60, seconds % 60);
    m_status->setText(m_showsStatusText ? line + "  " + statusText() : line);
}

void Page_RLTView::resizeEvent(QResizeEvent *)
{
    m_status->setGeometry(look::margin, look::gap, width() - 2 * look::margin - 1, look::controlHeight);
}

void Page_RLTView::paintEvent(QPaintEvent *event)
{
    RecordingPage::paintEvent(event);
    QPainter painter(this);
    paintPlotGround(painter, m_status->geometry());
    const int top = m_status->geometry().bottom() + look::gap;
    paintPolygraph(painter, drawingArea().adjusted(look::margin, top, -look::margin, 0), m_blocks,
                   m_data.GetDeviceType());
}
