#include "common/foundation/patient/patient_record.h"
#include "common/graphs/calendars/calendar_graph.h"
#include "plugin/analysis/report_printing.h"
#include "plugin/reports/figures/period_analysis.h"
#include "tests/support/analysis_shell.h"
#include "tests/support/simulation/sample_therapy.h"
#include "tests/support/small_week.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace
{

std::shared_ptr<CKestoAutoData> nightsFor(const benchmark::State &state, int nights)
{
    return downloadOf(sampleTherapy(static_cast<DeviceType>(state.range(0)), {2024, 6, 30}, nights));
}

void paint(QWidget &view)
{
    view.resize(1835, 950);
    benchmark::DoNotOptimize(view.grab());
}

void openTheAnalysisOfAYear(benchmark::State &state)
{
    const auto data = nightsFor(state, 365);
    for (auto _ : state) {
        AnalysisShell shell;
        shell.view.showData(data, nullptr);
        paint(shell.view);
    }
}

void clickInTheComplianceCalendar(benchmark::State &state)
{
    AnalysisShell shell;
    shell.view.showData(nightsFor(state, 365), nullptr);
    paint(shell.view);
    auto &calendar = *shell.view.findChild<CCalendarGraph *>("complianceCalendar");
    std::size_t clicks = 0;
    for (auto _ : state) {
        const CMyOleDateTime night = shell.view.analysis()->allDays().at(300 + clicks++ % 20);
        calendar.SelectItems(night, night);
        emit calendar.dayClicked(night);
        paint(shell.view);
    }
}

void printEveryItemButTheFlow(benchmark::State &state)
{
    const auto data = nightsFor(state, 90);
    const QTemporaryDir root;
    const auto patient = std::make_shared<CSLDataPatient>("P1", root.path());
    patient->store();
    for (auto _ : state) {
        AnalysisShell shell;
        shell.view.showData(data, patient);
        const Days &days = shell.view.analysis()->allDays();
        std::vector<PrintItem> items;
        for (const ReportModel::Item &item : ReportModel::standard().items)
            if (item.type != PRINT_ITEM_TYPE::Flow)
                items.push_back({item.type, days.front(), days.back(), PrintItem::allData});
        if (shell.view.printer().MakePDF(items).path.isEmpty())
            state.SkipWithError("nothing was printed");
    }
}

void eachFamily(benchmark::internal::Benchmark *run)
{
    run->Arg(2700)->Arg(2720)->Unit(benchmark::kMillisecond);
}

BENCHMARK(openTheAnalysisOfAYear)->Apply(eachFamily);
BENCHMARK(clickInTheComplianceCalendar)->Apply(eachFamily);
BENCHMARK(printEveryItemButTheFlow)->Apply(eachFamily);

} // namespace
