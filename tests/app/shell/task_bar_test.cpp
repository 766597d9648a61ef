#include "app/shell/task_bar.h"

#include "common/controls/widgets/picture_buttons.h"
#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/stored_file.h"
#include "tests/app/shell/scripted_views.h"
#include "tests/support/fake_shell.h"
#include "tests/support/mouse_click.h"
#include "tests/support/test_home.h"

#include <QApplication>
#include <QFile>
#include <gtest/gtest.h>

namespace
{

class TaskBar : public testing::Test
{
protected:
    TaskBar()
    {
        journal.clear();
        shell.view = &view;
        bar.resize(bar.width(), 950);
        bar.show();
    }

    MyButton &button(const char *name) { return *bar.findChild<MyButton *>(name); }
    QString visible(std::initializer_list<const char *> names)
    {
        QStringList found;
        for (const char *name : names)
            if (button(name).isVisible())
                found += name;
        return found.join(' ');
    }
    QString visibleTools()
    {
        return visible(
            {"period", "addScreenCopy", "viewScreenCopies", "printScreen", "reportSettings", "toolMenu"});
    }

    const TestHome home;
    FakeShell shell{home.path()};
    ScriptedView view{"analysis", shell, nullptr};
    CTaskWnd bar{shell, nullptr};
};

TEST_F(TaskBar, WritesALongCaptionOnTwoLines)
{
    const int oneLine = button("memoryCard").height();
    const QString texts = AppFolders::besideProgram("Glossabar.tsv");
    writeWholeFile(texts, QString("%1\t\tRemovable memory card\n").arg(int(Txt::TaskMemoryCard)).toUtf8());
    ASSERT_TRUE(setTextLanguage("bar"));
    bar.languageChanged();
    setTextLanguage({});
    QFile::remove(texts);
    EXPECT_GT(button("memoryCard").height(), oneLine);
    EXPECT_EQ(button("connection").height(), oneLine);
}

TEST_F(TaskBar, ShowsTheReportsWithTheToolsOfTheOpenOne)
{
    bar.ShowReportButtons(ReportCommand::Synthesis);
    EXPECT_EQ(journal, QStringList("analysis: report 0"));
    EXPECT_EQ(visible({"connection", "memoryCard", "oximetry", "upload"}), "");

    bar.setOximetryReports(true);
    bar.allowUpload(true);
    bar.ShowReportButtons({});
    EXPECT_EQ(visible({"oximetry", "upload"}), "oximetry upload");

    const struct {
        const char *report, *tools;
    } cases[] = {
        {"pressure", "period reportSettings"},
        {"waveforms", "period addScreenCopy viewScreenCopies printScreen"},
        {"globalInfo", "period"},
        {"print", "period"}, // the report before it stays open
    };
    for (const auto &[report, tools] : cases) {
        button(report).click();
        EXPECT_EQ(visibleTools(), tools) << report;
    }
    EXPECT_TRUE(button("globalInfo").IsSelected());
    button("period").click();
    EXPECT_FALSE(button("globalInfo").IsSelected());
    bar.restoreReportSelection();
    EXPECT_TRUE(button("globalInfo").IsSelected());

    button("flow").click(); // the view finds none
    bar.restoreReportSelection();
    EXPECT_TRUE(button("globalInfo").IsSelected());
    EXPECT_EQ(visibleTools(), "period");

    bar.HideReportButtons();
    EXPECT_EQ(visible({"synthesis", "connection", "memoryCard"}), "connection memoryCard");
    EXPECT_EQ(visibleTools(), "");
}

TEST_F(TaskBar, TakesADoubleClickForOneClick)
{
    bar.ShowReportButtons({});
    for (const char *name : {"print", "connection"}) {
        journal.clear();
        for (const int after : {1000, 200})
            clickByHand(button(name), button(name).rect().center(), after);
        EXPECT_EQ(journal.size(), 1) << name;
    }
}

TEST_F(TaskBar, KeepsEveryButtonInALowWindow)
{
    bar.setOximetryReports(true);
    bar.allowUpload(true);
    bar.ShowReportButtons({});
    bar.ShowTools(ReportCommand::Oximetry);
    for (const int height : {950, 800, 700, 500, 370}) {
        SCOPED_TRACE(height);
        bar.resize(bar.width(), height);
        for (const MyButton *each : bar.findChildren<MyButton *>())
            EXPECT_TRUE(each->isHidden() || bar.rect().contains(each->geometry()))
                << each->objectName().toStdString();
    }
    EXPECT_EQ(visibleTools(), "toolMenu");
}

} // namespace
