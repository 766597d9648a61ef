#include "gearbase/data/recording/recorder_channel.h"

#include "common/foundation/files/pending_file.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/files/stored_file.h"
#include "gearbase/data/recording/channel.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <new>
#include <tuple>
#include <utility>

namespace
{

constexpr int delimiters[] = {3, 24, 37}; ///< of the header's fields
constexpr int blockNumbers = 65536;       ///< that a recorder can give
constexpr int serialNumberAt = 4, dateAt = 25, timeAt = 31;

/// Eight bytes at a time: a night has ten million.
std::uint32_t sumOfBytes(QByteArrayView bytes)
{
    constexpr std::uint64_t evenBytes = 0x00FF00FF00FF00FF;
    constexpr qsizetype wordsInLanes = 128; // as many as four lanes of 16 bits can add up
    const char *at = bytes.data();
    const char *const end = at + bytes.size();
    std::uint32_t sum = 0;
    while (end - at >= 8) {
        std::uint64_t lanes = 0;
        for (qsizetype words = std::min<qsizetype>((end - at) / 8, wordsInLanes); words > 0;
             --words, at += 8) {
            std::uint64_t word;
            std::memcpy(&word, at, 8);
            lanes += (word & evenBytes) + (word >> 8 & evenBytes);
        }
        for (; lanes != 0; lanes >>= 16)
            sum += static_cast<std::uint32_t>(lanes & 0xFFFF);
    }
    for (; at != end; ++at)
        sum += static_cast<std::uint8_t>(*at);
    return sum;
}

bool hasRightSum(QByteArrayView block)
{
    return static_cast<char>(sumOfBytes(block.chopped(1))) == block.back();
}

/// Stands for ten seconds without data.
QByteArray emptyBlock(int dataBytes)
{
    QByteArray block(dataBytes + 1, Qt::Uninitialized);
    for (int i = 0; i < dataBytes; ++i)
        block[i] = static_cast<char>(i % 2 == 0 ? 64 : 128);
    block[dataBytes] = static_cast<char>(sumOfBytes(QByteArrayView(block).first(dataBytes)));
    return block;
}

bool hasDelimiters(const QByteArray &header)
{
    return header.size() >= COxyChannel::CHANFILEHDSIZE &&
           std::ranges::all_of(delimiters, [&](int place) { return header[place] == '/'; });
}

/// Every byte of a header is combined with one constant, which its first character reveals.
QByteArray unscrambled(const QByteArray &bytes)
{
    if (bytes.size() < COxyChannel::CHANFILEHDSIZE)
        return bytes;
    const char scramble = static_cast<char>(bytes[0] ^ '#');
    QByteArray header = bytes;
    for (char &byte : header)
        byte = static_cast<char>(byte ^ scramble);
    return hasDelimiters(header) ? header : bytes;
}

/// Only a file: reading a pipe or a device on a card might never end.
bool openFile(QFile &file)
{
    return QFileInfo(file).isFile() && file.open(QIODevice::ReadOnly | QIODevice::Unbuffered);
}

QString textKey(const ProfileFile &ini, const QString &section, const QString &key, const QString &absent)
{
    constexpr int longest = 99;
    return ini.text(section, key, absent).left(longest);
}

} // namespace

/// A recording is filed under the time at which its files were made, some seconds from its start. That holds
/// when the start cannot be read, or lies elsewhere.
void COxyChannel::readStart(const ProfileFile &ini)
{
    const auto joined = [&](std::initializer_list<const char *> keys) {
        QString text;
        for (const char *key : keys)
            text += ini.text("Start Record", key);
        return text;
    };
    CDateTimeTools::StringToDateTime(joined({"Year", "Month", "Day"}), joined({"Hour", "Min", "Sec"}),
                                     m_description.start);
    constexpr double farthest = 1.0 / 24; // days
    const QFileInfo file(ini.path());
    CMyOleDateTime filed;
    if (CDateTimeTools::StringToDateTime(file.dir().dirName(), file.completeBaseName(), filed) &&
        !(m_description.start.isValid() && std::abs(m_description.start.value() - filed.value()) < farthest))
        m_description.start = filed;
}

void COxyChannel::sizeBlocks()
{
    m_blockSize = BytesPerSecond() * BLOCKDURATION + 1;
}

bool COxyChannel::SetupFromIniFile(ProfileFile &ini, int number)
{
    const QString section = CHANPFX + QString::number(number);
    m_description = {};
    m_description.index = number;
    const QString name = textKey(ini, section, "Name", {});
    if (name.isEmpty() || name.startsWith("DT"))
        return false;
    m_description.name = name;
    m_description.description = textKey(ini, section, "Description", "UKN");
    const int type = ini.number(section, "Type");
    m_description.type = type < 0 || type > 32 ? 0 : type;
    m_description.unit = textKey(ini, section, "Unit", ini.contains(section, "Unit") ? "NO" : "UKN");
    m_description.minimum = ini.number(section, "Min");
    m_description.maximum = ini.number(section, "Max");
    const int frequency = ini.number(section, "Freq", 8);
    m_description.frequency = frequency < 1 || frequency > 1000 ? 8 : frequency;
    m_description.bits = ini.number(section, "Bit", 8);
    if (name == ChannelSpec::GetHeartCH_Name() &&
        (m_description.unit != "bpm" || m_description.type != HeartRateType)) {
        m_description.unit = "bpm";
        m_description.type = HeartRateType;
        ProfileFile::Changes changes(ini);
        ini.setText(section, "Unit", m_description.unit);
        ini.setNumber(section, "Type", m_description.type);
    }
    readStart(ini);
    sizeBlocks();
    return true;
}

bool COxyChannel::SetupFromConstant(const ProfileFile &ini, int number)
{
    const auto found = ChannelSpec::DefaultChannelMap().find(number);
    if (found == ChannelSpec::DefaultChannelMap().end())
        return false;
    const ChannelSpec &shape = found->second;
    m_description = {.index = number,
                     .name = shape.GetName(),
                     .description = "UKN",
                     .type = shape.type,
                     .unit = shape.GetUnit(),
                     .minimum = shape.minimum,
                     .maximum = shape.maximum,
                     .frequency = shape.rate(),
                     .bits = shape.bits};
    if (shape.GetName() == ChannelSpec::GetHeartCH_Name())
        m_description.unit = "bpm";

    // Some models record the pressure finer.
    const QString section = CHANPFX + QString::number(number);
    if (shape.GetName() == ChannelSpec::GetPressureCH_Name() &&
        ini.text(section, "Name") == shape.GetName() && ini.number(section, "Freq") == 25 &&
        ini.number(section, "Max") == 511) {
        m_description.frequency = 25;
        m_description.maximum = 511;
    }
    readStart(ini);
    sizeBlocks();
    return true;
}

bool COxyChannel::IniChannelDataMatch(const IniChannelData &other) const
{
    const auto compared = [](const IniChannelData &data) {
        return std::tie(data.index, data.name, data.description, data.type, data.unit, data.frequency,
                        data.bits);
    };
    return compared(m_description) == compared(other);
}

/// Without "#" the file has no header: that is found out when it is checked.
CHANNEL_RES COxyChannel::takeHeader(QByteArray firstBytes)
{
    m_header = unscrambled(firstBytes);
    m_version = -1;
    if (m_header.size() < CHANFILEHDSIZE || !m_header.startsWith('#') || !hasDelimiters(m_header))
        return CHANNEL_RES::Ok;
    const int version = m_header.mid(1, 2).trimmed().toInt();
    if (version != 1 && version != 2)
        return CHANNEL_RES::Incorrect;
    m_version = version;
    return CHANNEL_RES::Ok;
}

CHANNEL_RES COxyChannel::LoadHeader(const QString &path)
{
    QFile file(path);
    return openFile(file) ? takeHeader(file.read(CHANFILEHDSIZE)) : CHANNEL_RES::Missing;
}

void COxyChannel::Release()
{
    m_file = {};
    m_header = {};
    m_version = -1;
}

CHANNEL_RES COxyChannel::refuse(CHANNEL_RES result)
{
    m_file = {};
    m_status = ChannelStatus::InError;
    return result;
}

CHANNEL_RES COxyChannel::Load(const QString &path)
{
    Release();
    QFile file(path);
    if (!openFile(file))
        return refuse(CHANNEL_RES::Missing);
    const qint64 size = file.size();
    if (size > std::numeric_limits<std::uint32_t>::max())
        return refuse(CHANNEL_RES::TooLarge);
    m_fileSize = static_cast<std::uint32_t>(size);
    m_blocks = ComputeNbBlocks(size);
    m_duration = ComputeDuration(m_blocks);
    if (const CHANNEL_RES result = takeHeader(file.read(CHANFILEHDSIZE)); result != CHANNEL_RES::Ok)
        return refuse(result);
    if (size != CHANFILEHDSIZE + static_cast<qint64>(m_blocks) * m_blockSize)
        return refuse(CHANNEL_RES::WrongSize);

    const qint64 rest = size - CHANFILEHDSIZE;
    try {
        m_file.resize(size + (m_truncated ? m_blockSize : 0));
    } catch (const std::bad_alloc &) {
        return refuse(CHANNEL_RES::FileError);
    }
    std::ranges::copy(m_header, m_file.begin());
    if (file.read(m_file.data() + CHANFILEHDSIZE, rest) != rest)
        return refuse(CHANNEL_RES::FileError);
    if (m_truncated)
        ++m_blocks;
    m_checksum = sumOfBytes(QByteArrayView(m_file).first(size));
    m_status = ChannelStatus::Valid;
    return CHANNEL_RES::Ok;
}

CHANNEL_RES COxyChannel::Load(const QString &path, const COxChanProperties &stored)
{
    m_truncated = stored.truncated;
    const auto storedStatus = static_cast<ChannelStatus>(stored.status);
    if (IsInvalidStatus(storedStatus)) {
        m_duration = stored.duration;
        m_fileSize = stored.fileSize;
        m_checksum = stored.checksum;
        m_status = storedStatus;
        return CHANNEL_RES::MarkedInvalid;
    }
    CHANNEL_RES result = Load(path);
    if (result != CHANNEL_RES::Ok)
        return result;
    m_status = storedStatus;
    if (!(m_duration == stored.duration))
        result = CHANNEL_RES::OtherDuration;
    if (m_fileSize != stored.fileSize)
        result = CHANNEL_RES::OtherSize;
    if (m_checksum != stored.checksum)
        result = CHANNEL_RES::OtherChecksum;
    m_blocksInError = stored.blocksInError;
    if (m_truncated) {
        m_blocksInError.push_back(static_cast<std::uint32_t>(m_blocks - 1));
        m_duration = ComputeDuration(m_blocks);
    }
    return result;
}

CHANNEL_RES COxyChannel::compareHeader(const QByteArray &header, const QString &serialNumber,
                                       const QString &date, const QString &time)
{
    const auto field = [&](int from, int length) { return QString::fromLatin1(header.mid(from, length)); };
    CHANNEL_RES result = CHANNEL_RES::Ok;
    if (!hasDelimiters(header))
        result = CHANNEL_RES::NoSeparator;
    else if (!header.startsWith('#'))
        result = CHANNEL_RES::Incorrect;
    else if (field(serialNumberAt, 20).trimmed() != serialNumber)
        result = CHANNEL_RES::OtherSerialNumber;
    else if (field(dateAt, 6) != date || field(timeAt, 6) != time)
        result = CHANNEL_RES::OtherTimestamp;
    if (result != CHANNEL_RES::Ok)
        m_status = ChannelStatus::ForeignHeader;
    return result;
}

CHANNEL_RES COxyChannel::CheckHeader(const QString &serialNumber, const QString &date, const QString &time)
{
    return m_header.startsWith('#') ? compareHeader(m_header, serialNumber, date, time)
                                    : CHANNEL_RES::MarkedInvalid;
}

CHANNEL_RES COxyChannel::CheckChannel(const QString &serialNumber, const QString &date, const QString &time)
{
    if (!IsLoaded())
        return CHANNEL_RES::Missing;
    const CHANNEL_RES result = compareHeader(m_header, serialNumber, date, time);
    if (result != CHANNEL_RES::Ok)
        return result;
    m_blocksInError.clear();
    for (int i = 0; i < m_blocks; ++i)
        if (!hasRightSum(blockAt(i)))
            m_blocksInError.push_back(static_cast<std::uint32_t>(i));
    if (m_blocksInError.empty())
        return CHANNEL_RES::Ok;
    m_status = ChannelStatus::BadBlocks;
    return CHANNEL_RES::BadBlocks;
}

QByteArrayView COxyChannel::blockAt(int index) const
{
    return QByteArrayView(m_file).sliced(CHANFILEHDSIZE + static_cast<qsizetype>(index) * m_blockSize,
                                         m_blockSize);
}

std::vector<QByteArrayView> COxyChannel::goodBlocks(QByteArrayView file) const
{
    const QByteArray empty = emptyBlock(m_blockSize - 1);
    std::vector<QByteArrayView> blocks;
    for (qsizetype at = CHANFILEHDSIZE; at + m_blockSize <= file.size(); at += m_blockSize) {
        const QByteArrayView block = file.sliced(at, m_blockSize);
        blocks.push_back(hasRightSum(block) && block != empty ? block : QByteArrayView());
    }
    return blocks;
}

CHANNEL_RES COxyChannel::CopyV2(const QString &source, const QString &destination, BlockRange &range)
{
    const int dataBytes = m_blockSize - 1, sourceBlockSize = dataBytes + 3;
    QFile file(source);
    const qint64 size = openFile(file) ? file.size() : 0;
    if (size < CHANFILEHDSIZE ||
        size >= CHANFILEHDSIZE + static_cast<qint64>(blockNumbers + 1) * sourceBlockSize)
        return CHANNEL_RES::Incorrect;
    const QByteArray bytes = file.read(size);
    if (bytes.size() != size)
        return CHANNEL_RES::Incorrect;
    const QByteArray empty = emptyBlock(dataBytes);

    QByteArray archived = bytes.first(CHANFILEHDSIZE);
    archived.reserve(bytes.size());
    BlockRange found;
    found.endsWithinBlock = (size - CHANFILEHDSIZE) % sourceBlockSize != 0;
    for (qsizetype at = CHANFILEHDSIZE; at + sourceBlockSize <= bytes.size(); at += sourceBlockSize) {
        const QByteArrayView block = QByteArrayView(bytes).sliced(at, sourceBlockSize);
        const int number = static_cast<std::uint8_t>(block[dataBytes + 1]) << 8 |
                           static_cast<std::uint8_t>(block[dataBytes + 2]);
        const bool isFirst = at == CHANFILEHDSIZE;
        if (!isFirst && number <= found.last)
            return CHANNEL_RES::Incorrect;
        if (isFirst)
            found.first = number;
        else
            archived += empty.repeated(number - found.last - 1);
        archived += block.first(dataBytes + 1);
        found.last = number;
    }
    PendingFile(destination, archived).commit(PendingFile::Folder::Leave);
    range = found;
    m_path = destination;
    m_blocks = ComputeNbBlocks(archived.size());
    m_status = ChannelStatus::Valid;
    const bool hasData = bytes.size() > CHANFILEHDSIZE;
    m_hasSpO2 = hasData && GetName() == ChannelSpec::GetSPOCH_Name();
    m_hasCordix = hasData && GetName() == ChannelSpec::GetPositionCH_Name();
    return CHANNEL_RES::Ok;
}

bool COxyChannel::FillWithDefaultblocks(int front, int back)
{
    if (front == 0 && back == 0)
        return true;
    const QByteArray empty = emptyBlock(m_blockSize - 1);
    QByteArray bytes;
    try {
        bytes = readWholeFile(m_path);
    } catch (const FileError &) {
        return false;
    }
    bytes.insert(CHANFILEHDSIZE, empty.repeated(front));
    bytes += empty.repeated(back);
    PendingFile(m_path, bytes).commit(PendingFile::Folder::Leave);
    m_blocks += front + back;
    return true;
}

void COxyChannel::CopyChannelBuffer(std::vector<std::int32_t> &out, int defaultValue, int count)
{
    const auto samples = static_cast<std::size_t>(SamplesPerBlock());
    const QByteArray empty = emptyBlock(m_blockSize - 1);
    auto bad = m_blocksInError.begin();
    for (int i = 0; i < count; ++i) {
        bad = std::find_if(bad, m_blocksInError.end(),
                           [&](auto index) { return std::cmp_greater_equal(index, i); });
        if (i >= m_blocks || (bad != m_blocksInError.end() && std::cmp_equal(*bad, i)))
            out.insert(out.end(), samples, defaultValue);
        else if (const QByteArrayView data = blockAt(i).first(m_blockSize - 1); empty.startsWith(data))
            out.insert(out.end(), samples, -1);
        else
            appendSamples(out, data);
    }
}

void COxyChannel::appendSamples(std::vector<std::int32_t> &out, QByteArrayView data)
{
    const auto *bytes = reinterpret_cast<const std::uint8_t *>(data.data());
    const std::size_t from = out.size();
    const auto samples = static_cast<std::size_t>(SamplesPerBlock());
    out.resize(from + samples);
    std::int32_t *to = out.data() + from;
    if (BytesPerSample() == 2) {
        for (std::size_t i = 0; i < samples; ++i)
            to[i] = bytes[2 * i] | bytes[2 * i + 1] << 8;
        return;
    }
    std::copy_n(bytes, samples, to);
    if (GetName() == ChannelSpec::GetSPOCH_Name()) {
        std::replace_if(
            to, to + samples, [](int value) { return value > 100; }, -1);
        m_hasSpO2 = true;
    }
    if (GetName() == ChannelSpec::GetPositionCH_Name())
        m_hasCordix = true;
}

CMyOleDateTimeSpan COxyChannel::ComputeDuration(std::int64_t blocks)
{
    CMyOleDateTimeSpan span = CMyOleDateTimeSpan::fromSeconds(static_cast<double>(blocks * BLOCKDURATION));
    constexpr double longest = 3615897;
    if (span.days() > longest)
        span.SetStatus(DateStatus::Invalid);
    return span;
}

int COxyChannel::ComputeNbBlocks(std::int64_t fileSize) const
{
    return m_blockSize > 0 && fileSize > CHANFILEHDSIZE
               ? static_cast<int>((fileSize - CHANFILEHDSIZE) / m_blockSize)
               : 0;
}

COxChanProperties COxyChannel::properties() const
{
    return {GetName(),   GetIdx(),       m_duration,
            m_fileSize,  m_checksum,     static_cast<std::uint32_t>(m_status),
            m_truncated, m_blocksInError};
}
