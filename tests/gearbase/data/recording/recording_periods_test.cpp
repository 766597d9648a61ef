#include "common/foundation/patient/oximetry_index.h"
#include "gearbase/data/recording/recording_periods.h"

#include <gtest/gtest.h>

namespace
{

/// Recordings of one channel: date, time, hours, and whether the channel is usable.
struct Recorded {
    const char *date, *time;
    double hours;
    bool usable = true;
};

class RecordingPeriods : public testing::Test
{
protected:
    CSLDataOxyIndex index;
    COxyAnalysisPeriodsDataHandler handler;

    void record(std::initializer_list<Recorded> recordings)
    {
        for (const Recorded &recorded : recordings) {
            COxChanProperties channel;
            channel.name = "FLW";
            channel.duration = CMyOleDateTimeSpan(recorded.hours / 24);
            channel.status = recorded.usable ? 0 : 4;
            index.AddData(recorded.date, recorded.time, channel, true, false);
        }
        handler.SetIndex(&index);
        handler.SetMaxDuration(10);
    }
    void select(std::initializer_list<const char *> nights)
    {
        ASSERT_TRUE(handler.ReadData());
        for (const char *night : nights)
            for (const auto &[key, data] : handler.GetNights().at(night))
                handler.SetSelected(night, key, true);
    }
};

} // namespace

TEST_F(RecordingPeriods, AreListedByNights)
{
    record({{"190315", "230000", 1.5}, {"190316", "110000", 0.5}, {"190316", "130000", 2, false}});
    ASSERT_TRUE(handler.ReadData());
    ASSERT_EQ(handler.GetNights().size(), 2u);
    const auto &night = handler.GetNights().at("20190315");
    EXPECT_EQ(night.size(), 2u) << "a morning belongs to the night before";
    EXPECT_TRUE(COxyAnalysisPeriodsDataHandler::nightLabel("20190315", night)
                    .startsWith("From 15/03/2019 - 12:00 to 16/03/2019 - 11:59"));
    EXPECT_EQ(night.begin()->second.columns(),
              (std::vector<QString>{"15/03/2019 - 23:00", "16/03/2019 - 00:30", "", "01:30"}));
    EXPECT_FALSE(handler.GetNights().at("20190316").begin()->second.hasData);
}

TEST_F(RecordingPeriods, OfAnImpossibleDurationHaveNoData)
{
    record({{"190315", "230000", std::numeric_limits<double>::infinity()}, {"190315", "233000", 1e12}});
    select({"20190315"});
    for (const auto &[key, period] : handler.GetNights().at("20190315")) {
        EXPECT_FALSE(period.hasData);
        EXPECT_EQ(period.columns().back(), "00:00");
    }
    EXPECT_EQ(handler.Checkresult(), COxyAnalysisPeriodsDataHandler::DHRES_EMPTY);
}

TEST_F(RecordingPeriods, ChecksTheChoice)
{
    record({{"190301", "220000", 100},
            {"190302", "220000", 100},
            {"190303", "220000", 100},
            {"190304", "220000", 0}});
    handler.SetPeriods({{"190302", "220000", true}, {"190303", "220000", false}});
    const struct {
        std::initializer_list<const char *> nights;
        unsigned result;
    } cases[] = {{{}, handler.DHRES_EMPTY},
                 {{"20190304"}, handler.DHRES_EMPTY},
                 {{"20190302"}, handler.DHRES_UNCHANGED},
                 {{"20190302", "20190303"}, handler.DHRES_OK},
                 {{"20190301", "20190303"}, handler.DHRES_CONTIGUITY},
                 {{"20190301", "20190302", "20190303"}, handler.DHRES_DURATION}};
    for (const auto &[nights, result] : cases) {
        select(nights);
        EXPECT_EQ(handler.Checkresult(), result) << nights.size();
    }
}

TEST_F(RecordingPeriods, StepsFromNightToNight)
{
    record({{"190301", "220000", 8},
            {"190302", "220000", 8, false},
            {"190305", "220000", 8},
            {"190306", "020000", 1}});
    handler.SetPeriods({{"190301", "220000", true}});
    QString night;
    ASSERT_TRUE(handler.SelectNextPeriod(night));
    EXPECT_EQ(night, "20190305") << "the night without data is passed over";
    EXPECT_EQ(handler.GetResults(false).size(), 2u);
    EXPECT_FALSE(handler.SelectPreviousPeriod(night));
    std::vector<CSLDataPatientAnalysisPeriod> chosen;
    EXPECT_TRUE(handler.SelectPeriod("20190301", chosen));
    EXPECT_EQ(chosen, (std::vector<CSLDataPatientAnalysisPeriod>{{"190301", "220000", true}}));
    EXPECT_FALSE(handler.SelectPeriod("20200101", chosen));
}

TEST_F(RecordingPeriods, WarnsOfPeriodsOutsideTheAnalysis)
{
    record({{"190305", "110000", 8}, {"190320", "220000", 8, false}}); // the latter is not offered
    ASSERT_TRUE(handler.ReadData());
    EXPECT_EQ(handler.filterWarning(), "");
    handler.SetFilterBounds({2019, 3, 4, 0, 0, 0}, {2019, 3, 4, 0, 0, 0});
    EXPECT_EQ(handler.filterWarning(), "");
    handler.SetFilterBounds({2019, 3, 5, 0, 0, 0}, {2019, 3, 6, 0, 0, 0});
    EXPECT_TRUE(handler.filterWarning().contains("(from 05/03/2019 - 12:00 to 07/03/2019 - 11:59)"));
}
