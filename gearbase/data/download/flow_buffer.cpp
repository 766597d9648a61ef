#include "gearbase/data/download/flow_buffer.h"

#include "common/foundation/values/device_values.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <set>

namespace
{

constexpr std::size_t headerSize = CKestoFlowSessionInterpreter::headerSize;
constexpr std::size_t minuteSize = 600;
constexpr std::size_t checksumSize = 2;
constexpr std::array<std::uint8_t, 4> marker{0xFF, 0x00, 0xFF, 0x00};

using Bytes = BufferInterpreter::Bytes;

int bcd(std::uint8_t byte)
{
    const int high = byte >> 4, low = byte & 0x0F;
    return high <= 9 && low <= 9 ? 10 * high + low : 0;
}

bool hasMarker(Bytes header)
{
    return header.size() >= headerSize && std::ranges::equal(header.first(marker.size()), marker);
}

int minutesOf(Bytes header)
{
    return header[10] * 60 + header[11];
}

CMyOleDateTime startOf(Bytes header)
{
    return CMyOleDateTime(2000 + bcd(header[6]), bcd(header[5]), bcd(header[4]), bcd(header[7]),
                          bcd(header[8]), bcd(header[9]));
}

/// A word address, low half first, each half high byte first.
std::uint32_t writePointer(Bytes area)
{
    return BufferInterpreter::_4BINtoINT(area, 1, 0, 3, 2);
}

std::uint16_t sumOfWords(Bytes minute)
{
    std::uint16_t sum = 0;
    for (std::size_t i = 0; i + 1 < minute.size(); i += 2)
        sum = static_cast<std::uint16_t>(sum + (minute[i] << 8 | minute[i + 1]));
    return sum;
}

/// The data of a rotating area, the oldest byte first; nothing when its write pointer lies outside.
std::vector<std::uint8_t> linearArea(Bytes area, std::uint32_t startAddress)
{
    constexpr std::size_t pointerSize = 4, smallestData = headerSize + checksumSize;
    if (area.size() < pointerSize + smallestData)
        return {};
    const std::int64_t offset = (static_cast<std::int64_t>(writePointer(area)) - startAddress) * 2;
    if (offset < static_cast<std::int64_t>(pointerSize) || offset > static_cast<std::int64_t>(area.size()))
        return {};
    return BufferInterpreter::ConvertRotatingToLinearBuffer(area.subspan(pointerSize),
                                                            static_cast<std::size_t>(offset) - pointerSize);
}

/// One session read backwards: its samples without the checksums, a minute with a wrong one blanked.
struct ReadSession {
    std::vector<std::uint8_t> samplesAndHeader;
    std::size_t start; ///< where it begins in the area
};

std::optional<ReadSession> readSessionBefore(Bytes linear, std::size_t end)
{
    constexpr int longestSession = 1440;
    const Bytes header = linear.subspan(end - headerSize, headerSize);
    if (!hasMarker(header) || minutesOf(header) > longestSession)
        return std::nullopt;
    std::size_t position = end - headerSize;
    int minutes = 0;
    while (minutes < minutesOf(header) && position > minuteSize + checksumSize) {
        position -= minuteSize + checksumSize;
        ++minutes;
    }
    ReadSession session{{}, position};
    session.samplesAndHeader.reserve(static_cast<std::size_t>(minutes) * minuteSize + headerSize);
    for (int i = 0; i < minutes; ++i, position += minuteSize + checksumSize) {
        const Bytes minute = linear.subspan(position, minuteSize);
        const Bytes checksum = linear.subspan(position + minuteSize, checksumSize);
        if (sumOfWords(minute) == BufferInterpreter::_2BINtoINT(checksum, 1, 0))
            session.samplesAndHeader.insert(session.samplesAndHeader.end(), minute.begin(), minute.end());
        else
            session.samplesAndHeader.insert(session.samplesAndHeader.end(), minuteSize, 0xFF);
    }
    session.samplesAndHeader.insert(session.samplesAndHeader.end(), header.begin(), header.end());
    return session;
}

} // namespace

// Fields

bool BufferInterpreter::operator==(const BufferInterpreter &other) const
{
    return std::ranges::equal(m_bytes, other.m_bytes);
}

std::vector<std::uint8_t> BufferInterpreter::ConvertRotatingToLinearBuffer(Bytes bytes, std::size_t split)
{
    std::vector<std::uint8_t> linear(bytes.size());
    std::ranges::rotate_copy(bytes, bytes.first(std::min(split, bytes.size())).end(), linear.begin());
    return linear;
}

std::int64_t BufferInterpreter::BCDtoBIN(Bytes bytes)
{
    constexpr std::size_t mostBytes = 10;
    std::int64_t value = 0;
    if (bytes.size() <= mostBytes)
        for (const std::uint8_t byte : bytes)
            value = 10 * value + bcd(byte);
    return value;
}

std::uint32_t BufferInterpreter::_6ASCIItoINT(Bytes bytes, std::size_t p0, std::size_t p1, std::size_t p2)
{
    const auto pair = [&](std::size_t at) { return static_cast<std::uint32_t>(CDM::htoi(&bytes[at], 2)); };
    return pair(p2) << 16 | pair(p1) << 8 | pair(p0);
}

std::uint32_t BufferInterpreter::_4BINtoINT(Bytes bytes, std::size_t p0, std::size_t p1, std::size_t p2,
                                            std::size_t p3)
{
    return _2BINtoINT(bytes, p2, p3) << 16 | _2BINtoINT(bytes, p0, p1);
}

std::uint32_t BufferInterpreter::_2BINtoINT(Bytes bytes, std::size_t p0, std::size_t p1)
{
    return bytes[p1] * 256U + bytes[p0];
}

// One session

CKestoFlowSessionInterpreter::CKestoFlowSessionInterpreter(std::span<const std::uint8_t> samplesAndHeader)
    : BufferInterpreter(samplesAndHeader), m_headerBytes(headerSize)
{
}

bool CKestoFlowSessionInterpreter::IsHeaderBufferValid(std::span<const std::uint8_t> header)
{
    return hasMarker(header) && startOf(header).isValid();
}

bool CKestoFlowSessionInterpreter::IsGlobalBufferValid(std::span<const std::uint8_t> samplesAndHeader)
{
    return std::ssize(samplesAndHeader) > headerSize &&
           IsHeaderBufferValid(samplesAndHeader.last(headerSize));
}

std::uint32_t CKestoFlowSessionInterpreter::GetHeaderTag() const
{
    const Bytes tag = header();
    return tag[0] + 0xFFU * tag[1] + 0xFFFFU * tag[2] + 0xFFFFFFU * tag[3];
}

CMyOleDateTime CKestoFlowSessionInterpreter::GetDateTime() const
{
    return startOf(header());
}

CMyOleDateTimeSpan CKestoFlowSessionInterpreter::GetGlobalDuration() const
{
    return CMyOleDateTimeSpan(minutesOf(header()) / 1440.0);
}

int CKestoFlowSessionInterpreter::GetPosOfFirstPoint() const
{
    return minutesOf(header()) * static_cast<int>(minuteSize) - static_cast<int>(GetValueCount());
}

CMilliSecDateTime CKestoFlowSessionInterpreter::GetTimeStampOfPoint(int index) const
{
    constexpr int samplesPerSecond = 10;
    const int point = index + GetPosOfFirstPoint();
    const CMyOleDateTime::Fields time =
        (GetDateTime() + CMyOleDateTimeSpan::fromSeconds(point / samplesPerSecond)).fields();
    return CMilliSecDateTime(time.year, time.month, time.day, time.hour, time.minute, time.second,
                             static_cast<unsigned>(point % samplesPerSecond * 100));
}

// Areas

void CKestoFlowHRInterpreter::Reset()
{
    m_samples.clear();
    m_sessions.clear();
}

CKestoFlowSessionInterpreter CKestoFlowHRInterpreter::GetSessionAt(int index) const
{
    const Place &place = m_sessions.at(static_cast<std::size_t>(index));
    return CKestoFlowSessionInterpreter(std::span(m_samples).subspan(place.offset, place.size));
}

void CKestoFlowHRInterpreter::Append(const QByteArray &area, std::uint32_t startAddress)
{
    const Bytes bytes(reinterpret_cast<const std::uint8_t *>(area.constData()),
                      static_cast<std::size_t>(area.size()));
    const std::vector<std::uint8_t> linear = linearArea(bytes, startAddress);

    std::vector<ReadSession> found; // the newest first
    std::size_t end = linear.size();
    while (end >= headerSize + checksumSize) {
        auto session = readSessionBefore(linear, end);
        if (!session)
            break;
        end = session->start;
        found.push_back(std::move(*session));
    }

    std::set<CMyOleDateTime> known;
    for (int i = 0; i < GetSessionCount(); ++i)
        known.insert(GetSessionAt(i).GetDateTime());
    for (auto session = found.rbegin(); session != found.rend(); ++session) {
        const Bytes content = session->samplesAndHeader;
        const Bytes header = content.last(headerSize);
        if (!CKestoFlowSessionInterpreter::IsHeaderBufferValid(header) ||
            !known.insert(startOf(header)).second)
            continue;
        m_sessions.push_back({m_samples.size(), content.size()});
        m_samples.insert(m_samples.end(), content.begin(), content.end());
    }
}

// Downloads

void CKestoDataFlowHR::InitDataFlowHR(std::uint32_t imageAddress, std::uint32_t areaAddress,
                                      std::uint32_t words, const QByteArray &image, qsizetype imageOffset)
{
    Reset();
    const std::int64_t start = (static_cast<std::int64_t>(areaAddress) - imageAddress) * 2 + imageOffset;
    const std::int64_t size = 2 * static_cast<std::int64_t>(words);
    if (start < imageOffset || size == 0 || start + size > image.size())
        return;
    m_areas.push_back({image.mid(start, size), areaAddress});
}

void CKestoDataFlowHR::ConcatenateWith(const CKestoDataFlowHR &other)
{
    if (other.m_areas.empty())
        return;
    m_areas.push_back(other.m_areas.front());
    m_interpreted = false;
}

void CKestoDataFlowHR::Reset()
{
    m_areas.clear();
    m_interpreter.Reset();
    m_interpreted = false;
}

bool CKestoDataFlowHR::RunFlowHRInterpreter()
{
    if (!m_interpreted && !m_areas.empty()) {
        int first = 0, last = areaCount() - 1;
        return RunFlowHRInterpreter(first, last);
    }
    return m_interpreter.GetSessionCount() > 0;
}

bool CKestoDataFlowHR::RunFlowHRInterpreter(int &first, int &last)
{
    if (m_areas.empty())
        return false;
    last = std::clamp(last, 0, areaCount() - 1);
    first = std::clamp(first, 0, last);
    m_interpreter.Reset();
    for (int i = first; i <= last; ++i)
        m_interpreter.Append(m_areas[static_cast<std::size_t>(i)].bytes,
                             m_areas[static_cast<std::size_t>(i)].startAddress);
    m_interpreted = true;
    return m_interpreter.GetSessionCount() > 0;
}
