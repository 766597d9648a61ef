#include "gearbase/data/recording/signal_tools.h"

#include "gearbase/data/recording/channel.h"

#include <algorithm>
#include <cstdlib>
#include <deque>
#include <numeric>

namespace
{

bool isMissing(std::int32_t sample)
{
    return sample == 255 || sample == -1;
}

/// The highest of the last values, the latest of equal ones.
class WindowMaximum
{
public:
    explicit WindowMaximum(int length) : m_length(length) {}

    void add(int index, double value)
    {
        while (!m_candidates.empty() && m_candidates.back().value <= value)
            m_candidates.pop_back();
        m_candidates.push_back({index, value});
        if (index - m_candidates.front().index > m_length)
            m_candidates.pop_front();
    }
    void clear() { m_candidates.clear(); }
    int index() const { return m_candidates.front().index; }
    double value() const { return m_candidates.front().value; }

private:
    struct Candidate {
        int index;
        double value;
    };

    int m_length;
    std::deque<Candidate> m_candidates; ///< falling
};

/// What a signal differs from its mean over ten seconds around, sample by sample.
class Swing
{
public:
    Swing(std::span<const std::int32_t> samples, int rate) : m_samples(samples), m_half(5 * rate)
    {
        for (int i = 0; i < m_half; ++i)
            count(i, 1);
    }
    /// For each sample in turn.
    double next()
    {
        count(m_index + m_half, 1);
        count(m_index - m_half - 1, -1);
        const double sample = m_samples[static_cast<std::size_t>(m_index++)];
        return m_valid > 0 ? sample - static_cast<double>(m_sum) / m_valid : 0;
    }

private:
    void count(int index, int sign)
    {
        if (index < 0 || index >= std::ssize(m_samples) ||
            isMissing(m_samples[static_cast<std::size_t>(index)]))
            return;
        m_sum += sign * static_cast<std::int64_t>(m_samples[static_cast<std::size_t>(index)]);
        m_valid += sign;
    }

    std::span<const std::int32_t> m_samples;
    const int m_half;
    int m_index = 0, m_valid = 0;
    std::int64_t m_sum = 0;
};

/// Breaths from one rise of the signal to the next. They must stand out from its range over the last half
/// minute, and by more than one step, which is noise.
std::vector<RespiratoryFlowCycle> breathsOf(std::span<const std::int32_t> samples, int rate,
                                            int inspirationSensitivity, int expirationSensitivity)
{
    const auto threshold = [](double range, int sensitivity) {
        return std::max(range * (5 + 5 * sensitivity) / 100, 1.0);
    };
    constexpr int none = -1;
    std::vector<RespiratoryFlowCycle> breaths;
    Swing swing(samples, rate);
    WindowMaximum highest(30 * rate), lowest(30 * rate);
    int start = none, expiration = none;
    for (int i = 0; i < std::ssize(samples); ++i) {
        const double value = swing.next();
        if (isMissing(samples[static_cast<std::size_t>(i)])) {
            start = expiration = none;
            continue;
        }
        highest.add(i, value);
        lowest.add(i, -value);
        const double range = highest.value() + lowest.value();
        if (expiration == none && value < -threshold(range, expirationSensitivity)) {
            expiration = i;
        } else if (expiration != none && value > threshold(range, inspirationSensitivity)) {
            const int length = i - start;
            if (start != none && length >= rate && length <= 15 * rate)
                breaths.push_back({start, rate, length, expiration - start, i - expiration});
            start = i;
            expiration = none;
        }
    }
    return breaths;
}

/// The flow from one marked breath to the next.
struct MarkedBreath {
    int start, end;
    int amplitude;
    bool isWhole; ///< no sample is missing
    bool holdsApnoea;
};

std::vector<MarkedBreath> markedBreaths(std::span<const std::int32_t> flow,
                                        std::span<const std::int32_t> marks, int apnoeaSamples)
{
    std::vector<MarkedBreath> breaths;
    MarkedBreath current{-1, 0, 0, true, false};
    int lowest = 0, highest = 0, unmarked = 0;
    for (int i = 1; i < std::min(std::ssize(flow), std::ssize(marks)); ++i) {
        const auto at = static_cast<std::size_t>(i);
        if (marks[at] == ET3Tools::breath && marks[at - 1] != ET3Tools::breath) {
            current.end = i;
            current.amplitude = highest - lowest;
            if (current.start >= 0)
                breaths.push_back(current);
            current = {i, 0, 0, true, false};
            lowest = highest = flow[at];
        }
        unmarked = marks[at] == ET3Tools::noBreath ? unmarked + 1 : 0;
        current.holdsApnoea |= unmarked >= apnoeaSamples;
        current.isWhole &= !isMissing(flow[at]);
        lowest = std::min(lowest, flow[at]);
        highest = std::max(highest, flow[at]);
    }
    return breaths;
}

/// The usual amplitude: the mean of the last eight breaths outside events.
class UsualAmplitude
{
public:
    void add(int amplitude)
    {
        m_last.push_back(amplitude);
        if (m_last.size() > 8)
            m_last.pop_front();
    }
    bool isKnown() const { return m_last.size() >= 5; }
    double mean() const
    {
        return std::accumulate(m_last.begin(), m_last.end(), 0.0) / static_cast<double>(m_last.size());
    }

private:
    std::deque<int> m_last;
};

void addEvent(EVENT_DATA &found, std::span<std::int32_t> output, int start, int end)
{
    found.starts.push_back(start);
    found.lengths.push_back(end - start);
    std::ranges::fill(output.subspan(static_cast<std::size_t>(start), static_cast<std::size_t>(end - start)),
                      ET3Tools::inEvent);
}

} // namespace

ET3Tools::ET3Tools(const ChannelSpec &channel, std::span<const std::int32_t> samples)
    : ET3Tools(channel.rate(), samples)
{
}

ET3Tools::ET3Tools(int samplesPerSecond, std::span<const std::int32_t> samples)
    : m_rate(std::max(samplesPerSecond, 1)), m_samples(samples)
{
}

void ET3Tools::ApneaDet(std::span<const std::int32_t> breathMarks, std::span<std::int32_t> output,
                        int minimumSeconds, EVENT_DATA &found) const
{
    std::ranges::fill(output, 0);
    const int count = static_cast<int>(std::min(breathMarks.size(), m_samples.size()));
    const auto isQuiet = [&](int i) {
        const auto at = static_cast<std::size_t>(i);
        return breathMarks[at] == noBreath && !isMissing(m_samples[at]);
    };
    for (int i = 0; i < count; ++i) {
        const int start = i;
        while (i < count && isQuiet(i))
            ++i;
        if (i > start && i - start >= minimumSeconds * m_rate)
            addEvent(found, output, start, i);
    }
}

void ET3Tools::HypopneaDet(std::span<const std::int32_t> breathMarks, std::span<std::int32_t> output,
                           int minimumSeconds, int decreasePercent, int apnoeaSeconds,
                           EVENT_DATA &found) const
{
    constexpr std::size_t fewestBreaths = 2;
    const int longest = 120 * m_rate; // from then on it is the usual way of breathing
    std::ranges::fill(output, 0);
    UsualAmplitude usual;
    std::vector<MarkedBreath> shallow; // in a row
    const auto endRow = [&] {
        if (shallow.empty())
            return;
        const int start = shallow.front().start, end = shallow.back().end;
        const bool holdsApnoea = std::ranges::any_of(shallow, &MarkedBreath::holdsApnoea);
        if (!holdsApnoea && shallow.size() >= fewestBreaths && end - start >= minimumSeconds * m_rate &&
            end - start <= longest)
            addEvent(found, output, start, end);
        else if (!holdsApnoea)
            for (const MarkedBreath &breath : shallow)
                usual.add(breath.amplitude);
        shallow.clear();
    };

    for (const MarkedBreath &breath : markedBreaths(m_samples, breathMarks, apnoeaSeconds * m_rate)) {
        if (breath.isWhole && usual.isKnown() &&
            breath.amplitude * 100 <= (100 - decreasePercent) * usual.mean()) {
            shallow.push_back(breath);
            if (breath.end - shallow.front().start > longest)
                endRow();
            continue;
        }
        endRow();
        if (breath.isWhole && !breath.holdsApnoea)
            usual.add(breath.amplitude);
    }
    endRow();
}

void ET3Tools::THO_ABD_BreathDetection(int inspirationSensitivity, int expirationSensitivity,
                                       std::vector<RespiratoryFlowCycle> &cycles) const
{
    cycles = breathsOf(m_samples, m_rate, inspirationSensitivity, expirationSensitivity);
}

void ET3Tools::FlowRate(int inspirationSensitivity, int expirationSensitivity,
                        std::vector<RespiratoryFlowCycle> &cycles, std::span<std::int32_t> rates) const
{
    cycles = breathsOf(m_samples, m_rate, inspirationSensitivity, expirationSensitivity);
    std::ranges::fill(rates, 0);
    for (const RespiratoryFlowCycle &cycle : cycles)
        std::ranges::fill(
            rates.subspan(static_cast<std::size_t>(cycle.start), static_cast<std::size_t>(cycle.length)),
            cycle.rateCode());
}

int ET3Tools::PTTArousal(AROUSAL_DATA &data) const
{
    const int count = static_cast<int>(m_samples.size());
    const auto sample = [&](int i) { return m_samples[static_cast<std::size_t>(i)]; };
    WindowMaximum before(data.window);
    for (int i = 0; i < count && data.threshold > 0;) {
        before.add(i, sample(i));
        if (sample(i) > before.value() - data.threshold) {
            ++i;
            continue;
        }
        const int start = before.index(), reference = i;
        const int latest = std::min(count, start + data.window);
        int lowest = sample(i);
        for (++i; i < latest && sample(i) < lowest + data.recovery; ++i)
            lowest = std::min(lowest, sample(i));
        if (i - start >= data.minimum) {
            data.starts.push_back(start);
            data.references.push_back(reference);
            data.ends.push_back(i);
        }
        before.clear();
    }
    return static_cast<int>(data.starts.size());
}

void CalculFlowLimitation::ProcessFL()
{
    constexpr int fewestBreaths = 4;
    const auto isLimited = [&](const RespiratoryFlowCycle &cycle) {
        const int quarter = cycle.inspiration / 4;
        if (quarter == 0 || cycle.start < 0 || cycle.start + cycle.inspiration > std::ssize(m_data.flow))
            return false;
        const auto inspiration = m_data.flow.subspan(static_cast<std::size_t>(cycle.start),
                                                     static_cast<std::size_t>(cycle.inspiration));
        if (std::ranges::any_of(inspiration, isMissing))
            return false;
        const auto middle = inspiration.subspan(static_cast<std::size_t>(quarter),
                                                static_cast<std::size_t>(cycle.inspiration - 2 * quarter));
        const double rest = inspiration.front(); // a breath starts where the flow is nil
        const double peak = std::ranges::max(inspiration) - rest;
        const double mean =
            std::accumulate(middle.begin(), middle.end(), 0.0) / static_cast<double>(middle.size()) - rest;
        return peak > 0 && mean >= 0.9 * peak;
    };
    const auto &cycles = m_data.cycles;
    for (std::size_t i = 0; i < cycles.size(); ++i) {
        const std::size_t first = i;
        while (i < cycles.size() && isLimited(cycles[i]))
            ++i;
        if (i < first + fewestBreaths)
            continue;
        m_data.starts.push_back(cycles[first].start);
        m_data.ends.push_back(cycles[i - 1].start + cycles[i - 1].length);
    }
}
