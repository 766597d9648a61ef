#include "plugin/reports/waveforms/flow_series.h"
#include "plugin/reports/waveforms/minute_series.h"
#include "tests/plugin/reports/figures/analysed_week.h"

namespace
{

using enum WaveSignal;
using Values = std::vector<std::uint32_t>;

constexpr std::uint32_t newNight = emphasisedChangeBit;

Values valuesAt(const WaveSeries &series, int sample, const std::vector<WaveSignal> &wanted)
{
    Values values;
    for (const WaveSignal signal : wanted)
        values.push_back(series.values(signal)[sample]);
    return values;
}

std::string stampOf(const WaveSeries &series, int sample)
{
    const CMilliSecDateTime time = series.times.at(sample);
    return (time.GetDt().Format("%d %H:%M:%S.") + QString::number(time.GetMilliSecond())).toStdString();
}

/// A plain minute in the ramp, one in which every count differs, one with the mask off, one at the limit
/// leak.
DeviceDescription fourMinutes(DeviceType type)
{
    DeviceDescription device;
    device.type = type;
    device.sessions = {
        {{2022, 6, 1, 22, 0, 30},
         {{.pressure = 45, .leak = 11, .inRamp = true, .breaths = 12, .spontaneous = 60, .volume = 41},
          {.pressure = 95,
           .leak = 22,
           .obstructiveApnoeas = 1,
           .centralApnoeas = 3,
           .obstructiveHypopnoeas = 2,
           .snores = 5,
           .runs = 4,
           .settingsChanged = true,
           .breaths = 40,
           .spontaneous = 70,
           .volume = 52},
          {.maskOn = false},
          {.pressure = 80, .leak = 117, .centralHypopnoeas = 2}}}};
    return device;
}

class MinuteSeries : public AnalysedWeek
{
};

TEST_F(MinuteSeries, HoldEachSignalOfAMinuteAtItsEnd)
{
    auto analysis = analyse(fourMinutes(DeviceType::Auto2700));
    WaveSeries series = BuildAutoCPAPSeries(analysis->data(), analysis->selectedSessions());
    ASSERT_EQ(series.times.size(), 4);
    EXPECT_EQ(stampOf(series, 0), "01 22:01:30.0");
    EXPECT_EQ(valuesAt(series, 0, {Pressure, Leak, Ramp, MaskOff, Settings, Events}),
              (Values{45, 11, 128, 0, 0, 0}));
    EXPECT_EQ(valuesAt(series, 1,
                       {Ramp, ObsApnoeas, ObsHypopnoeas, CntApnoeas, CntHypopnoeas, Snores, Runs, Events,
                        Settings, Airway}),
              (Values{0, 1, 2, 3, 0, 5, 4, 15, 1, 0}));
    EXPECT_EQ(valuesAt(series, 2, {Leak, MaskOff}), (Values{255, 128}));
    EXPECT_EQ(valuesAt(series, 3, {Leak, LimitLeak, CntHypopnoeas}), (Values{117, 117, 2}));
    EXPECT_TRUE(series.times.isEnabled(1) && series.times.isEnabled(2) && !series.times.isEnabled(3));

    analysis = analyse(fourMinutes(DeviceType::Bilevel2720));
    series = BuildBilevelSeries(analysis->selectedSessions());
    const std::vector<WaveSignal> all{Volume, Leak, Rate, Spontaneous, Events, Settings, Ramp, MaskOff};
    EXPECT_EQ(valuesAt(series, 0, all), (Values{41, 11, 12, 60, 0, 0, 128, 0}));
    EXPECT_EQ(valuesAt(series, 1, all), (Values{52, 22, 31, 70, 6, 128, 0, 0}));
    EXPECT_EQ(valuesAt(series, 2, {Leak, MaskOff}), (Values{255, 128}));
}

TEST_F(MinuteSeries, MarkNightsAndFollowTheSetPressuresAcrossDaysThatAreNotShown)
{
    DeviceDescription device = smallWeek(DeviceType::Auto2700);
    const DeviceSettings first{.minimum = 50, .maximum = 110}, second{.minimum = 65, .maximum = 130};
    device.formerSettings = {first, second};
    device.settings.mode = 0; // constant pressure, from the nap on
    device.sessions[0].settings = device.sessions[1].settings = first;
    device.sessions[2].settings = second;
    device.sessions.insert(device.sessions.begin() + 3,
                           {{2022, 6, 5, 23, 0, 0}, std::vector<TherapyMinute>(15), second});
    const auto analysis = analyse(device);

    const Values none{noSample, noSample};
    const struct {
        Days days;
        int sample;
        Values bounds;
        std::uint32_t night;
    } cases[] = {
        {analysis->allDays(), 0, none, newNight},      {analysis->allDays(), 359, none, newNight},
        {analysis->allDays(), 360, {65, 130}, 0},      {analysis->allDays(), 414, {65, 130}, newNight},
        {analysis->allDays(), 415, none, newNight},    {daysOfJune({2}), 0, {50, 110}, newNight},
        {daysOfJune({1, 5}), 300, {65, 130}, newNight}};
    for (const auto &[days, sample, bounds, night] : cases) {
        analysis->select(days);
        const WaveSeries series = BuildAutoCPAPSeries(analysis->data(), analysis->selectedSessions());
        EXPECT_EQ(valuesAt(series, sample, {LowestSetPressure, HighestSetPressure}), bounds) << sample;
        EXPECT_EQ(series.values(Session)[sample] & newNight, night) << sample;
    }

    // The first session within a date filter is not the data set's first.
    const auto data = downloadOf(device);
    data->SetFilterBounds(june(5), june(6));
    const WaveSeries series = BuildAutoCPAPSeries(*data, PeriodAnalysis(data, nullptr).selectedSessions());
    EXPECT_EQ(valuesAt(series, 0, {LowestSetPressure, HighestSetPressure}), (Values{65, 130}));
}

TEST(MinutePages, DivideOnlyASessionThatIsLongerThanAPage)
{
    const std::pair<std::vector<int>, std::vector<int>> cases[] = {{{}, {960}},
                                                                   {{300, 0, 400, 500}, {700, 500}},
                                                                   {{460, 500, 1}, {960, 1}},
                                                                   {{2000}, {960, 960, 80}},
                                                                   {{1920}, {960, 960, 0}},
                                                                   {{1920, 100}, {960, 960, 100}},
                                                                   {{10, 960}, {10, 960}}};
    for (const auto &[sessions, pages] : cases)
        EXPECT_EQ(minutePageLengths(sessions, 960), pages);
}

class FlowSeries : public AnalysedWeek
{
protected:
    static FlowRecording recording(const Moment &start, int minutes)
    {
        return {start, std::vector<std::uint8_t>(minutes * 600, 100)};
    }
    static WaveSeries flowOf(CKestoAutoData &data)
    {
        EXPECT_TRUE(data.RunFlowHRInterpreter());
        const auto build = isBilevel(data.GetDeviceType()) ? BuildBilevelFlow : BuildAutoCPAPFlow;
        return build(data, flowRecordingsInRange(data));
    }
};

TEST_F(FlowSeries, OfAnAutoDeviceTakeTheValuesOfAMinuteAtItsFirstSample)
{
    DeviceDescription device = fourMinutes(DeviceType::Auto2700);
    device.flow = {recording({2022, 6, 1, 20, 0, 0}, 1), recording(device.sessions[0].start, 4)};
    device.flow[1].samples[7] = 255;
    device.flow[1].samples[8] = 254;
    const auto data = downloadOf(device);
    const WaveSeries series = flowOf(*data);

    ASSERT_EQ(series.times.size(), 2400); // the first recording has no session
    EXPECT_EQ(stampOf(series, 0), "01 22:00:30.100");
    EXPECT_EQ((Values{series.values(Flow)[7], series.values(Flow)[8]}), (Values{noSample, 254}));
    const std::vector<WaveSignal> all{Pressure,      Leak,       Ramp,   ObsApnoeas,
                                      ObsHypopnoeas, CntApnoeas, Snores, Runs};
    EXPECT_EQ(valuesAt(series, 599, all), (Values{45, 11, 128, 0, 0, 0, 0, 0}));
    EXPECT_EQ(valuesAt(series, 600, all), (Values{95, 22, 0, 1, 2, 3, 5, 4}));
    EXPECT_EQ(valuesAt(series, 601, all), (Values{95, 22, 0, 0, 0, 0, 0, 0}));

    // The same recording without its first 100 samples
    std::vector<std::uint8_t> bytes(2300, 100);
    bytes.insert(bytes.end(), {0xFF, 0, 0xFF, 0, 0x01, 0x06, 0x22, 0x22, 0x00, 0x30, 0, 4});
    const WaveSeries cut = BuildAutoCPAPFlow(*data, {CKestoFlowSessionInterpreter(bytes)});
    EXPECT_EQ(stampOf(cut, 0), "01 22:00:40.100");
    EXPECT_EQ(valuesAt(cut, 499, all), valuesAt(series, 599, all));
    EXPECT_EQ(valuesAt(cut, 500, all), valuesAt(series, 600, all));

    bytes.erase(bytes.begin(), bytes.begin() + 600);
    const WaveSeries cutLater = BuildAutoCPAPFlow(*data, {CKestoFlowSessionInterpreter(bytes)});
    EXPECT_EQ(valuesAt(cutLater, 0, all), valuesAt(series, 601, all));
}

TEST_F(FlowSeries, OfABilevelDeviceTakeThemAtItsLastAndLoseTheMissingSeconds)
{
    DeviceDescription device = fourMinutes(DeviceType::Bilevel2710);
    device.sessions[0].missingSeconds = 3;
    device.sessions.push_back({{2022, 6, 1, 23, 0, 0}, {{}}});
    device.flow = {recording(device.sessions[0].start, 4), recording(device.sessions[1].start, 0)};
    const auto data = downloadOf(device);
    const WaveSeries series = flowOf(*data);

    ASSERT_EQ(series.times.size(), 2360);
    const std::vector<WaveSignal> all{Volume, Leak, Rate, Spontaneous, Events, Settings, Ramp};
    EXPECT_EQ(valuesAt(series, 598, all), (Values{41, 11, 12, 60, 0, 0, 128}));
    EXPECT_EQ(valuesAt(series, 599, all), (Values{41, 11, 12, 60, 0, 0, 128}));
    EXPECT_EQ(valuesAt(series, 1199, all), (Values{52, 22, 40, 70, 6, 128, 0}));
    EXPECT_EQ(valuesAt(series, 1200, all), (Values{52, 22, 40, 70, 0, 0, 0}));

    // The same recording without its first 1300 samples
    std::vector<std::uint8_t> bytes(1100, 100);
    bytes.insert(bytes.end(), {0xFF, 0, 0xFF, 0, 0x01, 0x06, 0x22, 0x22, 0x00, 0x30, 0, 4});
    const WaveSeries cut = BuildBilevelFlow(*data, {CKestoFlowSessionInterpreter(bytes)});
    EXPECT_EQ(valuesAt(cut, 0, all), valuesAt(series, 1300, all));
}

TEST_F(FlowSeries, HoldTheNightsOfTheFilter)
{
    DeviceDescription device = smallWeek(DeviceType::Auto2700);
    for (const int session : {0, 1, 2})
        device.flow.push_back(recording(device.sessions[session].start, session + 1));
    const auto data = downloadOf(device);
    EXPECT_EQ(flowOf(*data).times.size(), 3600);

    data->SetFilterBounds(june(2), june(2));
    const WaveSeries second = flowOf(*data);
    ASSERT_EQ(second.times.size(), 3000);
    EXPECT_EQ(second.values(Session)[1199], data->GetSession(june(2, 23))->GetNumber() + newNight);
    EXPECT_EQ(second.values(Session)[1200], data->GetSession(june(3, 1))->GetNumber());

    data->SetFilterBounds(june(3), june(7));
    EXPECT_EQ(flowOf(*data).times.size(), 0);
}

TEST(FlowToPrint, IsTheLastWholeHoursOfThePeriod)
{
    constexpr int hour = 36000, total = 30 * hour;
    const std::pair<CMyOleDateTime, int> cases[] = {
        {june(1, 7, 59), 7}, {june(1, 8), 8},      {june(1, 23), 23},          {june(2), 30},
        {june(1), 30},       {june(1, 0, 59), 30}, {{2052, 6, 1, 0, 0, 0}, 30}};
    for (const auto &[last, hours] : cases)
        EXPECT_EQ(flowSamplesToPrint(total, june(1), last), (SampleRange{total - hours * hour, total}))
            << hours;
}

} // namespace
