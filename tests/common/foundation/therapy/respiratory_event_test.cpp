#include "common/foundation/patient/patient_analysis.h"
#include "common/foundation/therapy/respiratory_event.h"

#include <gtest/gtest.h>

namespace
{

Event event(EventClass eventClass, EventSubClass subClass = EventSubClass::None,
            DesaturationLink link = DesaturationLink::NotDetermined)
{
    Event event;
    event.eventClass = eventClass;
    event.subClass = subClass;
    event.desaturation = link;
    return event;
}

Event interval(float start, float duration, EventOrigin origin = EventOrigin::Manual)
{
    Event event;
    event.start = start;
    event.duration = duration;
    event.origin = origin;
    return event;
}

} // namespace

TEST(Event, IsNamedAndColouredByClassThenType)
{
    using enum EventSubClass;
    const auto with = DesaturationLink::With;
    Event ama = event(EventClass::None), other = ama;
    ama.type = EventType::Ama;
    other.type = EventType::Other;
    const struct {
        Event event;
        const char *label;
        QRgb colour;
        const char *brief, *detailed;
    } cases[] = {
        {event(EventClass::Apnoea, Central, with), "CNT APN d", qRgb(240, 108, 10), "Apnoea D",
         "Central apnoea D"},
        {event(EventClass::Apnoea, Mixed), "MXD APN", qRgb(150, 199, 255), "Apnoea", "Apnea mixed"},
        {event(EventClass::Hypopnoea), "HYP", qRgb(192, 192, 192), "Hypopnoea", "Hypopnoea"},
        {event(EventClass::Desaturation), "DESAT", qRgb(255, 0, 0), "Desaturation", "Desaturation"},
        {event(EventClass::MaskDisconnected), "In01", qRgb(0, 0, 0), "Mask disconnected",
         "Mask disconnected"},
        {ama, "AMA", qRgb(0, 0, 0), "AMA", "AMA"},
        {other, "other event", qRgb(128, 0, 128), "other event", "other event"},
        {event(EventClass::None), "", qRgb(0, 0, 0), "<Unknown>", "<Unknown>"},
    };
    for (const auto &expected : cases) {
        Event shown = expected.event;
        shown.UpdateData();
        EXPECT_EQ(shown.label, expected.label);
        EXPECT_EQ(shown.GetEventColor(), expected.colour) << expected.label;
        EXPECT_EQ(shown.getShortEventDescription(false), expected.brief);
        EXPECT_EQ(shown.getShortEventDescription(true), expected.detailed);
    }
}

TEST(Event, TellsItsDurationAndWhoScoredIt)
{
    const std::tuple<EventOrigin, const char *, const char *> cases[] = {
        {EventOrigin::Manual, "<Unknown> : 12 s (manu)", "MANU"},
        {EventOrigin::Pc, "<Unknown> : 12 s (pc)", "PC"},
        {EventOrigin::Device, "<Unknown> : 12 s (dev)", "DEV"},
        {EventOrigin::Algorithm, "<Unknown> : 12 s", "ALGO"}};
    for (const auto &[origin, description, name] : cases) {
        EXPECT_EQ(interval(0, 12.4F, origin).getEventDescription(false), description);
        EXPECT_EQ(interval(0, 12.4F, origin).ComputationTypeToString(), name);
    }
}

TEST(Event, CountsUnderItsBodyPosition)
{
    const struct {
        BodyPosition position;
        const char *name;
        std::vector<POSITION_FILTER> keys;
    } cases[] = {
        {BodyPosition::Back, "dos", {AllPositions, OnBack}},
        {BodyPosition::Right, "droite", {AllPositions, NotOnBack, OnRight}},
        {BodyPosition::Left, "gauche", {AllPositions, NotOnBack, OnLeft}},
        {BodyPosition::Prone, "ventre", {AllPositions, NotOnBack, Prone}},
        {BodyPosition::Standing, "debout", {AllPositions, NotOnBack, Standing}},
        {BodyPosition::Unknown, "inconnue", {AllPositions, NotOnBack, UnknownPosition}},
        {BodyPosition::None, "PS_err", {AllPositions, NotOnBack, InvalidPosition}},
    };
    for (const auto &expected : cases) {
        Event counted = interval(0, 12);
        counted.position = expected.position;
        EXPECT_EQ(counted.PositionToString(), expected.name);

        std::map<POSITION_FILTER, std::pair<int, float>> counts;
        counted.FilterAndCountbyPosition(counts);
        EXPECT_TRUE(counts.empty()) << "only prepared keys are counted";
        counts[AllPositions];
        std::array<CFloatStatPres, 9> durations;
        counted.FilterAndCountbyPosition(counts);
        counted.FilterAndCountbyPosition(durations);
        std::vector<POSITION_FILTER> countedKeys, summedKeys;
        for (const auto &[key, count] : counts)
            if (count.first == 1)
                countedKeys.push_back(key);
        for (std::size_t key = 0; key < durations.size(); ++key)
            if (durations[key].sum == 12)
                summedKeys.push_back(static_cast<POSITION_FILTER>(key));
        EXPECT_EQ(countedKeys, expected.keys) << expected.name;
        EXPECT_EQ(summedKeys, expected.keys) << expected.name;
    }
}

TEST(Event, CountsByItsLinkWithADesaturation)
{
    Event::StatisticsByKind statistics;
    Event hypopnoea = event(EventClass::Hypopnoea, EventSubClass::Obstructive, DesaturationLink::With);
    hypopnoea.FilterAndCountbyWDesat(statistics, DesaturationLink::Without);
    EXPECT_TRUE(statistics.empty());
    for (const float duration : {20.F, 10.F, 30.F}) {
        hypopnoea.duration = duration;
        hypopnoea.FilterAndCountbyWDesat(statistics, DesaturationLink::With);
    }
    auto &classes = statistics[EventType::Default];
    EXPECT_EQ(classes.size(), 2U);
    for (const EventClass key : {EventClass::Hypopnoea, EventClass::Desaturation}) {
        EXPECT_EQ(classes[key].size(), 2U);
        for (const EventSubClass subKey : {EventSubClass::Obstructive, EventSubClass::All}) {
            const CFloatStatPres &durations = classes[key][subKey];
            EXPECT_EQ(durations.minimum, 10);
            EXPECT_EQ(durations.maximum, 30);
            EXPECT_EQ(durations.sum, 60);
            EXPECT_EQ(durations.count, 3);
        }
    }
}

TEST(Event, CoversItsIntervalWithoutTheEnd)
{
    const Event first = interval(0, 10), second = interval(10, 10), across = interval(9, 2);
    EXPECT_FALSE(first.OverLap(second));
    EXPECT_TRUE(first.OverLap(across) && across.OverLap(second));
    EXPECT_FALSE(first.IsOver(10));
    EXPECT_TRUE(second.IsOver(10));

    std::uint32_t from = 0, to = 0;
    interval(0.29F, 1).GetStartEndPoint(100, from, to);
    EXPECT_EQ(from, 29U);
    EXPECT_EQ(to, 129U);
    Event early = interval(-1, 5);
    early.GetStartEndPoint(100, from, to);
    EXPECT_EQ(from, 0U);
    EXPECT_EQ(to, 400U);
    early.CheckValidity();
    EXPECT_TRUE(early == interval(0, 0));
}

TEST(PatientParameters, ManualZonesFollowTheStartOfTheAnalysedPeriod)
{
    const CMyOleDateTime recorded(2024, 1, 5, 22, 0, 0), analysed(2024, 1, 5, 22, 30, 0);
    CSLDataPatientParam parameters;
    parameters.SetZI({interval(1799, 60), interval(1800, 60), interval(5399, 60), interval(5400, 60),
                      interval(1799, 60, EventOrigin::Device)},
                     recorded);
    for (int round = 0; round < 2; ++round) { // the second time nothing is left to move
        parameters.SynchroZIWithPeriods(analysed, 3600);
        std::vector<std::pair<float, bool>> zones;
        for (const Event &zone : parameters.GetZI())
            zones.emplace_back(zone.start, zone.valid);
        EXPECT_EQ(zones, (std::vector<std::pair<float, bool>>{
                             {-1, false}, {0, true}, {3599, true}, {3600, false}, {1799, true}}));
    }
    CSLDataPatientParam same = parameters;
    same.SetZI(parameters.GetZI(), analysed + CMyOleDateTimeSpan::fromSeconds(0.4));
    EXPECT_TRUE(same == parameters);
    same.SetZI(parameters.GetZI(), analysed + CMyOleDateTimeSpan::fromSeconds(1));
    EXPECT_FALSE(same == parameters);
}
