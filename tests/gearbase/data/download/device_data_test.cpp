#include "tests/support/plain_device.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/simulation/memory_image.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

namespace
{

const CMyOleDateTime evening(2024, 3, 5, 22, 0, 0);
const COxChanProperties saturation{"SPO", 3, CMyOleDateTimeSpan(0.5), 4000, 0xFFFF, 2, false, {1, 2}};

PlainDeviceData download(const CMyOleDateTime &date, std::initializer_list<PlainSession> sessions = {})
{
    PlainDeviceData data;
    data.SetDeviceType(DeviceType::Auto2700);
    data.SetSerialNumber("K2700-0042");
    data.SetDateTimeDownload(date);
    data.SetSoftwareVersion("VER: S010203");
    data.SetRawData("memory");
    for (const PlainSession &session : sessions)
        data.AddSession(std::make_unique<PlainSession>(session));
    return data;
}

CMyOleDateTime night(int number)
{
    return evening + CMyOleDateTimeSpan(number);
}

class DeviceData : public testing::Test
{
protected:
    TestHome m_home;
};

} // namespace

TEST_F(DeviceData, SurvivesItsFile)
{
    for (const bool withIndex : {false, true}) {
        SCOPED_TRACE(withIndex);
        PlainDeviceData data = download(evening);
        data.SetRawData(QByteArray(70000, 'm'));
        data.SetInfosPat("Martin");
        data.SetNotes(QStringLiteral("Maße größer"));
        data.SetTotalSessionsCount(131);
        data.SetDateTime1stCompliance(night(-100));
        data.SetComplianceOrigin(COMPLIANCE_ORIGIN::SdCard);
        if (withIndex)
            data.CreateOxyIndex()->AddData("240305", "220000", saturation);
        EXPECT_FALSE(data.CheckClassVersion());

        Archive written = Archive::writing(m_home.file("Martin_KV/Martin_202403060800.kv2"));
        data.Serialize(written);
        PlainDeviceData loaded = download(night(5), {PlainSession(evening, 60)});
        Archive read = Archive::reading(written.bytes(), written.fileName());
        loaded.Serialize(read);

        EXPECT_EQ(read.bytesLeft(), 0);
        EXPECT_TRUE(loaded.CheckClassVersion());
        EXPECT_TRUE(loaded.IsDocLoaded());
        EXPECT_EQ(loaded.rawData(), data.rawData());
        EXPECT_EQ(loaded.GetNotes(), data.GetNotes());
        EXPECT_EQ(loaded.GetTotalSessionsCount(), 131U);
        EXPECT_EQ(loaded.GetDateTime1stCompliance(), night(-100));
        EXPECT_EQ(loaded.GetComplianceOrigin(), COMPLIANCE_ORIGIN::SdCard);
        EXPECT_EQ(loaded.HasOxyData(), withIndex);
        // Only recordings need the folder, so only then does the file tell it.
        EXPECT_EQ(loaded.GetSourcePath(), withIndex ? m_home.file("Martin_KV") : QString());
        EXPECT_EQ(loaded.GetAlgoFileName(), withIndex ? m_home.file("Martin_KV/Martin_KV.alg") : QString());
    }
}

TEST_F(DeviceData, RefusesDamagedFiles)
{
    PlainDeviceData data = download(evening);
    data.SetRawData(QByteArray(100, 'm'));
    data.CreateOxyIndex()->AddData("240305", "220000", saturation);
    Archive written = Archive::writing(m_home.file("P_KV/P.kv2"));
    data.Serialize(written);

    const auto load = [&](const QByteArray &bytes) {
        PlainDeviceData loaded;
        Archive archive = Archive::reading(bytes, written.fileName());
        loaded.Serialize(archive);
    };
    for (qsizetype length = 0; length < written.bytes().size(); ++length)
        ASSERT_THROW(load(written.bytes().first(length)), ArchiveError) << length;
    // Any four bytes may be a count: it must not be believed.
    for (qsizetype at = 0; at + 4 <= written.bytes().size(); ++at) {
        QByteArray bytes = written.bytes();
        bytes.replace(at, 4, "\xFF\xFF\xFF\x7F");
        try {
            load(bytes);
        } catch (const ArchiveError &) {
        }
    }
}

TEST_F(DeviceData, ReadsSoftwareVersions)
{
    const struct {
        const char *version, *number;
        double value;
    } cases[] = {
        {"VER: S010203", "S010203", 1.0203}, {"XYZ: S010203", "", -1.0203},   {"VER: X010203", "X010203", 0},
        {"VER: S010", "R: S010", 1.0},       {"ver: T120000", "T120000", 12}, {"VER", "VER", 0},
    };
    for (const auto &[version, number, value] : cases) {
        PlainDeviceData data;
        data.SetSoftwareVersion(version);
        EXPECT_EQ(data.GetNumSoftwareVersion(), number) << version;
        EXPECT_NEAR(data.GetSoftVersionInDoubleFormat(), value, 1e-9) << version;
    }
}

TEST_F(DeviceData, CopiesAreIndependent)
{
    PlainDeviceData data = download(evening, {PlainSession(evening, 60), PlainSession(night(1), 60)});
    data.AddInvalidSession(std::make_unique<PlainSession>(night(2), 60));
    data.CreateOxyIndex();
    data.SetFilterBounds(night(1).GetNCDate(), night(1).GetNCDate());
    data.AppendZIList({Event()}, false);
    const PlainDeviceData copy(data);
    PlainDeviceData assigned;
    assigned.AppendZIList({Event()}, false);
    assigned = copy;
    data.ClearParsedData();

    EXPECT_EQ(data.GetSessionCount() + data.GetNotOKSessionCount(), 0);
    EXPECT_EQ(data.rawData(), "memory");
    EXPECT_EQ(copy.GetSessionCount(), 1);
    EXPECT_EQ(copy.sessions().elements().size(), 2U);
    EXPECT_EQ(copy.GetNotOKSessionCount(), 1);
    EXPECT_TRUE(copy.HasOxyData());
    EXPECT_EQ(copy.GetLastSessionNCDate(), night(1).GetNCDate());
    EXPECT_EQ(assigned.GetSessionCount(), 1);
    EXPECT_EQ(data.zones().size(), 1U);
    EXPECT_TRUE(copy.zones().empty() && assigned.zones().empty()) << "they belong to the loaded recording";
}

TEST_F(DeviceData, TheNightsInUseLieBetweenFirstUseAndDownload)
{
    const CMyOleDateTime none, lost(2001, 1, 1, 22, 0, 0), ahead = night(700);
    const CMyOleDateTimeSpan hours(0, 3, 0, 0);
    const CMyOleDateTime setUp = night(1) - CMyOleDateTimeSpan(0.5), read = night(6) - hours - hours;
    const struct {
        const char *name;
        std::vector<CMyOleDateTime> sessions;
        CMyOleDateTime firstUse, download;
        int first, last;
    } cases[] = {
        {"all", {night(0), night(9)}, night(-30), night(10), 0, 9},
        {"wrong clocks at both ends", {lost, night(0), night(9), ahead}, night(-30), night(10), 0, 9},
        {"a former patient", {night(0), night(1), night(2)}, night(1), night(3), 1, 2},
        {"first used after midnight", {night(0), night(1) + hours}, night(1) + hours, night(3), 1, 1},
        {"a nap on the day of the download", {night(0), night(5)}, none, night(5), 0, 5},
        {"tried on when set up and when read", {setUp, night(1), night(5), read}, setUp, read, 1, 5},
        {"only tried on, and a wrong clock", {lost, setUp}, setUp, night(20), 0, 0},
        {"nothing is left", {night(0), night(9)}, ahead, night(700), 0, 9},
        {"no dates to judge by", {night(0), ahead}, none, none, 0, 700},
    };
    for (const auto &expected : cases) {
        PlainDeviceData data = download(expected.download);
        data.SetDateTime1stCompliance(expected.firstUse);
        for (const CMyOleDateTime &start : expected.sessions)
            data.AddSession(std::make_unique<PlainSession>(start, 60));
        const auto nights = data.nightsInUse().value();
        EXPECT_EQ(nights.first, night(expected.first).GetNCDate()) << expected.name;
        EXPECT_EQ(nights.last, night(expected.last).GetNCDate()) << expected.name;
    }
    EXPECT_FALSE(download(evening).nightsInUse());
}

// Merging

TEST_F(DeviceData, MergesDownloadsInTheirOrder)
{
    const auto notifier = RecordingNotifier::install();
    PlainDeviceData merged = download(night(2), {PlainSession(night(0), 400), PlainSession(night(1), 400)});
    merged.SetTotalSessionsCount(120);
    merged.SetNotes("a");
    merged.SetComplianceOrigin(COMPLIANCE_ORIGIN::DirectLink);
    PlainDeviceData second = download(night(3), {PlainSession(night(1), 400), PlainSession(night(2), 400)});
    second.SetTotalSessionsCount(131);
    second.SetNotes("b");
    second.SetDateTime1stCompliance(night(-100));
    second.SetComplianceOrigin(COMPLIANCE_ORIGIN::SdCard);
    second.CreateOxyIndex();
    // The device's clock was put back by half an hour: its last session covers the end of the one before.
    const CMyOleDateTime overlapping = night(2) + CMyOleDateTimeSpan(0, 0, 370, 0);
    PlainDeviceData third = download(night(4), {PlainSession(overlapping, 500)});

    ASSERT_EQ(merged.ConcatenateWith(second, 0, 0), 0);
    merged.DisplaySessionOverlapProblem();
    EXPECT_TRUE(notifier->messages().empty());
    EXPECT_EQ(merged.GetSessionCount(), 3);
    EXPECT_EQ(merged.GetTotalSessionsCount(), 131U);
    EXPECT_EQ(merged.GetNotes(), "ab");
    EXPECT_EQ(merged.GetDateTime1stCompliance(), night(-100));
    EXPECT_EQ(merged.GetComplianceOrigin(), COMPLIANCE_ORIGIN::Merged);
    EXPECT_TRUE(merged.HasOxyData());
    EXPECT_EQ(second.GetSessionCount(), 2);

    ASSERT_EQ(merged.ConcatenateWith(third, 0, 0), 0);
    EXPECT_EQ(merged.GetSessionCount(), 3);
    EXPECT_TRUE(merged.GetSession(overlapping));
    EXPECT_FALSE(merged.GetSession(night(2)));
    EXPECT_EQ(merged.GetDateTime1stCompliance(), night(-100));
    merged.DisplaySessionOverlapProblem();
    ASSERT_EQ(notifier->messages().size(), 1U);
    EXPECT_TRUE(notifier->messages().front().contains("rejected 1 session"));

    PlainDeviceData lostItsClock = download(night(5));
    for (const unsigned number : {7U, 8U, 8U})
        lostItsClock.AddInvalidSession(
            std::make_unique<PlainSession>(CMyOleDateTime::invalid(), 100, number));
    ASSERT_EQ(merged.ConcatenateWith(lostItsClock, 0, 0), 0);
    ASSERT_EQ(merged.ConcatenateWith(PlainDeviceData(lostItsClock), 0, 0), 0);
    merged.DisplaySessionOverlapProblem();
    EXPECT_TRUE(notifier->messages().back().contains("rejected 1 session"));
    EXPECT_TRUE(
        notifier->messages().back().endsWith("\n2 session(s) without a valid date or with damaged data "
                                             "are not shown."));
    RecordingNotifier::restore();
}

TEST_F(DeviceData, RefusesForeignDownloads)
{
    PlainDeviceData data = download(night(2), {PlainSession(evening, 60)});
    PlainDeviceData otherType = download(night(3), {PlainSession(night(1), 60)}), otherDevice = otherType;
    otherType.SetDeviceType(DeviceType::Auto2730);
    otherDevice.SetSerialNumber("k2700-0042");
    for (const CKestoBaseData *other :
         {static_cast<CKestoBaseData *>(&data), static_cast<CKestoBaseData *>(&otherType),
          static_cast<CKestoBaseData *>(&otherDevice)})
        EXPECT_EQ(data.ConcatenateWith(*other, 0, 0), -1);
    EXPECT_EQ(data.GetSessionCount(), 1);
    EXPECT_EQ(data.GetDownloadDateTime(), night(2));
}

TEST_F(DeviceData, MergingCollapsesRepeatedSettings)
{
    const auto withSettings = [](const CMyOleDateTime &date,
                                 std::initializer_list<std::pair<int, int>> records) {
        PlainDeviceData data = download(date);
        for (const auto &[day, pressure] : records) {
            auto record = std::make_unique<PlainSettings>();
            record->SetDate(night(day));
            record->SetComfortPressure(static_cast<std::uint32_t>(pressure));
            data.AddSettings(std::move(record));
        }
        return data;
    };
    PlainDeviceData merged = withSettings(night(5), {{0, 40}, {2, 60}});
    merged.SetFilterBounds(night(2), night(3));
    ASSERT_EQ(merged.ConcatenateWith(withSettings(night(9), {{3, 60}, {4, 60}, {6, 40}}), 0, 0), 0);
    ASSERT_EQ(merged.GetSettingsCount(), 3);
    EXPECT_EQ(merged.GetSettings(1)->GetDate(), night(2));

    merged.SetFilterBounds(night(4).GetNCDate(), night(5).GetNCDate());
    ASSERT_EQ(merged.GetSettingsCount(), 1); // the record in force
    EXPECT_EQ(merged.GetSettings(0)->GetComfortPressure(), 60U);
    EXPECT_EQ(merged.GetSettings(1), nullptr);
}

// Stacks

TEST_F(DeviceData, ReadsTheStacksOfAnAnswer)
{
    QByteArray answer(60, '\0');
    answer.replace(0, 6, QByteArray::fromHex("010F0315081E"));  // 15 March 2021, 8:30
    answer.replace(30, 6, QByteArray::fromHex("960F0315081E")); // an error of the device or of an accessory
    answer[6] = 2;                                              // while the clock was lost
    for (int i = 0; i < 2; ++i) {
        PlainDeviceData data;
        for (int times = 0; times <= i; ++times) {
            EXPECT_TRUE(data.SetInfosErrorsFromBuffer(answer));
            EXPECT_TRUE(data.SetHHErrorsFromBuffer(answer));
            EXPECT_TRUE(data.SetAccessoriesErrorsFromBuffer(answer));
        }
        EXPECT_EQ(data.GetInfosStackString(), "011503210830");
        EXPECT_EQ(data.GetErrorsStackString(), "1501503210830");
        EXPECT_EQ(data.GetErrorsHHStackString(), "011503210830");
        EXPECT_EQ(data.GetInfosStackCount(), 2);
        EXPECT_EQ(data.GetAccessoriesErrorsStackCount(), i + 1); // this stack keeps duplicates
        EXPECT_EQ(data.GetInfoAt(0)->GetDescription(true, true),
                  "15/03/2021 - 08:30 : Mask disconnected (In 01)");
        EXPECT_EQ(data.GetErrorAt(0)->GetLabel(), "Unknown error code.");
        EXPECT_EQ(data.GetAccessoriesErrorAt(0)->GetLabel(), "SD card write protected");
    }
    PlainDeviceData data;
    EXPECT_FALSE(data.SetInfosErrorsFromBuffer(answer.first(33)));
    EXPECT_EQ(data.GetInfosStackCount(), 2);
    EXPECT_EQ(data.GetErrorsStackCount(), 0);
}

TEST_F(DeviceData, ReadsTheStacksOfAMemoryImage)
{
    DeviceDescription device;
    for (int i = 1; i <= 5; ++i)
        device.errors.push_back({i, {2024, 12, 10 + i, 23, 59, 0}});
    device.accessoryErrors = {{152, {2024, 1, 2, 3, 4, 0}}};
    PlainDeviceData data;
    data.SetRawData(MemoryImage(device).download());
    data.SortSessionFromDLD();
    EXPECT_EQ(data.GetInfosStackCount(), 0);
    EXPECT_EQ(data.GetErrorsStackString(), "011112242359"
                                           "021212242359"
                                           "031312242359"
                                           "041412242359"
                                           "051512242359");
    EXPECT_EQ(data.GetErrorsSDStackString(), "1520201240304");

    const int size = static_cast<int>(data.rawData().size());
    for (const int offset : {size - 12, size - 1, size + 1000, -5}) {
        data.LoadDeviceHHErrorsStack(offset);
        EXPECT_EQ(data.GetHHErrorsStackCount(), 0);
    }
}
