#pragma once

#include "common/foundation/values/date_time.h"

#include <optional>
#include <span>
#include <vector>

/// The time stamps of a waveform's samples, kept as runs of evenly spaced stamps.
/// A run may begin before the end of the one before it: clocks are set back.
class WaveTimes
{
public:
    /// Milliseconds since the first day of all dates.
    using Instant = std::int64_t;

    struct Run {
        int first = 0, count = 0; // samples
        Instant start = 0;
        int stepMs = 0;
        bool enabled = true;

        int end() const { return first + count; }
        Instant at(int sample) const { return start + Instant{sample - first} * stepMs; }
        /// end() when all of them are earlier.
        int firstAtOrAfter(Instant instant) const;
        bool operator==(const Run &) const = default;
    };

    static Instant instant(const CMyOleDateTime &time);
    static Instant instant(const CMilliSecDateTime &time);
    static CMilliSecDateTime stamp(Instant instant);

    /// Joins the last run where it continues it. Throws std::invalid_argument for a negative step or count.
    void append(const CMilliSecDateTime &first, int stepMs, int count, bool enabled = true);
    void append(const CMyOleDateTime &first, int stepMs, int count, bool enabled = true);

    int size() const { return m_runs.empty() ? 0 : m_runs.back().end(); }
    /// These three throw std::invalid_argument for a sample that does not exist.
    CMilliSecDateTime at(int sample) const { return stamp(instantAt(sample)); }
    Instant instantAt(int sample) const { return runOf(sample).at(sample); }
    bool isEnabled(int sample) const { return runOf(sample).enabled; }

    /// The runs that hold a sample from `first` to before `end`.
    std::span<const Run> runs(int first, int end) const;
    /// The sample closest in time, the first of several; nothing without samples.
    std::optional<int> nearest(Instant instant) const;

    bool operator==(const WaveTimes &) const = default;

private:
    void appendRun(Instant start, int stepMs, int count, bool enabled);
    const Run &runOf(int sample) const;

    std::vector<Run> m_runs;
};
