#include "common/graphs/canvas/painter_canvas.h"
#include "common/graphs/waveforms/wave_drawing.h"
#include "common/pdf_report/document/pdf_document.h"
#include "common/pdf_report/reports/report_models.h"
#include "plugin/reports/waveforms/flow_page.h"
#include "plugin/reports/waveforms/flow_series.h"
#include "plugin/reports/waveforms/waveform_page.h"
#include "tests/benchmarks/memory_in_use.h"
#include "tests/support/simulation/sample_therapy.h"
#include "tests/support/small_week.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QPainter>
#include <QScrollBar>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

#include <random>

namespace
{

constexpr int twelveHours = 12 * 3600 * 100;

const CWaveFormGraph &twentyChannels()
{
    static const CWaveFormGraph graph = [] {
        CWaveFormGraph made;
        std::mt19937 random(3);
        std::vector<SharedSamples> samples;
        for (int row = 0; row < 20; ++row) {
            made.AddChannel({1, QString("Signal %1").arg(row), CHANNEL_TYPE::CHANNEL_CURVE,
                             CColor(CColor::GetRGB(row)), "mV", "%d", true, 0, 255, 100, 0, 1, true});
            std::vector<std::uint32_t> values(twelveHours);
            for (int i = 0; i < twelveHours; ++i)
                values[i] = 110 + 90 * std::sin(i / (20.0 + 3 * row)) + random() % 30;
            samples.push_back(std::make_shared<WaveSamples>(std::move(values)));
        }
        WaveTimes times;
        times.append(CMyOleDateTime(2024, 3, 5, 21, 0, 0), 10, twelveHours);
        made.FillData(times, samples);
        made.SetAbsGradEachMinute();
        return made;
    }();
    return graph;
}

/// One frame of 1600 x 1000 pixels, a little further each time.
void scrollWaveforms(benchmark::State &state)
{
    CWaveFormGraph graph = twentyChannels();
    const int shown = int(state.range(0));
    const double ratio = state.range(1) / 100.0;
    QImage screen(QSize(1600, 1000) * ratio, QImage::Format_RGB32);
    screen.setDevicePixelRatio(ratio);
    int start = 0;
    for (auto _ : state) {
        start = (start + shown / 30 + 1) % (twelveHours - shown + 1);
        graph.SetStartOfDisplayDC(start);
        graph.SetDiplayedPointCountDC(shown, true);
        graph.SetCursorPosInDtArray(start + shown / 2);
        screen.fill(Qt::white);
        QPainter painter(&screen);
        PainterCanvas canvas(painter);
        WaveSurface surface(canvas, "Arial");
        const WaveLayout layout = screenLayout(graph, surface, {0, 0, 1600, 1000}, 0);
        drawWaveforms(surface, graph, layout);
        drawWaveCursor(surface, graph, layout);
    }
}
BENCHMARK(scrollWaveforms)
    ->ArgNames({"samples", "percent"})
    ->ArgsProduct({{100, 600, 1400, 3000, 60000, 360000, twelveHours}, {100, 200}})
    ->Unit(benchmark::kMillisecond);

std::shared_ptr<CKestoAutoData> aYearOf(const benchmark::State &state)
{
    return downloadOf(sampleTherapy(static_cast<DeviceType>(state.range(0)), {2024, 6, 30}, 365));
}

/// With a year of nights, the last three of which have flow.
template <typename Page>
void openWaves(benchmark::State &state)
{
    const auto data = aYearOf(state);
    PeriodAnalysis analysis(data, nullptr);
    for (auto _ : state) {
        int first = 0, last = 0;
        if (std::is_same_v<Page, CKestoAutoFlowHRReport>)
            data->RunFlowHRInterpreter(first, last);
        Page page(analysis);
        page.UpdateReport();
        page.UpdateSelection(analysis.selectedDays());
        page.resize(1920, 900);
        benchmark::DoNotOptimize(page.grab());
    }
}

/// A step of the scroll bar with all that it paints; the page of the waveforms has its pane open.
template <typename Page>
void scrollWaves(benchmark::State &state)
{
    PeriodAnalysis analysis(aYearOf(state), nullptr);
    Page page(analysis);
    page.UpdateSelection(analysis.selectedDays());
    page.resize(1920, 900);
    if (page.isWithdrawn())
        page.OnWithdrawReport();
    page.show();
    QCoreApplication::processEvents();
    auto &bar = *page.template findChild<QScrollBar *>("timeScroll");
    for (auto _ : state) {
        bar.setValue((bar.value() + bar.singleStep()) % bar.maximum());
        QCoreApplication::processEvents();
        QCoreApplication::sendPostedEvents();
    }
}

/// The page over 120 nights that all have flow, as many downloads of one patient give them.
void openManyNightsOfFlow(benchmark::State &state)
{
    DeviceDescription device = sampleTherapy(static_cast<DeviceType>(state.range(0)), {2024, 6, 30}, 120);
    device.flow.clear();
    for (const TherapySession &session : device.sessions) {
        FlowRecording &flow = device.flow.emplace_back(session.start);
        for (int i = 0; i < flowSamplesAMinute * std::ssize(session.minutes); ++i)
            flow.samples.push_back(static_cast<std::uint8_t>(100 + 50 * std::sin(i / 6.0)));
    }
    const auto data = downloadOf(device);
    data->RunFlowHRInterpreter();
    PeriodAnalysis analysis(data, nullptr);
    double taken = 0;
    for (auto _ : state) {
        const double before = megabytesInUse();
        CKestoAutoFlowHRReport page(analysis);
        page.UpdateSelection(analysis.selectedDays());
        taken = megabytesInUse() - before;
    }
    state.counters["MB"] = taken;
}

/// Fifteen minutes a page.
void printEightHoursOfFlow(benchmark::State &state)
{
    PeriodAnalysis analysis(aYearOf(state), nullptr);
    CKestoAutoFlowHRReport page(analysis);
    page.UpdateSelection(analysis.selectedDays());
    const QTemporaryDir folder;
    const QString path = folder.filePath("flow.pdf");
    for (auto _ : state) {
        CPDFDocument document;
        document.NewDocument(path);
        double y = 0;
        page.ExportPDF(document, y, {PRINT_ITEM_TYPE::Flow, june(1), june(1, 8), PrintItem::lastPeriod});
        document.Close();
    }
    state.counters["MB"] = QFileInfo(path).size() / 1e6;
}

void bothFamilies(benchmark::internal::Benchmark *run)
{
    run->Arg(2700)->Arg(2720)->Unit(benchmark::kMillisecond);
}

BENCHMARK_TEMPLATE(openWaves, CKestoAutoWaveFormsReport)->Apply(bothFamilies);
BENCHMARK_TEMPLATE(openWaves, CKestoAutoFlowHRReport)->Apply(bothFamilies);
BENCHMARK_TEMPLATE(scrollWaves, CKestoAutoWaveFormsReport)->Apply(bothFamilies);
BENCHMARK_TEMPLATE(scrollWaves, CKestoAutoFlowHRReport)->Apply(bothFamilies);
BENCHMARK(openManyNightsOfFlow)->Apply(bothFamilies);
BENCHMARK(printEightHoursOfFlow)->Apply(bothFamilies);

} // namespace
