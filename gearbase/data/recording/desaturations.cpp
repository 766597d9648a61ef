#include "gearbase/data/recording/desaturations.h"

#include "gearbase/data/recording/channel.h"
#include "gearbase/data/recording/signal_tools.h"

#include <algorithm>
#include <utility>

namespace
{

/// Samples without a gap that matters, and where the first one lies in the recording.
struct Stretch {
    int start = 0;
    ChannelSpec::Samples samples;
};

/// A missing value takes the last valid one. Once `longest` of them are missing nobody knows whether it fell
/// or how, and the next valid one begins another stretch.
std::vector<Stretch> stretchesOf(const ChannelSpec::Samples &saturation, int longest)
{
    std::vector<Stretch> stretches;
    int missing = longest;
    for (int i = 0; const std::int32_t sample : saturation) {
        const bool isValid = sample >= 1 && sample <= 100;
        if (isValid && missing >= longest)
            stretches.push_back({i, {}});
        missing = isValid ? 0 : missing + 1;
        if (!stretches.empty()) {
            ChannelSpec::Samples &samples = stretches.back().samples;
            samples.push_back(isValid ? sample : samples.back());
        }
        ++i;
    }
    return stretches;
}

/// The last sample before the saturation first rises again, which it has done at `end` at the latest.
int nadir(const ChannelSpec::Samples &saturation, int reference, int end)
{
    const int last = std::min(end, static_cast<int>(saturation.size()) - 1);
    for (int i = reference + 1; i <= last; ++i)
        if (saturation[static_cast<std::size_t>(i)] > saturation[static_cast<std::size_t>(i) - 1])
            return i - 1;
    return reference;
}

} // namespace

std::vector<Event> findDesaturations(const ChannelSpec &saturation, int depth)
{
    if (depth == 0)
        return {};
    const int rate = saturation.rate(), window = 300 * rate;
    const auto seconds = [&](int sample) { return static_cast<float>(sample) / static_cast<float>(rate); };
    std::vector<Event> events;
    for (const auto &[start, samples] : stretchesOf(saturation.GetDataSignal(), window)) {
        AROUSAL_DATA found;
        found.threshold = depth;
        found.window = window;
        found.minimum = 10 * rate;
        const int count = ET3Tools(saturation, samples).PTTArousal(found);
        for (std::size_t i = 0; std::cmp_less(i, count); ++i) {
            Event &event = events.emplace_back();
            event.type = EventType::Respiratory;
            event.eventClass = EventClass::Desaturation;
            event.start = seconds(start + found.starts[i]);
            event.value = seconds(start + found.references[i]);
            event.duration = seconds(nadir(samples, found.references[i], found.ends[i]) - found.starts[i]);
        }
    }
    return events;
}
