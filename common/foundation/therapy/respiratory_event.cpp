#include "common/foundation/therapy/respiratory_event.h"

#include "common/foundation/texts/texts.h"

#include <algorithm>
#include <limits>

namespace
{

constexpr QRgb grey = qRgb(127, 127, 127);

struct Look {
    Txt label{};
    QRgb colour = 0; ///< 0: the colour stays as it is
};

Look apnoeaLook(EventSubClass subClass)
{
    switch (subClass) {
    case EventSubClass::Obstructive:
        return {Txt::OBSAPN, qRgb(79, 129, 189)};
    case EventSubClass::Central:
        return {Txt::CNTAPN, qRgb(240, 108, 10)};
    case EventSubClass::Mixed:
        return {Txt::MXDAPN, qRgb(150, 199, 255)};
    default:
        return {Txt::APN, grey};
    }
}

Look hypopnoeaLook(EventSubClass subClass)
{
    switch (subClass) {
    case EventSubClass::Obstructive:
        return {Txt::OBSHYP, qRgb(149, 179, 215)};
    case EventSubClass::Central:
        return {Txt::CNTHYP, qRgb(250, 192, 144)};
    default:
        return {Txt::HYP, qRgb(192, 192, 192)};
    }
}

/// The class decides; an event without a known class is named after its type.
Look lookOf(const Event &event)
{
    switch (event.eventClass) {
    case EventClass::Apnoea:
        return apnoeaLook(event.subClass);
    case EventClass::Hypopnoea:
        return hypopnoeaLook(event.subClass);
    case EventClass::FlowLimitation:
        return {Txt::FLRuns, qRgb(0, 230, 0)};
    case EventClass::Snoring:
        return {Txt::SNG, qRgb(255, 0, 255)};
    case EventClass::Desaturation:
        return {Txt::DESAT, qRgb(255, 0, 0)};
    case EventClass::MaskDisconnected:
        return {Txt::MaskDisconnectedLabel};
    case EventClass::Tachycardia:
        return {Txt::TA};
    case EventClass::Bradycardia:
        return {Txt::BR};
    case EventClass::Asynchrony:
        return {Txt::Asynchrony, qRgb(100, 100, 170)};
    case EventClass::OpenMouth:
        return {Txt::OpenMouth, qRgb(255, 255, 102)};
    case EventClass::None:
        break;
    }
    if (event.type == EventType::Ama)
        return {Txt::AMA};
    return event.type == EventType::Other ? Look{Txt::OtherEvent} : Look{};
}

Txt apnoeaName(EventSubClass subClass)
{
    switch (subClass) {
    case EventSubClass::Obstructive:
        return Txt::ObstructiveApnoea;
    case EventSubClass::Central:
        return Txt::CentralApnoea;
    case EventSubClass::Mixed:
        return Txt::ApneaMixed;
    default:
        return Txt::Apnoea;
    }
}

Txt hypopnoeaName(EventSubClass subClass)
{
    switch (subClass) {
    case EventSubClass::Obstructive:
        return Txt::ObstructiveHypopnoea;
    case EventSubClass::Central:
        return Txt::CentralHypopnoea;
    default:
        return Txt::Hypopnoea;
    }
}

Txt nameOf(const Event &event, bool detailed)
{
    const EventSubClass subClass = detailed ? event.subClass : EventSubClass::None;
    switch (event.eventClass) {
    case EventClass::Apnoea:
        return apnoeaName(subClass);
    case EventClass::Hypopnoea:
        return hypopnoeaName(subClass);
    case EventClass::FlowLimitation:
        return Txt::FLRuns;
    case EventClass::Snoring:
        return Txt::Snorings;
    case EventClass::Desaturation:
        return Txt::Desaturation;
    case EventClass::MaskDisconnected:
        return Txt::MaskDisconnected;
    case EventClass::Tachycardia:
        return Txt::Tachycardia;
    case EventClass::Bradycardia:
        return Txt::Bradycardia;
    case EventClass::Asynchrony:
        return Txt::Asynchrony;
    case EventClass::OpenMouth:
        return Txt::OpenMouth;
    case EventClass::None:
        break;
    }
    if (event.type == EventType::Ama)
        return Txt::AMA;
    return event.type == EventType::Other ? Txt::OtherEvent : Txt::Unknown_2083;
}

POSITION_FILTER filterOf(BodyPosition position)
{
    switch (position) {
    case BodyPosition::Back:
        return OnBack;
    case BodyPosition::Right:
        return OnRight;
    case BodyPosition::Left:
        return OnLeft;
    case BodyPosition::Prone:
        return Prone;
    case BodyPosition::Standing:
        return Standing;
    case BodyPosition::Unknown:
        return UnknownPosition;
    default:
        return InvalidPosition;
    }
}

std::uint32_t wholeSample(float sample)
{
    if (!(sample > 0))
        return 0;
    constexpr auto last = std::numeric_limits<std::uint32_t>::max();
    return sample < static_cast<float>(last) ? static_cast<std::uint32_t>(sample) : last;
}

} // namespace

void CFloatStatPres::AddValue(float value)
{
    minimum = count == 0 ? value : std::min(minimum, value);
    maximum = count == 0 ? value : std::max(maximum, value);
    sum += value;
    ++count;
}

bool Event::operator==(const Event &other) const
{
    return start == other.start && value == other.value && duration == other.duration &&
           displayChannel == other.displayChannel && type == other.type && eventClass == other.eventClass &&
           subClass == other.subClass && origin == other.origin && position == other.position &&
           desaturation == other.desaturation;
}

void Event::Serialize(Archive &archive)
{
    archive.version();
    archive &start &value &duration;
    archive &displayChannel &type &eventClass &subClass;
    archive &origin &position &desaturation;
    if (archive.isLoading())
        UpdateData();
}

void Event::UpdateData()
{
    if (type == EventType::Other)
        m_color = qRgb(128, 0, 128);
    const Look look = lookOf(*this);
    if (look.colour != 0)
        m_color = look.colour;
    label = text(look.label);
    if (desaturation == DesaturationLink::With)
        label += " d";
}

QString Event::getShortEventDescription(bool detailed) const
{
    const QString name = text(nameOf(*this, detailed));
    return desaturation == DesaturationLink::With ? name + " D" : name;
}

QString Event::getEventDescription(bool detailed) const
{
    const QString description =
        getShortEventDescription(detailed) + formatText(QStringLiteral(" : %01.0f s"), duration);
    switch (origin) {
    case EventOrigin::Manual:
        return description + ' ' + text(Txt::EventFromUser);
    case EventOrigin::Pc:
        return description + ' ' + text(Txt::EventFromPc);
    case EventOrigin::Device:
        return description + ' ' + text(Txt::EventFromDevice);
    default:
        return description;
    }
}

QString Event::DesatToString() const
{
    switch (desaturation) {
    case DesaturationLink::Without:
        return text(Txt::LinkWithoutDesaturation);
    case DesaturationLink::With:
        return text(Txt::LinkToDesaturation);
    default:
        return text(Txt::LinkNotDetermined);
    }
}

QString Event::PositionToString() const
{
    if (position == BodyPosition{7}) // a code without a name, which is no error
        return {};
    switch (position) {
    case BodyPosition::Back:
        return text(Txt::PositionBack);
    case BodyPosition::Right:
        return text(Txt::PositionRight);
    case BodyPosition::Left:
        return text(Txt::PositionLeft);
    case BodyPosition::Prone:
        return text(Txt::PositionProne);
    case BodyPosition::Standing:
        return text(Txt::PositionStanding);
    case BodyPosition::Unknown:
        return text(Txt::PositionUnknown);
    default:
        return text(Txt::PositionError);
    }
}

QString Event::ComputationTypeToString() const
{
    switch (origin) {
    case EventOrigin::Manual:
        return text(Txt::OriginManual);
    case EventOrigin::Pc:
        return text(Txt::OriginPc);
    case EventOrigin::Device:
        return text(Txt::OriginDevice);
    case EventOrigin::Algorithm:
        return text(Txt::OriginAlgorithm);
    default:
        return text(Txt::OriginUndefined);
    }
}

QString Event::GetDurationstr(const QString &pattern) const
{
    return formatText(pattern, duration);
}

bool Event::OverLap(const Event &other) const
{
    return start < other.GetEventEnd() && other.start < GetEventEnd();
}

void Event::GetStartEndPoint(int rate, std::uint32_t &first, std::uint32_t &last) const
{
    const auto samplesPerSecond = static_cast<float>(rate);
    first = wholeSample(start * samplesPerSecond);
    last = wholeSample((start + duration) * samplesPerSecond);
}

void Event::CheckValidity()
{
    if (start < 0 || duration < 0)
        start = duration = 0;
}

void Event::FilterAndCountbyPosition(std::map<POSITION_FILTER, std::pair<int, float>> &counts) const
{
    if (counts.empty())
        return;
    const POSITION_FILTER key = filterOf(position);
    ++counts[AllPositions].first;
    ++counts[key].first;
    if (key != OnBack)
        ++counts[NotOnBack].first;
}

void Event::FilterAndCountbyPosition(std::array<CFloatStatPres, 9> &durations) const
{
    const POSITION_FILTER key = filterOf(position);
    durations[AllPositions].AddValue(duration);
    durations[key].AddValue(duration);
    if (key != OnBack)
        durations[NotOnBack].AddValue(duration);
}

void Event::FilterAndCountbyWDesat(StatisticsByKind &statistics, DesaturationLink link) const
{
    if (desaturation != link)
        return;
    auto &classes = statistics[type];
    classes[eventClass][subClass].AddValue(duration);
    if (eventClass != EventClass::Apnoea && eventClass != EventClass::Hypopnoea)
        return;
    classes[EventClass::Desaturation][subClass].AddValue(duration);
    classes[EventClass::Desaturation][EventSubClass::All].AddValue(duration);
    classes[eventClass][EventSubClass::All].AddValue(duration);
}
