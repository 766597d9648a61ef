#pragma once

#include "gearbase/data/recording/channel_set.h"
#include "tests/support/plain_device.h"

#include <algorithm>
#include <initializer_list>
#include <tuple>
#include <vector>

/// Samples from `first` to before `end` that hold `value`.
struct Drawn {
    int first, end, value;
};

/// `count` samples of `ground` with stretches of other values; later ones cover earlier ones.
inline ChannelSpec::Samples drawn(int count, std::initializer_list<Drawn> stretches, int ground = 0)
{
    ChannelSpec::Samples samples(static_cast<std::size_t>(count), ground);
    for (const Drawn &stretch : stretches)
        std::fill(samples.begin() + stretch.first, samples.begin() + stretch.end, stretch.value);
    return samples;
}

inline void addDrawnChannel(CChannelSpecManager &recording, const QString &code, int rate,
                            ChannelSpec::Samples samples)
{
    ChannelSpec channel(code, 0, 255, rate, 8, 0, MarkerType);
    channel.GetDataSignal() = std::move(samples);
    recording.AddChannel(std::move(channel));
}

/// A data set whose channels a test draws by hand.
class DrawnRecording : public PlainDeviceData
{
public:
    using CKestoBaseData::addEvents;
    using CKestoBaseData::addRamp;
    using CKestoBaseData::FilterEventOverLap;
    using CKestoBaseData::m_cycles;
    using CKestoBaseData::m_maskOff;
    using CKestoBaseData::operator=;

    void add(const QString &code, int rate, ChannelSpec::Samples samples)
    {
        addDrawnChannel(GetChannelMgr(), code, rate, std::move(samples));
    }
};

/// What a test compares of an event: class, subclass, origin, start and duration.
using Scored = std::tuple<EventClass, EventSubClass, EventOrigin, float, float>;

inline std::vector<Scored> scored(const std::vector<Event> &events)
{
    std::vector<Scored> list;
    for (const Event &event : events)
        list.emplace_back(event.eventClass, event.subClass, event.origin, event.start, event.duration);
    return list;
}

inline Event scoredEvent(EventClass eventClass, EventOrigin origin, float start, float duration,
                         std::uint8_t channel = 0)
{
    Event event;
    event.type = EventType::Respiratory;
    event.eventClass = eventClass;
    event.origin = origin;
    event.start = start;
    event.duration = duration;
    event.displayChannel = channel;
    return event;
}
