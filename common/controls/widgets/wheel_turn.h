#pragma once

#include <QWheelEvent>

#include <utility>

/// Adds up the parts of a notch by which touchpads and fine wheels turn, so that each event may be small.
/// What is left of a turn does not count for the other direction, nor after a pause.
class WheelTurn
{
public:
    /// How many whole steps that is: `angle` is a part of the event's, in eighths of a degree.
    int steps(const QWheelEvent &event, int angle, int stepsOfNotch = 1)
    {
        constexpr quint64 pause = 1000; // ms
        const quint64 before = std::exchange(m_time, event.timestamp());
        if ((angle > 0 && m_rest < 0) || (angle < 0 && m_rest > 0) || m_time - before > pause)
            m_rest = 0;
        m_rest += angle * stepsOfNotch;
        const int whole = m_rest / QWheelEvent::DefaultDeltasPerStep;
        m_rest %= QWheelEvent::DefaultDeltasPerStep;
        return whole;
    }

private:
    int m_rest = 0; ///< 120ths of a step
    quint64 m_time = 0;
};
