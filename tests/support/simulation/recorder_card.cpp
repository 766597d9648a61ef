#include "tests/support/simulation/recorder_card.h"

#include "common/foundation/files/stored_file.h"
#include "gearbase/data/recording/channel.h"

#include <QDir>

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

constexpr int blockSeconds = 10;
constexpr double breathSeconds = 4;

bool contains(const std::vector<Stretch> &stretches, double second, double delay = 0)
{
    return std::ranges::any_of(stretches, [&](const Stretch &stretch) {
        return second >= stretch.start + delay && second < stretch.start + stretch.duration;
    });
}

QByteArray padded(const QString &text, qsizetype length)
{
    return text.toLatin1().leftJustified(length, ' ', true);
}

} // namespace

int RecorderCard::sample(const QString &code, double second) const
{
    const bool breathes = !contains(apnoeas, second);
    const double phase = std::fmod(second, breathSeconds) / breathSeconds;
    const double breath = breathes ? std::sin(2 * std::numbers::pi * phase) : 0;
    if (code == "FLW" || code == "THO" || code == "ABD")
        return 100 + static_cast<int>(std::lround(60 * breath));
    if (code == "PRE")
        return 80;
    if (code == "LK")
        return 20;
    if (code == "SPO")
        return contains(desaturations, second) ? 85 : 96;
    if (code == "HRT")
        return 60 - 25;
    if (code == "POS")
        return 1; // on the back, battery empty
    if (code == "PLS")
        return 30000 + static_cast<int>(std::lround(20000 * std::sin(2 * std::numbers::pi * second)));
    if (code == "DET") { // the device reports an apnoea after ten seconds
        constexpr int apnoea = 0x04, inspiration = 0x40;
        return (contains(apnoeas, second, 10) ? apnoea : 0) | (breathes && phase < 0.5 ? inspiration : 0);
    }
    return 0;
}

QByteArray RecorderCard::block(const QString &code, int number) const
{
    const ChannelSpec &shape = ChannelSpec::DefaultChannelMap().at(ChannelSpec::GetChanneldefaultProps(code));
    const Signal signal = source ? source(code) : Signal([&](double second) { return sample(code, second); });
    QByteArray data;
    for (int i = 0; i < shape.rate() * blockSeconds; ++i) {
        const int value = signal(number * blockSeconds + static_cast<double>(i) / shape.rate());
        data += static_cast<char>(value);
        if (shape.bits == 16)
            data += static_cast<char>(value >> 8);
    }
    unsigned sum = 0;
    for (const char byte : data)
        sum += static_cast<unsigned char>(byte);
    return data + static_cast<char>(sum);
}

QByteArray RecorderCard::channelFile(const RecordedChannel &channel) const
{
    constexpr char scramble = 0x5A;
    const QByteArray version = channel.damage == Damage::FirstVersion     ? "01"
                               : channel.damage == Damage::UnknownVersion ? "07"
                                                                          : "02";
    const QString serial = channel.damage == Damage::OtherSerialNumber ? "SOMEBODY" : serialNumber;
    QByteArray file = '#' + version + '/' + padded(serial, 20) + '/' + padded(date() + time(), 12) + '/';
    if (channel.damage == Damage::NoHeader)
        file.fill('?');
    for (char &byte : file)
        byte = static_cast<char>(byte ^ scramble);

    const int end = channel.blocks < 0 ? blocks : channel.firstBlock + channel.blocks;
    const QString code = channel.code == "CMD" ? "Y17" : channel.code;
    for (int number = channel.firstBlock; number < end; ++number) {
        if (channel.missingBlocks.contains(number))
            continue;
        QByteArray bytes = block(code, number);
        if (channel.badBlocks.contains(number))
            bytes.back() = static_cast<char>(bytes.back() + 1);
        const int written = channel.damage == Damage::BlocksBackwards ? end - number : number;
        file += bytes + static_cast<char>(written >> 8) + static_cast<char>(written);
    }
    return file;
}

void RecorderCard::write(const QString &card) const
{
    const QString base = card + '/' + folder + '/' + folder + '.';
    QDir().mkpath(card + '/' + folder);
    QString ini = "[Create Info]\r\nSerial Number=" + serialNumber +
                  "\r\nDate=" + start.Format("%d/%m/%y %H:%M:%S") + "\r\n[Start Record]\r\n" +
                  start.Format("Year=%Y\r\nMonth=%m\r\nDay=%d\r\nHour=%H\r\nMin=%M\r\nSec=%S\r\n");
    for (std::size_t i = 0; i < channels.size(); ++i)
        ini += "[Chan" + QString::number(i) + "]\r\nName=" + channels[i].code + "\r\n";
    writeWholeFile(base + "ini", ini.toLatin1());
    for (const RecordedChannel &channel : channels)
        writeWholeFile(base + channel.code, channelFile(channel));
}
