#include "common/foundation/files/profile_settings.h"
#include "common/foundation/patient/patient_record.h"
#include "plugin/reports/figures/compliance_rows.h"
#include "plugin/reports/figures/night_values.h"
#include "tests/plugin/reports/figures/analysed_week.h"

#include <QSignalSpy>

namespace
{

using Analysis = AnalysedWeek;

TEST_F(Analysis, ThePeriodRunsOverTheNightsTheDownloadOrTheFilter)
{
    const auto data = downloadOf(smallWeek(DeviceType::Auto2700));
    CIniMgr::savePeriodSelectionDate(PERIOD_END_DATE_SELECTION::LastSessionDate);
    const PeriodAnalysis nights(data, nullptr);
    EXPECT_EQ(nights.allDays(), daysOfJune({1, 2, 3, 4, 5, 6, 7}));
    EXPECT_TRUE(nights.isAllSelected());
    EXPECT_EQ(nights.daysOfUse(), 3);
    EXPECT_EQ(nights.nights().at(1).figures->GetDateTime(), june(2, 12));

    CIniMgr::savePeriodSelectionDate(PERIOD_END_DATE_SELECTION::DownloadDate);
    EXPECT_EQ(PeriodAnalysis(data, nullptr).allDays().back(), june(7)) << "the next night is still to come";
    data->SetDateTimeDownload(june(10, 9));
    EXPECT_EQ(PeriodAnalysis(data, nullptr).selectedDays().back(), june(9));

    data->SetFilterBounds(june(2), june(4));
    const PeriodAnalysis filtered(data, nullptr);
    EXPECT_EQ(filtered.allDays(), daysOfJune({2, 3, 4}));
    EXPECT_EQ(filtered.selectedSessions().size(), 2U);
}

TEST_F(Analysis, ANightOfAWrongClockIsNotSelectedAtFirst)
{
    DeviceDescription device = smallWeek(DeviceType::Auto2700);
    for (const int year : {2021, 2024})
        device.sessions.push_back({{year, 1, 1, 22, 0, 0}, std::vector<TherapyMinute>(30)});
    const auto data = downloadOf(device);
    data->SetDateTimeDownload(june(8, 10));
    PeriodAnalysis analysis(data, nullptr);
    EXPECT_EQ(analysis.selectedDays(), daysOfJune({1, 2, 3, 4, 5, 6, 7}));
    EXPECT_TRUE(analysis.select({{2024, 1, 1, 0, 0, 0}}));
    EXPECT_EQ(analysis.daysOfUse(), 1);
}

TEST_F(Analysis, WhoeverIsVentilatedDayAndNightHasNoDayWithoutUse)
{
    for (const DeviceType type : {DeviceType::Auto2700, DeviceType::Bilevel2720}) {
        DeviceDescription device;
        device.type = type;
        device.ringWords = 0x10000;
        // 23 hours from ten past noon, then from ten to: on every other day none of them begins.
        for (int day = 1; day <= 7; ++day)
            device.sessions.push_back({{2022, 6, day, 11 + day % 2, day % 2 == 1 ? 10 : 50, 0},
                                       std::vector<TherapyMinute>(23 * 60)});
        // Washed at nine on the 3rd: just an hour begins on the 2nd.
        device.sessions[1].minutes.resize(21 * 60);
        device.sessions.insert(device.sessions.begin() + 2,
                               {{2022, 6, 3, 9, 30, 0}, std::vector<TherapyMinute>(60)});
        const auto data = downloadOf(device);
        const PeriodAnalysis week(data, nullptr);
        EXPECT_EQ(GetDaysWithUtilisation(week).value, "7 (100%)");
        EXPECT_EQ(GetPercentageOfDaysWithUtilisationIsGTH(week).value, "7 (100 %)");
        EXPECT_EQ(week.daysOfUse(21 * 60), 7);
        EXPECT_EQ(week.daysOfUse(22 * 60), 6) << "all but the 2nd, with ten minutes less";
        data->SetFilterBounds(june(4), june(5));
        EXPECT_EQ(PeriodAnalysis(data, nullptr).daysOfUse(), 2) << "the 4th is used from the 3rd on";

        // The device runs on without the mask from eleven in the evening of the 4th.
        auto &minutes = device.sessions[4].minutes;
        std::fill(minutes.begin() + 670, minutes.end(), TherapyMinute{.maskOn = false});
        EXPECT_EQ(PeriodAnalysis(downloadOf(device), nullptr).daysOfUse(), 6);
        // From noon on, but for twenty minutes after midnight.
        std::fill(minutes.begin() + 10, minutes.end(), TherapyMinute{.maskOn = false});
        std::fill_n(minutes.begin() + 750, 20, TherapyMinute());
        const PeriodAnalysis hardlyWorn(downloadOf(device), nullptr);
        EXPECT_EQ(GetDaysWithUtilisation(hardlyWorn).value, "7 (100%)");
        EXPECT_EQ(GetPercentageOfDaysWithUtilisationIsGTH(hardlyWorn).value, "6 (86 %)");
    }
}

TEST_F(Analysis, ASelectionIsPutInOrderAndToldOnce)
{
    const auto analysis = analyse();
    const QSignalSpy changes(analysis.get(), &PeriodAnalysis::changed);
    EXPECT_TRUE(analysis->select({june(7, 12), june(20), june(1), june(7), CMyOleDateTime::invalid()}));
    EXPECT_EQ(analysis->selectedDays(), daysOfJune({1, 7}));
    EXPECT_EQ(analysis->selectedSessions().size(), 3U);
    EXPECT_FALSE(analysis->select(daysOfJune({7, 1})));
    EXPECT_FALSE(analysis->select(june(5), june(2)));
    EXPECT_EQ(changes.size(), 1);

    EXPECT_TRUE(analysis->select(CMyOleDateTime(1.0), june(2)));
    EXPECT_EQ(analysis->selectedDays(), daysOfJune({1, 2}));
    EXPECT_EQ(analysis->latestSettings()->GetConsPressure(), 85);
    analysis->select(june(1), june(3));
    EXPECT_EQ(analysis->latestSettings()->GetConsPressure(), 85) << "the last night was not used";

    analysis->select(Days());
    EXPECT_EQ(analysis->latestSettings(), nullptr);
    EXPECT_FALSE(analysis->hasMinutes());
    EXPECT_TRUE(analysis->selectedSessions().empty());
}

TEST_F(Analysis, NightsFollowTheCentralExclusionsButKeepRampAndLeak)
{
    const auto patient = std::make_shared<CSLDataPatient>("Martin", m_home.path());
    patient->GetAP().setExcludeEvtInRamp(1);
    patient->GetAP().setExcludeTimeOverLimitLeak(1);
    PeriodAnalysis analysis(downloadOf(smallWeek(DeviceType::Auto2700)), patient);
    EXPECT_EQ(analysis.pressurePercentile(), 90);
    EXPECT_EQ(analysis.leakPercentile(), 40);
    EXPECT_EQ(analysis.nights()[0].index, 5.8);  // 28 in 290 minutes
    EXPECT_EQ(analysis.nights()[1].index, 13.8); // 23 in 100
    EXPECT_EQ(analysis.nights()[1].leakPercentile, 150);

    exclude(analysis, {.centralApnoeas = true});
    EXPECT_EQ(analysis.nights()[1].index, 11.4); // 19 in 100
    EXPECT_EQ(analysis.pressurePercentile(), 100);
    EXPECT_EQ(analysis.leakPercentile(), 50);

    exclude(analysis, {.centralHypopnoeas = true});
    EXPECT_EQ(analysis.nights()[0].index, 5.4); // 26 in 290
}

TEST_F(Analysis, ANightsLeakHasItsOwnPercentile)
{
    const auto patient = std::make_shared<CSLDataPatient>("Martin", m_home.path());
    patient->GetAP().setPercentOfTimeAtLk(40);
    const PeriodAnalysis analysis(downloadOf(smallWeek(DeviceType::Auto2700)), patient);
    EXPECT_EQ(analysis.nights()[1].leakPercentile, 50); // just 40 of its 100 minutes
    EXPECT_NEAR(*nightValues(analysis).at(1).leak.percentile, 30, 1e-9);
}

TEST_F(Analysis, ChartsGetTheHoursAndTheNights)
{
    const auto analysis = analyse();
    const auto blocks = hourBlocks(*analysis);
    ASSERT_EQ(blocks.size(), 13U);              // 5, 1 + 1, 1 + 5
    EXPECT_NEAR(blocks[0].level, 6.667, 0.001); // 20 minutes at 4, 40 at 8
    EXPECT_EQ(blocks[6].start, june(3, 1));
    EXPECT_EQ(blocks[6].end, june(3, 1, 40));
    EXPECT_DOUBLE_EQ(blocks[6].level, 12);

    const NightValues second = nightValues(*analysis).at(1);
    EXPECT_EQ(second.noon, june(2, 12));
    EXPECT_DOUBLE_EQ(second.hoursOfUse, 100 / 60.0);
    EXPECT_NEAR(*second.level.mean, 10.8, 1e-9);
    EXPECT_NEAR(*second.leak.mean, 66, 1e-9);
    EXPECT_NEAR(*second.leak.percentile, 90, 1e-9);
    EXPECT_EQ(second.index, 13.8);

    const auto bilevel = analyse(DeviceType::Bilevel2720);
    EXPECT_NEAR(hourBlocks(*bilevel).at(0).level, 14.143, 0.001); // 240 breaths at 12, 600 at 15
    EXPECT_EQ(nightValues(*bilevel).at(1).level.lowest, 18);
}

TEST_F(Analysis, ANightWithoutTheMaskHasNoFigures)
{
    DeviceDescription device;
    device.sessions = {{{2022, 6, 1, 22, 0, 0}, std::vector<TherapyMinute>(30, {.maskOn = false})}};
    const NightValues night = nightValues(*analyse(device)).at(0);
    EXPECT_EQ(night.hoursOfUse, 0);
    EXPECT_FALSE(night.index || night.leak.percentile || night.level.lowest);
}

} // namespace
