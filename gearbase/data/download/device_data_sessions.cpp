#include "gearbase/data/download/device_data.h"

#include <algorithm>
#include <limits>
#include <optional>

namespace
{

constexpr std::uint16_t recordStart = 0xFEA1, recordEnd = 0x0392;
constexpr qsizetype markSize = 2;
constexpr std::uint32_t noSession = 0; ///< in place of an address

/// How many bytes of an address are wrong if it should be the other one, and one more if that does not
/// explain by how much the checksum of its record is wrong, which leaves out the middle byte.
int damageBetween(std::uint32_t address, std::uint32_t right, std::uint8_t sumError)
{
    const std::uint32_t wrong = address ^ right;
    const auto summed = [](std::uint32_t value) { return value + (value >> 16); };
    const bool isExplained = static_cast<std::uint8_t>(summed(address) - summed(right)) == sumError;
    return ((wrong & 0xFF) != 0) + ((wrong & 0xFF00) != 0) + ((wrong & 0xFF0000) != 0) + !isExplained;
}

/// The ring of sessions with the oldest word first.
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
    /// Not so for the first session since an erasure, which can leave the former ones in the ring: the device
    /// then gives none, or the place of that session itself.
    bool namesOlderOne(std::uint32_t address, qsizetype end) const
    {
        return contains(address) ? positionOf(address) != end % size() : address != noSession;
    }
    /// Whether the record at `end`, whose address leads to none, can have meant the one at `position`. A
    /// right checksum vouches for all but the middle byte. With a wrong one the address may as well have said
    /// that there is no older record: what takes less damage is believed.
    bool canMean(std::uint32_t address, std::optional<std::uint8_t> sumError, qsizetype position,
                 qsizetype end) const
    {
        constexpr std::uint32_t checkedBits = 0xFF00FF;
        const std::uint32_t place = addressOf(position);
        if (sumError == 0)
            return ((address ^ place) & checkedBits) == 0;
        const auto damage = [&](std::uint32_t right) {
            return damageBetween(address, right, sumError.value_or(0));
        };
        return damage(place) <= std::min(damage(noSession), damage(addressOf(end)));
    }
    /// Whether both marks of a record stand there.
    bool hasRecordAt(qsizetype position) const
    {
        return hasWordAt(position, recordStart) && hasWordAt(position + markSize + recordSize(), recordEnd);
    }
    /// Where the last one in front of `end` begins; 0 when there is none. The session in progress, which
    /// begins with the oldest word, does not count. Each `end` lies before the one asked for last: the way
    /// back is gone only once.
    qsizetype lastRecordBefore(qsizetype end)
    {
        if (m_last >= end) {
            m_last = std::max<qsizetype>(end - markSize, 0);
            while (m_last > 0 && !hasRecordAt(m_last))
                m_last -= markSize;
        }
        return m_last;
    }
    /// Header and minutes of the record at `position`, without its marks.
    QByteArray recordAt(qsizetype position, qsizetype end) const
    {
        const qsizetype header = position + markSize, minutes = header + recordSize() + markSize;
        return m_bytes.mid(header, recordSize()) +
               m_bytes.mid(minutes, std::max<qsizetype>(end - minutes, 0));
    }

private:
    qsizetype recordSize() const { return 2 * static_cast<qsizetype>(m_ring.recordWords); }
    std::uint32_t addressOf(qsizetype position) const
    {
        const qsizetype words =
            static_cast<qsizetype>(m_ring.writePosition) - m_ring.ringAddress + position / 2;
        return m_ring.ringAddress + static_cast<std::uint32_t>(words % m_ring.ringSize);
    }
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
    qsizetype m_last = std::numeric_limits<qsizetype>::max(); ///< record found on the way back
};

} // namespace

int CKestoBaseData::ParseSessions(const SessionRing &ring, COMPLIANCE_ORIGIN origin)
{
    LinearRing linear(m_rawData, ring);
    auto remaining = static_cast<int>(std::min(GetTotalSessionsCount(), 0x7FFFFFFFU));
    const bool isErased = ring.newestSession == noSession; // the counter goes on
    if (linear.size() == 0 || (remaining > 0 && !isErased && !linear.contains(ring.newestSession)))
        return -1;

    std::vector<std::unique_ptr<CKestoBaseSession>> decoded;
    qsizetype end = linear.size(); // of what no record has taken yet
    std::uint32_t address = ring.newestSession;
    std::optional<std::uint8_t> sumError; // of the record that holds it
    const auto decode = [&](int number, const QByteArray &record, std::uint32_t &previous) {
        return CreateAndParseSession(number, record, static_cast<int>(ring.recordWords), previous, origin);
    };
    // Whether the one there is the oldest, and the session in progress may have begun to overwrite it.
    const auto isOverwritten = [&](qsizetype position) {
        return !linear.hasRecordAt(position) && linear.lastRecordBefore(position) == 0;
    };
    const auto take = [&](qsizetype position, bool mustFit) {
        std::uint32_t previous = address;
        auto session = decode(remaining, linear.recordAt(position, end), previous);
        const qsizetype size = session ? session->sizeInRing() : 0;
        if (mustFit && (size == 0 || size != end - position))
            return false; // a record ends right where the one recorded after it begins
        if (mustFit && session->sumError() != 0 && isOverwritten(position))
            return false;
        sumError = session ? session->sumError() : std::nullopt;
        if (session)
            decoded.push_back(std::move(session));
        address = previous;
        --remaining;
        end = position;
        return true;
    };
    while (remaining > 0 && linear.namesOlderOne(address, end)) {
        const qsizetype named = linear.contains(address) ? std::min(linear.positionOf(address), end) : end;
        const bool isMarked = named < end && linear.hasRecordAt(named);
        if (isMarked && take(named, true))
            continue;
        const qsizetype last = linear.lastRecordBefore(end);
        if (last > 0 && linear.canMean(address, sumError, last, end) && take(last, true))
            continue; // only the address was wrong
        if (named == end)
            break; // newer ones have overwritten it
        // The session in progress may stand at the oldest word.
        if (take(named, !isMarked || named == 0))
            continue;
        const int lost = remaining--;
        end = named;
        const qsizetype older = linear.lastRecordBefore(end);
        if (older == 0 || !take(older, true))
            break;
        std::uint32_t unknown = noSession;
        AddInvalidSession(decode(lost, {}, unknown)); // so that it is told
    }
    const auto count = static_cast<int>(decoded.size());
    addRecorded(std::move(decoded));
    return count;
}

CKestoBaseSession *CKestoBaseData::GetSession(int viewIndex)
{
    return viewIndex < GetSessionCount() ? m_sessions.GetAt(viewIndex) : nullptr;
}

CKestoBaseSession *CKestoBaseData::GetSession(const CMyOleDateTime &start) const
{
    const int index = m_sessions.FindExactDate(start);
    return index >= 0 ? m_sessions.GetAt(index) : nullptr;
}

CKestoBaseSettings *CKestoBaseData::GetSettings(int viewIndex) const
{
    return viewIndex < GetSettingsCount() ? m_settings.GetAt(viewIndex) : nullptr;
}

CKestoBaseSettings *CKestoBaseData::GetSettings(const CMyOleDateTime &date, bool acceptEarlier) const
{
    const int index = m_settings.FindByDate(date, acceptEarlier);
    return index >= 0 ? m_settings.GetAt(index) : nullptr;
}

CKestoBaseSession *CKestoBaseData::GetNotOKSession(int index) const
{
    if (index < 0)
        throw std::invalid_argument("no session at a negative place");
    return index < GetNotOKSessionCount() ? m_invalidSessions[static_cast<std::size_t>(index)].get()
                                          : nullptr;
}

std::vector<const CKestoBaseSession *> CKestoBaseData::recorded() const
{
    std::vector<const CKestoBaseSession *> all;
    for (const auto *list : {&m_sessions.elements(), &m_sessions.rejected(), &m_invalidSessions})
        for (const auto &session : *list)
            all.push_back(session.get());
    std::ranges::stable_sort(all, {}, &CKestoBaseSession::GetNumber);
    std::ranges::reverse(all);
    return all;
}

int CKestoBaseData::AddSession(std::unique_ptr<CKestoBaseSession> session)
{
    using Sessions = DateFilteredArray<CKestoBaseSession>;
    if (session && session->GetState() == SESSION_STATE::Ok) {
        const int result = m_sessions.Add(std::move(session));
        if (result != Sessions::NotStored)
            return result;
    }
    return AddInvalidSession(std::move(session));
}

int CKestoBaseData::AddInvalidSession(std::unique_ptr<CKestoBaseSession> session)
{
    constexpr int notAccepted = -1;
    if (!session)
        return notAccepted;
    const bool known =
        std::ranges::any_of(m_invalidSessions, [&](const auto &other) { return *other == *session; });
    if (!known)
        m_invalidSessions.push_back(std::move(session));
    return notAccepted;
}

void CKestoBaseData::DestroySessions()
{
    m_sessions.RemoveAll();
    m_invalidSessions.clear();
}

int CKestoBaseData::AddSettings(std::unique_ptr<CKestoBaseSettings> settings)
{
    return m_settings.Add(std::move(settings));
}

void CKestoBaseData::replaceSettings(std::unique_ptr<CKestoBaseSettings> settings)
{
    m_settings.ResetFilter();
    const int former = m_settings.FindExactDate(settings->GetDateTime());
    if (former >= 0)
        m_settings.RemoveAt(former);
    AddSettings(std::move(settings));
}

void CKestoBaseData::AddTempSettings(std::unique_ptr<CKestoBaseSettings> settings)
{
    m_undatedSettings.insert(m_undatedSettings.begin(), std::move(settings));
}

void CKestoBaseData::TimeStampAndRegisterSettings()
{
    constexpr std::size_t mostRecords = 10;
    if (m_undatedSettings.empty())
        return;
    DestroySettings();
    std::vector<CMyOleDateTime> dates; // newest first, as the records from the end of the list
    bool oldestIsSessionStart = false;
    GetSettingsDatesArray(dates, oldestIsSessionStart);

    const std::size_t dated = std::min(dates.size(), mostRecords);
    for (std::size_t k = std::min(dated, m_undatedSettings.size()); k-- > 0;) {
        auto &record = m_undatedSettings[m_undatedSettings.size() - 1 - k];
        record->SetDate(dates[k]);
        if (k + 1 != dated || !oldestIsSessionStart)
            record->SetTimeStampReliable();
        AddSettings(std::move(record));
    }
    RemoveAllTempSettings();
}
