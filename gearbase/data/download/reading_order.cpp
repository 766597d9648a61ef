#include "gearbase/data/download/reading_order.h"

#include "gearbase/data/download/device_data.h"

#include <cmath>
#include <utility>

bool isEarlier(const CKestoBaseData &a, const CKestoBaseData &b)
{
    // A card is written when a session ends: at equal values what came over the link is later. Whoever types
    // an hour meter in again leaves its minutes out.
    const auto used = [](const CKestoBaseData &data) {
        return std::pair(std::llround(data.GetHourMeter().GetTotalHours()),
                         data.GetComplianceOrigin() != COMPLIANCE_ORIGIN::SdCard);
    };
    const auto slept = [](const CKestoBaseData &data) {
        const auto &sessions = data.sessions().elements();
        const CMyOleDateTime last =
            sessions.empty() ? data.GetDownloadDateTime() : sessions.back()->GetDateTime();
        return std::pair(last.fields(), data.GetComplianceOrigin() != COMPLIANCE_ORIGIN::SdCard);
    };
    const auto byMeter = used(a) <=> used(b), bySession = slept(a) <=> slept(b);
    // Equal hour meters say more than the dates on which two readings without a night were made: one may be
    // that of a card which has lain in a drawer.
    const bool isSameUse =
        used(a).first == used(b).first && a.sessions().elements().empty() && b.sessions().elements().empty();
    if (byMeter != 0 && (byMeter == bySession || isSameUse))
        return byMeter < 0;
    return a.GetDownloadDateTime() < b.GetDownloadDateTime();
}

std::vector<std::shared_ptr<CKestoBaseData>>
inReadingOrder(const std::vector<std::shared_ptr<CKestoBaseData>> &filed)
{
    // Not a sort: of three readings each can be earlier than the next.
    std::vector<std::shared_ptr<CKestoBaseData>> order;
    for (const auto &reading : filed) {
        auto place = order.end();
        while (place != order.begin() && isEarlier(*reading, **std::prev(place)))
            --place;
        order.insert(place, reading);
    }
    return order;
}
