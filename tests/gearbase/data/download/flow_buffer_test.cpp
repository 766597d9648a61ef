#include "gearbase/data/download/flow_buffer.h"
#include "tests/support/simulation/memory_image.h"

#include <gtest/gtest.h>

namespace
{

/// Each minute of a recording has a level of its own.
FlowRecording recording(const Moment &start, int minutes, int level)
{
    FlowRecording flow{start, {}};
    for (int minute = 0; minute < minutes; ++minute)
        flow.samples.insert(flow.samples.end(), 600, static_cast<std::uint8_t>(level + minute));
    return flow;
}

constexpr Moment first{2024, 3, 5, 22, 0, 0}, second{2024, 3, 6, 22, 0, 0}, third{2024, 3, 7, 22, 0, 0};

struct Area {
    QByteArray bytes;
    std::uint32_t address;
};

Area areaWith(std::vector<FlowRecording> flow, std::uint32_t words = 0x1000, std::uint32_t flowStart = 0)
{
    DeviceDescription device;
    device.flow = std::move(flow);
    device.flowWords = words;
    device.flowStart = flowStart;
    const MemoryImage image(device);
    return {image.read(image.flow), image.flow.address};
}

/// One character for each minute: its level as a letter, "?" for a blank one; sessions apart by a blank.
std::string minutesOf(const CKestoFlowHRInterpreter &flow)
{
    std::string minutes;
    for (int i = 0; i < flow.GetSessionCount(); ++i) {
        const CKestoFlowSessionInterpreter session = flow.GetSessionAt(i);
        minutes += i > 0 ? " " : "";
        for (std::size_t at = 0; at < session.GetValueCount(); at += 600)
            minutes += session.GetValueAt(at + 599) == 0xFF ? '?' : static_cast<char>(session.GetValueAt(at));
    }
    return minutes;
}

} // namespace

TEST(FlowBuffer, FindsTheSessionsOfAnArea)
{
    const std::vector<FlowRecording> two{recording(first, 3, 'a'), recording(second, 2, 'm')};
    const Area straight = areaWith(two);
    const auto changed = [&](qsizetype at, char byte) {
        Area area = straight;
        area.bytes[at] = byte;
        return area;
    };
    const qsizetype newestHeader = 4 + 5 * 602 + 12;
    const struct {
        const char *name;
        Area area;
        std::string minutes;
    } cases[] = {
        {"stored in order", straight, "abc mn"},
        {"wrapped", areaWith(two, 0x1000, 0x1000 - 500), "abc mn"},
        {"empty", areaWith({}), ""},
        {"a damaged minute", changed(4 + 602 + 100, 'z'), "a?c mn"},
        {"no date", changed(newestHeader + 5, 0x13), "abc"},
        {"no mark", changed(newestHeader, 0), ""},
        {"longer than a day", changed(newestHeader + 10, 25), ""},
        {"write pointer outside", changed(2, 1), ""},
        {"too short", {straight.bytes.first(17), straight.address}, ""},
        {"no bytes", {{}, 0}, ""},
    };
    for (const auto &[name, area, minutes] : cases) {
        SCOPED_TRACE(name);
        CKestoFlowHRInterpreter flow;
        flow.Append(area.bytes, area.address);
        EXPECT_EQ(minutesOf(flow), minutes);
    }
}

TEST(FlowBuffer, KeepsTheEndOfAnOverwrittenSession)
{
    // Room for four and a half minutes: the newer session has taken the start of the older one.
    const std::uint32_t words = 2 + 4 * 301 + 150 + 12;
    Area area = areaWith({recording(first, 3, 'a'), recording(second, 2, 'm')}, 0x1000);
    const qsizetype end = 4 + 5 * 602 + 24;
    area.bytes = area.bytes.first(4) + area.bytes.mid(end - 2 * (words - 2), 2 * (words - 2));
    area.bytes.replace(0, 4, QByteArray::fromHex("00020000")); // written up to its end
    CKestoFlowHRInterpreter flow;
    flow.Append(area.bytes, 0);
    EXPECT_EQ(minutesOf(flow), "bc mn");

    const CKestoFlowSessionInterpreter session = flow.GetSessionAt(0);
    EXPECT_EQ(session.GetPosOfFirstPoint(), 600);
    EXPECT_EQ(session.GetGlobalDuration(), CMyOleDateTimeSpan(0, 0, 3, 0));
    EXPECT_EQ(session.GetTimeStampOfPoint(25), CMilliSecDateTime(2024, 3, 5, 22, 1, 2, 500));
}

TEST(FlowBuffer, ReadsFieldsAndHeaders)
{
    const std::uint8_t digits[] = {'1', 'A', '0', '2', 'F', 'F'}, decimal[] = {0x12, 0x3A, 0x05};
    EXPECT_EQ(BufferInterpreter::_6ASCIItoINT(digits, 4, 2, 0), 0x1A02FFU);
    EXPECT_EQ(BufferInterpreter::BCDtoBIN(decimal), 1205);
    EXPECT_EQ(BufferInterpreter::BCDtoBIN(std::vector<std::uint8_t>(11, 1)), 0);

    const std::vector<std::uint8_t> session{7, 0xFF, 0, 0xFF, 0, 0x05, 0x03, 0x24, 0x22, 0, 0, 0, 1};
    EXPECT_EQ(CKestoFlowSessionInterpreter(session).GetHeaderTag(), 16711680U);
    EXPECT_TRUE(CKestoFlowSessionInterpreter::IsGlobalBufferValid(session));
    EXPECT_FALSE(CKestoFlowSessionInterpreter::IsGlobalBufferValid(std::span(session).last(12)));
}

TEST(FlowBuffer, JoinsTheAreasOfDownloads)
{
    const auto download = [](std::vector<FlowRecording> flow) {
        DeviceDescription device;
        device.flow = std::move(flow);
        const MemoryImage image(device);
        CKestoDataFlowHR data;
        data.InitDataFlowHR(image.base(), image.flow.address, image.flow.words, image.download(), 76);
        return data;
    };
    CKestoDataFlowHR data = download({recording(first, 1, 'a'), recording(second, 1, 'm')});
    EXPECT_TRUE(data.RunFlowHRInterpreter());
    data.ConcatenateWith(download({recording(second, 1, 'm'), recording(third, 1, 'x')}));
    EXPECT_TRUE(data.RunFlowHRInterpreter());
    EXPECT_EQ(minutesOf(data.GetFlowHR()), "a m x");

    int from = 1, to = 7;
    EXPECT_TRUE(data.RunFlowHRInterpreter(from, to));
    EXPECT_EQ(minutesOf(data.GetFlowHR()), "m x");
    EXPECT_EQ(to, 1);

    const struct {
        std::uint32_t address, words;
    } outside[] = {{99, 10}, {100, 11}, {110, 1}, {100, 0}, {0xFFFFFFFF, 0xFFFFFFFF}};
    for (const auto &[address, words] : outside) {
        data.InitDataFlowHR(100, address, words, QByteArray(76 + 20, 'm'), 76);
        EXPECT_EQ(data.areaCount(), 0) << address;
        EXPECT_FALSE(data.RunFlowHRInterpreter());
    }
}
