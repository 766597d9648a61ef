#pragma once

#include "common/foundation/texts/texts.h"
#include "common/foundation/values/date_time.h"

#include <QString>

#include <array>
#include <optional>

/// An analysis period that ends with the last night of the data, such as "Last 4 weeks".
struct AnalysisPeriod {
    Txt label;
    char type; ///< S memorised selection, * all data, H hours, D days, W weeks, M months
    int length;

    /// Type and length, as report templates store them: "W4", "*0".
    QString code() const;
};

/// In the order in which they are offered. Their places identify them.
extern const std::array<AnalysisPeriod, 19> analysisPeriods;

/// The place of a period; nothing when there is none like it.
std::optional<int> findPeriod(char type, int length);
std::optional<int> findPeriod(const QString &code);

/// The first day of the period within data from `first` to `last`. A period of days covers its last day too;
/// an exact one starts at the hour of `last`, one day earlier. Nothing for a memorised selection, whose dates
/// its owner keeps.
std::optional<CMyOleDateTime> periodStart(const AnalysisPeriod &period, const CMyOleDateTime &first,
                                          const CMyOleDateTime &last, bool exact);
