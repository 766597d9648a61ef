#include "tests/support/simulation/memory_card.h"

#include "common/foundation/files/stored_file.h"
#include "tests/support/simulation/memory_image.h"

#include <QDir>

namespace
{

QByteArray hex(std::uint32_t value, int digits)
{
    return QByteArray::number(value, 16).toUpper().rightJustified(digits, '0');
}

QByteArray headerOf(const DeviceDescription &device, const MemoryImage &image, DumpDamage damage)
{
    constexpr int length = 155, unit = 1024;
    QByteArray header(2, '\0');
    header[1] = static_cast<char>(damage == DumpDamage::ShortHeader ? length - 1 : length);
    header += static_cast<char>(damage == DumpDamage::MarkedTruncated);
    header += QByteArray(13, '\0');
    header += damage == DumpDamage::UnknownHardware ? '4' : static_cast<char>(DeviceTypeSWtoHW(device.type));
    header += device.softwareVersion.leftJustified(12, ' ', true) + '\0';
    header += hex(image.words() / unit, 3);
    for (const std::uint32_t value :
         {image.ring.address, image.ring.words, image.writePosition, image.base()})
        header += hex(value, 6);
    header += static_cast<char>(image.sessionWords);
    header += '\0';
    header += hex(0, 4);
    for (const MemoryImage::Area &area : {image.identity, image.patient, image.currentSession,
                                          image.compliance, image.configuration, image.dates})
        header += hex(area.words, 4) + hex(area.address, 6);
    if (damage == DumpDamage::BlockOutside)
        header.replace(67, 6, hex(image.base() + image.words() - 10, 6));
    header += hex(image.settingsStack.address, 6) + hex(static_cast<std::uint32_t>(image.settingsCount), 2) +
              hex(image.settingsWords, 2) + hex(static_cast<std::uint32_t>(image.newestSettings), 2);
    for (const std::uint32_t value : {image.flow.address, image.flow.words, image.flowEnd})
        header += hex(value, 6);

    unsigned sum = damage == DumpDamage::WrongChecksum ? 1 : 0;
    for (const char byte : header)
        sum += static_cast<unsigned char>(byte);
    return header + static_cast<char>(sum >> 8) + static_cast<char>(sum);
}

} // namespace

QByteArray dumpFile(const DeviceDescription &described, DumpDamage damage)
{
    DeviceDescription device = described;
    if (damage == DumpDamage::NoFirstUse)
        device.firstUse = {};
    if (damage == DumpDamage::NoSerialNumber)
        device.serialNumber = {};
    if (damage == DumpDamage::UnsafeSerialNumber)
        device.serialNumber = "../Patient";
    if (damage == DumpDamage::Empty)
        return {};
    const MemoryImage image(device);
    const QByteArray file = headerOf(device, image, damage) + image.bytes();
    return damage == DumpDamage::WrongSize ? file + '\0' : file;
}

RecorderCard &MemoryCard::addRecording(const CMyOleDateTime &start)
{
    RecorderCard recording;
    recording.serialNumber = device.serialNumber;
    recording.start = start;
    recording.folder = QStringLiteral("DATA%1").arg(recordings.size() + 1, 4, 10, QChar('0'));
    return recordings.emplace_back(recording);
}

QString MemoryCard::write(const QString &card) const
{
    const QString folder = card + "/DEVICE", dump = folder + "/MEMORY.RAM";
    QDir().mkpath(folder);
    writeWholeFile(dump, dumpFile(device, damage));
    if (withBackup) {
        DeviceDescription before = device;
        if (!before.sessions.empty())
            before.sessions.pop_back();
        writeWholeFile(folder + "/MEMORY.BKP", dumpFile(before));
    }
    for (const RecorderCard &recording : recordings)
        recording.write(folder);
    return dump;
}
