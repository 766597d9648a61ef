#include "gearbase/dialogs/analysis/compliance_sheet.h"
#include "gearbase/dialogs/analysis/detection_sheet.h"
#include "tests/support/test_home.h"
#include "tests/support/worked_dialog.h"

#include <QGroupBox>
#include <QTabWidget>
#include <gtest/gtest.h>

namespace
{

class ThresholdSheets : public testing::Test
{
protected:
    static void visitPages(QDialog &sheet)
    {
        sheet.show();
        control<QTabWidget>(sheet, "pages").setCurrentIndex(1);
    }

    const TestHome home;
    AnalyzeParameters given;
};

TEST_F(ThresholdSheets, RefuseTheFirstNumberOutOfItsBounds)
{
    const struct {
        std::vector<std::pair<const char *, const char *>> typed;
        const char *refusal;
    } cases[] = {{{{"hours", "24"}, {"leakLow", "6"}}, "[1 ... 23]"},
                 {{{"hours", "1.5"}}, "[1 ... 23]"},
                 {{{"pressurePercent", ""}}, "[1 ... 99]"},
                 {{{"ahiLow", "18"}, {"ahiHigh", "14"}}, "[15 ... 50]"},
                 {{{"ahiLow", "18"}, {"ahiHigh", "15"}}, "[18 ... 50]"},
                 {{{"leakHigh", "101"}}, "[10 ... 100]"},
                 {{{"desaturation", "0"}}, "[1 ... 99]"},
                 {{{"ahiLow", "20"}, {"ahiHigh", "20"}, {"leakHigh", "100"}, {"hours", "23"}}, ""}};
    for (const auto &[typed, refusal] : cases) {
        CSetComplianceValuesPSh sheet(given, {});
        visitPages(sheet);
        for (const auto &[field, keys] : typed)
            type(sheet, field, keys);
        EXPECT_EQ(refusalOf(sheet).toStdString(), refusal);
    }
}

TEST_F(ThresholdSheets, GiveBackEveryEditInItsOwnPlace)
{
    CSetComplianceValuesPSh sheet(given, {});
    visitPages(sheet);
    for (const char *box :
         {"excludeRamp", "allEvents", "withoutCentralApnoeas", "timeOverLimitLeak", "invalidZonesOn"})
        click(sheet, box);
    for (const auto &[field, keys] : {std::pair{"hours", "5"},
                                      {"pressurePercent", "95"},
                                      {"leakPercent", "80"},
                                      {"ahiLow", "12"},
                                      {"ahiHigh", "30"},
                                      {"leakLow", "2"},
                                      {"leakHigh", "40"},
                                      {"desaturation", "4"},
                                      {"invalidBelow", "60"}})
        type(sheet, field, keys);
    EXPECT_EQ(control<QLabel>(sheet, "ahiBetween").text(), "12 - 30 evts/h");
    EXPECT_EQ(control<QLabel>(sheet, "leakBetween").text(), "2 - 40%");
    ASSERT_EQ(refusalOf(sheet), "");

    given.setExcludeEvtInRamp(1);
    given.setDispAllEvents(0);
    given.setDispWO_ApneaCNT(1);
    given.setLeakDisplay(0);
    given.setObsHours(5);
    given.setPercentOfTimeAtPr(95);
    given.setPercentOfTimeAtLk(80);
    given.setAHIDisplayLowTH(12);
    given.setAHIDisplayHighTH(30);
    given.setPCTOVLLLowTH(2);
    given.setPCTOVLLHighTH(40);
    given.SetOxyAnalyzeParameters({.desaturation = 4, .saturationZoneOn = 1, .saturationZone = 60});
    EXPECT_EQ(sheet.GetAP(), given);
}

TEST_F(ThresholdSheets, PassOnWhatIsHiddenDisabledOrNeverShown)
{
    given.setDispWO_ApneaCNT(7);
    given.SetOxyAnalyzeParameters(
        {.desaturation = 4'000'000'000, .tachycardiaRate = 9999, .saturationZone = 0});
    CSetComplianceValuesPSh unopened(given, {.cpapOnly = false});
    unopened.show();
    for (const char *box : {"excludeLeak", "allEvents", "withoutCentralApnoeas", "withoutCentralHypopnoeas"})
        click(unopened, box);
    EXPECT_EQ(refusalOf(unopened), "");
    given.setExcludeTimeOverLimitLeak(1); // the one that every device has
    EXPECT_EQ(unopened.GetAP(), given);
    const CSetComplianceValuesPSh withoutCentral(given, {.centralEvents = false});
    EXPECT_FALSE(control(withoutCentral, "withoutCentralApnoeas").isEnabled());
    EXPECT_TRUE(control(withoutCentral, "allEvents").isEnabled());

    CSetComplianceValuesPSh opened(given, {});
    visitPages(opened);
    EXPECT_EQ(control<QLineEdit>(opened, "desaturation").text(), "4000000000");
    click(opened, "excludeRamp");
    EXPECT_EQ(refusalOf(opened), "[1 ... 99]");
    click(opened, "excludeRamp"); // taken back after its page has passed
    click(opened, "desaturationOn");
    EXPECT_EQ(refusalOf(opened), "");
    given.SetOxyAnalyzeParameters(
        {.desaturationOn = 0, .desaturation = 4'000'000'000, .tachycardiaRate = 9999, .saturationZone = 0});
    EXPECT_EQ(opened.GetAP(), given);

    for (const char *typed : {"3.5", "-4", "300"}) {
        click(opened, "desaturationOn");
        type(opened, "desaturation", typed);
        click(opened, "desaturationOn");
        EXPECT_EQ(refusalOf(opened), "");
        EXPECT_EQ(opened.GetAP(), given) << typed << " behind a tick that was taken away";
    }
}

TEST_F(ThresholdSheets, CheckTheDetectionAlsoWhereItIsSwitchedOff)
{
    AlgoAdvParameters detection;
    detection.setSuprHYPwoDesat(1);
    detection.setFlowInspDetSens(-4);
    AlgoSelection sheet(detection);
    sheet.show();
    type(sheet, "apnoeaDuration", "21");
    control<QGroupBox>(sheet, "apnoea").setChecked(false);
    EXPECT_EQ(refusalOf(sheet), "[2 ... 20]");
    control<QGroupBox>(sheet, "apnoea").setChecked(true);
    type(sheet, "apnoeaDuration", "10");
    type(sheet, "desaturationDepth", "3,5");
    EXPECT_EQ(refusalOf(sheet), "[1 ... 15]");
    for (const auto &[field, keys] : {std::pair{"apnoeaDuration", "2"},
                                      {"hypopnoeaDecrease", "60"},
                                      {"hypopnoeaDuration", "12"},
                                      {"desaturationDepth", "4"},
                                      {"linkDelay", "100"}})
        type(sheet, field, keys);
    control<QGroupBox>(sheet, "hypopnoea").setChecked(false);
    control<QGroupBox>(sheet, "link").setChecked(false);
    ASSERT_EQ(refusalOf(sheet), "");
    const AlgoAdvParameters &p = sheet.getAlgoParam();
    EXPECT_EQ(
        (std::vector{p.getAPNDetector(), p.getAPNMinDuration(), p.getHYPDetector(), p.getHYPDecreaseAmp(),
                     p.getHYPMinDuration(), p.getDESATDetector(), p.getDesatValue(), p.getLinkWDesat(),
                     p.getDurationLinkWDesat(), p.getSuprHYPwoDesat(), p.getFlowInspDetSens()}),
        (std::vector{1, 2, 0, 60, 12, 1, 4, 0, 100, 1, -4}));
}

} // namespace
