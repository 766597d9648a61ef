#include "gearbase/dialogs/analysis/period_dialogs.h"

#include "tests/support/keys_and_clicks.h"
#include "tests/support/plain_device.h"
#include "tests/support/worked_dialog.h"

#include <QTreeWidget>
#include <gtest/gtest.h>

namespace
{

struct ListedSettings : PlainSettings {
    ListedSettings(int month, int day) { SetDate({2024, month, day, 22, 0, 0}); }
    void GetSettingsLabel(QString &out, const QString &separator) const override
    {
        out = QStringList{"I:E", "Ramp", "Mode"}.join(separator);
    }
    void GetSettingsValue(QString &out, const QString &separator) const override
    {
        out = QStringList{"1:2", "", "BPAP"}.join(separator);
    }
};

TEST(CheckedRun, NeverHasAGap)
{
    const struct {
        CheckedRun before;
        int row;
        CheckedRun after;
    } cases[] = {{{}, 0, {0, 0}},        {{2, 8}, 1, {1, 8}}, {{2, 8}, 9, {2, 9}}, {{2, 8}, 2, {3, 8}},
                 {{2, 8}, 8, {2, 7}},    {{2, 8}, 4, {5, 8}}, {{2, 8}, 5, {2, 4}}, {{2, 8}, 0, {0, 0}},
                 {{2, 8}, 10, {10, 10}}, {{3, 3}, 3, {}}};
    for (auto [run, row, after] : cases) {
        run.click(row);
        EXPECT_EQ(run, after) << row;
    }
}

TEST(PeriodDialogs, EndThePeriodBeforeTheNextSettingsOfAnotherDate)
{
    const ListedSettings first(3, 1), second(3, 15), sameDay(3, 15), third(4, 3), lastOfDay(4, 3);
    const std::pair<CheckedRun, const char *> cases[] = {
        {{0, 0}, "01/03 14/03"}, {{0, 1}, "01/03 02/04"}, {{1, 2}, "15/03 02/04"}, {{1, 3}, "15/03 03/04"},
        {{4, 4}, "03/04 03/04"}, {{}, "01/03 03/04"},     {{2, 5}, "01/03 03/04"}, {{3, 1}, "01/03 03/04"}};
    for (const auto &[preset, dates] : cases) {
        DlgAnalysisPeriodOnSettings dialog({&first, &second, &sameDay, &third, &lastOfDay}, preset);
        const auto [start, end] = dialog.period().value();
        EXPECT_EQ((start.Format("%d/%m ") + end.Format("%d/%m")).toStdString(), dates);
        click(dialog, "selectAll");
        EXPECT_FALSE(dialog.period());
    }
}

TEST(PeriodDialogs, KeepEachValueUnderItsHeading)
{
    const ListedSettings settings(4, 3);
    const DlgAnalysisPeriodOnSettings dialog({&settings}, {});
    const auto &list = control<QTreeWidget>(dialog, "rows");
    QStringList cells;
    for (int column = 0; column < list.columnCount(); ++column)
        cells += list.headerItem()->text(column) + '=' + list.topLevelItem(0)->text(column);
    EXPECT_EQ(cells, QStringList({"Date=03/04/2024", "I:E=1:2", "Ramp=-", "Mode=BPAP"}));
}

TEST(PeriodDialogs, AreTickedByMouseAndKey)
{
    SelectFLWDatesDlg dialog({4, CMyOleDateTime(2024, 3, 1, 22, 0, 0)}, {1, 1});
    dialog.show();
    auto &list = control<QTreeWidget>(dialog, "rows");
    const QRect third = list.visualItemRect(list.topLevelItem(2));
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, {third.left() + 10, third.center().y()});
    QTest::keyClick(&list, Qt::Key_Down);
    QTest::keyClick(&list, Qt::Key_Space);
    EXPECT_EQ(dialog.GetItemsChecked(), (CheckedRun{1, 3}));
    for (int row = 0; row < 4; ++row)
        EXPECT_EQ(list.topLevelItem(row)->checkState(0), row > 0 ? Qt::Checked : Qt::Unchecked);
    click(dialog, "selectAll");
    click(dialog, "selectAll");
    EXPECT_EQ(dialog.GetItemsChecked(), (CheckedRun{0, 3}));
}

} // namespace
