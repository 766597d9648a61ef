#pragma once

#include <QString>

#include <chrono>
#include <optional>
#include <vector>

/// Set points for a test of the blower, each due when the one before has been held for its time.
class SetPointProgramme
{
public:
    using Time = std::chrono::steady_clock::time_point;
    struct Step {
        int value;
        std::chrono::milliseconds hold;
    };
    /// A cycle's first value comes back as Following.
    enum class VALUE_POSITION { First, Following, Last };
    struct Due {
        int value;
        VALUE_POSITION position;
    };

    /// "v1;d1;v2;d2": values within the limits, durations of 100 to 2000 ms in hundreds. None for another
    /// text.
    static std::optional<std::vector<Step>> series(const QString &text, int lowest, int highest);
    /// From `start` towards `arrival`, never beyond it; `step` is above 0.
    static std::vector<Step> ramp(int start, int arrival, int step, std::chrono::seconds hold);

    SetPointProgramme() = default;
    /// The first value is due a second after `now`.
    SetPointProgramme(std::vector<Step> steps, bool cycles, Time now);

    void ResetProg() { *this = {}; }
    bool IsRunning() const { return !m_steps.empty() && (m_cycles || m_handedOut < m_steps.size()); }
    /// Due times follow the plan, however late the calls come.
    std::optional<Due> GetNextValue(Time now);

private:
    std::vector<Step> m_steps;
    bool m_cycles = false;
    std::size_t m_handedOut = 0;
    Time m_due;
};
