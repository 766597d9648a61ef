#include "plugin/live/link/session_browsing.h"

#include "plugin/device/download/download_data.h"
#include "plugin/device/sessions/auto_session.h"
#include "plugin/device/sessions/bilevel_session.h"

#include <algorithm>

namespace
{

const QByteArray startMark("\xFE\xA1"), endMark("\x03\x92");
constexpr std::uint32_t markWords = 2; ///< of both
constexpr std::uint32_t longestRead = 32766;
/// Far more than any device's header: what is larger comes from a damaged answer.
constexpr std::uint32_t longestHeader = 1024;
constexpr std::uint32_t addressSpace = 0x1000000;

bool isHeaderSize(std::int64_t words)
{
    return words > 0 && words <= longestHeader;
}

QByteArray emptyRecord(int headerWords)
{
    return QByteArray(isHeaderSize(headerWords) ? 2 * headerWords : 0, '\0');
}

/// Empty when the device names an area that can be none.
QByteArray readHeader(CKestoAutoProtocol &protocol, const DeviceArea &area)
{
    QByteArray header;
    if (isHeaderSize(area.words))
        protocol.ReadRAMdata(0, area.address, area.words, header);
    return header;
}

std::uint32_t minuteWords(DeviceType type, const QByteArray &markedHeader)
{
    CKestoAutoData family;
    family.SetDeviceType(type);
    return family.GetSizeofSessionCurvesBuffer(markedHeader);
}

/// Addresses in the ring in which a device keeps its sessions.
class Ring
{
public:
    explicit Ring(const SessionMemory &memory) : m_start(memory.ringAddress), m_words(memory.ringWords) {}

    std::uint32_t words() const { return m_words; }
    /// Its end counts, as another name of its start.
    bool holds(std::uint32_t address) const
    {
        return m_words > 0 && std::uint64_t{m_start} + m_words <= addressSpace && address >= m_start &&
               address - m_start <= m_words;
    }
    /// Forwards, between two addresses that it holds.
    std::uint32_t distance(std::uint32_t from, std::uint32_t to) const
    {
        return (to + m_words - from) % m_words;
    }
    QByteArray read(CKestoAutoProtocol &protocol, std::uint32_t address, std::uint32_t count) const
    {
        QByteArray bytes;
        while (count > 0) {
            const std::uint32_t offset = (address - m_start) % m_words;
            const std::uint32_t part = std::min({count, m_words - offset, longestRead});
            protocol.ReadRAMdata(0, m_start + offset, part, bytes);
            address += part;
            count -= part;
        }
        return bytes;
    }

private:
    std::uint32_t m_start, m_words;
};

/// 0 where there can be no session.
std::uint32_t wordsOf(const SessionPlace &place, const Ring &ring)
{
    const std::uint32_t newestEnd = place.newestEnd.value_or(place.end);
    if (!ring.holds(place.start) || !ring.holds(place.end) || !ring.holds(newestEnd))
        return 0;
    const std::uint32_t words = ring.distance(place.start, place.end);
    const std::uint32_t newer = ring.distance(place.end, newestEnd);
    const bool newerFillRing = place.newestEnd && newer == 0;
    return !newerFillRing && words + newer <= ring.words() ? words : 0;
}

/// The header between its two marks; empty when the place holds none.
QByteArray readMarkedHeader(CKestoAutoProtocol &protocol, const Ring &ring, const SessionPlace &place,
                            int headerWords)
{
    const std::uint32_t markedWords = static_cast<std::uint32_t>(headerWords) + markWords;
    if (!isHeaderSize(headerWords) || wordsOf(place, ring) < markedWords)
        return {};
    const QByteArray marked = ring.read(protocol, place.start, markedWords);
    return marked.startsWith(startMark) && marked.endsWith(endMark) ? marked : QByteArray();
}

bool isSame(const CKestoBaseSession &a, const CKestoBaseSession &b)
{
    return a.GetNumber() == b.GetNumber() && a.GetState() == b.GetState() &&
           (a.GetDateTime().isValid() ? a.GetDateTime() == b.GetDateTime() : !b.GetDateTime().isValid());
}

} // namespace

QByteArray readSessionInProgress(CKestoAutoProtocol &protocol, DeviceType type, const DeviceArea &header,
                                 int headerWords)
{
    // The place first: a session that ends meanwhile stays there, and the device goes on behind it.
    const SessionMemory memory = protocol.ReadSRAMSizeAdr();
    const QByteArray record = readHeader(protocol, header);
    const Ring ring(memory);
    if (record.isEmpty() || !isHeaderSize(headerWords) || !ring.holds(memory.writePosition))
        return emptyRecord(headerWords);
    // In the ring, room is kept for the header and its marks.
    const std::uint32_t kept = static_cast<std::uint32_t>(headerWords) + markWords;
    const std::uint32_t minutes = minuteWords(type, startMark + record + endMark);
    if (kept + minutes > ring.words())
        return emptyRecord(headerWords);
    return record + ring.read(protocol, memory.writePosition + kept, minutes);
}

QByteArray readStoredSession(CKestoAutoProtocol &protocol, DeviceType type, const SessionPlace &place,
                             int headerWords)
{
    const Ring ring(protocol.ReadSRAMSizeAdr());
    // The header first: behind a wrong pointer the whole ring might be read in vain.
    const QByteArray marked = readMarkedHeader(protocol, ring, place, headerWords);
    if (marked.isEmpty())
        return emptyRecord(headerWords);
    const std::uint32_t markedWords = static_cast<std::uint32_t>(headerWords) + markWords;
    const std::uint32_t minutes = std::min(wordsOf(place, ring) - markedWords, minuteWords(type, marked));
    return marked.mid(startMark.size(), 2 * headerWords) +
           ring.read(protocol, place.start + markedWords, minutes);
}

bool holdsWholeSession(CKestoAutoProtocol &protocol, DeviceType type, const SessionPlace &place,
                       int headerWords)
{
    const Ring ring(protocol.ReadSRAMSizeAdr());
    const QByteArray marked = readMarkedHeader(protocol, ring, place, headerWords);
    return !marked.isEmpty() && marked.size() / 2 + minuteWords(type, marked) == wordsOf(place, ring);
}

std::uint32_t readNewestSessionMark(CKestoAutoProtocol &protocol, DeviceType type)
{
    const QByteArray header = readHeader(protocol, protocol.ReadSizeAdrCurrentSession());
    return isBilevel(type) ? CBrivoBilevelSession::ExtractPreviousPointer(header)
                           : CKestoAutoSession::ExtractPreviousPointer(header);
}

std::unique_ptr<DeviceSession> decodeSession(const CKestoAutoData &data, int number, const QByteArray &record,
                                             int headerWords, std::uint32_t currentSessionSize)
{
    const DeviceType type = data.GetDeviceType();
    if (isBilevel(type))
        return std::make_unique<CBrivoBilevelSession>(number, record, headerWords, type,
                                                      data.GetSoftwareVersion(), COMPLIANCE_ORIGIN::None,
                                                      currentSessionSize);
    return std::make_unique<CKestoAutoSession>(number, record, headerWords, type, data.GetSoftwareVersion(),
                                               COMPLIANCE_ORIGIN::None, currentSessionSize);
}

void collectSession(CKestoAutoData &data, const DeviceSession &session)
{
    const auto isIt = [&](const auto &other) { return isSame(session, *other); };
    bool isKnown = std::ranges::any_of(data.sessions().elements(), isIt) ||
                   std::ranges::any_of(data.sessions().rejected(), isIt);
    for (int i = 0; i < data.GetNotOKSessionCount() && !isKnown; ++i)
        isKnown = isIt(data.GetNotOKSession(i));
    if (!isKnown)
        data.AddSession(
            std::unique_ptr<CKestoBaseSession>(static_cast<CKestoBaseSession *>(session.clone().release())));
}

SessionBrowser::SessionBrowser(int newestNumber, std::uint32_t newestMark, std::uint32_t writePosition)
    : m_newestNumber(newestNumber), m_way{{newestMark, writePosition, std::nullopt}}
{
}

bool SessionBrowser::hasOlder(const DeviceSession &shown) const
{
    return number() > 1 && shown.GetState() == SESSION_STATE::Ok;
}

bool SessionBrowser::goOlder(const DeviceSession &shown)
{
    if (!hasOlder(shown))
        return false;
    m_way.push_back({shown.GetPreviousSessionPointer(), place().start, m_way.front().end});
    return true;
}

bool SessionBrowser::goNewer()
{
    if (!hasNewer())
        return false;
    m_way.pop_back();
    return true;
}
