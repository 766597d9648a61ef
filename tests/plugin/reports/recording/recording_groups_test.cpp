#include "plugin/reports/recording/recording_groups.h"
#include "tests/plugin/reports/groups/written_report.h"
#include "tests/plugin/reports/recording/drawn_night.h"

#include <gtest/gtest.h>

namespace
{

constexpr auto autoDevice = DeviceType::Auto2700, bilevelDevice = DeviceType::Bilevel2720;

struct ReportedNight : DrawnNight {
    using DrawnNight::DrawnNight;
    WrittenReport device, cordix;

    void update() { UpdateReportContent(device.writer, cordix.writer, *analysis); }
};

} // namespace

TEST(RecordingGroups, StandInTheirOrder)
{
    struct Case {
        DeviceType type;
        bool isPolygraphy;
        QString without;
        std::string device, cordix; // a star: with a graph
    };
    const std::string polygraphy =
                          "CORDIX Report|Synthesis|Conclusion|Analyst Doctor||Recording|Respiratory events|"
                          "Respiratory events versus body position|",
                      oximetry =
                          "HD data report|Patient|Notes|Recording|Last settings 28/12/2024|Main Elements|",
                      ventilation = "Respiratory Rate*|Unintentional leaks*|Spontaneous cycles|"
                                    "Estimated tidal volume*|Respiratory events|Settings";
    const Case cases[] = {
        {autoDevice, false, "",
         oximetry + "SpO2|Respiratory events*|Heart rate|Pressure*|Unintentional leaks*|Settings",
         "CORDIX Report"},
        {autoDevice, false, "PRE",
         oximetry + "SpO2|Respiratory events|Heart rate|Pressure|Unintentional leaks|Settings",
         "CORDIX Report"},
        {autoDevice, false, "SPO", oximetry + "Respiratory events*|Pressure*|Unintentional leaks*|Settings",
         "CORDIX Report"},
        {bilevelDevice, false, "", oximetry + "SpO2|" + ventilation, "CORDIX Report"},
        {autoDevice, true, "",
         "Nuvo Results|Patient|Respiratory events*|Pressure*|Unintentional leaks*|Settings",
         polygraphy + "Respiratory events index versus Pressure|SpO2|Heart rate"},
        {bilevelDevice, true, "", "Nuvo Results|Patient|Last settings 28/12/2024|" + ventilation,
         polygraphy + "Asynchrony events*|SpO2|Heart rate"}};
    for (const Case &c : cases) {
        ReportedNight night(c.type, c.isPolygraphy, c.without);
        night.data->currentSettings().SetDate({2024, 12, 28, 9, 0, 0});
        night.update();
        night.update();
        EXPECT_EQ(night.device.titles(), c.device);
        EXPECT_EQ(night.cordix.titles(), c.cordix);
    }
}

TEST(RecordingGroups, LastSettingsOfJoinedReadingsHaveTheDateOfTheirOwn)
{
    ReportedNight night(autoDevice, false);
    night.data->SetDateTimeDownload({2024, 3, 12, 9, 0, 0}); // of a card that was written earlier
    night.data->currentSettings().SetDate({2024, 3, 10, 9, 0, 0});
    night.update();
    EXPECT_NE(night.device.titles().find("|Last settings 10/03/2024|"), std::string::npos);
}

TEST(RecordingGroups, OximetryOfAnAutoDevice)
{
    ReportedNight night(autoDevice, false);
    night.update();
    const WrittenReport &report = night.device;
    EXPECT_EQ(report.rows("Recording"),
              "Start|05/03/2024 22:30:00\nEnd|05/03/2024 23:10:00\nDuration|00:40:00\n"
              "Excluded time|00:10:00\nAnalysis duration|00:30:00");
    EXPECT_EQ(report.rows("Main Elements"), "AHI total|22.0 evts/h\nAnalysis duration|00:30:00 ( 30 min.)\n"
                                            "P.90%|20.0 cmH2O\nL.90%|42 l/min\nODI|30.0 evts/h");
    EXPECT_EQ(report.rows("SpO2"), "Aver.|94 %\nMin.|85 %\n%time < 90%|10.7 % (3.0 min)\n"
                                   "ODI (3%)|30.0 evts/h (14)\nLongest desaturation|65 s");
    EXPECT_EQ(report.rows("Heart rate"), "Aver.|70 bpm\nMin.|60 bpm\nMax.|275 bpm");
    EXPECT_EQ(report.rows("Pressure"), "P.90%|20.0 cmH2O\nAver.|9.4 cmH2O\nMin.|4.4 cmH2O\nMax.|20.0 cmH2O");
    EXPECT_EQ(
        report.rows("Unintentional leaks"),
        "L.90%|42 l/min\nAver.|14 l/min\nMin.|6 l/min\nMax.|42 l/min\n% of time over\nthe limit leak|13.3 %");
    EXPECT_EQ(report.rows("Respiratory events"), R"(|Index (evts/h)|Number
AHI|22.0 evts/h
OBS AH|16.0|8
CNT AH|6.0|3
|||Min dur.|Max dur.|Average dur.
OBS Apnoeas|10.0|5|10.0|24.0|14.0
OBS Hypopnoeas|6.0|3|15.0|17.0|16.0
CNT Apnoeas|4.0|2|30.0|31.0|30.5
CNT Hypopnoeas|2.0|1|18.0|18.0|18.0
SNG|12.0|6
FL Runs|14.0|7)");
    EXPECT_EQ(report.graph("Respiratory events"), "4:8.0 10:2.0|20:6.0|10:4.0||4:12.0|10:14.0");
    EXPECT_EQ(report.graph("Pressure"), "4:34.5 10:51.7 20:13.8");
    EXPECT_EQ(report.graph("Unintentional leaks"), "4:6.0 10:12.0 20:39.0");

    for (const auto &[apnoeas, hypopnoeas, index, centralRows] :
         {std::tuple{1U, 0U, "18.0", 1}, {0U, 1U, "20.0", 1}, {1U, 1U, "16.0", 0}}) {
        night.patient->GetAP().setDispWO_ApneaCNT(apnoeas);
        night.patient->GetAP().setDispWO_HypnoneaCNT(hypopnoeas);
        night.analysis->applyThresholds();
        night.update();
        EXPECT_TRUE(report.rows("Main Elements").starts_with(std::string("AHI total|") + index));
        EXPECT_EQ(QString::fromStdString(report.rows("Respiratory events")).count("CNT"), centralRows);
        EXPECT_EQ(QString::fromStdString(report.rows("Respiratory events")).count("\nAHI|"), centralRows);
    }
}

TEST(RecordingGroups, FollowThePatientsThresholds)
{
    ReportedNight night;
    AnalyzeParameters &thresholds = night.patient->GetAP();
    thresholds.setPercentOfTimeAtPr(50);
    thresholds.setPercentOfTimeAtLk(30);
    thresholds.setDispWO_ApneaCNT(1);
    for (const auto &[withoutRamp, title, index] : {std::tuple{0U, "(including ramp)", "AHI total"},
                                                    {1U, "(excluding ramp)", "AHI total (w/o ramp)"}}) {
        thresholds.setExcludeEvtInRamp(withoutRamp);
        night.analysis->applyThresholds();
        night.update();
        EXPECT_TRUE(night.device.content.reportData().groups.at(1).title.contains(title)) << title;
        const std::string synthesis = night.cordix.rows("Synthesis");
        EXPECT_TRUE(synthesis.ends_with(index + std::string(R"(|18.0 evts/h
P.50%|10.0 cmH2O|Average pressure|9.4 cmH2O
L.30%|6 l/min|Average unintentional leak|14 l/min
AHI total: OBS AHI + CNT HI)")))
            << synthesis;
    }
    thresholds.SetOxyAnalyzeParameters({.saturationZoneOn = 1, .saturationZone = 80});
    night.analysis->applyThresholds();
    night.update();
    for (const char *group : {"Synthesis", "SpO2"})
        EXPECT_NE(night.cordix.rows(group).find("Automatic invalid Zones: SpO2 < 80 %"), std::string::npos);
}

TEST(RecordingGroups, TheOuterColumnsByPressureHoldAllThatLiesBeyond)
{
    ReportedNight night;
    night.redraw("PRE", {{60, 180, 30}, {1680, 1740, 210}}); // under 11 apnoeas and 9 hypopnoeas
    night.add(1, EventClass::Apnoea, EventSubClass::Obstructive, EventOrigin::Manual, 300, 10);
    night.add(1, EventClass::Hypopnoea, EventSubClass::Obstructive, EventOrigin::Manual, 1600, 10);
    night.update();
    const std::string rows = night.cordix.rows("Respiratory events index versus Pressure");
    EXPECT_NE(rows.find("OBS APN|24.0|"), std::string::npos) << rows;
    EXPECT_NE(rows.find("|20.0\nCNT APN"), std::string::npos) << rows;
}

TEST(RecordingGroups, PolygraphyOfAnAutoDevice)
{
    ReportedNight night;
    night.patient->SetOxyNotes(CSLDataPatientInfo::BuildOXY_CDXnotes("night", "one\r\ntwo\nthree", "Dr Roy"));
    night.update();
    const WrittenReport &report = night.cordix;
    EXPECT_EQ(report.rows("Conclusion"), "one\ntwo\nthree");
    EXPECT_EQ(report.rows("Analyst Doctor"), "Dr Roy");
    EXPECT_EQ(report.rows("Synthesis"),
              R"(CORDIX Polygraphy|05/03/2024 22:30:00|Analysis duration|00:30:00 ( 30 min.)
AHI total|72.0 evts/h (36)|on back AHI|68.0 evts/h (17)
OBS AHI|42.0 evts/h (21)|CNT AHI|16.0 evts/h (8)
ODI (3%)|30.0 evts/h (14)|%time < 90%|10.7 % (3.0 min)
SPO2 Aver.|94 %|SPO2 Min.|85 %
Unqualified Apnea and Hypopnea are included in the total AHI.
Nuvo Data
AHI total|22.0 evts/h
P.90%|20.0 cmH2O|Average pressure|9.4 cmH2O
L.90%|42 l/min|Average unintentional leak|14 l/min
AHI total: OBS AHI + CNT AHI)");
    EXPECT_EQ(report.rows("Respiratory events"), R"(Index (evts/h)||obstructive|mixed|central|Not|total
|||||qualified
Apnoeas||22.0 (11)|2.0 (1)|4.0 (2)|6.0 (3)|34.0 (17)
|with desat|4.0 (2)|2.0 (1)|0.0 (0)|0.0 (0)|6.0 (3)
Hypopnoeas||18.0 (9)||12.0 (6)|8.0 (4)|38.0 (19)
|with desat|8.0 (4)||10.0 (5)|0.0 (0)|18.0 (9)
AHI total||42.0 (21)||16.0 (8)|14.0 (7)|72.0 (36)
|with desat|12.0 (6)||10.0 (5)|0.0 (0)|24.0 (12)
index= # events/analyze duration, desaturation criteria = 3%)");
    // 15 minutes on the back, 6 left, 3 right, 2 on the stomach
    EXPECT_EQ(report.rows("Respiratory events versus body position"),
              R"x(Index (evts/h)|Back|not on back|Left|Right|Stomach|Up
%Analysis duration|50.00%|36.67%|20.00%|10.00%|6.67%|0.00%
OBS AH|44.0 (11)|5.5 (1)|10.0 (1)|0.0 (0)|0.0 (0)|--
CNT AH|24.0 (6)|10.9 (2)|0.0 (0)|40.0 (2)|0.0 (0)|--
Not Q AH|0.0 (0)|38.2 (7)|40.0 (4)|0.0 (0)|90.0 (3)|--
Tot AHI|68.0 (17)|54.5 (10)|50.0 (5)|40.0 (2)|90.0 (3)|--
index= # events/duration passed on body position (OBS AH = OBS APN + MXD APN + OBS HYP))x");
    EXPECT_EQ(QString::fromStdString(report.rows("Respiratory events index versus Pressure"))
                  .replace("|0.0", "|")
                  .toStdString(),
              R"(P.cmH2O|<=4|5|6|7|8|9|10|11|12|13|14|15|16|17|18|19|>=20
OBS APN|22.0||||||||||||||||
MXD APN|||||||2.0||||||||||
OBS HYP|||||||||||||||||18.0
CNT APN|||||||4.0||||||||||
CNT HYP|||||||12.0||||||||||
Not Q APN|||||||6.0||||||||||
Not Q HYP|||||||8.0||||||||||)");

    night.data->GetChannelMgr().GetChannel("PRE")->GetDataSignal().assign(12000, 50);
    night.data->restoreEvents(CKestoBaseData::ScoredEvents()); // as if nobody had scored it
    night.update();
    EXPECT_NE(
        report.rows("Synthesis").find("AHI total|--|on back AHI|--\nOBS AHI|--|CNT AHI|--\nODI (3%)|--|"),
        std::string::npos);
    EXPECT_NE(report.rows("Respiratory events").find("Apnoeas||--|"), std::string::npos);
    EXPECT_TRUE(report.rows("Respiratory events index versus Pressure").ends_with("Not Q HYP||--"));
}

TEST(RecordingGroups, OfABilevelDevice)
{
    ReportedNight oximetry(bilevelDevice, false);
    oximetry.patient->GetAP().setDispWO_ApneaCNT(1); // for an automatic device, which he had before
    oximetry.analysis->applyThresholds();
    oximetry.update();
    EXPECT_EQ(oximetry.device.rows("Main Elements"),
              R"(Usage duration (h/d) / Usage duration< limit leak (h/d)|00:30:00 / 00:21:40
Average estimated tidal volume|500 ml
Average respiratory rate|19 bpm
Percent of spontaneous cycles|67%
L.90%|42 l/min
% of time over the limit leak|13.3%
AHI total|22.0 evts/h)");
    EXPECT_EQ(oximetry.device.rows("Respiratory events"), "AHI|22.0 evts/h (11)");
    EXPECT_TRUE(oximetry.device.rows("SpO2").ends_with("ODI|--\nLongest desaturation|--"));
    EXPECT_EQ(oximetry.device.rows("Estimated tidal volume"), "Aver.|500 ml\nMin.|400 ml\nMax.|600 ml");
    EXPECT_EQ(oximetry.device.rows("Respiratory Rate"),
              "Average respiratory rate|19 bpm\nMin. respiratory rate|15 bpm\nMax. respiratory rate|>30 bpm");
    EXPECT_EQ(oximetry.device.graph("Respiratory Rate"), "15:31.0 20:65.5 29:3.4");
    EXPECT_EQ(oximetry.device.graph("Estimated tidal volume"), "15:400.0 20:555.6 31:500.0");
    for (const auto &[sample, highest] : {std::pair{155, "|30 bpm"}, {156, "|>30 bpm"}}) { // 30.4 and 30.6
        oximetry.redraw("R_R", {{1740, 1800, sample}});
        oximetry.update();
        EXPECT_TRUE(oximetry.device.rows("Respiratory Rate").ends_with(highest)) << sample;
    }

    ReportedNight night(bilevelDevice);
    night.add(1, EventClass::Asynchrony, EventSubClass::None, EventOrigin::Manual, 0, 3725);
    night.update();
    EXPECT_EQ(night.cordix.rows("Asynchrony events"),
              "Asynchrony index|8.0 evts/h\nLongest asynchrony|62min. 5s");
    EXPECT_EQ(night.cordix.graph("Asynchrony events"), "0:2.0 40:6.0");
    EXPECT_EQ(night.cordix.rows("Respiratory events"), R"(Index (evts/h)||obstructive|central|Not|total
||||qualified
Apnoeas||22.0 (11)|4.0 (2)|6.0 (3)|34.0 (17)
|with desat|4.0 (2)|0.0 (0)|0.0 (0)|6.0 (3)
Hypopnoeas||||8.0 (4)|38.0 (19)
|with desat|||0.0 (0)|18.0 (9)
AHI total||||14.0 (7)|72.0 (36)
|with desat|||0.0 (0)|24.0 (12)
index= # events/analyze duration, desaturation criteria = 3%)");
    EXPECT_NE(night.cordix.rows("Respiratory events versus body position")
                  .find("OBS Apnoeas|44.0 (11)|0.0 (0)|0.0 (0)|0.0 (0)|0.0 (0)|--\n"
                        "CNT Apnoeas|0.0 (0)|10.9 (2)|0.0 (0)|40.0 (2)|0.0 (0)|--"),
              std::string::npos);
}

TEST(RecordingGroups, WhatWasNotMeasuredIsNotZero)
{
    const std::tuple<DeviceType, bool, const char *, const char *, const char *> cases[] = {
        {autoDevice, false, "DET", "Main Elements", "OBS AHI|--\n"},
        {autoDevice, false, "DET", "Main Elements", "ODI|--"},
        {autoDevice, false, "DET", "Respiratory events", "AHI|--|--"},
        {autoDevice, false, "HRT", "Heart rate", "Aver.|--\nMin.|--\nMax.|--"},
        {autoDevice, false, "LK", "Unintentional leaks", "L.90%|--\nAver.|--\nMin.|--\nMax.|--"},
        {autoDevice, true, "SPO", "Synthesis", "ODI (3%)|--|%time < 90%|--\nSPO2 Aver.|--|SPO2 Min.|--"},
        {autoDevice, true, "PRE", "Respiratory events index versus Pressure", "\nOBS APN\nMXD APN\n"},
        {bilevelDevice, false, "LK", "Main Elements", "L.90%|--\n% of time over the limit leak|--"},
        {bilevelDevice, false, "PRE", "Main Elements", "00:30:00 / --"},
        {bilevelDevice, false, "VTI", "Main Elements", "volume|--\nAverage respiratory rate|19 bpm"}};
    for (const auto &[type, isPolygraphy, without, group, expected] : cases) {
        ReportedNight night(type, isPolygraphy, without);
        night.update();
        const std::string rows = (isPolygraphy ? night.cordix : night.device).rows(group);
        EXPECT_NE(rows.find(expected), std::string::npos) << without << '\n' << rows;
    }
}

TEST(RecordingGroups, SettingsInForceDuringTheRecording)
{
    ReportedNight night;
    night.update();
    EXPECT_EQ(night.device.rows("Settings"), "No data available");
    // The recording runs from 22:30 to 23:10; a record is dated a minute after it took effect.
    for (const auto &[hour, minute] : {std::pair{12, 0}, {22, 31}, {22, 50}, {23, 20}}) {
        auto record = std::make_unique<CKestoAutoSettings>(night.data->currentSettings());
        record->SetDate(CMyOleDateTime(2024, 3, 5, hour, minute, 0));
        night.data->AddSettings(std::move(record));
    }
    night.update();
    const QStringList rows = QString::fromStdString(night.device.rows("Settings")).split('\n');
    EXPECT_EQ(rows.filter("2024").join('|').toStdString(), "05/03/2024 - 22:31|05/03/2024 - 22:50");
    EXPECT_EQ(rows.filter("Mode|").size(), 2);

    night.data->currentSettings().SetPressureUnit(CPAP_PRESSURE_UNIT::HPa);
    night.update();
    EXPECT_EQ(night.device.rows("Settings").find("cmH2O"), std::string::npos) << "the unit of the device";
}
