#include "common/graphs/painter_canvas.h"
#include "common/graphs/wave_drawing.h"
#include "common/pdf_report/pdf_document.h"
#include "tests/support/linked_wave_views.h"

#include <QFileInfo>
#include <QPainter>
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

/// A scroll step of the larger view with both views painted.
void scrollLinkedViews(benchmark::State &state)
{
    LinkedWaveViews views;
    views.showMinutes(int(state.range(0)));
    views.larger->excludeInvalidData(true);
    views.resize(1600, 1000);
    views.show();
    QImage screen(views.size(), QImage::Format_RGB32);
    int sample = 0;
    for (auto _ : state) {
        views.larger->centreOn(sample = (sample + 16) % views.larger->GetTotalValueCount());
        views.render(&screen);
    }
}
BENCHMARK(scrollLinkedViews)->ArgName("nights")->Arg(3)->Arg(365)->Unit(benchmark::kMillisecond);

/// Fifteen minutes a page.
void printEightHoursOfFlow(benchmark::State &state)
{
    LinkedWaveViews views;
    views.showFlow(8 * 60);
    const QTemporaryDir folder;
    const QString path = folder.filePath("flow.pdf");
    for (auto _ : state) {
        CPDFDocument document;
        document.SetDefaultPageSize(CPDFPageSize::landscape());
        document.NewDocument(path);
        double y = 0;
        views.larger->ExportPDF(document, y, 15 * 600);
        document.Close();
    }
    state.counters["MB"] = QFileInfo(path).size() / 1e6;
}
BENCHMARK(printEightHoursOfFlow)->Unit(benchmark::kMillisecond);

} // namespace
