#include "gearbase/analysis/waveforms/waveform_window.h"

#include <algorithm>

WaveformWindow::WaveformWindow(int total, int start, int count, int cursor) : m_total(std::max(total, 0))
{
    setCount(count);
    setStart(start);
    m_cursor = std::clamp(cursor, m_start, m_start + std::max(m_count - 1, 0));
}

void WaveformWindow::setCount(int count)
{
    m_count = count > 0 ? std::min(count, m_total) : m_total;
}

void WaveformWindow::setStart(int start)
{
    m_start = std::clamp(start, 0, lastStart());
}

int WaveformWindow::existing(int sample) const
{
    return std::clamp(sample, 0, std::max(m_total - 1, 0));
}

void WaveformWindow::zoom(int count)
{
    setCount(count);
    centreOn(m_cursor);
}

void WaveformWindow::centreOn(int sample)
{
    m_cursor = existing(sample);
    setStart(m_cursor - m_count / 2);
}

void WaveformWindow::moveCursorTo(int sample)
{
    m_cursor = existing(sample);
    setStart(std::min(std::max(m_start, m_cursor - m_count + 1), m_cursor));
}

void WaveformWindow::scrollTo(int start)
{
    const int place = m_cursor - m_start;
    setStart(start);
    m_cursor = m_start + place;
}

void WaveformWindow::turnPages(int pages)
{
    const int samples = pages * std::max(m_count - 1, 1);
    setStart(m_start + samples);
    m_cursor = existing(m_cursor + samples);
}
