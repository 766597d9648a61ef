#include "common/pdf_report/dialogs/report_dialog.h"

#include "common/controls/dates/period_combo.h"
#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/stored_file.h"
#include "tests/support/full_disk.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/test_home.h"

#include <QLineEdit>
#include <QPushButton>
#include <QTreeWidget>

#include <gtest/gtest.h>

namespace
{

using enum PRINT_ITEM_TYPE;

class ReportModels : public testing::Test
{
protected:
    ~ReportModels() override { RecordingNotifier::restore(); }

    TestHome home;
    const QString file = home.file("models.dat");
    const std::shared_ptr<RecordingNotifier> told = RecordingNotifier::install();
    CReportTemplateManager manager;
};

TEST_F(ReportModels, TravelInAFileAndReplaceThoseOfTheSameName)
{
    const ReportModel standard = manager.currentModel("Auto_");
    EXPECT_EQ(appProfile().text("Auto_Synthesis", "Order"),
              "Info;Notes;Calendar;Synthesis;Pressure;PressureG;Waveforms;WaveformsG;FlowHR;Settings;Global");
    ReportModel night{"Nuit d'été", standard.items};
    std::ranges::reverse(night.items);
    night.items[0].isPrinted = true;
    ASSERT_TRUE(manager.saveModel("Auto_", night) && manager.saveModel("Bil_", night));
    ASSERT_TRUE(manager.ExportReportModelinFile(file));

    const TestHome otherComputer;
    ASSERT_TRUE(manager.saveModel("Auto_", {night.name, standard.items}));
    ASSERT_TRUE(manager.ImportReportModelfromFile(file));
    EXPECT_EQ(manager.readLocalReport(), 3);
    EXPECT_EQ(manager.models("Auto_"), (std::vector{night, standard}));
    EXPECT_EQ(manager.currentModel("Bil_"), night);
}

TEST_F(ReportModels, TheStandardModelIsStoredAlikeInEveryLanguage)
{
    const QString french = AppFolders::besideProgram("Glossamod.tsv");
    writeWholeFile(french, "2631\tSynthesis\tSynthèse\n");
    ASSERT_TRUE(setTextLanguage("mod"));
    ReportModel model = manager.currentModel("Auto_");
    EXPECT_EQ(model.name, "Synthèse");
    std::ranges::reverse(model.items);
    EXPECT_TRUE(manager.saveModel("Auto_", model));
    setTextLanguage({});
    QFile::remove(french);

    model.name = "Synthesis";
    EXPECT_EQ(manager.currentModel("Auto_"), model);
    EXPECT_EQ(manager.readLocalReport(), 1);
}

TEST_F(ReportModels, AnOrderMayLackItemsOrRepeatThem)
{
    writeWholeFile(file,
                   "[Std_short]\nOrder=Global;notes;Global\nGlobal=1\n[Patient]\nfile path=/elsewhere\n");
    ASSERT_TRUE(manager.ImportReportModelfromFile(file));
    const auto items = manager.currentModel("Std_").items;
    ASSERT_EQ(items.size(), 11u);
    EXPECT_EQ(std::vector(items.begin(), items.begin() + 3),
              (std::vector<ReportModel::Item>{
                  {GlobalInformation, true}, {Notes, false}, {PatientInformation, false}}));
    EXPECT_FALSE(appProfile().contains("Patient", "file path"));
}

TEST_F(ReportModels, AForeignFileOrAFullDiskChangesNothing)
{
    manager.currentModel("Auto_");
    const QByteArray before = readWholeFile(appProfile().path());
    EXPECT_FALSE(manager.ImportReportModelfromFile(file)); // there is none
    for (const char *content :
         {"\x89PNG\r\n\x1a", "[UI]\nInfo=1", "[Auto_listmodel]\nInfo=1\nparam0=x", "[Auto_]\nInfo=1",
          "[Auto_a=b]\nInfo=1", "[Auto_x]\nInfo=2", "[Auto_x]\nInfo=1\nOrder=Info;Other"}) {
        writeWholeFile(file, content);
        EXPECT_FALSE(manager.ImportReportModelfromFile(file)) << content;
    }
    writeWholeFile(file, "[Auto_x]\nInfo=1");
    {
        const FullDisk full(10);
        EXPECT_FALSE(manager.ImportReportModelfromFile(file));
    }
    EXPECT_EQ(told->messages().size(), 9u);
    EXPECT_EQ(manager.readLocalReport(), 1);
    EXPECT_EQ(readWholeFile(appProfile().path()), before);
}

TEST_F(ReportModels, TheLastHoursOfASingleNightKeepTheirLength)
{
    const CMyOleDateTime night(2022, 6, 30, 0, 0, 0);
    DlgEditionReport dialog("Auto_", night, night);
    auto &items = *dialog.findChild<QTreeWidget *>("items");
    items.setCurrentItem(items.topLevelItem(8));
    items.currentItem()->setCheckState(0, Qt::Checked);
    for (const auto &[code, hours] : {std::pair{"H2", 2}, {"H16", 16}, {"D3", 0}}) {
        dialog.findChild<CComboPeriod *>("period")->SelectPeriod(code);
        const PrintItem flow = dialog.GetItemToPrint().back();
        EXPECT_NEAR((flow.last - flow.first).GetTotalSeconds(), hours * 3600, 1) << code;
    }
}

TEST_F(ReportModels, TheDialogComposesAReportAndKeepsItAsAModel)
{
    const CMyOleDateTime first(2022, 6, 1, 0, 0, 0), last(2022, 6, 30, 0, 0, 0);
    DlgEditionReport dialog("Auto_", first, last);
    dialog.show();
    auto &items = *dialog.findChild<QTreeWidget *>("items");
    auto &period = *dialog.findChild<CComboPeriod *>("period");
    auto &model = *dialog.findChild<QComboBox *>("model");
    const auto button = [&](const char *name) { return dialog.findChild<QPushButton *>(name); };
    const auto toggle = [&](int row) {
        items.setCurrentItem(items.topLevelItem(row));
        QTest::keyClick(&items, Qt::Key_Space);
    };
    const auto chosen = [](const DlgEditionReport &shown) {
        QStringList found;
        for (const PrintItem &item : shown.GetItemToPrint())
            found << QString("%1 %2 %3-%4")
                         .arg(int(item.type))
                         .arg(item.periodKind)
                         .arg(item.first.GetDay())
                         .arg(item.last.GetDay());
        return found.join(", ").toStdString();
    };
    const std::string standard = "1 -1 1-30, 2 -1 1-30, 5 -1 1-30";
    EXPECT_EQ(chosen(dialog), standard);
    EXPECT_TRUE(dialog.isStoredModel());
    for (const int row : {0, 1, 3})
        toggle(row);
    EXPECT_FALSE(dialog.isStoredModel());
    EXPECT_FALSE(button("ok")->isEnabled() || period.isVisible());

    toggle(6);
    toggle(7);
    period.SelectPeriod("S0");
    toggle(8);
    period.SelectPeriod("W2");
    for (const char *name : {"up", "up", "down"})
        button(name)->click();
    EXPECT_TRUE(button("ok")->isEnabled() && period.isVisible());
    EXPECT_EQ(chosen(dialog), "9 1 1-30, 11 2 17-30, 10 0 1-30");

    for (const char *name : {"listModel", " ", "Curves"}) {
        model.setEditText(name);
        button("saveModel")->click();
    }
    EXPECT_EQ(told->messages().size(), 2u);
    EXPECT_FALSE(dialog.isStoredModel()) << "the periods are not part of it";
    EXPECT_EQ(chosen(DlgEditionReport("Auto_", first, last)), "9 1 1-30, 11 1 1-30, 10 1 1-30");
    QTest::keyClick(&model, Qt::Key_Up);
    EXPECT_EQ(chosen(dialog), standard);

    model.lineEdit()->selectAll();
    QTest::keyClicks(&model, "Curves");
    QFocusEvent leaving(QEvent::FocusOut, Qt::MouseFocusReason);
    QCoreApplication::sendEvent(&model, &leaving);
    button("saveModel")->click();
    const DlgEditionReport reopened("Auto_", first, last);
    EXPECT_EQ(reopened.findChild<QComboBox *>("model")->currentText(), "Curves");
    EXPECT_EQ(chosen(reopened), standard);
}

} // namespace
