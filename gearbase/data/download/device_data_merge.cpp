#include "gearbase/data/download/device_data.h"

#include "common/foundation/texts/notifier.h"

#include <QStringList>

#include <algorithm>
#include <cmath>
#include <functional>
#include <ranges>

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

/// It began while the other one went on, and is shorter.
bool liesWithin(const CKestoBaseSession &nap, const CKestoBaseSession &other)
{
    return nap.GetDateTime() > other.GetDateTime() && nap.GetDateTime() < other.GetEndDateTime() &&
           nap.GetRealGlobalDuration() < other.GetRealGlobalDuration();
}

/// By their starts alone: the date of a night changes at noon, which some sleep through.
bool areOfOneNight(const CMyOleDateTime &start, const CMyOleDateTime &other)
{
    constexpr double days = 0.75;
    return std::abs((start - other).days()) < days;
}

} // namespace

/// Of two sessions that overlap the one recorded last stays. But when that seems to lie within another of the
/// same night, the clock has been put back in between: then the longer one stays.
void CKestoBaseData::addRecorded(std::vector<std::unique_ptr<CKestoBaseSession>> newestFirst)
{
    m_sessions.ResetFilter();
    for (auto &session : newestFirst | std::views::reverse) {
        if (session->GetState() == SESSION_STATE::Ok) {
            const CMyOleDateTime start = session->GetDateTime();
            const int before = m_sessions.FindByDate(start, true);
            const CKestoBaseSession *other = before < 0 ? nullptr : m_sessions.GetAt(before);
            if (other && liesWithin(*session, *other) && areOfOneNight(m_lastStart, other->GetDateTime())) {
                m_sessions.setAside(std::move(session));
                continue;
            }
            m_lastStart = start;
        }
        AddSession(std::move(session));
    }
}

int CKestoBaseData::ConcatenateWith(const CPPCData &otherData, int, int)
{
    const auto *other = dynamic_cast<const CKestoBaseData *>(&otherData);
    if (!other || other == this || other->m_deviceType != m_deviceType ||
        other->m_serialNumber != m_serialNumber)
        return -1;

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

    // Known ones found their place when they were recorded: their neighbours from then may be gone by now.
    const std::vector<const CKestoBaseSession *> known = recorded();
    const auto isKnown = [&](const CKestoBaseSession *session) {
        const auto sameNumber = std::ranges::equal_range(known, session->GetNumber(), std::greater(),
                                                         &CKestoBaseSession::GetNumber);
        return std::ranges::any_of(sameNumber, [&](const auto *one) { return *one == *session; });
    };
    const auto isNew = [&](const CKestoBaseSession *session) {
        return session->GetState() == SESSION_STATE::Ok && !isKnown(session);
    };
    std::vector<const CKestoBaseSession *> added = other->recorded();
    const auto beforeFirstNew = std::find_if(added.rbegin(), added.rend(), isNew).base();
    added.erase(std::remove_if(beforeFirstNew, added.end(), isKnown), added.end());
    std::vector<std::unique_ptr<CKestoBaseSession>> copies;
    for (const CKestoBaseSession *session : added)
        copies.push_back(copyOf(*session));
    addRecorded(std::move(copies));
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
