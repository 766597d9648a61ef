#include "plugin/device/settings/settings_record.h"
#include "plugin/live/signals/polygraph_block.h"
#include "plugin/live/signals/stream_curves.h"

#include <QStringList>
#include <gtest/gtest.h>

namespace
{

constexpr DeviceType automatic = DeviceType::Auto2700, bilevel = DeviceType::Bilevel2720;
using Block = PolygraphBlock;

/// Its records begin with these five bytes; the sixth counts the records.
QByteArray blockOf(const char *fiveBytes)
{
    QByteArray bytes("\x01\x82");
    for (int record = 0; record < 250; ++record)
        bytes += QByteArray::fromHex(fiveBytes) + static_cast<char>(record);
    return bytes;
}

/// Each byte is its place plus 100.
QByteArray numberedFrame(int size)
{
    QByteArray bytes;
    for (int place = 0; place < size; ++place)
        bytes += static_cast<char>(100 + place);
    return bytes;
}

std::string labelsOf(const QByteArray &bytes, DeviceType type)
{
    QStringList labels;
    for (const StreamCurve &curve : streamCurves(type))
        labels << curve.label(StreamFrame::decode(bytes, type).value()).simplified();
    return labels.join('|').toStdString();
}

std::string settingsOf(const QByteArray &bytes, DeviceType type)
{
    const std::vector<QString> lines =
        StreamFrame::decode(bytes, type).value().settingsLines(CKestoAutoSettings(type));
    return QStringList(lines.begin(), lines.end()).join('|').toStdString();
}

} // namespace

TEST(PolygraphBlock, SpreadsTheSharedByteOverTheSlowChannels)
{
    const Block block = Block::decode(blockOf("0102030405"), bilevel).value();
    EXPECT_EQ(block.counter, 386);
    struct Case {
        Block::Channel channel;
        std::size_t count, number;
        Block::Sample sample;
    };
    const Case cases[] = {{Block::Flow, 250, 249, {249, 1}},   {Block::Command, 250, 3, {3, 5}},
                          {Block::Abdomen, 100, 7, {18, 7}},   {Block::Thorax, 100, 11, {28, 36}},
                          {Block::Position, 10, 1, {25, 5}},   {Block::Saturation, 10, 2, {50, 71}},
                          {Block::PulseRate, 10, 1, {25, 72}}, {Block::PulseRate, 10, 9, {225, 255}},
                          {Block::Leak, 10, 0, {0, 22}},       {Block::Volume, 10, 9, {225, 249}}};
    for (const auto &[channel, count, number, sample] : cases) {
        ASSERT_EQ(block.channels[channel].size(), count) << channel;
        EXPECT_EQ(block.channels[channel][number], sample) << channel;
    }
    EXPECT_TRUE(Block::decode(blockOf("0102030405"), automatic)->channels[Block::Volume].empty());
    EXPECT_FALSE(Block::decode(blockOf("0102030405").chopped(2), automatic));
}

TEST(PolygraphBlock, MarksAndCommandsAreRecordedAsLevels)
{
    // The first byte of: FLW PRE PLS, IND CMD CYC RES FLO RUN CMF, THO ABD POS SPO HRT LK VTI, RQP to RMP
    const std::pair<const char *, const char *> cases[] = {
        {"0102030000", "010203 7f7f05400005 7f 0a0004152f1618 0000000000"},
        {"0102035d15", "010203 aaaa85405505 54 0a0004152f1618 8000808000"},
        {"010203ae0e", "010203 d5d505c0aa85 aa 0a0004152f1618 0080800080"},
        {"0102030b63", "010203 ff290540ff05 7f 0a0004152f1618 8080000000"},
        {"0102030040", "010203 7f0005400005 7f 0a0004152f1618 0000000000"}};
    for (const auto &[record, expected] : cases) {
        QByteArray first;
        for (const QByteArray &bytes :
             recordedBytes(Block::decode(blockOf(record), bilevel).value(), bilevel))
            first += bytes.front();
        EXPECT_EQ(first.toHex().toStdString(), QByteArray::fromHex(expected).toHex().toStdString());
    }
}

TEST(PolygraphBlock, TheCounterTellsWhatIsMissing)
{
    struct Case {
        std::optional<int> last;
        int counter;
        BlockStep step;
    };
    const Case cases[] = {{{}, 500, {}},         {7, 8, {}},
                          {7, 9, {1, true}},     {900, 1, {1}},
                          {7, 187, {179, true}}, {7, 188, {0, true, true}},
                          {190, 10, {0, true}},  {191, 10, {0, true, true}}};
    for (const auto &[last, counter, step] : cases)
        EXPECT_EQ(BlockStep::between(last, counter), step) << last.value_or(-1) << " to " << counter;
}

TEST(StreamFrame, OfAnAutoDevice)
{
    QByteArray bytes = numberedFrame(29);
    EXPECT_EQ(StreamFrame::decode(bytes, automatic)->channels(),
              (StreamFrame::Channels{101, 102, 103 << 8 | 104,
                                     105, 106, 107,
                                     108, 109, 110,
                                     111, 112, 113,
                                     114, 115, 116,
                                     117, 118, 119,
                                     120, 121, 122,
                                     123}));
    bytes.replace(3, 2, "\x01\x29");
    EXPECT_EQ(labelsOf(bytes, automatic),
              "Pressure: 10.1|Csg: 10.2|Flow: 0.0|Leak: 1.1|Speed: 312|Spo2: 122|Pulse: 148|ABD eff:124|"
              "THO eff:125|POS :D|BAT :100|NU2:128");
    bytes[16] = 0x24;
    bytes[19] = 0x08;
    EXPECT_EQ(settingsOf(bytes, automatic),
              "Mode : A-PAP+FL|Min. pressure : 11.2 cmH2O|Max. pressure : 11.1 cmH2O|PMCA : 11.8 cmH2O|"
              "Pressure decrease: slow|CMD RUN: enabled|Ramp : |RT : 114min[MAX : 115min] (11.3 cmH2O)");
    bytes[14] = 0;
    bytes[16] = 0x43; // no bit of a mode
    EXPECT_EQ(settingsOf(bytes, automatic),
              "Mode : CPAP|Prescribed pressure : 10.9 cmH2O|Ramp : |RT : 0min[MAX : 115min]");
    EXPECT_FALSE(StreamFrame::decode(bytes, bilevel));
}

TEST(StreamFrame, OfABilevelDevice)
{
    QByteArray bytes = numberedFrame(31);
    bytes[1] = '\x96';
    bytes[10] = 51;
    EXPECT_EQ(StreamFrame::decode(bytes, bilevel)->channels(),
              (StreamFrame::Channels{
                  255, 204, 105 << 8 | 106, 107, 108, 109, 0, 50, 103, 104, 128, 129, 2, 0, 0, 0, 0, 0, 0, 0,
                  126, 127}));
    bytes.replace(5, 2, "\x01\x04");
    bytes[27] = '\xFF';
    bytes[30] = '\x89';
    EXPECT_EQ(
        labelsOf(bytes, bilevel),
        "Pressure : 30.0|P.Consigne : 20.4|RespirRate : 103.0|RatioIE : 104.0%|Flow : -0.4|Leak : 1.1 l/s|"
        "Blower Speed: 316.0 Hz|VTI : 50|SPO2 : 126|HRT : default|ABD : 128|THO : 129|"
        "Er!...BDY POS : B / Bat : 6");
    bytes[16] = 0x08;
    EXPECT_NE(settingsOf(bytes, bilevel).find("[EXP]: 11.7 cmH2O"), std::string::npos);
}

TEST(StreamFrame, ASnoreWithinAnApnoeaFlutters)
{
    EXPECT_EQ(shownEvents(0x0C, 0x04), 0x04);
    EXPECT_EQ(shownEvents(0x04, 0x04), 0x08);
    EXPECT_EQ(shownEvents(0x04, 0x08), 0x0C);
}

TEST(FrameBlocks, MarksLostFramesAndNotTheWrapOfTheCounter)
{
    FrameBlocks blocks;
    std::vector<RecordedBlock> full;
    for (const int counter : {254, 255, 0, 0, 3, 20, 21}) {
        StreamFrame frame;
        frame.counter = counter;
        frame.pressure = 0x50;
        frame.flow = 0x012C;
        for (const RecordedBlock &block : blocks.add(frame))
            full.push_back(block);
    }
    ASSERT_EQ(full.size(), 1U);
    EXPECT_EQ(full[0][0].toHex(), "5050505000ff50" + QByteArray("00ff").repeated(8) + "5050");
    EXPECT_EQ(full[0][2].mid(6, 10).toHex(), "2c010000ff002c010000");
}
