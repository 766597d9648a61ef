#include "plugin/reports/figures/device_facts.h"
#include "plugin/reports/figures/settings_rows.h"
#include "tests/plugin/reports/figures/analysed_week.h"

namespace
{

using SettingsAndFacts = AnalysedWeek;

std::vector<int> setPressures(const std::vector<const CKestoAutoSettings *> &records)
{
    std::vector<int> pressures;
    for (const CKestoAutoSettings *record : records)
        pressures.push_back(record->GetConsPressure());
    return pressures;
}

TEST_F(SettingsAndFacts, RecordsInForce)
{
    const struct {
        Days days;
        std::vector<int> ofNights, ofPeriod;
    } cases[] = {{daysOfJune({1, 2, 3, 4, 5, 6, 7}), {95, 85, 70}, {95, 85, 70}},
                 {daysOfJune({1}), {70}, {70}},
                 {daysOfJune({2}), {85, 70}, {85, 70}}, // changed after midnight
                 {daysOfJune({4}), {}, {85}},
                 {daysOfJune({2, 4, 7}), {95, 85, 70}, {95, 85, 70}},
                 {daysOfJune({1, 4, 7}), {95, 70}, {95, 85, 70}},
                 {daysOfJune({6}), {}, {85}},
                 {daysOfJune({7}), {95}, {95, 85}},
                 {{}, {}, {}}};
    const auto analysis = analyse();
    for (const auto &[days, ofNights, ofPeriod] : cases) {
        analysis->select(days);
        EXPECT_EQ(setPressures(settingsOfSelectedNights(*analysis)), ofNights) << days.size();
        EXPECT_EQ(setPressures(settingsOfSelectedPeriod(*analysis)), ofPeriod) << days.size();
    }
}

TEST_F(SettingsAndFacts, AChangeInTheLastMinuteBelongsToItsNight)
{
    DeviceDescription device = smallWeek(DeviceType::Auto2700);
    std::ranges::reverse(device.sessions[2].minutes);
    const auto analysis = analyse(device);
    analysis->select(daysOfJune({2}));
    EXPECT_EQ(setPressures(settingsOfSelectedNights(*analysis)), (std::vector{85, 70}));
}

TEST_F(SettingsAndFacts, SessionsAndTheListAgreeOnTheAccessories)
{
    const std::tuple<DeviceType, int, const char *> cases[] = {
        {DeviceType::Auto2700, 0x01, "Humidifier=present\nHeated tube=missing"},
        {DeviceType::Auto2700, 0x02, "Humidifier=missing\nHeated tube=present"},
        {DeviceType::Bilevel2720, 0, "Humidifier=--\nHeated tube=--"}};
    for (const auto &[type, flag, lines] : cases) {
        DeviceDescription device = smallWeek(type);
        device.settings.flags |= flag;
        const auto analysis = analyse(device);
        for (const auto *record : {analysis->latestSettings(), settingsOfSelectedPeriod(*analysis).at(0)}) {
            const ReportRows rows = settingsRows(*record, SettingsVariant::Statistics, *record);
            EXPECT_EQ(linesOf({rows.end() - 2, rows.end()}), lines);
        }
    }
}

TEST_F(SettingsAndFacts, APeriodBeginsWithWhatWasSetOnItsFirstMorning)
{
    const auto data = downloadOf(smallWeek(DeviceType::Auto2700));
    const std::pair<int, std::vector<int>> cases[] = {{2, {85, 70}}, {3, {85}}, {4, {85}}};
    for (const auto &[firstDay, pressures] : cases) {
        data->SetFilterBounds(june(firstDay), june(6));
        EXPECT_EQ(setPressures(settingsOfSelectedPeriod(PeriodAnalysis(data, nullptr))), pressures)
            << firstDay;
    }
}

TEST_F(SettingsAndFacts, AChosenPeriodListsWhatItsNightsWereSleptWith)
{
    const auto data = downloadOf(smallWeek(DeviceType::Auto2700));
    data->SetFilterBounds(june(7), june(7)); // changed as its first session began
    EXPECT_EQ(setPressures(settingsOfSelectedNights(PeriodAnalysis(data, nullptr))), std::vector{95});
}

TEST_F(SettingsAndFacts, ThreeWaysToListARecord)
{
    CKestoAutoSettings settings(DeviceType::Auto2700);
    settings.SetModeAutoCPAP(0x04, false);
    settings.SetMinPressure(55);
    settings.SetMaxPressure(135);
    settings.SetPresMaxCmdPause(135);
    settings.SetAutoRampActivated(false);
    settings.SetRampTime(20);
    settings.SetComfortPressure(45);
    settings.SetTheoreticalMaskLeak(1, 32);
    settings.SetHumidifierPCBDetected(true);
    EXPECT_EQ(
        linesOf(settingsRows(settings, SettingsVariant::Statistics, settings)),
        "Mode=A-PAP\nMax. pressure=13.5 cmH2O\nMin. pressure=5.5 cmH2O\nTimed ramp= 20 min (MAX 45 min)\n"
        "Ramp pressure=4.5 cmH2O\nHalcy Comfort=disabled / Patient OFF\nPatient circuit=Ø15mm\n"
        "Theoritical mask leak=Type A: 32 lpm\nHumidifier=present\nHeated tube=missing");
    EXPECT_EQ(
        linesOf(settingsRows(settings, SettingsVariant::History, settings)),
        "Mode=A-PAP\nMin. pressure=5.5 cmH2O\nMax. pressure=13.5 cmH2O\nRamp=Timed ramp : 20 min (45 min)\n"
        "Ramp pressure=4.5 cmH2O\nPatient circuit=Ø15mm\nHalcy Comfort=disabled / Patient OFF\n"
        "Theoritical mask leak=Type A: 32 lpm");

    CKestoAutoSettings inHPa(settings);
    inHPa.SetPressureUnit(CPAP_PRESSURE_UNIT::HPa);
    EXPECT_EQ(settingsRows(settings, SettingsVariant::Statistics, inHPa).at(1).value, "13.2 hPA");

    CKestoAutoSettings constant(DeviceType::Auto2730);
    constant.SetModeAutoCPAP(0, false);
    constant.SetAutoRampActivated(true);
    constant.SetMaxRampTime(0);
    const auto start = [&](SettingsVariant variant) {
        ReportRows rows = settingsRows(constant, variant, constant);
        rows.resize(3);
        return linesOf(rows);
    };
    EXPECT_EQ(start(SettingsVariant::Statistics),
              "Prescribed pressure=8.0 cmH2O\nAuto ramp=disabled\nHalcy Comfort=disabled / Patient OFF");
    EXPECT_EQ(start(SettingsVariant::History),
              "Prescribed pressure=8.0 cmH2O\nRamp=Auto ramp (0 min)\nRamp pressure=4.0 cmH2O");
    EXPECT_EQ(start(SettingsVariant::Recording),
              "Mode=CPAP\nPrescribed pressure=8.0 cmH2O\nRamp=Auto ramp (0 min)");
}

TEST_F(SettingsAndFacts, CountersRunToTheLastSessionWhateverTheFilter)
{
    const auto data = downloadOf(smallWeek(DeviceType::Auto2700));
    data->SetFilterBounds(june(1), june(2));
    const ReportRows facts = deviceFacts(*data);
    // Configured on the morning of 29 May: 10 nights. 1500 and 1000 minutes are 150 and 100 a night.
    EXPECT_EQ(linesOf({facts.begin() + 1, facts.end()}),
              "Serial number=SIM0000123\nPatient reference=REF00007\n=\n"
              "Hour counter - Configuration=1 h 30\nHour counter - Downloaded=26 h 30\n"
              "Global period=10 days ( 29/05/2022 - 07/06/2022 )\n"
              "Average operation time / day=2 h 30 ( Total  period = 25 h 00 )\n=\n"
              "Total usage time=16 h 40\nAverage usage time / day=1 h 40\n=\n"
              "Configuration date=29/05/2022 - 10:00\nDownload date=08/06/2022 - 10:15\n"
              "Total number of sessions=8\nAverage number of sessions / day=0.80\nDownloaded sessions=3");
}

TEST_F(SettingsAndFacts, TheGlobalPeriodEndsWithTheLastNightInUse)
{
    DeviceDescription device = smallWeek(DeviceType::Auto2700);
    device.sessions.back().start = {2022, 6, 8, 7, 30, 0}; // until half past noon
    device.sessions.push_back({{2024, 6, 7, 22, 0, 0}, device.sessions.back().minutes});
    const auto data = downloadOf(device);
    data->SetDateTimeDownload(june(8, 13));
    EXPECT_EQ(deviceFacts(*data).at(6).value, "10 days ( 29/05/2022 - 07/06/2022 )");
}

TEST_F(SettingsAndFacts, WhatIsNotKnownIsNoNumber)
{
    const struct {
        std::function<void(CKestoAutoData &)> change;
        const char *caption, *value;
    } cases[] = {
        {[](auto &data) {
             data.SetHourMeter({0, 1, 29, 0});
         },
         "Average operation time / day", "-"},
        {[](auto &data) { data.SetDateTime1stCompliance({}); }, "Global period", "-"},
        {[](auto &data) { data.SetDateTime1stCompliance(june(7, 13)); }, "Average usage time / day", "-"},
        {[](auto &data) { data.SetDateTime1stCompliance(june(9)); }, "Total usage time", "-"},
        {[](auto &data) { data.SetDateTime1stCompliance(june(9)); }, "Configuration date", "-"},
        {[](auto &data) { data.DestroySessions(); }, "Average number of sessions / day", "--"},
        {[](auto &data) { data.SetDateTimeDownload(CMyOleDateTime::null()); }, "Download date",
         "Invalid data"}};
    for (const auto &[change, caption, value] : cases) {
        const auto data = downloadOf(smallWeek(DeviceType::Auto2700));
        change(*data);
        EXPECT_EQ(std::ranges::count(deviceFacts(*data), ReportRow{caption, value}), 1) << caption;
    }
}

} // namespace
