#include "common/foundation/files/profile_file.h"
#include "gearbase/data/card/ram_file.h"
#include "gearbase/data/download/download_header.h"
#include "gearbase/data/download/flow_buffer.h"
#include "tests/support/damage.h"
#include "tests/support/plain_device.h"
#include "tests/support/simulation/memory_card.h"
#include "tests/support/simulation/memory_image.h"
#include "tests/support/test_home.h"

#include <QFile>
#include <gtest/gtest.h>

#include <functional>

// Every parser of foreign bytes gets good input with a few random changes. It may refuse it or make the best
// of it; the sanitizers tell whether it read or computed what it must not. KVO_FUZZ_ROUNDS sets the number of
// rounds.

namespace
{

/// Always a new file: replacing the content of an old one waits for the disk, and there are many rounds.
void write(const QString &path, const QByteArray &bytes)
{
    QFile::remove(path);
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
}

DeviceDescription smallDevice()
{
    DeviceDescription device;
    for (const int day : {4, 5, 6})
        device.sessions.push_back({{2024, 3, day, 22, 0, 0}, std::vector<TherapyMinute>(20)});
    device.flow = {{{2024, 3, 4, 22, 0, 0}, std::vector<std::uint8_t>(600, 100)},
                   {{2024, 3, 5, 22, 0, 0}, std::vector<std::uint8_t>(1200, 100)}};
    device.errors = {{3, {2024, 3, 4, 22, 0, 0}}};
    device.ringWords = device.flowWords = 0x400;
    device.ringStart = device.flowStart = 0x300;
    return device;
}

class DamagedInput : public testing::Test
{
protected:
    /// `parse` tells whether it found everything that the good input holds.
    static void repeat(const QByteArray &good, const std::function<bool(const QByteArray &)> &parse)
    {
        Random random(1);
        ASSERT_TRUE(parse(good));
        for (int round = 0; round < damageRounds(1000) && !HasFatalFailure(); ++round)
            parse(damaged(good, random));
    }

    /// Sessions, stacks and flow, as a device family cuts them out.
    static bool sortDownload(PlainDeviceData &data)
    {
        data.SetTotalSessionsCount(3);
        const int sessions = data.SortSessionFromDLD();
        EXPECT_LE(sessions, 3);
        const auto header = DownloadHeader::fromBytes(data.rawData());
        if (!header)
            return false;
        CKestoDataFlowHR flow;
        flow.InitDataFlowHR(header->imageAddress, header->flowAddress(), header->flowSize(), data.rawData(),
                            DownloadHeader::size);
        return readFlow(flow) && sessions == 3;
    }
    static bool readFlow(CKestoDataFlowHR &flow)
    {
        flow.RunFlowHRInterpreter();
        for (int i = 0; i < flow.GetFlowHR().GetSessionCount(); ++i) {
            const CKestoFlowSessionInterpreter session = flow.GetFlowHR().GetSessionAt(i);
            EXPECT_TRUE(session.GetDateTime().isValid());
            EXPECT_GE(session.GetPosOfFirstPoint(), 0);
            EXPECT_TRUE(session.GetTimeStampOfPoint(static_cast<int>(session.GetValueCount())).IsValid());
        }
        return flow.GetFlowHR().GetSessionCount() == 2;
    }

    TestHome m_home;
};

} // namespace

TEST_F(DamagedInput, OfMemoryDumps)
{
    const QString path = m_home.file("MEMORY.RAM");
    repeat(dumpFile(smallDevice()), [&](const QByteArray &bytes) {
        write(path, withRightDumpSum(bytes));
        CRAMFileLoader loader;
        PlainDeviceData data;
        return loader.OpenReadFile(path) == CRAMFileLoader::RES_LOADER::Ok &&
               loader.ControlChecksum() == CRAMFileLoader::RES_LOADER::Ok &&
               loader.LoadHeader() == CRAMFileLoader::RES_LOADER::Ok &&
               loader.LoadData(data) == CRAMFileLoader::RES_LOADER::Ok && sortDownload(data);
    });
}

TEST_F(DamagedInput, OfDownloads)
{
    repeat(MemoryImage(smallDevice()).download(), [](const QByteArray &bytes) {
        PlainDeviceData data;
        data.SetRawData(bytes);
        return sortDownload(data);
    });
}

TEST_F(DamagedInput, OfFlowAreas)
{
    const MemoryImage image(smallDevice());
    repeat(image.read(image.flow), [&](const QByteArray &bytes) {
        CKestoDataFlowHR flow;
        flow.InitDataFlowHR(image.flow.address, image.flow.address,
                            static_cast<std::uint32_t>(bytes.size() / 2), bytes, 0);
        return readFlow(flow);
    });
}

TEST_F(DamagedInput, OfDataFiles)
{
    PlainDeviceData data;
    data.SetSerialNumber("K2700-0042");
    data.SetRawData(QByteArray(200, 'm'));
    data.CreateOxyIndex()->AddData("240305", "220000",
                                   {"SPO", 3, CMyOleDateTimeSpan(0.5), 4000, 1, 2, false, {1, 2}});
    Archive written = Archive::writing(m_home.file("P_KV/P.kv2"));
    data.Serialize(written);
    PlainSettings().Serialize(written);
    repeat(written.bytes(), [&](const QByteArray &bytes) {
        Archive archive = Archive::reading(bytes, written.fileName());
        try {
            PlainDeviceData loaded;
            loaded.Serialize(archive);
            PlainSettings settings;
            settings.Serialize(archive);
            return archive.bytesLeft() == 0 && settings.GetLanguageStr() == "English";
        } catch (const ArchiveError &) {
            return false;
        }
    });
}

TEST_F(DamagedInput, OfProfiles)
{
    const QString path = m_home.file("set.ini");
    repeat("[Create Info]\r\nDate=05/03/24 22:30:00\r\n; a remark\r\n[Chan0]\r\nName=FLW\r\nFreq=25\r\n",
           [&](const QByteArray &bytes) {
               write(path, bytes);
               const ProfileFile profile(path);
               int values = 0;
               for (const QString &section : profile.sections())
                   for (const QString &key : profile.keys(section)) {
                       EXPECT_TRUE(profile.contains(section, key));
                       values += profile.number(section, key) > 0;
                   }
               return values == 2;
           });
}
