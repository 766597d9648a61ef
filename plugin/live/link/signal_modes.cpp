#include "plugin/live/link/live_worker.h"

using namespace std::chrono_literals;

// The worker's modes for the polygraph and the sampling page.

void LiveWorker::run(RealTimeBuffer &)
{
    releaseKey();
    RealTimeBlock block;
    if (m_protocol.Read10secondRealTimeBuffer(block.bytes))
        post(std::move(block));
    m_worker.wait(200ms);
}

/// The link sets the pace.
void LiveWorker::run(SamplePolling &)
{
    releaseKey();
    PolledSample sample;
    m_protocol.ReadADCSamples(sample.bytes);
    post(std::move(sample));
}

/// The device sets the pace.
void LiveWorker::run(Streaming &streaming)
{
    if (m_streamRate != streaming.framesPerSecond) {
        endStream();
        releaseKey();
        m_streamRate = streaming.framesPerSecond; // the device may begin although its answer is lost
        m_protocol.StartStreaming(streaming.framesPerSecond);
    }
    post(StreamedFrame{m_protocol.ReadChannelSample()});
}

void LiveWorker::endStream()
{
    if (!m_streamRate)
        return;
    m_protocol.StopStreaming();
    m_streamRate.reset();
}

/// Once only: who waits for the end of a connection does not wait for a silent device again and again.
void LiveWorker::tryToEndStream()
{
    if (!std::exchange(m_streamRate, {}))
        return;
    try {
        m_protocol.SetSpecificTryCount(1);
        m_protocol.StopStreaming();
    } catch (const std::exception &) {
        // The link does not allow it.
    }
}
