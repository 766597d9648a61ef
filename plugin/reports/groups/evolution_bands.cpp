#include "plugin/reports/groups/evolution_bands.h"

#include "common/foundation/texts/interface_language.h"
#include "common/graphs/calendars/profile_graph.h"
#include "gearbase/analysis/pages/report_page.h"
#include "plugin/reports/figures/night_values.h"
#include "plugin/reports/figures/period_analysis.h"
#include "plugin/reports/groups/report_styles.h"

#include <functional>

namespace
{

const CColor highestLevel(125, 155, 230), lowestLevel(140, 150, 160), paleLeak(233, 150, 203);

struct Series {
    QString legend;
    CURVE_CHART chart;
    CColor color;
    std::function<Figure(const NightValues &)> value;
};

struct BandContent {
    QString caption;
    std::vector<Series> series;
};

std::array<BandContent, std::tuple_size_v<EvolutionBands>> describeBands(const PeriodAnalysis &analysis)
{
    using enum CURVE_CHART;
    const QString leakPercentile = formatText(Txt::LeakPercent, analysis.parameters().getPercentOfTimeAtLk());
    return {BandContent{text(Txt::UsageDurationHD),
                        {{text(Txt::UsageTime), Histogram, reportStyle::accent, &NightValues::hoursOfUse}}},
            BandContent{text(analysis.isBilevel() ? Txt::RespiratoryRateBpm : Txt::PressureCmH2O),
                        {{text(Txt::Max), MarksAndLine, highestLevel,
                          [](auto &night) { return night.level.highest; }},
                         {text(Txt::Aver), MarksAndLine, reportStyle::pressure,
                          [](auto &night) { return night.level.mean; }},
                         {text(Txt::Min_2509), MarksAndLine, lowestLevel,
                          [](auto &night) { return night.level.lowest; }}}},
            BandContent{
                text(Txt::UnintentionalLeaks) + " (" + text(Txt::LMin) + ')',
                {{leakPercentile, MarksAndLine, paleLeak, [](auto &night) { return night.leak.percentile; }},
                 {text(Txt::Aver), MarksAndLine, reportStyle::leak,
                  [](auto &night) { return night.leak.mean; }}}},
            BandContent{text(Txt::IndexEvtsH),
                        {{analysis.GetIAHTypeString(), Histogram, reportStyle::obstructiveApnoeas,
                          &NightValues::index}}}};
}

void fill(CProfileGraph &graph, const BandContent &band, const std::vector<NightValues> &nights,
          Medium medium)
{
    double largest = 0;
    for (const Series &series : band.series) {
        CCurve curve;
        curve.SetChart(series.chart);
        curve.SetColor(series.color);
        curve.SetLegend(series.legend);
        curve.SetHistogramItemsSpace(1);
        for (const NightValues &night : nights)
            if (const Figure value = series.value(night)) {
                curve.AddItem(night.noon, *value);
                largest = std::max(largest, *value);
            }
        graph.AddCurve(std::move(curve));
    }
    // A printed band labels only every fifth graduation, and draws its own line there.
    setValueAxis(graph, band.caption, largest, medium == Medium::Paper ? 5 : 1);
    graph.SetDrawGrids(medium == Medium::Screen, false);
}

} // namespace

void fillEvolutionBands(const EvolutionBands &bands, const PeriodAnalysis &analysis, CMyOleDateTime first,
                        CMyOleDateTime last, Medium medium)
{
    for (CProfileGraph *graph : bands)
        graph->ResetGraph();
    if (analysis.nights().empty())
        return;
    if (!first.isSet() || !last.isSet()) {
        first = analysis.allDays().front();
        last = analysis.allDays().back();
    }
    std::vector<NightValues> nights = nightValues(analysis);
    const DayRange days{dayNumber(first), dayNumber(last)};
    std::erase_if(nights, [&](const NightValues &night) { return !days.contains(dayNumber(night.noon)); });

    const QString font = CKestoReportChildWnd::GetLanguageFont();
    for (std::size_t i = 0; const BandContent &band : describeBands(analysis)) {
        CProfileGraph &graph = *bands[i++];
        graph.SetXAxisFont(font);
        graph.SetYAxisFont(font);
        graph.SetCurvesLegendsFont(font, 8, TXT_FONT_STYLE::Normal);
        graph.SetCaptionStyle(CKestoReportChildWnd::emphasis());
        graph.SetLanguage(InterfaceLanguage::current());
        graph.SetXAxisRange({}, first, last);
        fill(graph, band, nights, medium);
    }
}
