#include "app/patients/filing/device_data_file.h"
#include "common/controls/dates/date_fields.h"
#include "common/controls/style/look.h"
#include "tests/app/patients/downloads.h"
#include "tests/app/patients/shown_pages.h"
#include "tests/support/patience.h"

#include <QComboBox>
#include <QLabel>
#include <QScrollArea>
#include <QScrollBar>

namespace
{

class History : public ShownPages
{
protected:
    History()
    {
        makePatient(root, "P1", "Dupont");
        // Device A twice, four nights in February and ten in March, and device B.
        save("202402201200", DeviceType::Auto2700, "A", 4, {2024, 2, 19, 22, 0, 0});
        save("202403201200", DeviceType::Auto2700, "A", 10, {2024, 3, 19, 22, 0, 0});
        save("202403211200", DeviceType::Bilevel2710, "B", 2, {2024, 3, 20, 22, 0, 0});
        view.selectPatient("P1");
        view.showPage(Page::History);
    }

    void save(const QString &time, DeviceType type, const char *serialNumber, int nights, const Moment &last)
    {
        DeviceDescription device = describeNights(type, nights, last);
        device.serialNumber = serialNumber;
        const CMyOleDateTime read(last.year, last.month, last.day + 1, 12, 0, 0);
        ASSERT_TRUE(SaveDataFile(*readDevice(device, read), "P1", root + "/P1_KV/P1_" + time + ".kv2"));
    }
    void choosePeriod(int source, const QDate &start, const QDate &end)
    {
        find<QComboBox>("dataSource").setCurrentIndex(source);
        click("manual");
        find<DateField>("start").enter(start);
        find<DateField>("end").enter(end);
        click("seeData");
    }
};

} // namespace

TEST_F(History, MergesTheDownloadsOfOneDeviceThatReachIntoThePeriod)
{
    ASSERT_EQ(find<QComboBox>("dataSource").count(), 2);
    EXPECT_EQ(find<QComboBox>("dataSource").itemText(0), "Nuvo A");
    find<QComboBox>("dataSource").setCurrentIndex(0);
    EXPECT_EQ(find<QLabel>("firstSession").text(), "16/02/2024");
    EXPECT_EQ(find<QLabel>("lastSession").text(), "19/03/2024");

    choosePeriod(0, {2024, 2, 18}, {2024, 3, 11});
    ASSERT_TRUE(shell.analysed);
    EXPECT_EQ(shell.analysed->GetSerialNumber(), "A");
    EXPECT_EQ(shell.analysed->GetSessionCount(), 4); // 18 and 19 February, 10 and 11 March

    choosePeriod(0, {2024, 2, 25}, {2024, 3, 1}); // between the two
    EXPECT_FALSE(shell.analysed);
    EXPECT_EQ(shell.asked, QStringList({"analyse", "analyse"}));
}

TEST_F(History, OffersThePresentDeviceWithTheNightsInUse)
{
    EXPECT_EQ(find<QComboBox>("dataSource").currentText(), "Nuvo Pairo S B");
    DeviceDescription device = describeNights(DeviceType::Auto2700, 2, {2024, 3, 25, 22, 0, 0});
    device.serialNumber = "A";
    device.sessions.push_back({{2026, 1, 1, 22, 0, 0}, device.sessions[0].minutes});
    ASSERT_TRUE(SaveDataFile(*readDevice(device, {2024, 3, 28, 12, 0, 0}), "P1",
                             root + "/P1_KV/P1_202403281200.kv2"));
    ASSERT_EQ(shell.document().patient()->SetCurrentDevice(DeviceType::Auto2700, "A", true), 0);
    view.showPage(Page::History);
    EXPECT_EQ(find<QComboBox>("dataSource").currentText(), "Nuvo A");
    EXPECT_EQ(find<QLabel>("lastSession").text(), "25/03/2024");
    click("endAtDownload");
    EXPECT_EQ(find<DateField>("end").date(), QDate(2024, 3, 27)) << "the next night is still to come";

    device.sessions.clear();
    ASSERT_TRUE(SaveDataFile(*readDevice(device, {2024, 4, 10, 12, 0, 0}), "P1",
                             root + "/P1_KV/P1_202404101200.kv2"));
    click("reload");
    EXPECT_EQ(find<DateField>("end").date(), QDate(2024, 4, 9)) << "erased, and not used since";
}

TEST_F(History, OpensADownloadThatIsDoubleClicked)
{
    auto &list = find<CSmartList2Ctrl>("downloads");
    QStringList rows;
    for (const CSmartList2Row &row : list.rows())
        for (const int column : {0, 1, 2, 3})
            rows += row.GetCell(column)->GetCellStr();
    EXPECT_EQ(rows.join(' '), "B Direct link [19/03/2024...20/03/2024] 2 "
                              "A Direct link [16/02/2024...19/02/2024] 4 "
                              "A Direct link [10/03/2024...19/03/2024] 10");
    EXPECT_EQ(list.rows()[0].toolTip, "Nuvo Pairo S B");

    QTest::mouseDClick(&list, Qt::LeftButton, {}, line("downloads", 1));
    EXPECT_EQ(shell.document().dataFileName(), "P1_202402201200.kv2");
    EXPECT_EQ(shell.asked, QStringList("openSelectedDownload"));

    view.showPage(Page::History);
    EXPECT_EQ(find<CSmartList2Ctrl>("downloads").GetSelectedRowID(), "P1_202402201200.kv2");
    QFile::remove(root + "/P1_KV/P1_202402201200.kv2");
    click("reload");
    EXPECT_EQ(find<CSmartList2Ctrl>("downloads").rows().size(), 2U);
}

TEST_F(History, HasNothingToShowWithoutAPatient)
{
    view.ClearCurrentPatient();
    view.showPage(Page::History);
    EXPECT_TRUE(find("noPatient").isVisible());
    EXPECT_FALSE(shell.bandShown);
}

TEST_F(History, ThePagesOfEverydayFitTheSmallestWindow)
{
    view.resize(1024 - 85, 700 - 32); // beside the task bar, below the identity band
    for (const Page page : {Page::PatientList, Page::History}) {
        view.showPage(page);
        QTest::qWait(10);
        const auto &area = *view.findChild<QScrollArea *>();
        EXPECT_EQ(area.verticalScrollBar()->maximum(), 0) << int(page);
        EXPECT_EQ(area.horizontalScrollBar()->maximum(), 0) << int(page);
    }
}

TEST_F(History, TabReachesWhatStandsBeforeTheFirstField)
{
    const std::pair<Page, QStringList> pages[] = {{Page::History, {"period", "seeData"}},
                                                  {Page::ExportFiles, {"leftRoot", "rightRoot"}},
                                                  {Page::NewPatient, {"photo"}}};
    for (const auto &[page, names] : pages) {
        view.showPage(page);
        view.activateWindow(); // a progress box may have been the active one
        ASSERT_TRUE(QTest::qWaitForWindowActive(&view, patience));
        QStringList reached;
        for (int i = 0; i < 120; ++i) {
            reached << QApplication::focusWidget()->objectName();
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        }
        for (const QString &name : names)
            EXPECT_TRUE(reached.contains(name)) << (name + ": " + reached.join(' ')).toStdString();
    }
}

TEST_F(History, FitsAScreenThatIsScaledTwiceAsLarge)
{
    look::setUp(*qApp);
    save("202403221200", DeviceType::Bilevel2720, "SIM2720915", 2, {2024, 3, 21, 22, 0, 0});
    view.resize(940 - 85, 420 - 32); // of Full HD, beside the task bar and below the identity band
    view.showPage(Page::History);
    QTest::qWait(10);
    EXPECT_EQ(view.findChild<QScrollArea *>()->horizontalScrollBar()->maximum(), 0);
}
