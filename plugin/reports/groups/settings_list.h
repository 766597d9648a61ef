#pragma once

#include "plugin/reports/figures/settings_rows.h"

class ReportWriter;

/// Replaces the writer's report by a group for each record, or by a sentence that says why there is none.
void FillSettingsList(ReportWriter &writer, const PeriodAnalysis &analysis,
                      const std::vector<const CKestoAutoSettings *> &records, SettingsVariant variant);
