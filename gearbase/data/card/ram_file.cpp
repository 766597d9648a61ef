#include "gearbase/data/card/ram_file.h"

#include "common/foundation/files/safe_path.h"
#include "common/foundation/values/device_values.h"
#include "gearbase/data/download/device_data.h"
#include "gearbase/data/download/download_header.h"

#include <QFile>
#include <QFileInfo>

#include <algorithm>

namespace
{

constexpr qsizetype shortestHeader = 155, longestHeader = 0xFFFF;
constexpr int wordsInUnit = 1024; // of the memory size, which has three hexadecimal digits
constexpr qsizetype largestFile = longestHeader + 0xFFF * 2 * wordsInUnit;

/// The header of the file: where everything lies in the memory, mostly in hexadecimal digits.
class FileHeader
{
public:
    explicit FileHeader(const QByteArray &file)
        : m_bytes(reinterpret_cast<const unsigned char *>(file.constData()))
    {
    }

    std::uint32_t byte(int offset) const { return m_bytes[offset]; }
    std::uint32_t word(qsizetype offset) const { return CDM::Btoi(m_bytes + offset, 0, 2, true); }
    std::uint32_t hex(int offset, int digits) const
    {
        return static_cast<std::uint32_t>(CDM::htoi(m_bytes + offset, digits));
    }
    QString text(int offset, int length) const
    {
        const QByteArrayView field(m_bytes + offset, length);
        return QString::fromLatin1(field.first(std::find(field.begin(), field.end(), '\0') - field.begin()));
    }

    /// Everything but the newest session, which the memory itself tells.
    DownloadHeader toDownloadHeader() const
    {
        DownloadHeader header;
        header.origin = COMPLIANCE_ORIGIN::SdCard;
        header.memorySize = hex(30, 3) * wordsInUnit;
        header.ringAddress = hex(33, 6);
        header.ringSize = hex(39, 6);
        header.writePosition = hex(45, 6);
        header.imageAddress = hex(51, 6);
        header.sessionRecordWords = static_cast<std::uint8_t>(byte(57));
        header.firstBlockField = hex(59, 4);
        int offset = 63;
        for (DownloadHeader::Block &block : header.blocks) {
            block = {hex(offset, 4), hex(offset + 4, 6)};
            offset += 10;
        }
        header.settingsStackAddress = hex(123, 6);
        header.settingsStackCount = static_cast<std::uint8_t>(hex(129, 2));
        header.settingsEntryWords = static_cast<std::uint8_t>(hex(131, 2));
        header.newestSettingsEntry = static_cast<std::uint8_t>(hex(133, 2));
        offset = 135;
        for (auto &digits : header.flowArea) {
            CDM::itoh(hex(offset, 6), reinterpret_cast<unsigned char *>(digits.data()), 0, 6);
            offset += 6;
        }
        return header;
    }

private:
    const unsigned char *m_bytes;
};

/// One block of the memory, by bytes from its start; words are stored high byte first.
class MemoryBlock
{
public:
    /// download: header and memory image together
    MemoryBlock(const QByteArray &download, const DownloadHeader &header, DownloadHeader::BlockName name)
        : m_download(download), m_start(header.offsetOf(header.block(name).address))
    {
    }

    bool holds(int size) const
    {
        return m_start >= DownloadHeader::size && m_start + size <= m_download.size();
    }
    const unsigned char *at(int offset) const
    {
        return reinterpret_cast<const unsigned char *>(m_download.constData()) + m_start + offset;
    }
    std::uint32_t word(int offset) const { return CDM::Btoi(at(offset), 0, 2, true); }
    /// Low word first.
    std::uint32_t doubleWord(int offset) const { return word(offset + 2) << 16 | word(offset); }
    CMyOleDateTimeSpan hoursAndMinutes(int offset) const
    {
        return CMyOleDateTimeSpan(0, static_cast<int>(word(offset)), static_cast<int>(word(offset + 2)), 0);
    }
    /// One character a word, up to the first zero, without blanks at its end.
    QString text(int characters) const
    {
        QString text;
        for (int i = 0; i < characters && *at(2 * i + 1) != 0; ++i)
            text += QLatin1Char(static_cast<char>(*at(2 * i + 1)));
        while (!text.isEmpty() && text.back().isSpace())
            text.chop(1);
        return text;
    }

private:
    const QByteArray &m_download;
    const std::int64_t m_start;
};

bool isFolderName(const QString &name)
{
    return !name.contains(':') && safeChild("/", name);
}

} // namespace

CRAMFileLoader::RES_LOADER CRAMFileLoader::OpenReadFile(const QString &path)
{
    *this = CRAMFileLoader();
    QFile file(path);
    if (!QFileInfo(path).isFile() || !file.open(QIODevice::ReadOnly))
        return RES_LOADER::CannotOpen;
    if (file.size() == 0)
        return RES_LOADER::EmptyFile;
    if (file.size() > largestFile)
        return RES_LOADER::WrongSize;
    m_file = file.readAll();
    if (file.error() == QFileDevice::NoError && m_file.size() == file.size())
        return RES_LOADER::Ok;
    m_file.clear();
    return RES_LOADER::CannotOpen;
}

CRAMFileLoader::RES_LOADER CRAMFileLoader::ControlChecksum()
{
    if (m_file.isEmpty())
        return RES_LOADER::NotLoaded;
    if (m_file.size() < shortestHeader)
        return RES_LOADER::WrongChecksum;
    const FileHeader header(m_file);
    const qsizetype length = header.word(0);
    if (length < shortestHeader || length > m_file.size())
        return RES_LOADER::WrongChecksum;
    std::uint16_t sum = 0;
    for (const char byte : QByteArrayView(m_file).first(length - 2))
        sum = static_cast<std::uint16_t>(sum + static_cast<std::uint8_t>(byte));
    if (sum != header.word(length - 2))
        return RES_LOADER::WrongChecksum;
    m_headerLength = length;
    return RES_LOADER::Ok;
}

CRAMFileLoader::RES_LOADER CRAMFileLoader::LoadHeader()
{
    constexpr int truncatedAt = 2, hardwareAt = 16;
    if (m_headerLength == 0)
        return RES_LOADER::NotLoaded;
    const FileHeader header(m_file);
    if (header.byte(truncatedAt) != 0)
        return RES_LOADER::Truncated;
    if (2 * static_cast<qsizetype>(header.toDownloadHeader().memorySize) != m_file.size() - m_headerLength)
        return RES_LOADER::WrongSize;
    m_deviceType = DeviceTypeHWtoSW(static_cast<DEVICE_TYPE_HARDWARE>(header.byte(hardwareAt)));
    return m_deviceType == DeviceType::None ? RES_LOADER::UnknownHardware : RES_LOADER::Ok;
}

DEVICE_TYPE_HARDWARE CRAMFileLoader::GetDeviceTypeHW() const
{
    return m_deviceType == DeviceType::None ? DEVICE_TYPE_HARDWARE::None : DeviceTypeSWtoHW(m_deviceType);
}

CRAMFileLoader::RES_LOADER CRAMFileLoader::LoadData(CKestoBaseData &data)
{
    if (m_headerLength == 0)
        return RES_LOADER::NotLoaded;
    if (m_deviceType == DeviceType::None)
        return RES_LOADER::UnknownDevice;
    DownloadHeader header = FileHeader(m_file).toDownloadHeader();
    QByteArray download = header.toBytes() + m_file.mid(m_headerLength);

    const int newestSessionAt = isBilevel(m_deviceType) ? 48 : 36;
    const MemoryBlock identity(download, header, DownloadHeader::DeviceData);
    const MemoryBlock running(download, header, DownloadHeader::CurrentSession);
    const MemoryBlock compliance(download, header, DownloadHeader::GlobalCompliance);
    const MemoryBlock configuration(download, header, DownloadHeader::Configuration);
    if (!identity.holds(200) || !running.holds(newestSessionAt + 4) || !compliance.holds(6) ||
        !configuration.holds(30))
        return RES_LOADER::WrongSize;

    CMyOleDateTime firstUse;
    if (firstUse.SetDateTimeFromBuffer(configuration.at(16), 5) != DateStatus::Valid)
        firstUse = {}; // a device need not know it
    const QString serialNumber = identity.text(20);
    if (!isFolderName(serialNumber))
        return RES_LOADER::InvalidSerialNumber;

    data.SetDateTimeDownload(CMyOleDateTime::GetTickCount());
    data.SetComplianceDuration(compliance.hoursAndMinutes(0));
    data.SetDateTime1stCompliance(firstUse);
    data.SetHourMeterAt1stCompliance(configuration.hoursAndMinutes(26));
    data.SetDeviceType(m_deviceType);
    data.SetSerialNumber(serialNumber);
    data.SetNotes({});
    data.SetTotalSessionsCount(compliance.word(4));
    data.SetSoftwareVersion(FileHeader(m_file).text(17, 13));
    data.SetHourMeter(identity.hoursAndMinutes(196));
    header.newestSession = running.doubleWord(newestSessionAt) & 0xFFFFFF;
    download.replace(0, DownloadHeader::size, header.toBytes());
    data.SetRawData(download);
    data.SetComplianceOrigin(COMPLIANCE_ORIGIN::SdCard);
    m_serialNumber = serialNumber;
    return RES_LOADER::Ok;
}
