#include "gearbase/data/download/device_data.h"

#include "gearbase/data/download/session_ring.h"

#include <algorithm>

int CKestoBaseData::ParseSessions(const SessionRing &ring, COMPLIANCE_ORIGIN origin)
{
    const auto decode = [&](int number, const QByteArray &record, std::uint32_t &previous) {
        return CreateAndParseSession(number, record, static_cast<int>(ring.recordWords), previous, origin);
    };
    std::optional<RingSessions> found = readSessionRing(m_rawData, ring, GetTotalSessionsCount(), decode);
    if (!found)
        return -1;
    for (auto &session : found->lost)
        AddInvalidSession(std::move(session)); // so that it is told
    const auto count = static_cast<int>(found->newestFirst.size());
    addRecorded(std::move(found->newestFirst));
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

void CKestoBaseData::RemoveAllTempSettings()
{
    m_undatedSettings.clear();
}

void CKestoBaseData::DestroySettings()
{
    m_settings.RemoveAll();
}

void CKestoBaseData::DestroySessions()
{
    m_sessions.RemoveAll();
    m_lastStart = {};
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
