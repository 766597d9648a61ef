#include "gearbase/data/download/session_ring.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace
{

constexpr std::uint16_t recordStart = 0xFEA1, recordEnd = 0x0392;
constexpr qsizetype markSize = 2;
constexpr std::uint32_t noSession = 0; ///< in place of an address

/// The session ring with its oldest word first. A device writes one session behind the other, goes on at the
/// start of the ring when it has come to the end, and so overwrites the oldest ones. After session 7:
///
///     ringAddress            newestSession   writePosition
///     |                      |               |
///     | end of 5 |     6     |       7       | end of 2 |   3   |   4   | start of 5 |    in the device
///
///     | end of 2 |   3   |   4   |           5           |     6     |       7       |    here
///     0                                                                              size()
///
/// Session 8 is written over the end of 2, and on over 3, while it is in progress. The record of a session:
///
///     | FEA1 | header | 0392 | minutes | FEA1 | header of the next one ...
///
/// The header, `recordWords` long, holds the address of the session before (that of its mark FEA1), the count
/// of the minutes, and a checksum over both parts. Addresses count words, positions bytes.
class LinearRing
{
public:
    /// Empty unless the whole ring lies inside the download and the write position inside the ring.
    LinearRing(const QByteArray &download, const CKestoBaseData::SessionRing &ring) : m_ring(ring)
    {
        const std::int64_t start = offsetInDownload(ring.ringAddress);
        const std::int64_t size = 2 * static_cast<std::int64_t>(ring.ringSize);
        const std::int64_t split = 2 * (static_cast<std::int64_t>(ring.writePosition) - ring.ringAddress);
        if (start < ring.imageOffset || start + size > download.size() || split < 0 || split > size)
            return;
        m_bytes = download.mid(start + split, size - split) + download.mid(start, split);
    }

    qsizetype size() const { return m_bytes.size(); }
    bool contains(std::uint32_t address) const
    {
        return address >= m_ring.ringAddress && address - m_ring.ringAddress <= m_ring.ringSize;
    }
    /// The end of the ring is the same place as its start.
    qsizetype positionOf(std::uint32_t address) const
    {
        return 2 *
               ((static_cast<qsizetype>(address) + m_ring.ringSize - m_ring.writePosition) % m_ring.ringSize);
    }
    std::uint32_t addressOf(qsizetype position) const
    {
        const qsizetype words =
            static_cast<qsizetype>(m_ring.writePosition) - m_ring.ringAddress + position / 2;
        return m_ring.ringAddress + static_cast<std::uint32_t>(words % m_ring.ringSize);
    }

    /// Whether both marks of a record stand there.
    bool hasRecordAt(qsizetype position) const
    {
        return hasWordAt(position, recordStart) && hasWordAt(position + markSize + headerSize(), recordEnd);
    }
    /// Header and minutes of the record at `position`, without its marks.
    QByteArray recordAt(qsizetype position, qsizetype end) const
    {
        const qsizetype header = position + markSize, minutes = header + headerSize() + markSize;
        return m_bytes.mid(header, headerSize()) +
               m_bytes.mid(minutes, std::max<qsizetype>(end - minutes, 0));
    }
    /// Goes back to the last record in front of `end` that has both marks, and answers where it begins; 0
    /// when there is none, since what begins there may be the session in progress. The ring is searched only
    /// once: no `end` may lie behind the one before.
    qsizetype goBackToRecordBefore(qsizetype end)
    {
        Q_ASSERT(end <= m_searchedBefore);
        m_searchedBefore = end;
        m_reached = std::min(m_reached, std::max<qsizetype>(end - markSize, 0));
        while (m_reached > 0 && !hasRecordAt(m_reached))
            m_reached -= markSize;
        return m_reached;
    }

private:
    qsizetype headerSize() const { return 2 * static_cast<qsizetype>(m_ring.recordWords); }
    bool hasWordAt(qsizetype position, std::uint16_t word) const
    {
        return position + 1 < m_bytes.size() && static_cast<std::uint8_t>(m_bytes[position]) == word >> 8 &&
               static_cast<std::uint8_t>(m_bytes[position + 1]) == (word & 0xFF);
    }
    std::int64_t offsetInDownload(std::uint32_t address) const
    {
        return (static_cast<std::int64_t>(address) - m_ring.imageAddress) * 2 + m_ring.imageOffset;
    }

    const CKestoBaseData::SessionRing m_ring;
    QByteArray m_bytes;
    qsizetype m_searchedBefore = std::numeric_limits<qsizetype>::max(); ///< the `end` asked for last
    qsizetype m_reached = std::numeric_limits<qsizetype>::max();        ///< and the answer
};

/// How many bytes of an address are wrong if it should be the other one, and one more if that does not
/// explain by how much the checksum of its record is wrong, which leaves out the middle byte.
int damageBetween(std::uint32_t address, std::uint32_t right, std::uint8_t sumError)
{
    const std::uint32_t wrong = address ^ right;
    const auto summed = [](std::uint32_t value) { return value + (value >> 16); };
    const bool isExplained = static_cast<std::uint8_t>(summed(address) - summed(right)) == sumError;
    return ((wrong & 0xFF) != 0) + ((wrong & 0xFF00) != 0) + ((wrong & 0xFF0000) != 0) + !isExplained;
}

/// The way back from the newest session to the oldest one: each holds the address of the one before. Damage
/// may cost the session in which it lies, but no other one, and must bring back none that was erased. What
/// helps: a sound record fits, so by its own count of minutes it ends right where the one recorded after it
/// begins.
///
/// 1. The address leads to a record that has both marks and fits. It is taken.
/// 2. Else the address may be wrong. The last record with both marks is taken if it fits and the address can
///    have meant it.
/// 3. Else the address is right and the record damaged. It is taken if it still has both marks or still fits.
///    If not, it is lost, and the way goes on with the last record in front of it, if that one fits.
///
/// When none of them helps, newer sessions have overwritten the older ones: the way is at its end.
class WayBack
{
public:
    WayBack(LinearRing ring, std::uint32_t newest, unsigned counted, const DecodeRecord &decode)
        : m_ring(std::move(ring)), m_decode(decode), m_end(m_ring.size()), m_address(newest),
          m_number(static_cast<int>(std::min(counted, 0x7FFFFFFFU)))
    {
    }

    RingSessions follow()
    {
        while (m_number > 0 && isOlderOneNamed())
            if (!takeOlderOne())
                break;
        return std::move(m_sessions);
    }

private:
    struct Record {
        qsizetype position;
        std::unique_ptr<CKestoBaseSession> session;
        std::uint32_t previous;
    };

    /// Not so for the first session since an erasure, which can leave the former ones in the ring: the device
    /// then gives none, or the place of that session itself.
    bool isOlderOneNamed() const
    {
        return m_ring.contains(m_address) ? m_ring.positionOf(m_address) != m_end % m_ring.size()
                                          : m_address != noSession;
    }

    /// False at the end of the way.
    bool takeOlderOne()
    {
        const qsizetype named = m_ring.contains(m_address) ? m_ring.positionOf(m_address) : m_end;
        const bool leadsBack = named < m_end;
        if (leadsBack && m_ring.hasRecordAt(named) && takeIfFitting(named))
            return true;
        const qsizetype last = m_ring.goBackToRecordBefore(m_end);
        if (last > 0 && canMean(last) && takeIfFitting(last))
            return true;
        return leadsBack && (takeDamaged(named) || passLost(named));
    }

    bool takeIfFitting(qsizetype position)
    {
        Record record = decode(position);
        if (!fits(record))
            return false;
        take(std::move(record));
        return true;
    }

    /// The session in progress is no damaged one: its marks may stand at position 0, and it may have begun to
    /// overwrite the oldest session.
    bool takeDamaged(qsizetype position)
    {
        Record record = decode(position);
        const bool isMarked = m_ring.hasRecordAt(position);
        if ((!isMarked || position == 0) && !fits(record))
            return false;
        if (!isMarked && record.session->sumError() != 0 && m_ring.goBackToRecordBefore(position) == 0)
            return false;
        take(std::move(record));
        return true;
    }

    /// A lost one uses up its number. It is told of only when an older one follows: else it was overwritten.
    bool passLost(qsizetype position)
    {
        const int lost = m_number--;
        m_end = position;
        const qsizetype last = m_ring.goBackToRecordBefore(m_end);
        if (last == 0 || !takeIfFitting(last))
            return false;
        std::uint32_t unknown = noSession;
        m_sessions.lost.push_back(m_decode(lost, {}, unknown));
        return true;
    }

    Record decode(qsizetype position) const
    {
        Record record{position, nullptr, m_address};
        record.session = m_decode(m_number, m_ring.recordAt(position, m_end), record.previous);
        return record;
    }
    bool fits(const Record &record) const
    {
        return record.session && record.session->sizeInRing() == m_end - record.position;
    }
    void take(Record record)
    {
        m_end = record.position;
        m_address = record.previous;
        m_sumError = record.session ? record.session->sumError() : std::nullopt;
        --m_number;
        if (record.session)
            m_sessions.newestFirst.push_back(std::move(record.session));
    }

    /// Whether the address, which leads to no record that fits, can have meant the one at `position`. A right
    /// checksum vouches for all but the middle byte. With a wrong one the address may as well have said that
    /// there is no older record: what takes less damage is believed.
    bool canMean(qsizetype position) const
    {
        constexpr std::uint32_t checkedBits = 0xFF00FF;
        const std::uint32_t place = m_ring.addressOf(position);
        if (m_sumError == 0)
            return ((m_address ^ place) & checkedBits) == 0;
        const auto damage = [&](std::uint32_t right) {
            return damageBetween(m_address, right, m_sumError.value_or(0));
        };
        return damage(place) <= std::min(damage(noSession), damage(m_ring.addressOf(m_end)));
    }

    LinearRing m_ring;
    const DecodeRecord &m_decode;
    qsizetype m_end;                        ///< where the session found last begins
    std::uint32_t m_address;                ///< that it names as the one before
    std::optional<std::uint8_t> m_sumError; ///< of the record that holds this address
    int m_number;                           ///< of the next one
    RingSessions m_sessions;
};

} // namespace

std::optional<RingSessions> readSessionRing(const QByteArray &download,
                                            const CKestoBaseData::SessionRing &ring, unsigned counted,
                                            const DecodeRecord &decode)
{
    LinearRing linear(download, ring);
    const bool isErased = ring.newestSession == noSession; // the counter goes on
    if (linear.size() == 0 || (counted > 0 && !isErased && !linear.contains(ring.newestSession)))
        return std::nullopt;
    return WayBack(std::move(linear), ring.newestSession, counted, decode).follow();
}
