#include "common/foundation/patient/oximetry_index.h"
#include "common/foundation/patient/patient_analysis.h"
#include "gearbase/data/card/recorder_set.h"
#include "gearbase/data/recording/channel_set.h"
#include "tests/support/simulation/recorder_card.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace
{

using Zone = std::tuple<CChannelSpecManager::InvalidZone, int, int>;
constexpr auto gap = CChannelSpecManager::InvalidZone::Gap;
constexpr auto invalidData = CChannelSpecManager::InvalidZone::InvalidData;

std::vector<Zone> zonesOf(const CChannelSpecManager &recording)
{
    std::vector<Zone> zones;
    for (const Event &zone : recording.GetIZList())
        zones.emplace_back(static_cast<CChannelSpecManager::InvalidZone>(zone.eventClass), zone.start,
                           zone.duration);
    return zones;
}

/// A patient with recordings filed from a card.
class ChannelSet : public testing::Test
{
protected:
    QTemporaryDir folder;
    CSLDataOxyIndex index;
    std::vector<CSLDataPatientAnalysisPeriod> periods;
    const QString sets = folder.filePath("P1_SDCard Data/K2700-0042");

    void file(const RecorderCard &recorded)
    {
        const QString card = folder.filePath("card"), archive = folder.filePath("archive");
        recorded.write(card);
        COxySet set(recorded.serialNumber, recorded.date(), recorded.time(), recorded.folder);
        ASSERT_TRUE(set.CopySet(card, archive, {}));
        ASSERT_TRUE(set.CheckChanFiles(archive, {}));
        ASSERT_TRUE(set.Move(archive, sets));
        ASSERT_TRUE(set.AddToIndex(index));
        QDir(card).removeRecursively();
        periods.push_back({recorded.date(), recorded.time(), true});
    }
    bool load(CChannelSpecManager &recording, const CMyOleDateTime &from = {},
              const CMyOleDateTime &to = {}) const
    {
        return recording.CreateChannels("K2700-0042", index, folder.path(), "P1", periods, from, to);
    }
};

QStringList codesOf(const CChannelSpecManager &recording)
{
    QStringList codes;
    for (const ChannelSpec &channel : recording.GetChannelList())
        codes += channel.GetName();
    return codes;
}

} // namespace

TEST_F(ChannelSet, JoinsRecordingsAndMarksWhatIsMissing)
{
    file({.blocks = 6, .channels = {{"SPO"}, {"PLS"}, {.code = "DET", .badBlocks = {3, 4}}}});
    file({.start = {2024, 3, 5, 23, 30, 0}, .blocks = 3, .channels = {{"SPO"}, {"PLS"}, {"DET"}}});
    CChannelSpecManager recording;
    ASSERT_TRUE(load(recording)) << qPrintable(recording.GetError().GetMsg());
    EXPECT_EQ(codesOf(recording), (QStringList{"DET", "SPO", "PLS", "Y17"}));
    EXPECT_EQ(recording.GetDuration(), 3630);
    EXPECT_EQ(zonesOf(recording),
              (std::vector<Zone>{{invalidData, 30, 10}, {invalidData, 40, 10}, {gap, 60, 3540}}));

    const ChannelSpec &saturation = *recording.GetChannel("SPO"), &wave = *recording.GetChannel("PLS");
    EXPECT_EQ(saturation.sampleCount(), 3630u);
    EXPECT_EQ(wave.sampleCount(), 3630u * 75);
    EXPECT_EQ(recording.GetChannel("Y17")->sampleCount(), 3630u * 25);
    EXPECT_EQ(saturation.GetDataSignalValue(59), 96);
    EXPECT_EQ(saturation.GetDataSignalValue(60), 0);
    EXPECT_EQ(wave.GetDataSignalValue(60 * 75), 255);
    EXPECT_EQ(saturation.GetDataSignalValue(3600), 96);
    EXPECT_TRUE(recording.HasSPO2());
    EXPECT_FALSE(recording.HasCORDIX());
}

TEST_F(ChannelSet, AChannelMayBeMissingInOneOfTheRecordings)
{
    file({.blocks = 6, .channels = {{"FLW"}, {"SPO"}}});
    file({.start = {2024, 3, 5, 22, 32, 0}, .blocks = 3, .channels = {{"FLW"}, {"ABD"}}});
    CChannelSpecManager recording;
    ASSERT_TRUE(load(recording)) << qPrintable(recording.GetError().GetMsg());
    EXPECT_EQ(zonesOf(recording), (std::vector<Zone>{{gap, 60, 60}}));
    const ChannelSpec &belt = *recording.GetChannel("ABD"), &saturation = *recording.GetChannel("SPO");
    ASSERT_EQ(belt.sampleCount(), 1500U);
    EXPECT_EQ(belt.GetDataSignalValue(599), -1);
    EXPECT_EQ(belt.GetDataSignalValue(600), 255);
    EXPECT_EQ(belt.GetDataSignalValue(1200), 100);
    EXPECT_EQ(saturation.GetDataSignalValue(59), 96);
    EXPECT_EQ(saturation.GetDataSignalValue(149), -1);

    file({.start = {2024, 3, 5, 22, 40, 0}, .channels = {{"FLW"}, {"DET"}}});
    EXPECT_FALSE(load(recording));
    EXPECT_EQ(recording.GetError(), Txt::StartDateAndCumulativeDurationMustBe)
        << "hours without the device's marks";
}

TEST_F(ChannelSet, ForgetsTheRecordingBefore)
{
    file({.channels = {{"FLW"}, {"SPO"}, {"POS"}}});
    file({.start = {2024, 3, 7, 22, 0, 0}, .channels = {{"FLW"}}});
    CChannelSpecManager recording;
    ASSERT_TRUE(load(recording, {2024, 3, 5, 0, 0, 0}, {2024, 3, 6, 0, 0, 0}));
    EXPECT_TRUE(recording.HasSPO2() && recording.HasCORDIX());
    ASSERT_TRUE(load(recording, {2024, 3, 7, 0, 0, 0}, {2024, 3, 7, 0, 0, 0}));
    EXPECT_EQ(codesOf(recording), QStringList{"FLW"});
    EXPECT_EQ(recording.GetChannelIndex("SPO"), -1);
    EXPECT_FALSE(recording.HasSPO2() || recording.HasCORDIX());
    EXPECT_EQ(recording.GetDuration(), 60);
}

TEST_F(ChannelSet, TellsWhyARecordingCannotBeShown)
{
    file({.channels = {{"FLW"}, {"SPO"}}});
    const QString files = sets + "/240305/223000.";
    const auto properties = [&]() -> COxChanProperties & {
        return index.GetIndex()["240305"]["223000"]["FLW"];
    };
    const struct {
        const char *what;
        std::function<void()> damage;
        Txt code;
    } cases[] = {
        {"marked invalid", [&] { properties().status = 4; }, Txt::TheChannelFileWasMarkedWithAn},
        {"another size", [&] { properties().fileSize += 2501; }, Txt::FileSizeForIsDifferentFromSize},
        {"a size beyond all memory", [&] { properties().fileSize = 0xFFFFFFFF; },
         Txt::MemoryAllocationFailureForTheChannelSpec},
        {"another channel's number", [&] { properties().index = 3; }, Txt::FileIsIncorrect},
        {"changed data", [&] { ++properties().checksum; }, Txt::ChecksumForIsDifferentFromThatComputed},
        {"a missing channel file", [&] { QFile::rename(files + "FLW", files + "x"); }, Txt::FileIsMissing},
        {"a missing description", [&] { QFile::rename(files + "ini", files + "y"); }, Txt::FileIsMissing},
        {"nothing selected", [&] { periods[0].selected = false; }, Txt::NoDataAvailable},
    };
    const COxChanProperties good = properties();
    for (const auto &[what, damage, code] : cases) {
        properties() = good;
        damage();
        CChannelSpecManager recording;
        EXPECT_FALSE(load(recording)) << what;
        EXPECT_EQ(recording.GetError(), code) << what;
        EXPECT_FALSE(recording.IsBuilt()) << what;
    }
}

TEST_F(ChannelSet, RefusesRecordingsThatOverlap)
{
    file({.channels = {{"FLW"}}});
    file({.start = {2024, 3, 5, 22, 30, 30}, .channels = {{"FLW"}}});
    CChannelSpecManager recording;
    EXPECT_FALSE(load(recording));
    EXPECT_EQ(recording.GetError(), Txt::SomeSelectedPeriodsOverlapRealTimeSignals);
}

TEST_F(ChannelSet, KeepsPointersWhileChannelsAreAdded)
{
    CChannelSpecManager recording;
    recording.AddChannel(ChannelSpec("DET", 0, 255, 25, 8, 0, MarkerType));
    const ChannelSpec *markers = recording.GetChannel("det");
    for (int i = 0; i < 100; ++i)
        recording.AddChannel(ChannelSpec("DT" + QString::number(i), 0, 255, 25, 8, 0, DetectionType));
    EXPECT_EQ(recording.GetChannel("DET"), markers);
    EXPECT_EQ(std::as_const(recording).GetChannel("det"), nullptr);
    EXPECT_EQ(recording.GetChannelIndex("DT99"), 100);
}
