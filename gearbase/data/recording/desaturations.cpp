#include "gearbase/data/recording/desaturations.h"

#include "gearbase/data/recording/channel.h"
#include "gearbase/data/recording/signal_tools.h"

#include <algorithm>

namespace
{

/// Missing values take the last valid one, those in front of it the first. Empty without any.
ChannelSpec::Samples withoutGaps(ChannelSpec::Samples saturation)
{
    const auto isValid = [](std::int32_t sample) { return sample >= 1 && sample <= 100; };
    const auto first = std::ranges::find_if(saturation, isValid);
    if (first == saturation.end())
        return {};
    std::int32_t last = *first;
    for (std::int32_t &sample : saturation)
        sample = last = isValid(sample) ? sample : last;
    return saturation;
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
    const int rate = saturation.rate();
    const ChannelSpec::Samples samples = withoutGaps(saturation.GetDataSignal());
    AROUSAL_DATA found;
    found.threshold = depth;
    found.window = 300 * rate;
    found.minimum = 10 * rate;
    const int count = ET3Tools(saturation, samples).PTTArousal(found);
    const auto seconds = [&](int sample) { return static_cast<float>(sample) / static_cast<float>(rate); };
    std::vector<Event> events(static_cast<std::size_t>(count));
    for (std::size_t i = 0; Event & event : events) {
        event.type = EventType::Respiratory;
        event.eventClass = EventClass::Desaturation;
        event.start = seconds(found.starts[i]);
        event.value = seconds(found.references[i]);
        event.duration = seconds(nadir(samples, found.references[i], found.ends[i]) - found.starts[i]);
        ++i;
    }
    return events;
}
