#include "common/graphs/calendars/night_calendar.h"
#include "common/pdf_report/document/pdf_document.h"
#include "common/pdf_report/reports/report_models.h"
#include "plugin/reports/pages/information_page.h"
#include "plugin/reports/pages/settings_page.h"
#include "plugin/reports/pages/synthesis_page.h"
#include "plugin/reports/pages/treatment_page.h"
#include "tests/support/small_week.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace
{

std::shared_ptr<CKestoAutoData> nightsOf(DeviceType type, int nights)
{
    return downloadOf(describeNights(type, nights, {2024, 6, 30}));
}

void paint(CKestoReportChildWnd &page)
{
    page.resize(1920, 900);
    benchmark::DoNotOptimize(page.grab());
}

template <typename Page>
void open(const std::shared_ptr<CKestoAutoData> &data)
{
    PeriodAnalysis analysis(data, nullptr);
    Page page(analysis);
    page.UpdateReport();
    paint(page);
}

template <typename Page>
void showAYearOfNights(benchmark::State &state)
{
    const auto data = nightsOf(static_cast<DeviceType>(state.range(0)), 365);
    for (auto _ : state)
        open<Page>(data);
}

void showNightsDecadesApart(benchmark::State &state)
{
    DeviceDescription device = describeNights(DeviceType::Auto2700, 30, {2024, 6, 30});
    device.sessions.front().start = {1996, 1, 1, 22, 0, 0};
    const auto data = downloadOf(device);
    for (auto _ : state)
        open<CKestoAutoSynthesisReport>(data);
}

void clickOnANight(benchmark::State &state)
{
    PeriodAnalysis analysis(nightsOf(static_cast<DeviceType>(state.range(0)), 365), nullptr);
    CKestoAutoSynthesisReport page(analysis);
    page.UpdateReport();
    paint(page);
    auto &calendar = *page.findChild<CNightCalendar *>();
    std::size_t clicks = 0;
    for (auto _ : state) {
        const CMyOleDateTime night = analysis.allDays().at(364 - clicks++ % 20);
        calendar.SelectItems(night, night);
        paint(page);
    }
}

template <typename Page>
void print(PeriodAnalysis &analysis, CPDFDocument &document, double &y, std::vector<PRINT_ITEM_TYPE> items)
{
    Page page(analysis);
    page.UpdateReport();
    for (const PRINT_ITEM_TYPE item : items)
        page.ExportPDF(document, y, {item, {}, {}, -1});
}

void printNinetyNights(benchmark::State &state)
{
    using enum PRINT_ITEM_TYPE;
    PeriodAnalysis analysis(nightsOf(DeviceType::Auto2700, 90), nullptr);
    const QTemporaryDir folder;
    for (auto _ : state) {
        CPDFDocument document;
        document.NewDocument(folder.filePath("report.pdf"));
        double y = 0;
        print<CKestoAutoSynthesisReport>(analysis, document, y, {NightCalendar});
        print<CKestoAutoTreatmentReport>(analysis, document, y, {Statistics, Evolution});
        print<CKestoAutoSettingsReport>(analysis, document, y, {SettingsList});
        print<CKestoAutoGlobalInfoReport>(analysis, document, y, {GlobalInformation});
        document.Close();
    }
}

void bothFamilies(benchmark::internal::Benchmark *run)
{
    run->Arg(2700)->Arg(2720)->Unit(benchmark::kMillisecond);
}

BENCHMARK_TEMPLATE(showAYearOfNights, CKestoAutoSynthesisReport)->Apply(bothFamilies);
BENCHMARK_TEMPLATE(showAYearOfNights, CKestoAutoTreatmentReport)->Apply(bothFamilies);
BENCHMARK(clickOnANight)->Apply(bothFamilies);
BENCHMARK(showNightsDecadesApart)->Unit(benchmark::kMillisecond);
BENCHMARK(printNinetyNights)->Unit(benchmark::kMillisecond);

} // namespace
