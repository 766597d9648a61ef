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
    auto begin = all.begin(), end = all.end();
    if (m_firstCompliance.isSet())
        begin = std::ranges::partition_point(
            all, [first = firstNight()](const auto &session) { return session->GetNCDate() < first; });
    if (m_downloadDate.isSet())
        end = std::ranges::partition_point(
            all, [last = (m_downloadDate - sixHours).GetNCDate()](const auto &session) {
                return session->GetNCDate() <= last;
            });
    if (begin >= end) {
        begin = all.begin();
        end = all.end();
    }
    return Nights{(*begin)->GetNCDate(), (*std::prev(end))->GetNCDate()};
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
