#include "gearbase/data/download/device_data.h"

#include <algorithm>

std::optional<CKestoBaseData::Nights> CKestoBaseData::nightsInUse() const
{
    const auto &all = m_sessions.elements();
    if (all.empty())
        return std::nullopt;
    // Moments here and nights there: a device first used after midnight was used in the night before.
    const CMyOleDateTime firstDay = m_firstCompliance.GetTruncate('d');
    auto begin = all.begin(), end = all.end();
    if (m_firstCompliance.isSet())
        begin = std::ranges::partition_point(
            all, [&](const auto &session) { return session->GetDateTime() < firstDay; });
    if (m_downloadDate.isSet())
        end = std::ranges::partition_point(
            all, [&](const auto &session) { return session->GetNCDate() <= m_downloadDate; });
    if (begin >= end) {
        begin = all.begin();
        end = all.end();
    }
    return Nights{(*begin)->GetNCDate(), (*std::prev(end))->GetNCDate()};
}

CMyOleDateTime CKestoBaseData::nightBeforeDownload() const
{
    return m_downloadDate.isSet() ? m_downloadDate.GetTruncate('d') - CMyOleDateTimeSpan(1.0)
                                  : CMyOleDateTime();
}
