#pragma once

#include <chrono>

/// The time of a simulated device since it was made. It passes by itself until it is held.
class DeviceTime
{
public:
    using Time = std::chrono::milliseconds;

    Time now() const
    {
        const auto passed = std::chrono::steady_clock::now() - m_start;
        return m_isHeld ? m_advanced : m_advanced + std::chrono::duration_cast<Time>(passed);
    }
    void advance(Time time) { m_advanced += time; }
    /// From then on it is the sum of all that it was advanced by.
    void hold() { m_isHeld = true; }

private:
    std::chrono::steady_clock::time_point m_start = std::chrono::steady_clock::now();
    Time m_advanced{};
    bool m_isHeld = false;
};
