#include "tests/support/plain_device.h"
#include "tests/support/simulation/memory_image.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

#include <functional>

namespace
{

class DeviceSessions : public testing::Test
{
protected:
    TestHome m_home;
};

DeviceDescription threeNights()
{
    DeviceDescription device;
    for (const int day : {4, 5, 6})
        device.sessions.push_back({{2024, 3, day, 22, 0, 0}, std::vector<TherapyMinute>(60)});
    device.ringWords = 0x800;
    return device;
}

CKestoBaseData::SessionRing ringOf(const MemoryImage &image)
{
    return {image.base(),
            image.ring.address,
            image.ring.words,
            image.newestSession,
            image.writePosition,
            image.sessionWords,
            76};
}

} // namespace

TEST_F(DeviceSessions, CutsTheRing)
{
    using Ring = CKestoBaseData::SessionRing;
    const struct {
        const char *name;
        std::uint32_t ringStart;
        unsigned counted;
        std::function<void(Ring &, QByteArray &)> change;
        int result, stored;
    } cases[] = {
        {"from its start", 0, 3, {}, 3, 3},
        {"wrapped inside a session", 0x700, 3, {}, 3, 3},
        {"counter below the records", 0x700, 2, {}, 2, 2},
        {"counter above the records", 0, 9, {}, 3, 3},
        {"no session ever", 0, 0, [](Ring &ring, QByteArray &) { ring.newestSession = 0; }, 0, 0},
        {"newest one outside", 0, 3,
         [](Ring &ring, QByteArray &) { ring.newestSession = ring.ringAddress + ring.ringSize + 1; }, -1, 0},
        {"newest one below the ring", 0, 3,
         [](Ring &ring, QByteArray &) { ring.newestSession = ring.ringAddress - 1; }, -1, 0},
        {"write position outside", 0, 3,
         [](Ring &ring, QByteArray &) { ring.writePosition = ring.ringAddress - 1; }, -1, 0},
        {"ring beyond the image", 0, 3, [](Ring &ring, QByteArray &) { ring.ringSize = 0xFFFFFF; }, -1, 0},
        {"ring before the image", 0, 3, [](Ring &ring, QByteArray &) { ring.imageAddress += 0x10000; }, -1,
         0},
        {"image cut short", 0, 3, [](Ring &, QByteArray &raw) { raw.truncate(500); }, -1, 0},
        {"record longer than the ring", 0, 3, [](Ring &ring, QByteArray &) { ring.recordWords = 0x8000; }, 0,
         0},
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(test.name);
        DeviceDescription device = threeNights();
        device.ringStart = test.ringStart;
        const MemoryImage image(device);
        Ring ring = ringOf(image);
        QByteArray raw = image.download();
        if (test.change)
            test.change(ring, raw);
        PlainDeviceData data;
        data.SetTotalSessionsCount(test.counted);
        data.SetRawData(raw);
        EXPECT_EQ(data.ParseSessions(ring, COMPLIANCE_ORIGIN::DirectLink), test.result);
        ASSERT_EQ(data.GetSessionCount(), test.stored);
        for (int i = 0; i < test.stored; ++i) {
            const CKestoBaseSession *session = data.GetSession(i);
            EXPECT_EQ(session->GetNumber(), test.counted - static_cast<unsigned>(test.stored - 1 - i));
            EXPECT_EQ(session->GetDateTime().GetDay(), 7 - test.stored + i);
            // Behind the record stand its minutes, six bytes each.
            EXPECT_GE(session->GetData().size(), 2 * ring.recordWords + 60 * 6);
        }
    }
}

TEST_F(DeviceSessions, KeepsWhatStandsBeforeADamagedRecord)
{
    const MemoryImage image(threeNights());
    const CKestoBaseData::SessionRing ring = ringOf(image);
    const qsizetype middle =
        76 + 2 * (image.ring.address - image.base()) + 2 * (image.sessionWords + 2 + 180);
    const qsizetype previousInNewest = 2 * (image.newestSession - image.base()) + 76 + 2 + 36;
    const struct {
        const char *name;
        qsizetype at;
    } cases[] = {
        {"its mark", middle},
        {"the mark behind it", middle + 2 + 2 * static_cast<qsizetype>(image.sessionWords)},
        {"its address", previousInNewest},
    };
    for (const auto &[name, at] : cases) {
        SCOPED_TRACE(name);
        QByteArray raw = image.download();
        raw[at] = static_cast<char>(raw[at] + 1);
        PlainDeviceData data;
        data.SetTotalSessionsCount(3);
        data.SetRawData(raw);
        EXPECT_EQ(data.ParseSessions(ring, COMPLIANCE_ORIGIN::DirectLink), 1);
        EXPECT_EQ(data.GetSessionCount(), 1);
    }
}

TEST_F(DeviceSessions, KeepsInvalidSessionsApart)
{
    const CMyOleDateTime start(2024, 3, 5, 22, 0, 0);
    PlainDeviceData data;
    for (int i = 0; i < 2; ++i) {
        for (const SESSION_STATE state :
             {SESSION_STATE::Ok, SESSION_STATE::InvalidData, SESSION_STATE::ChecksumError}) {
            auto session = std::make_unique<PlainSession>(start, 60);
            session->SetState(state);
            data.AddSession(std::move(session));
        }
    }
    data.AddSession(std::make_unique<PlainSession>(CMyOleDateTime::invalid(), 60));
    EXPECT_EQ(data.GetSessionCount(), 1);
    EXPECT_EQ(data.GetNotOKSessionCount(), 3);
    EXPECT_EQ(data.GetNotOKSession(3), nullptr);
    EXPECT_EQ(data.GetSession(1), nullptr);
    EXPECT_THROW(data.GetSession(-1), std::invalid_argument);
    EXPECT_THROW(data.GetNotOKSession(-1), std::invalid_argument);
}

TEST_F(DeviceSessions, DatesTheSettingsHistory)
{
    const struct {
        int records, dates;
        bool oldestIsSessionStart;
        int filed, reliable;
    } cases[] = {
        {3, 3, false, 3, 3}, {3, 3, true, 3, 2},      {2, 3, false, 2, 2},   {2, 3, true, 2, 2},
        {5, 2, true, 2, 1},  {12, 12, false, 10, 10}, {12, 12, true, 10, 9}, {3, 0, false, 0, 0},
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(testing::Message() << test.records << " records, " << test.dates << " dates");
        PlainDeviceData data;
        data.oldestDateIsSessionStart = test.oldestIsSessionStart;
        for (int i = 0; i < test.dates; ++i)
            data.settingsDates.push_back(CMyOleDateTime(2024, 3, 20 - i, 22, 0, 0));
        for (int i = 0; i < test.records; ++i) {
            auto record = std::make_unique<PlainSettings>();
            record->SetRampTime(static_cast<std::uint32_t>(20 - i)); // that of its day
            data.AddTempSettings(std::move(record));
        }
        data.TimeStampAndRegisterSettings();
        ASSERT_EQ(data.GetSettingsCount(), test.filed);
        int reliable = 0;
        for (int i = 0; i < test.filed; ++i) {
            const CKestoBaseSettings *record = data.GetSettings(i);
            EXPECT_EQ(record->GetDate().GetDay(), static_cast<int>(record->GetRampTime()));
            reliable += record->IsReliableTimeStamp();
        }
        EXPECT_EQ(reliable, test.reliable);
        data.TimeStampAndRegisterSettings(); // nothing new: the history stays
        EXPECT_EQ(data.GetSettingsCount(), test.filed);
    }
}
