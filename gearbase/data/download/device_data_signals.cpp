#include "common/foundation/values/device_values.h"
#include "gearbase/data/download/device_data.h"
#include "gearbase/data/recording/channel_set.h"
#include "gearbase/data/recording/desaturations.h"
#include "gearbase/data/recording/device_marks.h"
#include "gearbase/data/recording/mask_off.h"
#include "gearbase/data/recording/signal_tools.h"

#include <algorithm>
#include <array>
#include <stdexcept>

namespace
{

constexpr EventClass rampClass{19};

QLatin1StringView maskChannel(DeviceType type)
{
    return isBilevel(type) ? ChannelSpec::GetMSKDiscCH_Name() : ChannelSpec::GetNSDCH_Name();
}

bool isMaskOffPeriod(const Event &event)
{
    return event.eventClass == EventClass::MaskDisconnected && event.origin == EventOrigin::Pc;
}

/// Whether the device's command falls around the breath, as it does after a central apnoea.
bool commandEndsAround(const ChannelSpec::Samples &commands, const RespiratoryFlowCycle &breath)
{
    const std::int64_t first = std::int64_t{breath.start} - breath.length;
    const std::int64_t end = std::int64_t{breath.start} + breath.length + breath.rate;
    if (first <= breath.length || end >= std::ssize(commands))
        return false;
    bool wasSet = false;
    for (auto i = static_cast<std::size_t>(first); i < static_cast<std::size_t>(end); ++i) {
        const bool isMissing = commands[i] == CChannelSpecManager::CHANDEFVALUE || commands[i] == -1;
        const bool isSet = !isMissing && (commands[i] & CChannelSpecManager::MASQ_CMD_CYC) != 0;
        if (wasSet && !isSet && !isMissing)
            return true;
        wasSet = isSet;
    }
    return false;
}

} // namespace

ChannelSpec *CKestoBaseData::channel(const QString &code)
{
    return m_channels->GetChannel(code);
}

std::optional<int> CKestoBaseData::firmwareOf2700() const
{
    bool isNumber = false;
    const int number = m_softwareVersion.right(6).toInt(&isNumber);
    const bool isKnown = isNumber && m_deviceType == DeviceType::Auto2700 &&
                         m_softwareVersion.startsWith("VER", Qt::CaseInsensitive);
    return isKnown ? std::optional(number) : std::nullopt;
}

std::uint8_t CKestoBaseData::displayChannel(const QString &code) const
{
    return static_cast<std::uint8_t>(GetChannelIndex(code));
}

bool CKestoBaseData::BuildRespEventFromDeviceDETsignals()
{
    std::array<ChannelSpec *, 7> markers{};
    std::size_t count = SIZE_MAX;
    for (std::size_t i = 0; i < markers.size(); ++i) {
        markers[i] = channel(QStringLiteral("DT%1").arg(i));
        if (!markers[i])
            return false;
        count = std::min(count, markers[i]->sampleCount());
    }
    ChannelSpec *flow = channel(ChannelSpec::GetFlowCH_Name());
    if (!flow || !channel(ChannelSpec::GetDETCh_Name()) || !channel(ChannelSpec::GetDevEvtCH_Name()))
        return false;

    removeEvents([](const Event &event) {
        return event.IsDevOrPC() && event.eventClass != EventClass::MaskDisconnected;
    });
    m_desaturationsDetected = false;

    const auto marks = [&](std::size_t i) {
        return DeviceMarks::Samples(markers[i]->GetDataSignal()).first(count);
    };
    DeviceMarks detected{.cycleKinds = marks(0),
                         .apnoeas = marks(1),
                         .snoring = marks(2),
                         .hypopnoeas = marks(3),
                         .flowLimitation = marks(6),
                         .cycles = marks(4),
                         .ratedCycles = marks(5),
                         .mask = {},
                         .drivenBreaths = {},
                         .rate = markers[0]->rate(),
                         .isBilevel = isBilevel(m_deviceType)};
    if (const ChannelSpec *mask = m_channels->GetNSDChannel())
        detected.mask = mask->GetDataResult();
    if (const ChannelSpec *driven = channel(ChannelSpec::GetSPontCycCH_Name()))
        detected.drivenBreaths = driven->GetDataSignal();

    flow->BuildResultBuffer();
    ChannelSpec::Samples &breathMarks = flow->GetDataResult();
    for (std::size_t i = 0; i < std::min(count, breathMarks.size()); ++i)
        breathMarks[i] =
            detected.cycles[i] != 0 || detected.ratedCycles[i] != 0 ? ET3Tools::breath : ET3Tools::noBreath;

    markers[5]->BuildResultBuffer();
    m_flowCycles = detected.findRatedCycles(markers[5]->GetDataResult());
    m_cycles = detected.findCycles();
    addEvents(detected.findEvents(displayChannel(ChannelSpec::GetDevEvtCH_Name()),
                                  displayChannel(ChannelSpec::GetSNGCH_Name())));
    return !m_events.empty() && !m_flowCycles.empty() && !m_cycles.empty();
}

void CKestoBaseData::ParseIn01()
{
    constexpr int lastWholeByte = 10700; // later versions keep the state in one bit
    removeEvents(isMaskOffPeriod);
    m_maskOffDuration = CMyOleDateTimeSpan();
    m_maskOff.clear();
    ChannelSpec *mask = channel(maskChannel(m_deviceType));
    if (!mask)
        return;
    const std::int32_t stateBits = firmwareOf2700().value_or(0) > lastWholeByte ? 1 : -1;
    const ChannelSpec::Samples &states = mask->GetDataSignal();
    const std::vector<std::uint8_t> lost = FillZIBuffer(states.size(), mask->rate(), true, false);
    mask->BuildResultBuffer();
    ChannelSpec::Samples &marks = mask->GetDataResult();
    for (std::size_t i = 0; i < states.size(); ++i) {
        // The filling of lost data is also a state that automatic devices may write.
        const bool isFilled =
            states[i] == CChannelSpecManager::CHANDEFVALUE && (lost[i] || isBilevel(m_deviceType));
        if (states[i] != -1 && !isFilled)
            marks[i] = (states[i] & stateBits) != 0 ? DeviceMarks::maskOff : DeviceMarks::maskOn;
    }

    constexpr auto pause = static_cast<EventClass>(CChannelSpecManager::InvalidZone::Gap);
    std::vector<Event> pauses;
    std::ranges::copy_if(m_zones, std::back_inserter(pauses),
                         [](const Event &zone) { return zone.eventClass == pause; });
    m_maskOff = findMaskOff(marks, lost, mask->rate(), pauses);
    std::vector<Event> periods = findMaskOff(marks, lost, mask->rate(), m_zones);
    int seconds = 0; // in all of them
    for (Event &period : periods) {
        period.origin = EventOrigin::Pc;
        period.displayChannel =
            displayChannel(channel(ChannelSpec::GetLeakCH_Name()) ? QString(ChannelSpec::GetLeakCH_Name())
                                                                  : mask->GetName());
        seconds += static_cast<int>(period.duration);
    }
    addEvents(std::move(periods));
    m_maskOffDuration = CMyOleDateTimeSpan(0, 0, (seconds + 59) / 60, 0);
}

bool CKestoBaseData::isMaskOffAt(float time) const
{
    return std::ranges::any_of(m_maskOff, [&](const Event &period) { return period.IsOver(time); });
}

void CKestoBaseData::BuildRespiratoryRateSignal(int channelIndex)
{
    constexpr int highest = 50, bits = 8, order = 14;
    if (channelIndex == -1)
        return;
    const CChannelSpecManager::Channels &channels = m_channels->GetChannelList();
    if (channelIndex < 0 || channelIndex >= std::ssize(channels))
        throw std::invalid_argument("no such channel");
    const ChannelSpec &source = channels[static_cast<std::size_t>(channelIndex)];
    ChannelSpec rates(ChannelSpec::GetR_RCH_Name(), 0, highest, source.rate(), bits, order, RateType);
    rates.LoadChannelString(ChannelSpec::GetR_RCH_Name());
    rates.GetDataSignal() = source.GetDataResult();
    m_channels->AddChannel(std::move(rates));
}

void CKestoBaseData::ClassifyAPN()
{
    const ChannelSpec *commands = m_channels->GetCmdChannel(), *mask = m_channels->GetNSDChannel();
    sortEvents();
    if (!commands || !mask)
        return;
    std::size_t next = 0; // breath
    for (Event &event : m_events) {
        if (event.origin != EventOrigin::Device || event.eventClass != EventClass::Apnoea ||
            event.subClass != EventSubClass::Obstructive)
            continue;
        classifyApnoea(event, next, commands->GetDataSignal(), mask->GetDataResult());
        event.UpdateData();
    }
}

/// The breaths after the apnoea tell its kind.
void CKestoBaseData::classifyApnoea(Event &apnoea, std::size_t &next,
                                    const std::vector<std::int32_t> &commands,
                                    const std::vector<std::int32_t> &mask) const
{
    const auto secondsAfter = [&](std::size_t i) {
        return m_flowCycles[i].startTime() - apnoea.GetEventEnd();
    };
    while (true) {
        while (next < m_flowCycles.size() && secondsAfter(next) < -1)
            ++next;
        if (next >= m_flowCycles.size() || secondsAfter(next) >= 10)
            return;
        const std::size_t third = next + 2;
        if (third >= m_flowCycles.size()) {
            next = third;
            return;
        }
        const RespiratoryFlowCycle &breath = m_flowCycles[third];
        const auto sample = static_cast<std::size_t>(breath.start);
        if (sample >= mask.size() || mask[sample] != DeviceMarks::maskOff) {
            if (commandEndsAround(commands, breath)) {
                apnoea.subClass = EventSubClass::Central;
                next = third;
            }
            return;
        }
        apnoea.subClass = EventSubClass::MaskOff;
        next = third + 1;
    }
}

bool CKestoBaseData::DESatDetector(bool force, int threshold)
{
    if (!force && threshold == m_lastDesaturationThreshold)
        return true;
    m_lastDesaturationThreshold = threshold;
    const ChannelSpec *saturation = channel(ChannelSpec::GetSPOCH_Name());
    if (!saturation)
        return false;

    const EventOrigin origin = NoCORDIXData() ? EventOrigin::Pc : EventOrigin::Algorithm;
    removeEvents([&](const Event &event) { return event.IsDesaturation() && event.origin == origin; });
    m_desaturationsDetected = NoCORDIXData();
    std::vector<Event> events = findDesaturations(*saturation, threshold);
    for (Event &event : events) {
        event.origin = origin;
        event.displayChannel = displayChannel(ChannelSpec::GetSPOCH_Name());
    }
    addEvents(std::move(events));
    return true;
}

void CKestoBaseData::GetSessionRamps(std::vector<Period> &out) const
{
    for (int i = 0; i < GetSessionCount(); ++i) {
        const CKestoBaseSession &session = *m_sessions.GetAt(i);
        out.emplace_back(session.GetDateTime(), session.GetDateTime() + session.GetRampDuration());
    }
}

bool CKestoBaseData::GetPeriodsIntersection(const Period &a, const Period &b, Period &out)
{
    const CMyOleDateTime start = std::max(a.first, b.first), end = std::min(a.second, b.second);
    if (!(start < end))
        return false;
    out = {start, end};
    return true;
}

void CKestoBaseData::RampDetector()
{
    const Period recording{GetStartRecordTime(), GetEndRecordTime()};
    std::vector<Period> sessionRamps;
    GetSessionRamps(sessionRamps);
    m_ramps.clear();
    for (const Period &ramp : sessionRamps)
        if (Period part; GetPeriodsIntersection(ramp, recording, part))
            addRamp(static_cast<float>(CDM::Round((part.first - recording.first).GetTotalSeconds())),
                    static_cast<float>(CDM::Round((part.second - part.first).GetTotalSeconds())),
                    EventOrigin::Pc);
    std::ranges::stable_sort(m_ramps, {}, &Event::start);
}

void CKestoBaseData::addRamp(float start, float duration, EventOrigin origin)
{
    Event ramp;
    ramp.type = EventType::Other;
    ramp.eventClass = rampClass;
    ramp.subClass = EventSubClass{6};
    ramp.origin = origin;
    ramp.start = start;
    ramp.duration = duration;
    m_ramps.push_back(ramp);
    m_modified = true;
}
