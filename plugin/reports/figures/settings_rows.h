#pragma once

#include "plugin/reports/figures/report_texts.h"

#include <vector>

class CKestoAutoSettings;
class PeriodAnalysis;

/// The reports list the settings of an auto-CPAP device in three ways, those of a bilevel device in one.
enum class SettingsVariant {
    Statistics, ///< statistical report and global information: maximum first, with humidifier and tube
    History,    ///< list of settings: minimum first
    Recording   ///< as History, and a device that knows only constant pressure names its mode, too
};
/// Past records hold no unit of pressure: the one of the device's present settings counts.
ReportRows settingsRows(const CKestoAutoSettings &record, SettingsVariant variant,
                        const CKestoAutoSettings &present);

// The records in force, newest first; all there are when all days are selected and no period was chosen.

/// While the device ran in a selected night.
std::vector<const CKestoAutoSettings *> settingsOfSelectedNights(const PeriodAnalysis &analysis);
/// At any time from the first selected day to the end of the last selected night.
std::vector<const CKestoAutoSettings *> settingsOfSelectedPeriod(const PeriodAnalysis &analysis);

/// The kind of an auto-CPAP device's ramp, its time and its longest time.
QString rampWithItsTimes(const CKestoAutoSettings &settings);
