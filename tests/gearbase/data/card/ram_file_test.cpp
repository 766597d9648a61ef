#include "gearbase/data/card/ram_file.h"

#include "common/foundation/files/stored_file.h"
#include "common/foundation/values/clock.h"
#include "tests/support/plain_device.h"
#include "tests/support/simulation/memory_card.h"
#include "tests/support/simulation/memory_image.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

namespace
{

using Loaded = CRAMFileLoader::RES_LOADER;

class RamFile : public testing::Test
{
protected:
    Loaded load(const QByteArray &bytes, CKestoBaseData &data)
    {
        const QString path = m_home.file("MEMORY.RAM");
        writeWholeFile(path, bytes);
        CRAMFileLoader loader;
        Loaded result = loader.OpenReadFile(path);
        if (result == Loaded::Ok)
            result = loader.ControlChecksum();
        if (result == Loaded::Ok)
            result = loader.LoadHeader();
        return result == Loaded::Ok ? loader.LoadData(data) : result;
    }

    TestHome m_home;
};

} // namespace

TEST_F(RamFile, BecomesADownload)
{
    const CMyOleDateTime today(2024, 3, 8, 9, 0, 0);
    Clock::set(today);
    for (const DeviceType type : {DeviceType::Auto2700, DeviceType::Bilevel2720}) {
        SCOPED_TRACE(static_cast<int>(type));
        DeviceDescription device = describeNights(type, 4, {2024, 3, 7, 0, 0, 0});
        device.serialNumber = "K27 42";
        PlainDeviceData data;
        data.SetNotes("of another download");
        ASSERT_EQ(load(dumpFile(device), data), Loaded::Ok);
        // The same memory, read over a link, differs only in its origin.
        EXPECT_EQ(data.rawData(), MemoryImage(device).download(3));
        EXPECT_EQ(data.GetDeviceType(), type);
        EXPECT_EQ(data.GetSerialNumber(), "K27 42");
        EXPECT_EQ(data.GetSoftwareVersion(), device.softwareVersion);
        EXPECT_EQ(data.GetTotalSessionsCount(), 4U);
        EXPECT_EQ(data.GetHourMeter(), CMyOleDateTimeSpan(0, 0, device.hourMeter, 0));
        EXPECT_EQ(data.GetHourMeterAt1stCompliance(), CMyOleDateTimeSpan(0, 0, device.meterAtFirstUse, 0));
        EXPECT_EQ(data.GetDateTime1stCompliance(), CMyOleDateTime(2024, 3, 3, 14, 0, 0));
        EXPECT_EQ(data.GetDownloadDateTime(), today);
        EXPECT_EQ(data.GetComplianceOrigin(), COMPLIANCE_ORIGIN::SdCard);
        EXPECT_TRUE(data.GetNotes().isEmpty());
        EXPECT_EQ(data.SortSessionFromDLD(), 4);
    }
    Clock::reset();
}

TEST_F(RamFile, IsRefusedWhenDamaged)
{
    const DeviceDescription device = describeNights(DeviceType::Auto2700, 2, {2024, 3, 7, 0, 0, 0});
    const std::pair<DumpDamage, Loaded> cases[] = {
        {DumpDamage::Empty, Loaded::EmptyFile},
        {DumpDamage::MarkedTruncated, Loaded::Truncated},
        {DumpDamage::WrongChecksum, Loaded::WrongChecksum},
        {DumpDamage::ShortHeader, Loaded::WrongChecksum},
        {DumpDamage::UnknownHardware, Loaded::UnknownHardware},
        {DumpDamage::WrongSize, Loaded::WrongSize},
        {DumpDamage::BlockOutside, Loaded::WrongSize},
        {DumpDamage::NoSerialNumber, Loaded::InvalidSerialNumber},
        {DumpDamage::UnsafeSerialNumber, Loaded::InvalidSerialNumber},
    };
    for (const auto &[damage, result] : cases) {
        SCOPED_TRACE(static_cast<int>(damage));
        PlainDeviceData data;
        data.SetSerialNumber("before");
        EXPECT_EQ(load(dumpFile(device, damage), data), result);
        EXPECT_EQ(data.GetSerialNumber(), "before");
        EXPECT_TRUE(data.rawData().isEmpty());
    }
    PlainDeviceData data;
    EXPECT_EQ(load(dumpFile(device, DumpDamage::NoFirstUse), data), Loaded::Ok);
    EXPECT_FALSE(data.GetDateTime1stCompliance().isSet());
    EXPECT_EQ(load(QByteArray(8452096, '\0'), data), Loaded::WrongSize);
    for (const int length : {1, 154, 155})
        EXPECT_EQ(load(dumpFile(device).first(length), data),
                  length < 155 ? Loaded::WrongChecksum : Loaded::WrongSize);

    CRAMFileLoader loader;
    EXPECT_EQ(loader.LoadData(data), Loaded::NotLoaded);
    for (const QString &path : {m_home.file("absent.RAM"), m_home.path()})
        EXPECT_EQ(loader.OpenReadFile(path), Loaded::CannotOpen);
}
