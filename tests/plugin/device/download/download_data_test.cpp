#include "plugin/device/download/download_data.h"
#include "plugin/device/sessions/auto_session.h"
#include "plugin/device/sessions/bilevel_session.h"
#include "tests/support/simulation/memory_image.h"
#include "tests/support/simulation/session_record.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

#include <functional>
#include <numeric>

namespace
{

constexpr DeviceType allTypes[] = {DeviceType::Auto2700, DeviceType::Auto2730, DeviceType::Bilevel2710,
                                   DeviceType::Bilevel2720};
constexpr int fromLink = 1, fromCard = 3;

CMyOleDateTime dateOf(const Moment &m)
{
    return {m.year, m.month, m.day, m.hour, m.minute, m.second};
}

QString textOf(const QByteArray &bytes)
{
    return QString::fromLatin1(bytes);
}

/// Three nights; the treatment was changed before the second one.
DeviceDescription threeNights(DeviceType type)
{
    return describeNights(type, 3, {2024, 3, 7, 22, 0, 0});
}

/// A data set as it is before its download is sorted.
void identify(CKestoAutoData &data, const DeviceDescription &device)
{
    data.SetDeviceType(device.type);
    data.SetSerialNumber(textOf(device.serialNumber));
    data.SetSoftwareVersion(textOf(device.softwareVersion));
    data.SetTotalSessionsCount(
        static_cast<unsigned>(device.countedSessions.value_or(static_cast<int>(device.sessions.size()))));
}

int sort(CKestoAutoData &data, const DeviceDescription &device, const QByteArray &download)
{
    identify(data, device);
    data.SetRawData(download);
    return data.SortSessionFromDLD();
}

int sort(CKestoAutoData &data, const DeviceDescription &device, int origin = fromLink)
{
    return sort(data, device, MemoryImage(device).download(origin));
}

int setPressure(const CKestoBaseSettings *record)
{
    const auto &settings = dynamic_cast<const CKestoAutoSettings &>(*record);
    return settings.IsBilevel() ? settings.GetPairoConsPressure() : settings.GetConsPressure();
}

class DownloadData : public testing::Test
{
protected:
    TestHome m_home;
};

TEST_F(DownloadData, FindsEverythingThatTheDeviceKeeps)
{
    for (const DeviceType type : allTypes) {
        SCOPED_TRACE(static_cast<int>(type));
        DeviceDescription device = threeNights(type);
        device.countedSessions = 400;
        device.settingsStart = 1;
        device.errors = {{2, {2024, 3, 6, 1, 2, 0}}, {3, {2024, 3, 7, 1, 2, 0}}};
        device.humidifierErrors = {{1, {2024, 3, 6, 2, 2, 0}}};
        CKestoAutoData data;
        ASSERT_EQ(sort(data, device), 3);
        ASSERT_EQ(data.GetSessionCount(), 3);
        for (int i = 0; i < 3; ++i) {
            const TherapySession &described = device.sessions[static_cast<std::size_t>(i)];
            const CKestoBaseSession &session = *data.GetSession(i);
            EXPECT_EQ(session.GetNumber(), 398U + static_cast<unsigned>(i));
            EXPECT_EQ(session.GetDateTime(), dateOf(described.start));
            EXPECT_EQ(session.Get1mnBlocNumber(), described.minutes.size());
            EXPECT_EQ(session.GetDataOrigin(), COMPLIANCE_ORIGIN::DirectLink);
        }

        // The first record is only known to be as old as the first session.
        ASSERT_EQ(data.GetSettingsCount(), 2);
        EXPECT_EQ(data.GetApparentSettingsCount(), 2);
        EXPECT_EQ(setPressure(data.GetSettings(0)), 80);
        EXPECT_EQ(data.GetSettings(0)->GetDate(), dateOf(device.sessions[0].start));
        EXPECT_FALSE(data.GetSettings(0)->IsReliableTimeStamp());
        EXPECT_EQ(setPressure(data.GetSettings(1)), 90);
        EXPECT_EQ(data.GetSettings(1)->GetDate(),
                  dateOf(device.sessions[1].start) + CMyOleDateTimeSpan(0, 0, 1, 0));
        EXPECT_TRUE(data.GetSettings(1)->IsReliableTimeStamp());

        EXPECT_EQ(data.GetInventoryNumber(), "INV0000042");
        EXPECT_EQ(data.currentSettings().GetRandomCode(), "A1B2C3");
        EXPECT_EQ(data.currentSettings().GetPatientReference(), "REF00007");
        EXPECT_EQ(data.currentSettings().GetSoftwareVersion(), textOf(device.softwareVersion));
        QByteArray patient;
        data.GetInfosPat(patient);
        EXPECT_TRUE(patient.startsWith(QByteArray("\0M\0a\0r\0t\0i\0n\0", 13)));
        EXPECT_EQ(data.GetInfosStackCount(), 1);
        EXPECT_EQ(data.GetErrorsStackCount(), 2);
        EXPECT_EQ(data.GetHHErrorsStackCount(), 1);
        EXPECT_EQ(data.GetAccessoriesErrorsStackCount(), 0);

        ASSERT_TRUE(data.RunFlowHRInterpreter());
        EXPECT_EQ(data.GetFlowHR().GetSessionAt(0).GetDateTime(), dateOf(device.flow[0].start));
        ASSERT_EQ(data.GetLastFlowHR().size(), 1U);
        EXPECT_EQ(data.GetLastFlowHR()[0], dateOf(device.flow[0].start));
    }
}

TEST_F(DownloadData, ASessionSetAsideStillDatesItsChangeOfSettings)
{
    using Sessions = std::vector<TherapySession>;
    constexpr qsizetype firstMinute = 2 + SessionRecord::headerSize(false) + 2, firstMark = firstMinute + 3;
    const struct {
        const char *name;
        std::function<void(Sessions &)> spoil; ///< the third of four, which has the second change
        qsizetype damaged = -1;                ///< a byte of its record, by its highest bit
    } cases[] = {
        {"wrong sum", [](Sessions &all) { all[2].damaged = true; }},
        {"a mark too many", [](Sessions &) {}, firstMark + 30 * 6},
        {"its mark lost", [](Sessions &) {}, firstMark},
        {"its number of changes wrong", [](Sessions &) {}, 2 + 41},
        {"no date", [](Sessions &all) { all[2].start.month = 13; }},
        {"overlapped",
         [](Sessions &all) {
             all[2].start = all[1].start;
             all[2].start.hour = 23;
             all[2].start.minute = 59;
         }},
    };
    for (const auto &[name, spoil, damaged] : cases) {
        SCOPED_TRACE(name);
        DeviceDescription device = describeNights(DeviceType::Auto2700, 4, {2024, 3, 7, 22, 0, 0});
        device.formerSettings.insert(device.formerSettings.begin(), {.pressure = 70});
        device.sessions[1].minutes.front().settingsChanged = true;
        device.sessions[0].settings = device.formerSettings[0];
        device.sessions[1].settings = device.formerSettings[1];
        spoil(device.sessions);
        QByteArray download = MemoryImage(device).download();
        if (damaged >= 0) {
            const QByteArray minutes = SessionRecord(device.sessions[2], device.settings, false).minutes();
            const qsizetype at = download.indexOf(minutes) - firstMinute + damaged;
            download[at] = static_cast<char>(download[at] ^ 0x80);
        }
        CKestoAutoData data;
        ASSERT_EQ(sort(data, device, download), 4);
        EXPECT_EQ(data.GetSessionCount(), 3);
        ASSERT_EQ(data.GetSettingsCount(), 3);
        for (const auto &[session, pressure] : {std::pair{0U, 70}, {1U, 80}, {3U, 90}}) {
            const CMyOleDateTime date =
                dateOf(device.sessions[session].start) + CMyOleDateTimeSpan(0, 0, 2, 0);
            EXPECT_EQ(setPressure(data.GetSettings(date, true)), pressure);
        }
    }
}

TEST_F(DownloadData, SessionsMayWrapRoundTheRing)
{
    for (const DeviceType type : {DeviceType::Auto2700, DeviceType::Bilevel2720})
        for (const std::uint32_t wordsBeforeTheEnd : {1U, 20U, 700U}) { // in mark, header and minutes
            SCOPED_TRACE(wordsBeforeTheEnd);
            DeviceDescription device = threeNights(type);
            device.ringStart = device.ringWords - wordsBeforeTheEnd;
            CKestoAutoData data;
            EXPECT_EQ(sort(data, device), 3);
            EXPECT_EQ(data.GetSessionCount(), 3) << "their sums are right";
        }
}

TEST_F(DownloadData, DamagedPointersCostOnlyTheirPiece)
{
    const DeviceDescription device = threeNights(DeviceType::Auto2700);
    const QByteArray intact = MemoryImage(device).download();
    const auto with = [&](qsizetype at, const QByteArray &bytes) {
        return QByteArray(intact).replace(at, bytes.size(), bytes);
    };
    const QByteArray nowhere = "\xFF\xFF\xFF";
    const struct {
        const char *name;
        QByteArray download;
        int sessions, settings;
        QString inventoryNumber;
        bool flow;
    } cases[] = {
        {"nothing", {}, -1, 0, "", false},
        {"cut header", intact.first(75), -1, 0, "", false},
        {"header alone", intact.first(76), -1, 0, "", false},
        {"cut ring", intact.first(intact.size() - 0x1000), -1, 0, "", true},
        {"neither link nor card", with(0, "\x02"), -1, 0, "", false},
        {"ring elsewhere", with(7, nowhere), -1, 0, "", true},
        {"newest session elsewhere", with(13, nowhere), -1, 0, "", true},
        {"write position elsewhere", with(16, nowhere), -1, 0, "", true},
        {"erased since the last session", with(13, QByteArray(3, '\0')), 0, 0, "INV0000042", true},
        {"device data elsewhere", with(24, nowhere), 3, 2, "", true},
        // The sessions themselves tell what they ran with.
        {"settings elsewhere", with(52, nowhere), 3, 2, "INV0000042", true},
        {"newest settings behind the last", with(57, "\x02"), 3, 2, "INV0000042", true},
        {"flow elsewhere", with(58, "FFFFFF"), 3, 2, "INV0000042", false},
        {"intact", intact, 3, 2, "INV0000042", true},
    };
    for (const auto &[name, download, sessions, settings, inventoryNumber, flow] : cases) {
        SCOPED_TRACE(name);
        CKestoAutoData data;
        EXPECT_EQ(sort(data, device, download), sessions);
        EXPECT_EQ(data.GetSettingsCount(), settings);
        EXPECT_EQ(data.GetInventoryNumber(), inventoryNumber);
        EXPECT_EQ(data.RunFlowHRInterpreter(), flow);
    }
    // Whatever one byte of the header says, nothing is read outside the download.
    for (qsizetype at = 0; at < DownloadHeader::size; ++at)
        for (const char value : {'\0', '\x7F', '\xFF'}) {
            CKestoAutoData data;
            EXPECT_NO_THROW(sort(data, device, with(at, QByteArray(1, value)))) << at;
        }
}

TEST_F(DownloadData, ADamagedNightHidesNoOlderOne)
{
    for (const DeviceType type : {DeviceType::Auto2700, DeviceType::Bilevel2720}) {
        DeviceDescription device = describeNights(type, 4, {2024, 3, 7, 22, 0, 0});
        device.ringStart = device.ringWords - 60;
        for (TherapySession &session : device.sessions) // 512 words each: one byte tells their places apart
            session.minutes.resize(isBilevel(type) ? 115 : 156);
        const MemoryImage image(device);
        const QByteArray intact = image.download();
        const auto placeOf = [&](std::uint32_t address) {
            return DownloadHeader::size + 2 * static_cast<qsizetype>(address - image.base());
        };
        const qsizetype newest = placeOf(image.newestSession) + 2, address = isBilevel(type) ? 48 : 36;
        const QByteArray header = intact.mid(newest, 100);
        const qsizetype third = placeOf(isBilevel(type) ? CBrivoBilevelSession::ExtractPreviousPointer(header)
                                                        : CKestoAutoSession::ExtractPreviousPointer(header));
        const qsizetype behind = third + 2 + 2 * static_cast<qsizetype>(image.sessionWords);
        const int toSecond = intact[newest + address] ^ intact[third + 2 + address];
        std::vector<qsizetype> block(static_cast<std::size_t>(behind + 2 - third + 40));
        std::iota(block.begin(), block.end(), third - 40);
        const struct {
            const char *name;
            std::vector<qsizetype> at;
            int shown;
            int change = 0x09;
        } cases[] = {{"low byte of its address", {newest + address + 1}, 3},
                     {"middle byte", {newest + address}, 4},
                     {"middle byte, as if it were that of the second night", {newest + address}, 4, toSecond},
                     {"highest byte, which no checksum covers", {newest + address + 2}, 4},
                     {"mark of the newest", {newest - 2}, 4},
                     {"mark in front", {third}, 4},
                     {"mark behind", {behind}, 4},
                     {"both", {third, behind}, 4},
                     {"mark in front, and a minute", {third, behind + 9}, 3},
                     {"the end of the second night and the third one's header", block, 2}};
        for (const auto &[name, places, shown, change] : cases) {
            SCOPED_TRACE(name);
            QByteArray damaged = intact;
            for (const qsizetype at : places)
                damaged[at] = static_cast<char>(damaged[at] ^ change);
            CKestoAutoData data;
            sort(data, device, damaged);
            EXPECT_EQ(data.GetSessionCount(), shown);
            EXPECT_EQ(data.GetNotOKSessionCount(), 4 - shown) << "the user is told of them";
            EXPECT_EQ(data.GetSession(0)->GetNumber(), 1U);
            EXPECT_EQ(data.GetSession(0)->GetDateTime(), dateOf(device.sessions[0].start));
        }
    }
}

/// A device may only forget where they are, and names none or the next place instead.
TEST_F(DownloadData, NoErasedNightComesBack)
{
    DeviceDescription device = describeNights(DeviceType::Auto2700, 4, {2024, 3, 7, 22, 0, 0});
    device.sessions.back().minutes.resize(10);
    device.countedSessions = 5;
    for (const bool namesNextPlace : {false, true}) {
        MemoryImage memory(device);
        memory.newestSession = namesNextPlace ? memory.writePosition : 0;
        CKestoAutoData erased, usedAgain;
        EXPECT_EQ(sort(erased, device, memory.download()), 0);
        memory.storeRunning(device.sessions.back(), device.settings);
        QByteArray download = memory.download();
        EXPECT_EQ(sort(usedAgain, device, download), 1);

        const qsizetype header = DownloadHeader::size + 2 * (memory.newestSession - memory.base() + 1);
        const qsizetype lowByteOfAddress = header + 37;
        download[lowByteOfAddress] = static_cast<char>(download[lowByteOfAddress] ^ 0x09);
        CKestoAutoData damaged;
        EXPECT_EQ(sort(damaged, device, download), 1) << "nor after a wrong byte";
    }
}

/// In a full ring it has overwritten the oldest one, or only its beginning.
TEST_F(DownloadData, ASessionInProgressIsNoNight)
{
    DeviceDescription device = describeNights(DeviceType::Auto2700, 4, {2024, 3, 7, 22, 0, 0});
    const MemoryImage roomy(device);
    device.running = device.sessions.front();
    device.running->start = {2024, 3, 8, 22, 0, 0};
    device.running->minutes.resize(100);
    for (const std::uint32_t free : {0U, 10U, 334U}) {
        device.ringWords = roomy.writePosition - roomy.ring.address + free;
        CKestoAutoData data;
        EXPECT_EQ(sort(data, device), 3);
        EXPECT_EQ(data.GetSessionCount(), 3);
        EXPECT_EQ(data.GetNotOKSessionCount(), 0);
    }
}

TEST_F(DownloadData, ACardTellsTheSettingsThroughItsNewestSession)
{
    for (const DeviceType type : allTypes) {
        SCOPED_TRACE(static_cast<int>(type));
        DeviceDescription device = threeNights(type);
        device.settings.maskLeak = 0x40 | 25;
        device.settings.mode = device.settings.modeMemory = 0x24;
        CKestoAutoData data;
        ASSERT_EQ(sort(data, device, fromCard), 3);
        EXPECT_EQ(data.GetSession(0)->GetDataOrigin(), COMPLIANCE_ORIGIN::SdCard);
        const CKestoAutoSettings &settings = data.currentSettings();
        EXPECT_EQ(settings.GetDeviceType(), type);
        EXPECT_EQ(setPressure(&settings), 90);
        EXPECT_EQ(settings.GetTheoreticalMaskLeak(), 0x40 | 25);
        EXPECT_EQ(settings.GetSerialNumber(), "SIM0000123");
        EXPECT_EQ(settings.GetPatientReference(), "REF00007");
        if (settings.IsBilevel()) {
            EXPECT_EQ(settings.GetIPAP(), 150);
            continue;
        }
        EXPECT_EQ(settings.GetMaxPressure(), 160);
        // The model without an automatic mode has none, whatever its record says.
        const int mode = type == DeviceType::Auto2700 ? 0x30 : 0;
        EXPECT_EQ(settings.GetModeAutoCPAP(), mode);
        EXPECT_EQ(settings.GetAutoCPAPMemory(), mode);
    }
}

TEST_F(DownloadData, ACardTellsTheLastSettingsThatWereRecordedIntact)
{
    using Sessions = std::vector<TherapySession>;
    const struct {
        const char *name;
        std::function<void(Sessions &)> change;
        int pressure;
        int inStack = 115;   ///< in its newest entry
        bool isLost = false; ///< the record of the last one
    } cases[] = {
        {"clock put back", [](Sessions &all) { all[2].start.year = 2023; }, 115},
        {"last one damaged", [](Sessions &all) { all[2].damaged = true; }, 115},
        {"all damaged", [](Sessions &all) { all[0].damaged = all[1].damaged = all[2].damaged = true; }, 115},
        {"last one damaged, unused entry", [](Sessions &all) { all[2].damaged = true; }, 90, 0},
        {"last one damaged, erased entry", [](Sessions &all) { all[2].damaged = true; }, 90, 255},
        {"last one lost", [](Sessions &) {}, 115, 115, true}};
    for (const auto &[name, change, pressure, inStack, isLost] : cases) {
        DeviceDescription device = threeNights(DeviceType::Auto2700);
        device.sessions[1].settings = device.settings;
        device.settings.pressure = 115; // of the last night
        device.sessions[2].settings = device.settings;
        device.settings.pressure = inStack;
        change(device.sessions);
        MemoryImage memory(device);
        if (isLost)
            memory.clear({memory.newestSession, memory.sessionWords + 2});
        CKestoAutoData data;
        ASSERT_EQ(sort(data, device, memory.download(fromCard)), isLost ? 2 : 3) << name;
        EXPECT_EQ(data.currentSettings().GetConsPressure(), pressure) << name;
    }
}

TEST_F(DownloadData, ComesBackFromItsFile)
{
    struct Case {
        const char *name;
        DeviceType type;
        int stackEntries;
        std::uint32_t ringStart;
    };
    // The newest session of the last one begins 20 words before the end of the ring.
    for (const auto &[name, type, stackEntries, ringStart] :
         {Case{"bilevel", DeviceType::Bilevel2710, 2, 0}, Case{"auto", DeviceType::Auto2700, 2, 0},
          Case{"without settings stack", DeviceType::Auto2700, 0, 0},
          Case{"without settings stack, wrapped", DeviceType::Auto2730, 0, 0x4000 - 20}}) {
        SCOPED_TRACE(name);
        DeviceDescription device = threeNights(type);
        if (ringStart != 0)
            device.sessions.erase(device.sessions.begin(), device.sessions.end() - 1);
        device.ringStart = ringStart;
        device.settings.maskLeak = 0x40 | 25;
        QByteArray download = MemoryImage(device).download();
        download[55] = static_cast<char>(stackEntries);

        CKestoAutoData stored;
        const auto sessions = static_cast<int>(device.sessions.size());
        ASSERT_EQ(sort(stored, device, download), sessions);
        ASSERT_TRUE(
            stored.currentSettings().SetSettings(configurationBlock(device.settings, isBilevel(type))));
        Archive out = Archive::writing("x.kv2");
        stored.Serialize(out);

        CKestoAutoData loaded;
        Archive in = Archive::reading(out.bytes(), "x.kv2");
        loaded.Serialize(in);
        EXPECT_EQ(in.bytesLeft(), 0);
        EXPECT_EQ(loaded.currentSettings().GetTheoreticalMaskLeak(), 0x40 | 25);
        EXPECT_EQ(setPressure(&loaded.currentSettings()), 90);
        EXPECT_EQ(loaded.SortSessionFromDLD(), sessions);
        EXPECT_EQ(loaded.currentSettings().GetTheoreticalMaskLeak(), 0x40 | 25);
        EXPECT_EQ(loaded.GetInventoryNumber(), "INV0000042");
        EXPECT_EQ(loaded.GetSettingsCount(), stored.GetSettingsCount());
    }
}

TEST_F(DownloadData, MergingKeepsEachSessionOnceAndTheNewestSettings)
{
    for (const DeviceType type : {DeviceType::Auto2700, DeviceType::Bilevel2720}) {
        SCOPED_TRACE(static_cast<int>(type));
        DeviceDescription later = threeNights(type), earlier = later;
        earlier.humidifierErrors = {{1, {2024, 3, 5, 2, 2, 0}}};
        later.humidifierErrors = {{2, {2024, 3, 6, 2, 2, 0}}, {3, {2024, 3, 7, 2, 2, 0}}};
        earlier.sessions.pop_back();
        earlier.inventoryNumber = "FORMER    ";
        earlier.softwareVersion = "VER   010800"; // updated since

        CKestoAutoData merged, first, card, second;
        identify(merged, earlier);
        merged.SetTotalSessionsCount(0);
        ASSERT_EQ(sort(first, earlier), 2);
        first.SetDateTimeDownload({2024, 3, 7, 12, 0, 0});
        first.currentSettings().SetClientNumber("earlier");
        ASSERT_EQ(sort(card, later, fromCard), 3);
        card.SetDateTimeDownload({2024, 3, 9, 12, 0, 0}); // long after it was written
        card.currentSettings().SetClientNumber("card");
        ASSERT_EQ(sort(second, later), 3);
        second.SetDateTimeDownload({2024, 3, 8, 12, 0, 0});
        second.currentSettings().SetClientNumber("later");

        ASSERT_EQ(merged.ConcatenateWith(first, 0, 3), 0);
        ASSERT_EQ(merged.ConcatenateWith(card, 1, 3), 0);
        ASSERT_EQ(merged.ConcatenateWith(second, 2, 3), 0);
        EXPECT_EQ(merged.GetSessionCount(), 3);
        EXPECT_EQ(merged.sessions().GetRejectedCount(), 0);
        EXPECT_EQ(merged.GetSettingsCount(), 2);
        EXPECT_EQ(merged.GetHHErrorsStackCount(), 3);
        EXPECT_EQ(merged.GetInventoryNumber(), "INV0000042");
        EXPECT_EQ(merged.currentSettings().GetClientNumber(), "later");
        EXPECT_EQ(merged.GetLastFlowHR().size(), 3U);

        // One of another device is refused and leaves no trace.
        CKestoAutoData foreign = second;
        foreign.SetSerialNumber("OTHER");
        foreign.SetInventoryNumber("OTHER");
        foreign.SetDateTimeDownload({2024, 3, 9, 12, 0, 0});
        EXPECT_EQ(merged.ConcatenateWith(foreign, 3, 4), -1);
        EXPECT_EQ(merged.GetSessionCount(), 3);
        EXPECT_EQ(merged.GetInventoryNumber(), "INV0000042");
        EXPECT_EQ(merged.GetSoftwareVersion(), textOf(later.softwareVersion));
        EXPECT_EQ(merged.currentSettings().GetClientNumber(), "later");
        EXPECT_EQ(merged.GetLastFlowHR().size(), 3U);
    }
}

TEST_F(DownloadData, AChangedInspiratoryPressureSurvivesAMerge)
{
    for (const auto &[inspiratory, records] : {std::pair{150, 1}, {180, 2}}) {
        DeviceDescription device = describeNights(DeviceType::Bilevel2710, 1, {2024, 3, 1, 22, 0, 0});
        CKestoAutoData merged, second;
        ASSERT_EQ(sort(merged, device), 1);
        device.sessions.front().start.day = 20;
        device.settings.inspiratory = inspiratory;
        ASSERT_EQ(sort(second, device), 1);
        second.SetDateTimeDownload({2024, 3, 21, 12, 0, 0});
        ASSERT_EQ(merged.ConcatenateWith(second, 1, 2), 0);
        EXPECT_EQ(merged.GetSettingsCount(), records) << inspiratory;
    }
}

TEST_F(DownloadData, PressureBoundsOfTheAutomaticModeInForce)
{
    DeviceDescription device = threeNights(DeviceType::Auto2700);
    device.formerSettings.front().mode = 0; // constant pressure at first
    device.sessions.front().settings = device.formerSettings.front();
    CKestoAutoData data;
    ASSERT_EQ(sort(data, device), 3);
    unsigned minimum = 0, maximum = 0;
    EXPECT_FALSE(data.GetSettingsMinMaxPressure(dateOf(device.sessions[0].start), minimum, maximum, true));
    const CMyOleDateTime lastNight = dateOf(device.sessions[2].start);
    EXPECT_FALSE(data.GetSettingsMinMaxPressure(lastNight, minimum, maximum, false));
    ASSERT_TRUE(data.GetSettingsMinMaxPressure(lastNight, minimum, maximum, true));
    EXPECT_EQ(minimum, 40U);
    EXPECT_EQ(maximum, 160U);

    for (const auto &[pressure, index] :
         {std::pair{0.0F, 0}, {30.0F, 0}, {35.0F, 1}, {40.0F, 1}, {205.0F, 18}, {300.0F, 18}})
        EXPECT_EQ(CKestoAutoData::GetTabPressureIndex(pressure), index) << pressure;
}

TEST_F(DownloadData, CurvesOfTheRunningSession)
{
    for (const auto &[type, words] :
         {std::pair{DeviceType::Auto2700, 3U * 400}, {DeviceType::Bilevel2720, 4U * 400}}) {
        DeviceDescription device = threeNights(type);
        device.running = device.sessions.front();
        device.running->minutes.resize(400);
        const MemoryImage image(device);
        const QByteArray block = "\xFE\xA1" + image.read(image.currentSession);
        CKestoAutoData data;
        data.SetDeviceType(type);
        EXPECT_EQ(data.GetSizeofSessionCurvesBuffer(block), words);
        EXPECT_EQ(data.GetSizeofSessionCurvesBuffer(block.first(49)), 0U);
    }
}

TEST_F(DownloadData, ComplianceStatisticsEndWhereTheAnswerEnds)
{
    const QByteArray answer = "@m" + QByteArray::fromHex("012C 0033 000C 5F 1E 2D 07 06 05"
                                                         "00012345 0041 0009 60 1F 2E");
    const QStringList expected{"P UT : 05:00 ** IAH : 5.1 ** IAC : 1.2",
                               "Pr : 9.5",
                               "Lk : 0.30 ** TH Lk : 0.45",
                               "*** Average on 7 days *** ",
                               "Days UT : 6",
                               "Days UT >4h : 5",
                               "DUT : 1242:45", // 74,565 minutes
                               "IAC : 0.9 ** IAH : 6.5",
                               "Pr : 9.6",
                               "Lk : 0.31 ** TH Lk : 0.46"};
    for (const auto &[size, lines] : {std::pair{25, 10}, {24, 9}, {17, 6}, {7, 0}, {0, 0}}) {
        CKestoAutoData data;
        data.SetComplianceStatistics(answer.first(size));
        std::vector<QString> found;
        data.parseComplianceStatistics(found);
        EXPECT_EQ(QStringList(found.begin(), found.end()), expected.first(lines)) << size;
    }
}

} // namespace
