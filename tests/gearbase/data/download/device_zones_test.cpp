#include "common/foundation/files/stored_file.h"
#include "tests/support/drawn_recording.h"
#include "tests/support/filed_recordings.h"
#include "tests/support/recording_notifier.h"

#include <QDir>
#include <QFile>
#include <gtest/gtest.h>

namespace
{

using InvalidZone = CChannelSpecManager::InvalidZone;
constexpr auto manual = EventOrigin::Manual, pc = EventOrigin::Pc;

Event zone(EventOrigin origin, int eventClass, float start, float end)
{
    Event event = scoredEvent(static_cast<EventClass>(eventClass), origin, start, end - start);
    event.type = CChannelSpecManager::zoneType;
    return event;
}

/// Class, start and end of the active zones.
using Zones = std::vector<std::tuple<int, float, float>>;
Zones activeZones(const DrawnRecording &recording)
{
    Zones zones;
    for (const Event &zone : recording.zones())
        if (zone.valid)
            zones.emplace_back(static_cast<int>(zone.eventClass), zone.start, zone.start + zone.duration);
    return zones;
}

} // namespace

TEST(ExcludedZones, NewZoneAmongOthers)
{
    struct Case {
        const char *name;
        std::vector<Event> before;
        Zones after; ///< a manual zone from 100 s to 110 s was added
    };
    const Case cases[] = {
        {"alone", {}, {{0, 100, 110}}},
        {"joins a manual one", {zone(manual, 0, 95, 105)}, {{0, 95, 110}}},
        {"joins two that it touches", {zone(manual, 0, 90, 100), zone(manual, 0, 110, 120)}, {{0, 90, 120}}},
        {"lies within one", {zone(manual, 0, 90, 120)}, {{0, 90, 120}}},
        {"starts behind invalid data", {zone(pc, 18, 95, 105)}, {{18, 95, 105}, {0, 105, 110}}},
        {"ends before a gap", {zone(pc, 17, 105, 200)}, {{0, 100, 105}, {17, 105, 200}}},
        {"goes on behind what was lost",
         {zone(pc, 18, 102, 104), zone(pc, 17, 106, 107)},
         {{0, 100, 102}, {18, 102, 104}, {0, 104, 106}, {17, 106, 107}, {0, 107, 110}}},
        {"hides low saturation", {zone(pc, 8, 95, 105)}, {{0, 95, 110}}},
        {"far from others",
         {zone(manual, 0, 10, 20), zone(manual, 0, 200, 210)},
         {{0, 10, 20}, {0, 100, 110}, {0, 200, 210}}},
    };
    for (const Case &c : cases) {
        DrawnRecording recording;
        recording.AppendZIList(c.before, true);
        recording.SaveZI(-1, 10, 100);
        EXPECT_EQ(activeZones(recording), c.after) << c.name;
        EXPECT_TRUE(recording.IsModified()) << c.name;
    }
}

TEST(ExcludedZones, LowSaturation)
{
    DrawnRecording recording;
    recording.add("SPO", 1, drawn(1000, {{1, 3, 45}, {100, 200, 40}, {300, 310, 30}, {305, 306, 0}}, 97));
    recording.AppendZIList({zone(pc, static_cast<int>(InvalidZone::Gap), 300, 305)}, true);
    recording.SaveZI(-1, 10, 120); // inside low saturation
    recording.SaveZI(-1, 20, 190); // overlaps it
    recording.SaveZI(-1, 10, 600);

    recording.ProcessZIDesat(true, 50);
    EXPECT_EQ(activeZones(recording),
              (Zones{{8, 1, 3}, {0, 100, 210}, {17, 300, 305}, {8, 305, 310}, {0, 600, 610}}));
    double excluded = 0;
    EXPECT_EQ(recording.GetInvalidZoneCount(excluded), 5);
    EXPECT_EQ(excluded, 2 + 110 + 5 + 5 + 10);
    const std::vector<std::uint8_t> mask = recording.FillZIBuffer(1000, 1, false, false);
    EXPECT_EQ(std::ranges::count(mask, 1), excluded);

    int index = 0;
    Event found;
    ASSERT_TRUE(recording.GetZIindex(100, index, found));
    while (recording.zones()[static_cast<std::size_t>(index)].origin != manual)
        ++index;
    recording.EraseZI(index);
    EXPECT_EQ(activeZones(recording)[1], (std::tuple{8, 100.F, 200.F})) << "it comes back";
    EXPECT_FALSE(recording.GetZIindex(250, index, found));
    EXPECT_EQ(index, -1);
    recording.EraseZI(static_cast<int>(recording.zones().size()));
    EXPECT_EQ(activeZones(recording).size(), 5u);
}

TEST(ExcludedZones, ManualZoneOutlivesLowSaturationAroundIt)
{
    DrawnRecording recording;
    recording.add("SPO", 1, drawn(300, {{100, 200, 40}}, 97));
    recording.SaveZI(-1, 10, 120);
    Event ofAnotherNight = recording.zones()[0];
    ofAnotherNight.start = 86400;
    ofAnotherNight.valid = false;
    recording.AppendZIList({ofAnotherNight}, false);
    recording.ProcessZIDesat(true, 50);
    EXPECT_EQ(activeZones(recording), (Zones{{8, 100, 200}}));
    EXPECT_EQ(recording.GetZIToStore().size(), 2u);
    recording.ProcessZIDesat(false, 0);
    EXPECT_EQ(activeZones(recording), (Zones{{0, 120, 130}}));
}

namespace
{

/// Two recordings of one night, in which a person scores events.
class ScoredNight : public testing::Test
{
protected:
    FiledRecordings filed;
    const QString path = filed.patient;
    std::shared_ptr<RecordingNotifier> notifier = RecordingNotifier::install();

    void SetUp() override
    {
        for (const CMyOleDateTime &start :
             {CMyOleDateTime(2024, 3, 5, 22, 30, 0), CMyOleDateTime(2024, 3, 6, 1, 0, 0)})
            ASSERT_TRUE(filed.file(
                {.start = start, .blocks = 12, .channels = {{"DET"}, {"SPO"}}, .desaturations = {{40, 30}}}));
    }
    void TearDown() override { RecordingNotifier::restore(); }

    /// Finds the desaturation and adds what was scored.
    std::unique_ptr<DrawnRecording> open(bool withFirst, bool withSecond)
    {
        auto recording = std::make_unique<DrawnRecording>();
        filed.periods[0].selected = withFirst;
        filed.periods[1].selected = withSecond;
        EXPECT_TRUE(filed.open(*recording));
        recording->DESatDetector(true, 3);
        recording->ReadEvtsFromDisk();
        return recording;
    }
};

const Event apnoea = scoredEvent(EventClass::Apnoea, manual, 30, 15);

} // namespace

TEST_F(ScoredNight, ScoringSurvivesReloading)
{
    const std::vector<Scored> expected{{EventClass::Apnoea, EventSubClass::None, manual, 30.F, 15.F},
                                       {EventClass::Desaturation, EventSubClass::None, pc, 39.F, 30.F}};
    const auto first = open(true, false);
    for (int mark = 0; mark < 2; ++mark) {
        first->AddandSaveEvent(apnoea);
        EXPECT_EQ(scored(first->GetAllEvents()), expected) << mark;
    }
    EXPECT_TRUE(QFile::exists(path + "/P1_KV_20240305.evts"));
    for (int pass = 0; pass < 2; ++pass) {
        const auto recording = open(true, false);
        recording->ReadEvtsFromDisk();
        EXPECT_EQ(scored(recording->GetAllEvents()), expected);
        EXPECT_EQ(recording->GetAllEvents()[0].desaturation, DesaturationLink::With);
        EXPECT_TRUE(recording->SaveEvtsToDisk());
    }
    const auto recording = open(true, false);
    recording->SetSelectedEvent(recording->GetAllEvents()[0]);
    recording->DeleteSelectedEvent();
    EXPECT_EQ(recording->GetSelectedEvent(), nullptr);
    EXPECT_EQ(open(true, false)->GetAllEvents().size(), 1u);
    EXPECT_TRUE(notifier->messages().empty());
}

TEST_F(ScoredNight, AnEventOverAnAutomaticOneTakesItsPlace)
{
    const auto recording = open(true, false);
    recording->addEvents({scoredEvent(EventClass::Hypopnoea, EventOrigin::Algorithm, 40, 20),
                          scoredEvent(EventClass::Apnoea, EventOrigin::Device, 40, 20)});
    recording->AddandSaveEvent(apnoea);
    const std::vector<Event> events = open(true, false)->GetAllEvents();
    EXPECT_EQ(recording->GetAllEvents().size(), 3U) << "what the device found stays, as the desaturation";
    EXPECT_TRUE(std::ranges::none_of(events, &Event::IsAlgo));
}

TEST_F(ScoredNight, PeriodsOfOneNightShareItsFileButNoEvents)
{
    open(false, true)->AddandSaveEvent(apnoea);
    EXPECT_EQ(open(true, false)->GetAllEvents().size(), 1u);
    EXPECT_EQ(open(false, true)->GetAllEvents().size(), 2u);
    const auto both = open(true, true);
    EXPECT_EQ(both->GetManualEventPathFileName(), path + "/P1_KV_20240305.evts");
    ASSERT_EQ(both->GetAllEvents().size(), 3u);
    EXPECT_EQ(both->GetAllEvents()[1].start, 9030) << "behind two and a half hours";
}

TEST_F(ScoredNight, DamagedFileIsKept)
{
    const QString file = path + "/P1_KV_20240305.evts";
    const auto first = open(true, false);
    first->AddandSaveEvent(apnoea);
    first->AddandSaveEvent(scoredEvent(EventClass::Hypopnoea, manual, 80, 15));
    const QByteArray damaged = readWholeFile(file).chopped(30); // the last event and a part of the one before
    writeWholeFile(file, damaged);

    const auto recording = open(true, false);
    EXPECT_EQ(notifier->messages().size(), 1u);
    EXPECT_EQ(recording->GetAllEvents().size(), 2u);
    EXPECT_EQ(readWholeFile(file), damaged);
    EXPECT_TRUE(recording->SaveEvtsToDisk());
    EXPECT_EQ(readWholeFile(file + ".bad"), damaged);
    EXPECT_EQ(open(true, false)->GetAllEvents().size(), 2u);

    Archive foreign = Archive::writing(file);
    QString otherMark = "OTHER_SCORING;5;";
    foreign &otherMark;
    writeWholeFile(file, foreign.bytes());
    EXPECT_TRUE(open(true, false)->SaveEvtsToDisk());
    EXPECT_EQ(readWholeFile(file + ".bad2"), foreign.bytes());
}

TEST_F(ScoredNight, AnOlderFileGoesByItsDesaturationsAndNotByThePatientsLastAnalysis)
{
    AlgoAdvParameters last;
    last.setDesatValue(5);
    ASSERT_TRUE(last.SaveInFile(path + "/P1_KV.alg"));
    for (const EventOrigin origin : {EventOrigin::Algorithm, manual}) {
        Archive older = Archive::writing(path + "/P1_KV_20240305.evts");
        QString header = "MANU_ALGO;2;";
        Event event = scoredEvent(EventClass::Asynchrony, origin, 30, 15),
              fall = scoredEvent(EventClass::Desaturation, pc, 39, 30);
        older &header;
        event.Serialize(older);
        fall.Serialize(older);
        writeWholeFile(path + "/P1_KV_20240305.evts", older.bytes());
        const auto recording = open(true, false);
        EXPECT_EQ(recording->GetAllEvents().size(), 2U);
        EXPECT_TRUE(areScoredAlike(recording->scorings()));
        ASSERT_EQ(recording->detection().has_value(), origin != manual);
        EXPECT_EQ(recording->detection().value_or(AlgoAdvParameters()).getDesatValue(), 3);
    }
}

TEST_F(ScoredNight, FailedWriteIsReported)
{
    const auto recording = open(true, false);
    ASSERT_TRUE(QDir().mkpath(recording->GetManualEventPathFileName() + "/in the way"));
    recording->addEvents({apnoea});
    EXPECT_FALSE(recording->SaveEvtsToDisk());
    ASSERT_EQ(notifier->messages().size(), 1u);
    EXPECT_TRUE(notifier->messages()[0].contains("P1_KV_20240305.evts"));
}

TEST_F(ScoredNight, ExportsRespiratoryEvents)
{
    const auto recording = open(false, true);
    Event hypopnoea = scoredEvent(EventClass::Hypopnoea, EventOrigin::Device, 80.25F, 15);
    hypopnoea.subClass = EventSubClass::Obstructive;
    hypopnoea.position = BodyPosition::Back;
    recording->addEvents({apnoea, hypopnoea, scoredEvent(EventClass::Snoring, manual, 50, 5)});
    recording->ExportVUREvents();

    const QByteArray bytes = readWholeFile(path + "/P1_KV_20240305_evts.txt");
    EXPECT_TRUE(bytes.startsWith("\xFF\xFE"));
    const QString table =
        QString::fromUtf16(reinterpret_cast<const char16_t *>(bytes.data()) + 1, bytes.size() / 2 - 1);
    EXPECT_EQ(table, "NOM\tDEBUT\tDUREE\tPAR\tPOS\tDES\r\n"
                     "APN\t30.0\t15.0\tMANU\tPS_err\tnon def\r\n"
                     "OBS HYP\t80.3\t15.0\tDEV\tdos\tnon def\r\n");
    EXPECT_EQ(notifier->opened(), (std::vector<QString>{path}));
}
