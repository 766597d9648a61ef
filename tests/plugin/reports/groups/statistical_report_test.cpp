#include "common/graphs/charts/graph.h"
#include "gearbase/analysis/pages/report_writer.h"
#include "plugin/reports/groups/statistical_report.h"
#include "tests/plugin/reports/figures/analysed_week.h"
#include "tests/support/recording_canvas.h"

#include <QRegularExpression>

namespace
{

class StatisticalReport : public AnalysedWeek
{
protected:
    void write(const PeriodAnalysis &analysis)
    {
        UpdateStatisticalReport(m_writer, analysis);
        const auto &lines = m_writer.GetSynthesisReportSummary();
        m_summary = QStringList(lines.begin(), lines.end());
        RecordingCanvas canvas;
        m_content.Draw(canvas, 1000);
        const auto texts = canvas.texts();
        m_drawn = QStringList(texts.begin(), texts.end());
    }
    /// The summary from that line on.
    std::string summaryFrom(const QString &line) const
    {
        return m_summary.mid(m_summary.indexOf(line)).join('\n').toStdString();
    }
    /// The values of the main elements, which are drawn but not summed up.
    std::string mainElements(int rows) const
    {
        const qsizetype title = m_drawn.indexOf(QRegularExpression("Main Elements.*"));
        QStringList values;
        for (const QString &cell : m_drawn.mid(title + 1))
            if (cell.contains(QRegularExpression("^(\\d|--)")) && values.size() < rows)
                values << cell;
        return values.join('|').toStdString();
    }
    /// The height of a curve in a class.
    double valueOf(std::size_t graph, std::size_t curve, int x) const
    {
        for (const CCurveItem &item : m_writer.graphs().at(graph)->chartData().curves.all().at(curve).items())
            if (item.GetX() == x)
                return std::round(item.GetY() * 100) / 100;
        return -1;
    }

    ReportContent m_content;
    ReportWriter m_writer{m_content};
    QStringList m_summary, m_drawn;
};

TEST_F(StatisticalReport, OfAnAutoDevice)
{
    write(*analyse());
    EXPECT_EQ(m_summary.mid(0, 5).join('\n').toStdString(),
              "Analysis period  7 Selected day (s) / 7 days  01/06/2022 - 07/06/2022\n \n"
              "Latest settings for the period\nStart date : 07/06/2022 - 14:01\nMode : A-PAP");
    EXPECT_EQ(mainElements(5), "5.8 evts/h|1 h 42 / 1 h 34|10.0 cmH2O|30 l/min|8.3% (20 min/d)");
    EXPECT_EQ(summaryFrom("Compliance information"),
              "Compliance information\n"
              "Usage duration (h/d) / Period : 1 h 42\nTotal usage time / Period : 12 h 00\n"
              "Usage duration< limit leak (h/d) : 1 h 34\nDays of usage : 3 (43%)\n"
              "Time in ramp (h/d) : 0 h 02\nUsage duration (h/d) / Days of usage : 4 h 00\n"
              "Mask disconnected : 0 h 10\nDays without utilization : 4 (57%)\n"
              "Total number of sessions ON/OFF : 5 (1.7/day)\nDays of usage >= 4 h/d : 2 (29 %)\n"
              "Max usage duration (h/d) : 5 h 30\nDays of usage < 4 h/d : 1 (14 %)\n \n"
              "Unintentional leaks\n"
              "L.90% : 30 l/min\nAver. : 27 l/min\nMin. : 6 l/min\nMax. : 90 l/min\n"
              "% of time over the limit leak : 8.3%\n \n"
              "Detected events index\n"
              "AHI total (OBS AHI + CNT AHI) : 5.8 evts/h\nAHI over limit leak : 1.6 evts/h\n"
              "OBS AH : 3.8 evts/h\nCNT AH : 1.9 evts/h\n"
              "OBS Apnoeas : 1.7 evts/h\nCNT Apnoeas : 0.8 evts/h\n"
              "OBS Hypopnoeas : 2.2 evts/h\nCNT Hypopnoeas : 1.2 evts/h\n"
              "Snorings : 2.6 evts/h\nAverage duration of apnoea : 16 s\n"
              "FL Runs : 1.4 evts/h\nAverage duration of hypopnoea : 15 s\n \n"
              "Pressure\nP.90% : 10.0 cmH2O\nAver. : 8.6 cmH2O\nMin. : 4.0 cmH2O\nMax. : 12.0 cmH2O\n ");

    ASSERT_EQ(m_writer.graphs().size(), 3U);
    EXPECT_EQ(valueOf(0, 0, 10), 90);   // the leak at 10 cmH2O
    EXPECT_EQ(valueOf(0, 1, 10), 75);   // its limit
    EXPECT_EQ(valueOf(0, 1, 11), -1);   // never reached
    EXPECT_EQ(valueOf(1, 0, 8), 37.5);  // 270 of 720 minutes
    EXPECT_EQ(valueOf(2, 0, 8), 0.9);   // 11 obstructive apnoeas in the 730 minutes that the device ran
    EXPECT_EQ(valueOf(2, 1, 10), 1.56); // 19 obstructive hypopnoeas
    EXPECT_EQ(valueOf(2, 2, 12), 0.33); // 4 central apnoeas
    EXPECT_EQ(valueOf(2, 3, 9), 0.99);  // 12 central hypopnoeas
    EXPECT_EQ(valueOf(2, 4, 8), 2.55);  // 31 snores
    EXPECT_EQ(valueOf(2, 5, 8), 1.4);   // 17 runs
}

TEST_F(StatisticalReport, FollowsThePatientsThresholdsAndTheDevicesUnit)
{
    const auto analysis = analyse();
    analysis->data().currentSettings().SetPressureUnit(CPAP_PRESSURE_UNIT::HPa);
    AnalyzeParameters parameters = analysis->parameters();
    parameters.setObsHours(5); // the first night's device ran that long, but its mask was off for a while
    parameters.setPercentOfTimeAtPr(95);
    parameters.setPercentOfTimeAtLk(50);
    parameters.setDispAllEvents(0);
    analysis->setParameters(parameters);
    write(*analysis);
    for (const char *line : {"Days of usage >= 5 h/d : 1 (14 %)", "Days of usage < 5 h/d : 2 (29 %)",
                             "P.95% : 11.8 hPA", "L.50% : 24 l/min"})
        EXPECT_TRUE(m_summary.contains(line)) << line << '\n' << summaryFrom(" ");
    EXPECT_EQ(m_writer.graphs().at(2)->chartData().curves.all().size(), 4U);
}

TEST_F(StatisticalReport, HypopnoeasCountInTheRampAndOverTheTimeWithTheMaskOn)
{
    std::vector<TherapyMinute> night(20, {.inRamp = true});
    night.resize(60);
    night.resize(90, {.maskOn = false});
    night[0] = {.centralHypopnoeas = 1, .hypopnoeaSeconds = 30, .inRamp = true};
    night[30] = {.leak = 150, .obstructiveHypopnoeas = 2, .hypopnoeaSeconds = 24};
    const std::tuple<DeviceType, bool, const char *> cases[] = {
        {DeviceType::Auto2700, false, "AHI over limit leak : 2.0 evts/h"},
        {DeviceType::Auto2700, false, "Average duration of hypopnoea : 18 s"},
        {DeviceType::Auto2700, true, "Average duration of hypopnoea : 12 s"},
        {DeviceType::Bilevel2710, false, "Percentage time in hypopnea : 1.50 %"},
        {DeviceType::Bilevel2710, true, "Percentage time in hypopnea : 1.00 %"}};
    for (const auto &[type, withoutRamp, line] : cases) {
        DeviceDescription device = smallWeek(type);
        device.sessions = {{{2022, 6, 1, 22, 0, 0}, night}};
        const auto analysis = analyse(device);
        exclude(*analysis, {.ramp = withoutRamp});
        write(*analysis);
        EXPECT_TRUE(m_summary.contains(line)) << line << '\n' << summaryFrom(" ");
    }
}

TEST_F(StatisticalReport, OfABilevelDevice)
{
    write(*analyse(DeviceType::Bilevel2720));
    EXPECT_EQ(mainElements(7), "1 h 42 / 1 h 34|510 ml|17 bpm|76 %|30 l/min|8.3% (20 min/d)|5.8 evts/h");
    EXPECT_EQ(
        summaryFrom("Frequency"),
        "Frequency\nAverage respiratory rate : 17 bpm\n"
        "Min. respiratory rate : 12 bpm\nMax. respiratory rate : 20 bpm\n \n"
        "Unintentional leaks\nL.90% : 30 l/min\nAver. : 27 l/min\nMin. : 6 l/min\nMax. : 90 l/min\n \n"
        "Spontaneous cycles\nAvg. percentage spontaneous cycles : 76 %\n"
        "Min. percentage spontaneous cycles : 50 %\nMax. percentage spontaneous cycles : 100 %\n \n"
        "Volume\nAvg. tidal volume : 510 ml\nMin. tidal volume : 400 ml\nMax. tidal volume : 600 ml\n \n"
        "Detected events index\nAHI (evts/h) : 5.8 evts/h\n"
        "Average duration of apnoea : 16.48 s\nAverage duration of hypopnoea : 15.25 s\n"
        "Percentage time in apnea : 1.11 %\nPercentage time in hypopnea : 1.41 %\n \n ");
    ASSERT_EQ(m_writer.graphs().size(), 2U);
    EXPECT_EQ(valueOf(0, 0, 15), 37.5);
    EXPECT_EQ(valueOf(1, 0, 16), 520);

    write(*analyse(DeviceType::Bilevel2710));
    EXPECT_EQ(mainElements(6), "1 h 42 / 1 h 34|510 ml|17 bpm|30 l/min|8.3% (20 min/d)|5.8 evts/h");
    EXPECT_FALSE(m_summary.contains("Spontaneous cycles"));
}

TEST_F(StatisticalReport, UnderEachExclusion)
{
    const struct {
        DeviceType type;
        Exclusions exclusions;
        QStringList lines;
        QString absent = {};
    } cases[] = {
        {DeviceType::Auto2700,
         {.ramp = true}, // 66 events in 700 minutes
         {"Detected events index(excluding ramp)", "AHI total (OBS AHI + CNT AHI) : 5.7 evts/h",
          "Average duration of apnoea : 17 s", "% of time over the limit leak : 8.6%", "Min. : 12 l/min",
          "Aver. : 8.7 cmH2O", "Min. : 6.0 cmH2O", "Total usage time / Period : 12 h 00"}},
        {DeviceType::Auto2700,
         {.overLimitLeak = true}, // 50 in 660
         {"Detected events index (excluding over limit leak)", "AHI total (OBS AHI + CNT AHI) : 4.5 evts/h",
          "AHI over limit leak : --", "% of time over the limit leak : --", "L.90% : 24 l/min",
          "Aver. : 21 l/min", "Max. : 30 l/min", "P.90% : 9.0 cmH2O", "Aver. : 8.5 cmH2O"}},
        {DeviceType::Auto2700,
         {.ramp = true, .overLimitLeak = true}, // 47 in 640
         {"Detected events index(excluding ramp and over limit leak)",
          "AHI total (OBS AHI + CNT AHI) : 4.4 evts/h"}},
        {DeviceType::Auto2700,
         {.centralApnoeas = true},
         {"AHI total (OBS AHI + CNT HI) : 5.0 evts/h", "CNT Hypopnoeas : 1.2 evts/h"},
         "CNT A"},
        {DeviceType::Auto2700,
         {.centralHypopnoeas = true},
         {"AHI total (OBS AHI + CNT AI) : 4.6 evts/h", "CNT Apnoeas : 0.8 evts/h"},
         "CNT H"},
        {DeviceType::Auto2730,
         {.centralApnoeas = true, .centralHypopnoeas = true},
         {"AHI total (OBS AHI) : 3.8 evts/h"},
         "CNT"},
        {DeviceType::Bilevel2720,
         {.ramp = true, .centralApnoeas = true}, // 448 and 610 seconds of 42000; central events always count
         {"AHI (evts/h) : 5.7 evts/h", "Average duration of apnoea : 17.23 s",
          "Percentage time in apnea : 1.07 %", "Percentage time in hypopnea : 1.45 %",
          "Min. respiratory rate : 14 bpm", "Min. tidal volume : 450 ml"}},
        {DeviceType::Bilevel2720,
         {.overLimitLeak = true},
         {"AHI (evts/h) : 4.5 evts/h", "Max. respiratory rate : 18 bpm", "Max. tidal volume : 550 ml"}}};
    for (const auto &[type, exclusions, lines, absent] : cases) {
        const auto analysis = analyse(type);
        exclude(*analysis, exclusions);
        write(*analysis);
        for (const QString &line : lines)
            EXPECT_TRUE(m_summary.contains(line)) << line.toStdString() << '\n' << summaryFrom(" ");
        for (const QString &drawn : m_drawn)
            EXPECT_TRUE(absent.isEmpty() || !drawn.startsWith(absent)) << drawn.toStdString();
    }
}

TEST_F(StatisticalReport, TheIndexOverTheLimitLeakIsAPartOfTheIndex)
{
    std::vector<TherapyMinute> night(60, {.leak = 150, .inRamp = true});
    night.resize(120, {.leak = 150});
    night[0].obstructiveApnoeas = 2;
    night[60].obstructiveApnoeas = 1;
    night[61].centralApnoeas = 2;
    DeviceDescription device = smallWeek(DeviceType::Auto2700);
    device.sessions = {{{2022, 6, 1, 22, 0, 0}, night}};
    const auto analysis = analyse(device);
    const std::pair<Exclusions, const char *> cases[] = {
        {{}, "2.5 evts/h"}, {{.centralApnoeas = true}, "1.5 evts/h"}, {{.ramp = true}, "3.0 evts/h"}};
    for (const auto &[exclusions, index] : cases) {
        exclude(*analysis, exclusions);
        write(*analysis);
        EXPECT_TRUE(m_summary.contains("AHI total (" + analysis->GetIAHTypeString() + ") : " + index))
            << index << summaryFrom("Detected events index");
        EXPECT_TRUE(m_summary.contains("AHI over limit leak : " + QString(index)))
            << index << summaryFrom("Detected events index");
    }
}

TEST_F(StatisticalReport, ANightWithoutTheMaskIsNoDayOfUsage)
{
    DeviceDescription device = smallWeek(DeviceType::Auto2700);
    device.sessions.push_back({{2022, 6, 4, 22, 0, 0}, std::vector<TherapyMinute>(90, {.maskOn = false})});
    const auto analysis = analyse(device);
    write(*analysis);
    for (const char *line : {"Days of usage : 3 (43%)", "Days without utilization : 4 (57%)",
                             "Usage duration (h/d) / Days of usage : 4 h 00", "Mask disconnected : 1 h 40"})
        EXPECT_TRUE(m_summary.contains(line)) << line << '\n' << summaryFrom("Compliance information");
    analysis->select(daysOfJune({4}));
    write(*analysis);
    for (const char *line :
         {"Days of usage : 0 (0%)", "Total number of sessions ON/OFF : 1 (--)", "Mask disconnected : 1 h 30"})
        EXPECT_TRUE(m_summary.contains(line)) << line << '\n' << summaryFrom("Compliance information");
}

TEST_F(StatisticalReport, ShareAndMinutesOverTheLimitLeakLeaveOutTheSameRamp)
{
    std::vector<TherapyMinute> night;
    const auto add = [&night](std::size_t minutes, int leak, bool inRamp, int apnoeas) {
        night.insert(night.end(), minutes, {.pressure = 80, .leak = leak});
        for (TherapyMinute &minute : std::span(night).last(minutes)) {
            minute.inRamp = inRamp;
            minute.obstructiveApnoeas = apnoeas-- > 0;
        }
    };
    add(10, 150, true, 2);
    add(12, 20, true, 1);
    add(20, 150, false, 3);
    add(90, 20, false, 6);
    const struct {
        Exclusions exclusions;
        QString index, overLimit;
    } cases[] = {{{}, "5.5 evts/h", "22.7% (30 min/d)"},             // of 132 minutes
                 {{.ramp = true}, "4.9 evts/h", "18.2% (20 min/d)"}, // of 110
                 {{.overLimitLeak = true}, "4.1 evts/h", {}},
                 {{.ramp = true, .overLimitLeak = true}, "4.0 evts/h", {}}};
    for (const DeviceType type : {DeviceType::Auto2700, DeviceType::Bilevel2720}) {
        DeviceDescription device = smallWeek(type);
        device.sessions = {{{2022, 6, 1, 22, 0, 0}, night}};
        const auto analysis = analyse(device);
        for (const auto &[exclusions, index, overLimit] : cases) {
            exclude(*analysis, exclusions);
            write(*analysis);
            EXPECT_TRUE(m_drawn.contains(index)) << index.toStdString();
            EXPECT_EQ(m_drawn.filter("min/d").join(' ').toStdString(), overLimit.toStdString());
        }
    }
}

TEST_F(StatisticalReport, WithoutAMinuteOnlyUsageAndDaysAreLeft)
{
    for (const DeviceType type : {DeviceType::Auto2700, DeviceType::Bilevel2720}) {
        DeviceDescription device = smallWeek(type);
        device.sessions = {device.sessions.at(1)}; // the hour over the limit leak
        const auto analysis = analyse(device);
        exclude(*analysis, {.overLimitLeak = true});
        write(*analysis);
        EXPECT_EQ(m_summary.front(), "Analysis period 02/06/2022 (1 day)");
        EXPECT_TRUE(m_summary.contains("Total usage time / Period : 1 h 00"));
        EXPECT_EQ(mainElements(4),
                  type == DeviceType::Auto2700 ? "--|1 h 00 / 0 h 00|--|--" : "1 h 00 / 0 h 00|--|--|--");
        for (const QString &line : m_summary.mid(m_summary.indexOf("Days of usage < 4 h/d : 1 (100 %)") + 1))
            EXPECT_FALSE(line.contains(QRegularExpression(": -?\\d"))) << line.toStdString();
        EXPECT_TRUE(m_writer.graphs().empty());
    }
}

TEST_F(StatisticalReport, ApnoeasOfTheRampAloneHaveTheirShareOfTheTime)
{
    DeviceDescription device = smallWeek(DeviceType::Bilevel2710);
    device.sessions.resize(1);
    device.sessions[0].minutes.resize(20);
    write(*analyse(device));
    EXPECT_TRUE(m_summary.contains("Percentage time in apnea : 2.50 %")); // 30 seconds of 1200
    EXPECT_TRUE(m_summary.contains("Average duration of hypopnoea : 0 s"));
}

TEST_F(StatisticalReport, SettingsChangedInTheLastSessionHaveTheirOwnDate)
{
    for (const DeviceType type : {DeviceType::Auto2700, DeviceType::Bilevel2720})
        for (const auto &[pressure, date] :
             {std::pair{70, "01/06/2022 - 22:00"}, {95, "02/06/2022 - 23:21"}}) {
            DeviceDescription device = smallWeek(type);
            device.sessions.resize(2);
            device.sessions[1].minutes[20].settingsChanged = true;
            device.sessions[1].settings->pressure = pressure; // before the change, or after it
            device.formerSettings.resize(1);
            write(*analyse(device));
            EXPECT_TRUE(m_summary.contains(QString("Start date : ") + date))
                << summaryFrom("Latest settings for the period");
        }
}

TEST_F(StatisticalReport, SaysWhyThereIsNothing)
{
    const auto analysis = analyse();
    analysis->select(daysOfJune({1, 4}));
    write(*analysis);
    EXPECT_EQ(m_summary.mid(0, 4).join('\n').toStdString(),
              "Analysis period  2 Selected day (s) / 4 days  01/06/2022 - 04/06/2022\n \n"
              "Latest settings for the period\nMode : A-PAP")
        << "of the last night that was used";
    EXPECT_TRUE(m_summary.contains("Usage duration (h/d) / Period : 2 h 25"));

    analysis->select(daysOfJune({4}));
    write(*analysis);
    EXPECT_EQ(m_summary, QStringList({"Analysis period 04/06/2022 (1 day)", " ", "No data available", " "}));

    analysis->select(Days());
    write(*analysis);
    EXPECT_EQ(m_drawn, QStringList({"Statistical Report", "Please select a period to analyse"}));

    write(*analyse(DeviceDescription()));
    EXPECT_EQ(m_drawn, QStringList({"Statistical Report", "No data available"}));
}

} // namespace
