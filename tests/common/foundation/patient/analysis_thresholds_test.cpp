#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/analysis_thresholds.h"
#include "common/foundation/patient/patient_companion.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/test_home.h"

#include <QDir>
#include <gtest/gtest.h>

TEST(AnalysisThresholds, MoveTheOldTimePercentageToItsNewKey)
{
    const struct {
        const char *before;
        std::uint32_t percent;
        const char *after;
    } cases[] = {
        {"[Compliance]\r\nTimePercent=80\r\n", 80, "[Compliance]\r\nPrTimePercent=80\r\n"},
        {"[Compliance]\r\nTimePercent=80\r\nPrTimePercent=70\r\n", 70,
         "[Compliance]\r\nPrTimePercent=70\r\n"},
        {"[Compliance]\r\nHoursNumber=30\r\n", 90, "[Compliance]\r\nHoursNumber=30\r\n"},
    };
    for (const auto &c : cases) {
        const TestHome home;
        writeWholeFile(home.file("kvomain.ini"), QByteArray(c.before));
        EXPECT_EQ(AnalyzeParameters().getPercentOfTimeAtPr(), c.percent);
        EXPECT_EQ(readWholeFile(home.file("kvomain.ini")), c.after);
    }
}

TEST(AnalysisThresholds, SurviveTheProfile)
{
    const TestHome home;
    AnalyzeParameters changed;
    changed.setObsHours(30); // bounds are for patients' records
    changed.setLeakDisplay(0);
    changed.SetOxyAnalyzeParameters({0, 2, 1, 4, 5, 1, 7, 8, 1, 10});
    EXPECT_FALSE(changed == AnalyzeParameters());
    changed.WriteToAppIni();
    EXPECT_TRUE(changed == AnalyzeParameters());
    EXPECT_EQ(changed.GetOxyAnalyzeParameters().GetDesat(), 0u);
    EXPECT_EQ(changed.GetOxyAnalyzeParameters().GetIZSatVal(), 10u);
}

TEST(AnalysisThresholds, TellWhenTheProfileCannotBeWritten)
{
    const TestHome home;
    const auto notifier = RecordingNotifier::install();
    QDir().mkdir(home.file("kvomain.ini"));
    AnalyzeParameters().WriteToAppIni();
    EXPECT_EQ(notifier->messages(), std::vector{"access to file " + home.file("kvomain.ini") + " is denied"});
    RecordingNotifier::restore();
}

TEST(AnalysisThresholds, ReadSevenValuesFromTheCompanion)
{
    constexpr char xml[] =
        "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?><Patient>%1</Patient>";
    const struct {
        QString companion;
        std::uint32_t leakPercent, ahiLow, overLeakHigh, leakDisplay;
    } cases[] = {
        {"", 60, 11, 50, 1}, // none: as they were
        {QString(xml).arg(""), 90, 11, 10, 0},
        {QString(xml).arg("<PatientParam><LkTimePercent>70</LkTimePercent><AHIDispLowThreshold>3"
                          "</AHIDispLowThreshold><PCTOVLLHighTH>101</PCTOVLLHighTH><LeakDisplay>x"
                          "</LeakDisplay></PatientParam>"),
         70, 3, 10, 0},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.companion.toStdString());
        const TestHome home;
        AnalyzeParameters thresholds;
        Archive stored = Archive::writing(home.file("elsewhere.kv1"));
        thresholds.Serialize(stored);
        thresholds.setPercentOfTimeAtLk(60);
        thresholds.setAHIDisplayLowTH(11);
        thresholds.setPCTOVLLHighTH(50);
        writeWholeFile(home.file("a.kv3"), c.companion.toUtf8());
        XMLPatientFile companion;
        const bool isRead = companion.Load(home.file("a.kv3"));
        Archive archive = Archive::reading(stored.bytes(), home.file("a.kv1"));
        thresholds.Serialize(archive, isRead ? &companion : nullptr);
        EXPECT_EQ(thresholds.getPercentOfTimeAtLk(), c.leakPercent);
        EXPECT_EQ(thresholds.getAHIDisplayLowTH(), c.ahiLow);
        EXPECT_EQ(thresholds.getPCTOVLLHighTH(), c.overLeakHigh);
        EXPECT_EQ(thresholds.getLeakDisplay(), c.leakDisplay);
    }
}
