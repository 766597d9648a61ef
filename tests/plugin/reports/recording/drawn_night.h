#pragma once

#include "tests/support/recorded_patient.h"
#include "tests/support/test_home.h"

/// 40 minutes whose last 10 are excluded, so that an index is twice its count. Channels and events are drawn
/// by hand; the excluded minutes hold values that would show.
struct DrawnNight : TestHome, RecordedPatient {
    explicit DrawnNight(DeviceType type = DeviceType::Auto2700, bool isPolygraphy = true,
                        const QString &without = {})
        : RecordedPatient(type, {{.blocks = 240, .channels = {{isPolygraphy ? "POS" : "FLW"}}}})
    {
        analysis->load();
        analysis->addZone(1800, 600);
        draw(without);
        addDeviceEvents();
        if (isPolygraphy)
            addScoredEvents();
    }

    /// A channel that is left out loses its samples, if it was there.
    void draw(const QString &without)
    {
        const std::pair<QString, std::vector<Drawn>> channels[] = {
            {"DET", {{0, 2400, 0}}},
            {"PRE",
             {{0, 600, 44}, {600, 1500, 100}, {1500, 1740, 200}, {1740, 1800, 255}, {1800, 2400, 250}}},
            {"LK",
             {{0, 600, 10},
              {600, 1200, 20},
              {1200, 1500, 255},
              {1500, 1700, 70},
              {1700, 1800, 40},
              {1800, 2400, 200}}},
            {"SPO", {{0, 180, 85}, {180, 300, 0}, {300, 1800, 95}, {1800, 2400, 60}}},
            {"HRT", {{0, 10, 251}, {10, 1000, 35}, {1000, 1790, 55}, {1790, 1800, 250}, {1800, 2400, 5}}},
            {"POS",
             {{0, 900, 32},
              {900, 1260, 96},
              {1260, 1440, 64},
              {1440, 1560, 150},
              {1560, 1800, 224},
              {1800, 2400, 160}}},
            {"VTI", {{0, 600, 40}, {600, 1200, 60}, {1200, 1260, 255}, {1260, 1800, 50}, {1800, 2400, 200}}},
            {"R_R",
             {{0, 30, 0},
              {30, 60, 2},
              {60, 600, 77},
              {600, 1740, 102},
              {1740, 1800, 255},
              {1800, 2400, 15}}}};
        for (const auto &[code, seconds] : channels) {
            const int key = ChannelSpec::GetChanneldefaultProps(code);
            ChannelSpec channel = key < 0 ? ChannelSpec(code, 0, 50, 25, 8, 0, RateType)
                                          : ChannelSpec::DefaultChannelMap().at(key);
            for (const Drawn &stretch : code == without ? std::vector<Drawn>() : seconds)
                channel.GetDataSignal().resize(static_cast<std::size_t>(stretch.end * channel.rate()),
                                               stretch.value);
            if (code == "LK")
                channel.GetDataResult().assign(channel.sampleCount(), 40); // the limit
            if (ChannelSpec *old = data->GetChannelMgr().GetChannel(code))
                *old = channel;
            else if (code != without)
                data->GetChannelMgr().AddChannel(channel);
        }
        data->SetModifiedFlag(true);
    }

    /// Other values for some seconds of a channel.
    void redraw(const QString &code, std::initializer_list<Drawn> seconds)
    {
        ChannelSpec &channel = *data->GetChannelMgr().GetChannel(code);
        for (const auto &[first, end, value] : seconds)
            std::fill_n(channel.GetDataSignal().begin() + first * channel.rate(),
                        (end - first) * channel.rate(), value);
        data->SetModifiedFlag(true);
    }

    /// They last `duration`, then a second more each; the first `linked` are followed by a desaturation.
    void add(int count, EventClass eventClass, EventSubClass subClass, EventOrigin origin, float start,
             float duration, int linked = 0)
    {
        for (int i = 0; i < count; ++i) {
            Event event = scoredEvent(eventClass, origin, start, duration + static_cast<float>(i));
            event.subClass = subClass;
            event.desaturation = i < linked ? DesaturationLink::With : DesaturationLink::Without;
            data->addEvents({event});
        }
    }

private:
    using Class = EventClass;
    using enum EventSubClass;

    void addDeviceEvents()
    {
        constexpr auto device = EventOrigin::Device;
        add(4, Class::Apnoea, Obstructive, device, 100, 10);
        add(1, Class::Apnoea, Mixed, device, 700, 24);
        add(3, Class::Hypopnoea, Obstructive, EventOrigin::Pc, 1600, 15);
        add(2, Class::Apnoea, Central, device, 700, 30);
        add(1, Class::Hypopnoea, Central, device, 1750, 18); // no pressure there
        add(6, Class::Snoring, None, device, 100, 5);
        add(7, Class::FlowLimitation, None, device, 700, 5);
        add(1, Class::Apnoea, MaskOff, device, 800, 10);
        add(9, Class::Apnoea, Obstructive, device, 1900, 10); // excluded
        add(14, Class::Desaturation, None, data->NoCORDIXData() ? EventOrigin::Pc : EventOrigin::Algorithm,
            400, 52);
        for (const auto &[second, isSpontaneous] :
             {std::pair{10, true}, {20, true}, {30, false}, {1900, false}}) {
            RespiratoryFlowCycle breath;
            breath.start = second;
            breath.rate = 1;
            breath.flags = isSpontaneous ? 4 : 8;
            data->m_flowCycles.push_back(breath);
        }
    }
    void addScoredEvents()
    {
        constexpr auto algorithm = EventOrigin::Algorithm, manual = EventOrigin::Manual;
        add(11, Class::Apnoea, Obstructive, algorithm, 100, 10, 2); // back, 4 cmH2O
        add(1, Class::Apnoea, Mixed, manual, 1000, 10, 1);          // left, 10 cmH2O
        add(2, Class::Apnoea, Central, algorithm, 1300, 10);        // right, 10 cmH2O
        add(3, Class::Apnoea, None, manual, 1450, 10);              // stomach, 10 cmH2O
        add(9, Class::Hypopnoea, Obstructive, algorithm, 1735, 10,
            4);                                                   // no position, 20 cmH2O until it is missing
        add(6, Class::Hypopnoea, Central, algorithm, 700, 10, 5); // back, 10 cmH2O
        add(4, Class::Hypopnoea, None, manual, 1000, 10);         // left, 10 cmH2O
        add(1, Class::Asynchrony, None, manual, 100, 70);         // 6 l/min
        add(2, Class::Asynchrony, None, manual, 1490, 20);        // 42 l/min once it is there
        data->setDetection({});
    }
};
