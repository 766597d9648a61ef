#pragma once

#include "common/foundation/values/date_time.h"

#include <QString>

#include <optional>
#include <vector>

class CKestoBaseSettings;

// How the reports write their figures. A figure without a value reads "--".

using Figure = std::optional<double>;

/// Both texts empty: a blank row.
struct ReportRow {
    QString caption, value;

    bool operator==(const ReportRow &) const = default;
};
using ReportRows = std::vector<ReportRow>;

/// How one quantity was spread over a stretch of time, in the device's own unit.
struct Spread {
    Figure percentile{}, mean{}, lowest{}, highest{};
};

/// Japanese texts are never bold, and some captions are shorter.
bool isJapaneseInterface();

int wholeMinutes(const CMyOleDateTimeSpan &span);
/// "7 h 05"
QString hoursText(std::optional<int> minutes);
QString dateText(const CMyOleDateTime &date);
/// Rounded half away from zero to 0, 1 or 2 decimals; the unit is appended as it stands.
QString numberText(Figure value, int decimals, const QString &unit = {});

/// From tenths of cmH2O, in the unit of the settings.
QString pressureText(const CKestoBaseSettings &settings, Figure raw);
/// From hundredths of l/s, in l/min.
QString leakText(Figure raw);
/// From tens of millilitres.
QString volumeText(Figure raw);
QString rateText(Figure breathsPerMinute);
/// "80 %"
QString percentText(Figure percent);
QString GetEvtsPerHourString(Figure index);
/// What the total index is the sum of: "OBS AHI + CNT AHI"
QString indexPartsText(bool isBilevel, bool withoutCentralApnoeas, bool withoutCentralHypopnoeas);
/// What follows a title when minutes are left out; empty when none are.
QString exclusionsNote(bool excludeRamp, bool excludeOverLimitLeak);

// Percentile, mean, lowest and highest
ReportRows pressureRows(const CKestoBaseSettings &settings, unsigned percent, const Spread &pressure);
ReportRows leakRows(unsigned percent, const Spread &leak);
// Mean, lowest and highest
ReportRows rateRows(const Spread &rate);
ReportRows spontaneousRows(const Spread &share);
ReportRows volumeRows(const Spread &volume);
