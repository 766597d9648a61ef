#include "gearbase/dialogs/analysis/recording_periods_dialog.h"

#include "common/controls/lists/tree_list.h"
#include "common/foundation/patient/oximetry_index.h"
#include "tests/support/modal_box.h"

#include <QLabel>
#include <QPushButton>
#include <gtest/gtest.h>

namespace
{

/// One recording of that length from 22:30 on each of these days of March 2024.
CSLDataOxyIndex recordedOn(std::initializer_list<int> days, int hours)
{
    CSLDataOxyIndex index;
    for (const int day : days) {
        COxChanProperties channel;
        channel.name = "SPO";
        channel.status = 0;
        channel.duration = CMyOleDateTimeSpan(0, hours, 0, 0);
        index.AddData(QString("2403%1").arg(day, 2, 10, QChar('0')), "223000", channel, true, false);
    }
    return index;
}

QString chosen(const CDlgAnalysisPeriodForOxy &dialog)
{
    QStringList days;
    for (const CSLDataPatientAnalysisPeriod &period : dialog.GetResults(false))
        days += period.date.right(2);
    return days.join(' ');
}

} // namespace

TEST(RecordingPeriodsDialog, AcceptsOnlyAChoiceThatCanBeAnalysed)
{
    const CSLDataOxyIndex index = recordedOn({1, 2, 5, 6, 7}, 23);
    const struct {
        std::vector<int> ticked;
        const char *answer; ///< in the box that tells what is wrong
        bool isAccepted;
        QString chosen;
    } cases[] = {
        {{2}, nullptr, false, "02"}, // as before: nothing to do
        {{}, "ok", false, ""},
        {{1}, nullptr, true, "01"},
        {{5, 6}, nullptr, true, "05 06"},
        {{5, 6, 7}, "ok", false, "05 06 07"}, // 69 hours are two whole days
        {{2, 5}, "no", false, "02 05"},
        {{2, 5}, "yes", true, "02 05"},
    };
    for (const auto &expected : cases) {
        CDlgAnalysisPeriodForOxy dialog;
        dialog.SetParameters(&index, {{"240302", "223000", true}}, 1);
        auto *list = dialog.findChild<COxyPeriodsListTreeNavCtrl *>("periods");
        EXPECT_EQ(list->GetCheck("20240302"), true);
        list->SetCheckAll(false);
        for (const int day : expected.ticked)
            EXPECT_TRUE(list->SetCheck(QString("202403%1").arg(day, 2, 10, QChar('0')), true));
        if (expected.answer)
            pressInNextBox(expected.answer);
        dialog.findChild<QPushButton *>("ok")->click();
        EXPECT_EQ(dialog.result() == QDialog::Accepted, expected.isAccepted) << qPrintable(expected.chosen);
        EXPECT_EQ(chosen(dialog), expected.chosen);
    }
}

TEST(RecordingPeriodsDialog, WarnsWhenTheAnalysedPeriodHidesTheChoice)
{
    const CSLDataOxyIndex index = recordedOn({1, 2}, 8);
    for (const int day : {1, 2}) {
        CDlgAnalysisPeriodForOxy dialog;
        dialog.SetFilterBounds({2024, 3, day, 0, 0, 0}, {2024, 3, 3, 0, 0, 0});
        dialog.SetParameters(&index, {{"240301", "223000", true}}, 10);
        EXPECT_EQ(dialog.findChild<QLabel *>("warning")->isHidden(), day == 1);
    }
}
