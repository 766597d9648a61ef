#include "plugin/reports/waveforms/minute_series.h"
#include "plugin/reports/waveforms/window_report.h"
#include "plugin/reports/waveforms/window_statistics.h"
#include "tests/plugin/reports/figures/analysed_week.h"
#include "tests/plugin/reports/groups/written_report.h"

namespace
{

// In the small week the ramp is samples 0 to 19, the mask is off from 290 to 299, and 300 to 359 leak.
constexpr SampleRange week{0, 730};

QString written(std::initializer_list<Figure> figures)
{
    QStringList texts;
    for (const Figure &figure : figures)
        texts << (figure ? QString::number(std::round(*figure * 100) / 100) : "-");
    return texts.join(' ');
}

QString written(const Spread &spread)
{
    return written({spread.percentile, spread.mean, spread.lowest, spread.highest});
}

struct Case {
    const char *what;
    SampleRange samples;
    Exclusions exclusions;
    const char *expected;
};

class WindowStatistics : public AnalysedWeek
{
};

TEST_F(WindowStatistics, OfAnAutoDevice)
{
    // minutes | pressure | leak | events, their index | share and index over the limit leak
    const Case cases[] = {
        {"all", week, {}, "720|100 86.11 40 120|50 44.31 10 150|69 5.75|8.33 1.58"},
        {"no leak", week, {.overLimitLeak = true}, "660|90 84.85 40 120|40 34.7 10 50|50 4.55|0 0"},
        {"no ramp", week, {.ramp = true}, "720|100 86.11 40 120|50 44.31 10 150|66 5.5|8.33 1.58"},
        {"no central apnoeas",
         week,
         {.centralApnoeas = true},
         "720|100 86.11 40 120|50 44.31 10 150|60 5|8.33 1.58"},
        {"no central hypopnoeas",
         week,
         {.centralHypopnoeas = true},
         "720|100 86.11 40 120|50 44.31 10 150|55 4.58|8.33 1.58"},
        {"two minutes", {289, 301}, {}, "2|80 90 80 100|30 90 30 150|1 30|50 30"},
        {"one minute", {20, 21}, {}, "1|80 80 80 80|30 30 30 30|4 240|0 0"},
        {"mask off", {290, 300}, {}, "0|- - - -|- - - -|0 -|- -"},
        {"nothing left", {295, 360}, {.overLimitLeak = true}, "0|- - - -|- - - -|0 -|- -"}};
    const auto analysis = analyse();
    const WaveSeries series = BuildAutoCPAPSeries(analysis->data(), analysis->selectedSessions());
    for (const auto &[what, samples, exclusions, expected] : cases) {
        exclude(*analysis, exclusions);
        const auto f =
            ComputeAutoCPAPStatistics({series, samples, exclusions.overLimitLeak}, analysis->parameters());
        const QStringList found{written({f.minutes}), written(f.pressure), written(f.leak),
                                written({f.events[AllApnoeasHypopnoeas], f.indexes[AllApnoeasHypopnoeas]}),
                                written({f.percentOverLimitLeak, f.indexOverLimitLeak})};
        EXPECT_EQ(found.join('|').toStdString(), expected) << what;
    }

    const auto f = ComputeAutoCPAPStatistics({series, week, false}, analysis->parameters());
    constexpr int at8cmH2O = 5;
    EXPECT_EQ(written({f.percentByPressure[at8cmH2O], f.leakByPressure[at8cmH2O],
                       f.limitLeakByPressure[at8cmH2O], f.eventsByPressure[ObstructiveApnoeas][at8cmH2O],
                       f.eventsByPressure[RunEvents][at8cmH2O], f.leakByPressure[at8cmH2O - 1]})
                  .toStdString(),
              "37.5 30 117 11 17 0");
}

TEST_F(WindowStatistics, FiguresAreRoundedOnlyOnce)
{
    // 20 events in 453 minutes are 2.649 an hour; the mean pressure is 8.046 cmH2O.
    DeviceDescription device;
    device.sessions = {{{2022, 6, 1, 22, 0, 0}, std::vector<TherapyMinute>(453, {.pressure = 80})}};
    for (std::size_t minute = 0; minute < 20; ++minute)
        device.sessions[0].minutes[minute] = {.pressure = minute < 10 ? 101 : 80, .obstructiveApnoeas = 1};
    const auto analysis = analyse(device);
    const WaveSeries series = BuildAutoCPAPSeries(analysis->data(), analysis->selectedSessions());
    const auto f = ComputeAutoCPAPStatistics({series, {0, 453}, false}, analysis->parameters());
    EXPECT_EQ(GetEvtsPerHourString(f.indexes[AllApnoeasHypopnoeas]), "2.6 evts/h");
    EXPECT_EQ(pressureText(analysis->data().currentSettings(), f.pressure.mean), "8.0 cmH2O");
}

TEST_F(WindowStatistics, OfABilevelDevice)
{
    // duration, events, index, share over the limit leak | leak | rate | spontaneous | volume
    const Case cases[] = {
        {"all", week, {}, "719 69 5.76 8.33|50 44.31 10 150|- 16.03 12 20|- 76.11 50 100|- 51.32 40 60"},
        {"no leak",
         week,
         {.overLimitLeak = true},
         "659 50 4.55 0|40 34.7 10 50|- 15.57 12 18|- 74.85 50 100|- 50.53 40 55"},
        {"half ramp", {0, 40}, {}, "39 28 43.08 0|30 20 10 30|- 13.67 12 15|- 65 50 80|- 45 40 50"},
        {"half ramp, left out",
         {0, 40},
         {.ramp = true},
         "19 25 78.95 0|30 30 30 30|- 15 15 15|- 80 80 80|- 50 50 50"},
        {"two minutes", {289, 301}, {}, "1 1 60 50|30 90 30 150|- 17.86 15 20|- 85 80 90|- 55 50 60"},
        {"one minute", {20, 21}, {}, "0 4 - 0|30 30 30 30|- 15 15 15|- 80 80 80|- 50 50 50"},
        {"nothing left", {0, 20}, {.ramp = true}, "0 0 - -|- - - -|- - - -|- - - -|- - - -"}};
    const auto analysis = analyse(DeviceType::Bilevel2720);
    const WaveSeries series = BuildBilevelSeries(analysis->selectedSessions());
    for (const auto &[what, samples, exclusions, expected] : cases) {
        exclude(*analysis, exclusions);
        const auto f =
            ComputeBilevelStatistics({series, samples, exclusions.overLimitLeak}, analysis->parameters());
        const QStringList found{written({f.duration, f.events, f.index, f.percentOverLimitLeak}),
                                written(f.leak), written(f.rate), written(f.spontaneous), written(f.volume)};
        EXPECT_EQ(found.join('|').toStdString(), expected) << what;
    }

    exclude(*analysis, {});
    const auto f = ComputeBilevelStatistics({series, week, false}, analysis->parameters());
    constexpr int at16 = 12, around20 = 2; // 18 and 24 l/min
    EXPECT_EQ(
        written({f.percentByRate[at16], f.volumeByRate[at16], f.leakByRate[at16], f.percentByLeak[around20]})
            .toStdString(),
        "41.67 52 40 79.17");
}

TEST_F(WindowStatistics, ALeakOnItsLimitIsOverItWithTheEventsThatTheIndexCounts)
{
    DeviceDescription device;
    device.sessions = {{{2022, 6, 1, 22, 0, 0},
                        {{.leak = 117, .centralApnoeas = 1, .centralHypopnoeas = 2, .inRamp = true},
                         {.leak = 116, .obstructiveApnoeas = 1},
                         {.leak = 25},
                         {.leak = 26}}}};
    auto analysis = analyse(device);
    WaveSeries series = BuildAutoCPAPSeries(analysis->data(), analysis->selectedSessions());
    const std::pair<Exclusions, const char *> cases[] = {{{}, "25 45 60"},
                                                         {{.ramp = true}, "25 0 15"},
                                                         {{.centralApnoeas = true}, "25 30 45"},
                                                         {{.centralHypopnoeas = true}, "25 15 30"}};
    for (const auto &[exclusions, expected] : cases) {
        exclude(*analysis, exclusions);
        const auto f = ComputeAutoCPAPStatistics({series, {0, 4}, false}, analysis->parameters());
        EXPECT_EQ(written({f.percentOverLimitLeak, f.indexOverLimitLeak, f.indexes[AllApnoeasHypopnoeas]})
                      .toStdString(),
                  expected);
    }

    device.type = DeviceType::Bilevel2720;
    analysis = analyse(device);
    exclude(*analysis, {});
    series = BuildBilevelSeries(analysis->selectedSessions());
    const auto b = ComputeBilevelStatistics({series, {0, 4}, false}, analysis->parameters());
    constexpr int at15 = 11, around10 = 1, around20 = 2; // 15 and 15.6 l/min
    EXPECT_EQ(written({b.percentOverLimitLeak, b.limitLeakByRate[at15], b.percentByLeak[around10],
                       b.percentByLeak[around20]})
                  .toStdString(),
              "25 117 25 25");
}

TEST_F(WindowStatistics, ThePaneShowsAStretchWithThePatientsPercentilesAndItsGraphs)
{
    // 50 minutes at 10 cmH2O and 90 l/min with 9 hypopnoeas, 20 at 12 cmH2O and 30 l/min with 4 central
    // apnoeas
    WrittenReport pane;
    const auto write = [&](DeviceType type) {
        const auto analysis = analyse(type);
        AnalyzeParameters parameters = analysis->parameters();
        parameters.setPercentOfTimeAtPr(80);
        parameters.setPercentOfTimeAtLk(25);
        analysis->setParameters(parameters);
        const WaveSeries series = analysis->isBilevel()
                                      ? BuildBilevelSeries(analysis->selectedSessions())
                                      : BuildAutoCPAPSeries(analysis->data(), analysis->selectedSessions());
        UpdateWindowReport(pane.writer, *analysis, {series, {310, 380}, false});
    };
    write(DeviceType::Auto2700);
    EXPECT_EQ(pane.rows("Analysis period"),
              "Start date|02/06/2022 23:11\nEnd date|03/06/2022 01:20\nAnalysis duration|1 h 10");
    EXPECT_TRUE(pane.rows("Pressure").starts_with("P.80%|12.0 cmH2O\n"));
    EXPECT_TRUE(pane.rows("Unintentional leaks").starts_with("|l/min|l/s\nL.25%|30|0.50\n"));
    EXPECT_EQ(pane.graph("Pressure"), "10:71.4 12:28.6");
    EXPECT_EQ(pane.graph("Detected events index"), "|10:7.7|12:3.4|||");
    EXPECT_TRUE(pane.graph("Unintentional leaks").starts_with("10:90.0 12:30.0|"));

    write(DeviceType::Bilevel2720);
    EXPECT_TRUE(pane.rows("Unintentional leaks").starts_with("L.25%|30 l/min\n"));
    EXPECT_EQ(pane.graph("Frequency"), "18:28.6 20:71.4");
    EXPECT_EQ(pane.graph("Estimated tidal volume"), "18:450.0 20:600.0");
}

} // namespace
