#pragma once

#include "common/foundation/values/date_time.h"

#include <QByteArray>

#include <cstdint>
#include <span>
#include <vector>

/// A view on bytes of a device's memory, and the conversions of their fields.
class BufferInterpreter
{
public:
    using Bytes = std::span<const std::uint8_t>;

    BufferInterpreter() = default;
    explicit BufferInterpreter(Bytes bytes) : m_bytes(bytes) {}
    /// By content.
    bool operator==(const BufferInterpreter &other) const;

    /// The bytes from `split` on, then those before.
    static std::vector<std::uint8_t> ConvertRotatingToLinearBuffer(Bytes bytes, std::size_t split);
    /// Each byte counts ten times the next, one that is not BCD as 0; more than ten bytes give 0.
    static std::int64_t BCDtoBIN(Bytes bytes);
    // The places lie within the bytes; the least significant comes first.
    /// Three pairs of hexadecimal digits.
    static std::uint32_t _6ASCIItoINT(Bytes bytes, std::size_t p0, std::size_t p1, std::size_t p2);
    static std::uint32_t _4BINtoINT(Bytes bytes, std::size_t p0, std::size_t p1, std::size_t p2,
                                    std::size_t p3);
    static std::uint32_t _2BINtoINT(Bytes bytes, std::size_t p0, std::size_t p1);

protected:
    Bytes m_bytes;
};

/// One high-resolution flow session: its samples, one byte each, 10 a second, followed by a 12-byte header.
/// A view into the buffer of the interpreter that found it.
class CKestoFlowSessionInterpreter : public BufferInterpreter
{
public:
    static constexpr qsizetype headerSize = 12;

    CKestoFlowSessionInterpreter() = default;
    explicit CKestoFlowSessionInterpreter(std::span<const std::uint8_t> samplesAndHeader);

    static bool IsHeaderBufferValid(std::span<const std::uint8_t> header);
    /// At least one sample, and a valid header.
    static bool IsGlobalBufferValid(std::span<const std::uint8_t> samplesAndHeader);

    /// The four bytes that mark the header, as one number.
    std::uint32_t GetHeaderTag() const;
    CMyOleDateTime GetDateTime() const;
    CMyOleDateTimeSpan GetGlobalDuration() const;
    std::uint8_t GetValueAt(std::size_t index) const { return samples()[index]; }
    std::size_t GetValueCount() const { return samples().size(); }
    std::span<const std::uint8_t> samples() const { return m_bytes.first(m_bytes.size() - m_headerBytes); }
    /// Index in the full session of the first sample held.
    int GetPosOfFirstPoint() const;
    CMilliSecDateTime GetTimeStampOfPoint(int index) const;

private:
    std::span<const std::uint8_t> header() const { return m_bytes.last(m_headerBytes); }

    std::size_t m_headerBytes = 0;
};

/// Puts rotating flow areas of a device memory into one order, checks every minute and finds the sessions.
class CKestoFlowHRInterpreter
{
public:
    /// Empties it, then reads one area after the other; a session found twice is kept once.
    void Reset();
    void Append(const QByteArray &area, std::uint32_t startAddress);

    int GetSessionCount() const { return static_cast<int>(m_sessions.size()); }
    /// Valid until the next Reset() or Append().
    CKestoFlowSessionInterpreter GetSessionAt(int index) const;

private:
    struct Place {
        std::size_t offset, size;
    };

    std::vector<std::uint8_t> m_samples;
    std::vector<Place> m_sessions; ///< in the order of time within each area
};

/// The flow areas of the downloads of a data set, interpreted when somebody asks for the sessions.
class CKestoDataFlowHR
{
public:
    /// One area cut out of a memory image; addresses and size in 16-bit words. Empty when it lies outside.
    void InitDataFlowHR(std::uint32_t imageAddress, std::uint32_t areaAddress, std::uint32_t words,
                        const QByteArray &image, qsizetype imageOffset);
    /// Adds the other's first area.
    void ConcatenateWith(const CKestoDataFlowHR &other);
    void Reset();

    /// True when there are sessions; the result is kept.
    bool RunFlowHRInterpreter();
    /// The areas from `first` to `last` alone, always anew; the bounds come back as they were used.
    bool RunFlowHRInterpreter(int &first, int &last);
    const CKestoFlowHRInterpreter &GetFlowHR() const { return m_interpreter; }
    int areaCount() const { return static_cast<int>(m_areas.size()); }

private:
    struct Area {
        QByteArray bytes;
        std::uint32_t startAddress = 0;
    };

    std::vector<Area> m_areas;
    CKestoFlowHRInterpreter m_interpreter;
    bool m_interpreted = false;
};
