#include "gearbase/data/download/device_data.h"

#include <algorithm>

namespace
{
/// From six in the morning on a device is set up for the next night, and until six in the evening the night
/// before is the last one. A mask that is tried on then makes no night of therapy.
const CMyOleDateTimeSpan sixHours(0, 6, 0, 0);
} // namespace

std::optional<CKestoBaseData::Nights> CKestoBaseData::nightsInUse() const
{
    const auto &all = m_sessions.elements();
    if (all.empty())
        return std::nullopt;
    // Without a night of therapy those on which it was tried on.
    for (const CMyOleDateTimeSpan &margin : {sixHours, CMyOleDateTimeSpan(0.0)}) {
        const CMyOleDateTime first = (m_firstCompliance + margin).GetNCDate();
        const CMyOleDateTime last = (m_downloadDate - margin).GetNCDate();
        auto begin = all.begin(), end = all.end();
        if (m_firstCompliance.isSet())
            begin = std::ranges::partition_point(
                all, [&](const auto &session) { return session->GetNCDate() < first; });
        if (m_downloadDate.isSet())
            end = std::ranges::partition_point(
                all, [&](const auto &session) { return session->GetNCDate() <= last; });
        if (begin < end)
            return Nights{(*begin)->GetNCDate(), (*std::prev(end))->GetNCDate()};
    }
    return Nights{all.front()->GetNCDate(), all.back()->GetNCDate()};
}

CMyOleDateTime CKestoBaseData::firstNight() const
{
    return (m_firstCompliance + sixHours).GetNCDate();
}

CMyOleDateTime CKestoBaseData::nightBeforeDownload() const
{
    return m_downloadDate.isSet() ? m_downloadDate.GetTruncate('d') - CMyOleDateTimeSpan(1.0)
                                  : CMyOleDateTime();
}
