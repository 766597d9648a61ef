#pragma once

#include "common/foundation/therapy/device_type.h"
#include "plugin/device/protocol/device_protocol.h"

#include <QByteArray>

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

class DeviceSession;
class CKestoAutoData;

// Single sessions straight from the ring in which a device keeps them. Addresses and sizes count 16-bit
// words. A record is the header of a session, then its minutes; what is damaged, or does not fit into the
// ring, comes as a header of zeros. No read leaves the ring.

/// A stored session lies between its own mark and that of the next newer one.
struct SessionPlace {
    std::uint32_t start = 0, end = 0;
    /// Where the newest session ends, unless this is it. One that reaches back over that is overwritten.
    std::optional<std::uint32_t> newestEnd;
};

/// `header`: where the device keeps the header of the session in progress.
QByteArray readSessionInProgress(CKestoAutoProtocol &protocol, DeviceType type, const DeviceArea &header,
                                 int headerWords);
QByteArray readStoredSession(CKestoAutoProtocol &protocol, DeviceType type, const SessionPlace &place,
                             int headerWords);
/// Whether a sound session fills the place to its last word.
bool holdsWholeSession(CKestoAutoProtocol &protocol, DeviceType type, const SessionPlace &place,
                       int headerWords);
/// The mark of the newest stored session, which the header of the session in progress points to.
std::uint32_t readNewestSessionMark(CKestoAutoProtocol &protocol, DeviceType type);

/// `currentSessionSize` is 0 for a stored session.
std::unique_ptr<DeviceSession> decodeSession(const CKestoAutoData &data, int number, const QByteArray &record,
                                             int headerWords, std::uint32_t currentSessionSize);
/// Files a copy for the export, once however often the session is looked at.
void collectSession(CKestoAutoData &data, const DeviceSession &session);

/// The way through the stored sessions, from the newest one back and forth again. They count from 1.
class SessionBrowser
{
public:
    SessionBrowser(int newestNumber, std::uint32_t newestMark, std::uint32_t writePosition);

    int number() const { return m_newestNumber - static_cast<int>(m_way.size()) + 1; }
    const SessionPlace &place() const { return m_way.back(); }

    /// Only a sound session tells where the one before it lies.
    bool hasOlder(const DeviceSession &shown) const;
    bool hasNewer() const { return m_way.size() > 1; }
    /// False, and nothing happens, at the end.
    bool goOlder(const DeviceSession &shown);
    bool goNewer();

private:
    int m_newestNumber;
    std::vector<SessionPlace> m_way; ///< from the newest session to the one on show
};
