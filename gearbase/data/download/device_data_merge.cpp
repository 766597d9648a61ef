#include "gearbase/data/download/device_data.h"

#include "common/foundation/texts/notifier.h"
#include "gearbase/data/download/reading_order.h"

#include <algorithm>

namespace
{

void takeLarger(CMyOleDateTimeSpan &mine, const CMyOleDateTimeSpan &other)
{
    if (mine.isValid() && other.isValid() && other > mine)
        mine = other;
}

/// Drops records that only repeat the one before; a recorded change stays.
void collapseRepeated(DateFilteredArray<CKestoBaseSettings> &settings)
{
    settings.ResetFilter();
    for (int i = 1; i < settings.GetViewCount();) {
        const CKestoBaseSettings &record = *settings.GetAt(i);
        if (!record.IsReliableTimeStamp() && settings.GetAt(i - 1)->IsContentEqual(record))
            settings.RemoveAt(i);
        else
            ++i;
    }
}

/// The last session shown of those recorded before a later download, when the first one of that lies within
/// it.
std::unique_ptr<CKestoBaseSession> nightAround(const CKestoBaseData &later, const CKestoBaseData &earlier)
{
    const std::vector<const CKestoBaseSession *> recorded = later.recorded();
    const CKestoBaseSession *night = nullptr;
    for (const auto &session : earlier.sessions().elements())
        if (!recorded.empty() && session->GetNumber() < recorded.back()->GetNumber() &&
            (!night || session->GetNumber() > night->GetNumber()))
            night = session.get();
    return night && liesWithin(*recorded.back(), *night) ? copyOf(*night) : nullptr;
}

} // namespace

int CKestoBaseData::ConcatenateWith(const CPPCData &otherData, int, int)
{
    const auto *other = dynamic_cast<const CKestoBaseData *>(&otherData);
    if (!other || other == this || other->m_deviceType != m_deviceType ||
        other->m_serialNumber != m_serialNumber)
        return -1;

    if (!isEarlier(*other, *this))
        m_softwareVersion = other->m_softwareVersion;
    takeLarger(m_hourMeter, other->m_hourMeter);
    m_downloadDate = std::max(m_downloadDate, other->m_downloadDate);
    takeLarger(m_hourMeterAtFirst, other->m_hourMeterAtFirst);
    m_totalSessions = std::max(m_totalSessions, other->m_totalSessions);
    takeLarger(m_complianceDuration, other->m_complianceDuration);
    if (other->m_firstCompliance.isSet() &&
        (!m_firstCompliance.isSet() || m_firstCompliance > other->m_firstCompliance))
        m_firstCompliance = other->m_firstCompliance;
    m_notes += other->m_notes;

    const std::unique_ptr<CKestoBaseSession> night = nightAround(*other, *this);
    m_sessions.AddAllFrom(other->m_sessions);
    if (night) { // it goes before its naps, but not before what was recorded after them
        m_sessions.Add(*night);
        for (const auto &session : other->m_sessions.elements())
            if (!liesWithin(*session, *night))
                m_sessions.Add(*session);
    }
    for (const auto &session : other->m_invalidSessions)
        AddInvalidSession(copyOf(*session));
    m_settings.AddAllFrom(other->m_settings);
    collapseRepeated(m_settings);
    m_infos.AddAllFrom(other->m_infos);
    m_errors.AddAllFrom(other->m_errors);
    m_humidifierErrors.AddAllFrom(other->m_humidifierErrors);
    m_accessoryErrors.AddAllFrom(other->m_accessoryErrors);

    if (m_origin == COMPLIANCE_ORIGIN::None)
        m_origin = other->m_origin;
    else if (m_origin != other->m_origin)
        m_origin = COMPLIANCE_ORIGIN::Merged;
    if (m_sourcePath.isEmpty())
        m_sourcePath = other->m_sourcePath;
    if (other->m_oxyIndex) {
        if (m_oxyIndex)
            m_oxyIndex->MergeData(*other->m_oxyIndex);
        else
            m_oxyIndex = std::make_unique<CSLDataOxyIndex>(*other->m_oxyIndex);
    }
    return 0;
}

void CKestoBaseData::SetFilterBounds(const CMyOleDateTime &from, const CMyOleDateTime &to)
{
    m_sessions.SetFilter(from, to, false);
    m_settings.SetFilter(from, to, true);
}

void CKestoBaseData::DisplaySessionOverlapProblem() const
{
    QStringList lines;
    if (const int rejected = m_sessions.GetRejectedCount(); rejected > 0)
        lines << formatText(Txt::TheProgramHasDetectedAnOverlappingSession, rejected)
              << text(Txt::TheTimeChangeOfTheDeviceCan);
    if (const int invalid = GetNotOKSessionCount(); invalid > 0)
        lines << formatText(Txt::SessionsNotShown, invalid);
    if (!lines.isEmpty())
        Notifier::current().tell(lines.join('\n'));
}
