#include "plugin/reports/groups/settings_list.h"

#include "gearbase/analysis/pages/report_writer.h"
#include "plugin/reports/figures/period_analysis.h"
#include "plugin/reports/groups/report_styles.h"

void FillSettingsList(ReportWriter &writer, const PeriodAnalysis &analysis,
                      const std::vector<const CKestoAutoSettings *> &records, SettingsVariant variant)
{
    writer.restart(text(Txt::SettingsList));
    const bool hasData = !analysis.nights().empty() && analysis.data().GetSettingsCount() > 0;
    if (hasData && analysis.selectedDays().empty()) {
        writer.content().AddGroup(text(Txt::PleaseSelectAPeriodToAnalyse));
    } else if (!hasData || records.empty()) {
        writer.content().AddGroup(text(Txt::NoDataAvailable));
    } else {
        for (const CKestoAutoSettings *record : records)
            addListGroup(writer, record->GetDateTime().FormatDateTime(false),
                         settingsRows(*record, variant, analysis.data().currentSettings()));
    }
}
