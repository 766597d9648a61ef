#pragma once

#include "common/foundation/values/date_time.h"

#include <QDate>

/// The day as Qt's calendars and date fields take it; no day for a date that is not valid.
inline QDate calendarDay(const CMyOleDateTime &date)
{
    const CMyOleDateTime::Fields fields = date.fields();
    return {fields.year, fields.month, fields.day};
}

/// The midnight with which a day begins.
inline CMyOleDateTime startOfDay(const QDate &day)
{
    return {day.year(), day.month(), day.day(), 0, 0, 0};
}
