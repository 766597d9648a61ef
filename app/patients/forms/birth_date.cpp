#include "app/patients/forms/birth_date.h"

#include "common/foundation/texts/texts.h"
#include "common/foundation/values/clock.h"
#include "common/foundation/values/typed_dates.h"

namespace
{
const CMyOleDateTime earliest(1900, 1, 1, 0, 0, 0); // stands for "not given" in old records
}

QString birthDateText(const CMyOleDateTime &date)
{
    return date.isSet() && date.GetTruncate('d') != earliest ? date.Format(text(Txt::DatePattern))
                                                             : QString();
}

std::optional<CMyOleDateTime> readBirthDate(const QString &typed)
{
    if (typed.trimmed().isEmpty())
        return CMyOleDateTime::null();
    const std::optional<CMyOleDateTime> date = readDate(typed);
    if (!date || *date < earliest || *date > Clock::now())
        return std::nullopt;
    return *date == earliest ? CMyOleDateTime::null() : date;
}
