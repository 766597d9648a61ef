#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/stored_file.h"
#include "gearbase/data/recording/recorder_channel.h"
#include "tests/support/simulation/recorder_card.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace
{

/// A channel of a card, converted into the archived form.
struct Converted {
    QTemporaryDir folder;
    RecorderCard card;
    COxyChannel channel;
    COxyChannel::BlockRange range;
    CHANNEL_RES result;

    explicit Converted(const RecordedChannel &recorded, int number) : card{.channels = {recorded}}
    {
        card.write(folder.path());
        const QString base = folder.filePath(card.folder + '/' + card.folder + '.');
        channel.SetupFromConstant(ProfileFile(base + "ini"), number);
        result = channel.CopyV2(base + recorded.code, archived(), range);
    }
    QString archived() const { return folder.filePath("archived"); }
};

} // namespace

TEST(RecorderChannel, DescribesChannelsFromTheIniFile)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("set.ini");
    writeWholeFile(path, "[Start Record]\nYear=2024\nMonth=03\nDay=05\nHour=22\nMin=30\nSec=00\n"
                         "[Chan0]\nName=FLW\nType=40\nUnit=\nFreq=5000\n"
                         "[Chan1]\nName=PRE\nFreq=25\nMax=511\n"
                         "[Chan2]\nName=HRT\nUnit=/min\n"
                         "[Chan3]\nName=DT0\n");
    ProfileFile ini(path);
    COxyChannel channel;
    ASSERT_TRUE(channel.SetupFromIniFile(ini, 0));
    EXPECT_EQ(channel.GetIniData().type, 0);
    EXPECT_EQ(channel.GetIniData().unit, "NO");
    EXPECT_EQ(channel.GetIniData().frequency, 8);
    EXPECT_TRUE(channel.GetIniData().start == CMyOleDateTime(2024, 3, 5, 22, 30, 0));
    EXPECT_FALSE(channel.SetupFromIniFile(ini, 3));
    ASSERT_TRUE(channel.SetupFromIniFile(ini, 2));
    EXPECT_EQ(ProfileFile(path).text("Chan2", "Unit"), "bpm");

    ASSERT_TRUE(channel.SetupFromConstant(ini, 1));
    EXPECT_EQ(channel.GetIniData().maximum, 511);
    EXPECT_EQ(channel.GetBlockSize(), 251);
    ini.setText("Chan1", "Name", "LK"); // another order of the sections
    ASSERT_TRUE(channel.SetupFromConstant(ini, 1));
    EXPECT_EQ(channel.GetName(), "PRE");
    EXPECT_EQ(channel.GetIniData().maximum, 255);
    EXPECT_FALSE(channel.SetupFromConstant(ini, 14));
}

TEST(RecorderChannel, FillsGapsOfTheRecorder)
{
    Converted spo({.code = "SPO", .firstBlock = 1, .missingBlocks = {3, 4}}, 4);
    ASSERT_EQ(spo.result, CHANNEL_RES::Ok);
    EXPECT_EQ(spo.range.first, 1);
    EXPECT_EQ(spo.range.last, 5);
    ASSERT_TRUE(spo.channel.FillWithDefaultblocks(1, 2));
    ASSERT_EQ(spo.channel.Load(spo.archived()), CHANNEL_RES::Ok);
    EXPECT_EQ(spo.channel.CheckChannel(spo.card.serialNumber, spo.card.date(), spo.card.time()),
              CHANNEL_RES::Ok);

    std::vector<std::int32_t> samples;
    spo.channel.CopyChannelBuffer(samples, 0, 8);
    const int expected[] = {-1, 96, 96, -1, -1, 96, -1, -1};
    ASSERT_EQ(samples.size(), 80u);
    for (std::size_t block = 0; block < 8; ++block)
        EXPECT_EQ(samples[10 * block + 5], expected[block]) << block;
}

TEST(RecorderChannel, ReadsSixteenBitsAndMarksBadBlocks)
{
    Converted wave({.code = "PLS", .badBlocks = {2}}, 6);
    ASSERT_EQ(wave.channel.Load(wave.archived()), CHANNEL_RES::Ok);
    EXPECT_EQ(wave.channel.CheckChannel(wave.card.serialNumber, wave.card.date(), wave.card.time()),
              CHANNEL_RES::BadBlocks);
    EXPECT_FALSE(wave.channel.IsInvalid());
    std::vector<std::int32_t> samples;
    wave.channel.CopyChannelBuffer(samples, 255, 6);
    ASSERT_EQ(samples.size(), 4500u);
    EXPECT_EQ(samples[20], wave.card.sample("PLS", 20 / 75.0));
    EXPECT_EQ(samples[1500], 255);
    EXPECT_EQ(samples[2249], 255);
    EXPECT_EQ(samples[2250], wave.card.sample("PLS", 30));
}

TEST(RecorderChannel, FindsFilesThatAreNotWhatTheyShouldBe)
{
    Converted flow({.code = "FLW"}, 0);
    const QByteArray good = readWholeFile(flow.archived());
    const auto changed = [&](int place) {
        QByteArray bytes = good;
        bytes[place] = static_cast<char>(bytes[place] ^ 1);
        return bytes;
    };
    const QString serial = flow.card.serialNumber, date = flow.card.date(), time = flow.card.time();
    const struct {
        const char *what;
        QByteArray bytes;
        CHANNEL_RES loaded, checked;
    } cases[] = {{"good", good, CHANNEL_RES::Ok, CHANNEL_RES::Ok},
                 {"empty", {}, CHANNEL_RES::WrongSize, CHANNEL_RES::Missing},
                 {"header alone", good.first(38), CHANNEL_RES::Ok, CHANNEL_RES::Ok},
                 {"one byte more", good + 'x', CHANNEL_RES::WrongSize, CHANNEL_RES::Missing},
                 {"version 3", changed(2), CHANNEL_RES::Incorrect, CHANNEL_RES::Missing},
                 {"separator", changed(24), CHANNEL_RES::Ok, CHANNEL_RES::NoSeparator},
                 {"serial number", changed(5), CHANNEL_RES::Ok, CHANNEL_RES::OtherSerialNumber},
                 {"time", changed(33), CHANNEL_RES::Ok, CHANNEL_RES::OtherTimestamp},
                 {"data", changed(1000), CHANNEL_RES::Ok, CHANNEL_RES::BadBlocks}};
    for (const auto &[what, bytes, loaded, checked] : cases) {
        writeWholeFile(flow.archived(), bytes);
        COxyChannel channel = flow.channel;
        EXPECT_EQ(channel.Load(flow.archived()), loaded) << what;
        EXPECT_EQ(channel.CheckChannel(serial, date, time), checked) << what;
    }
}

TEST(RecorderChannel, ComparesAFileWithWhatWasArchived)
{
    Converted flow({.code = "FLW"}, 0);
    COxyChannel channel = flow.channel;
    ASSERT_EQ(channel.Load(flow.archived()), CHANNEL_RES::Ok);
    const COxChanProperties stored = channel.properties();
    const struct {
        const char *what;
        std::function<void(COxChanProperties &)> change;
        CHANNEL_RES result;
    } cases[] = {
        {"the same", [](auto &) {}, CHANNEL_RES::Ok},
        {"invalid", [](auto &p) { p.status = 4; }, CHANNEL_RES::MarkedInvalid},
        {"duration", [](auto &p) { p.duration += CMyOleDateTimeSpan(0, 0, 0, 10); },
         CHANNEL_RES::OtherDuration},
        {"size", [](auto &p) { ++p.fileSize; }, CHANNEL_RES::OtherSize},
        {"content", [](auto &p) { ++p.checksum; }, CHANNEL_RES::OtherChecksum},
    };
    for (const auto &[what, change, result] : cases) {
        COxChanProperties properties = stored;
        change(properties);
        EXPECT_EQ(COxyChannel(flow.channel).Load(flow.archived(), properties), result) << what;
    }
    EXPECT_EQ(channel.Load(flow.folder.filePath("nowhere"), stored), CHANNEL_RES::Missing);

    COxChanProperties truncated = stored;
    truncated.truncated = true;
    ASSERT_EQ(channel.Load(flow.archived(), truncated), CHANNEL_RES::Ok);
    std::vector<std::int32_t> samples;
    channel.CopyChannelBuffer(samples, 255, channel.GetNbBlocks());
    EXPECT_EQ(samples.size(), 7u * 250);
    EXPECT_EQ(samples.back(), 255);
}
