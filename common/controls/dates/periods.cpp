#include "common/controls/dates/periods.h"

#include <algorithm>

const std::array<AnalysisPeriod, 19> analysisPeriods{{
    {Txt::MemorisedSelection, 'S', 0}, {Txt::AnalysisPeriod, '*', 0}, {Txt::LastHour, 'H', 1},
    {Txt::Last2Hours, 'H', 2},         {Txt::Last4Hours, 'H', 4},     {Txt::Last8Hours, 'H', 8},
    {Txt::Last16Hours, 'H', 16},       {Txt::LastDay, 'D', 1},        {Txt::Last2Days, 'D', 2},
    {Txt::Last3Days, 'D', 3},          {Txt::LastWeek, 'W', 1},       {Txt::Last2Weeks, 'W', 2},
    {Txt::Last4Weeks, 'W', 4},         {Txt::LastMonth, 'M', 1},      {Txt::Last2Months, 'M', 2},
    {Txt::Last13Weeks, 'W', 13},       {Txt::Last3Months, 'M', 3},    {Txt::Last6Months, 'M', 6},
    {Txt::LastYear, 'M', 12},
}};

QString AnalysisPeriod::code() const
{
    return QLatin1Char(type) + QString::number(length);
}

std::optional<int> findPeriod(char type, int length)
{
    const auto found = std::find_if(analysisPeriods.begin(), analysisPeriods.end(), [&](const auto &period) {
        return period.type == type && period.length == length;
    });
    if (found == analysisPeriods.end())
        return std::nullopt;
    return int(found - analysisPeriods.begin());
}

std::optional<int> findPeriod(const QString &code)
{
    const auto found = std::find_if(analysisPeriods.begin(), analysisPeriods.end(),
                                    [&](const auto &period) { return period.code() == code; });
    if (found == analysisPeriods.end())
        return std::nullopt;
    return int(found - analysisPeriods.begin());
}

std::optional<CMyOleDateTime> periodStart(const AnalysisPeriod &period, const CMyOleDateTime &first,
                                          const CMyOleDateTime &last, bool exact)
{
    CMyOleDateTime start = last;
    switch (period.type) {
    case '*':
        return first;
    case 'H':
        start -= CMyOleDateTimeSpan(0, period.length, 0, 0);
        break;
    case 'D':
        start -= CMyOleDateTimeSpan(period.length, 0, 0, 0);
        break;
    case 'W':
        start.AddWeeks(-period.length);
        break;
    case 'M':
        start.AddMonths(-period.length);
        break;
    default:
        return std::nullopt;
    }
    if (period.type != 'H' && !exact)
        start += CMyOleDateTimeSpan(1, 0, 0, 0);
    return std::max(start, first);
}
