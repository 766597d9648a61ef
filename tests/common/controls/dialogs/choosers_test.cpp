#include "common/controls/dates/date_fields.h"
#include "common/controls/dialogs/mask_chooser.h"
#include "common/controls/dialogs/practitioner_list_dialog.h"
#include "common/controls/dialogs/upload_choice.h"
#include "common/controls/dialogs/wifi_chooser.h"
#include "common/controls/lists/paged_list.h"
#include "common/foundation/files/stored_file.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/modal_box.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/test_home.h"
#include "tests/support/worked_dialog.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDir>
#include <QLineEdit>
#include <QTreeWidget>
#include <gtest/gtest.h>

TEST(MaskChooser, TakesTheSelectedMaskOrTheOnlyOneLeft)
{
    const TestHome home;
    writeWholeFile(home.file("masksV0.txt"), "");
    writeWholeFile(home.file("masks.txt"), "A;NA;Soft;40\nB;FF;Soft;30\n");
    CDlgMask dialog;
    const auto *ok = dialog.findChild<QAbstractButton *>("ok");
    EXPECT_FALSE(ok->isEnabled()) << "nothing is selected";
    auto *filter = dialog.findChild<QLineEdit *>("filter");
    filter->setText("nothing");
    dialog.accept();
    EXPECT_EQ(dialog.result(), QDialog::Rejected);
    EXPECT_EQ(dialog.GetLeak(), 0);
    filter->clear();
    dialog.findChild<QTreeWidget *>("list")->topLevelItem(1)->setSelected(true);
    EXPECT_TRUE(ok->isEnabled());
    filter->setText("full");
    dialog.accept();
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
    EXPECT_EQ(dialog.GetLeak(), 30);
}

TEST(UploadChoice, ADateIsChosenWithinTheSessions)
{
    const CMyOleDateTime first(2023, 1, 1, 8, 0, 0), last(2023, 3, 31, 8, 0, 0),
        proposed(2023, 2, 1, 8, 0, 0);
    CDlgSendToServer dialog({"12/03/2023", first, last, proposed}, SVR_SENDING_MODE::All);
    EXPECT_FALSE(dialog.findChild<QAbstractButton *>("mode0")->isEnabled()) << "the server holds no session";
    EXPECT_EQ(dialog.GetServerSendingMode(), SVR_SENDING_MODE::All);
    dialog.findChild<DateField *>()->enter({2022, 6, 1});
    EXPECT_EQ(dialog.GetServerSendingMode(), SVR_SENDING_MODE::SinceDate);
    EXPECT_EQ(dialog.chosenDate(), CMyOleDateTime(2023, 1, 1, 0, 0, 0));

    const CDlgSendToServer since({"12/03/2023", first, first, last}, SVR_SENDING_MODE::SinceLastOnServer);
    EXPECT_TRUE(since.findChild<QAbstractButton *>("mode0")->text().endsWith(" 12/03/2023"));
    EXPECT_EQ(since.chosenDate(), CMyOleDateTime(2023, 3, 31, 0, 0, 0)) << "equal ends are no limits";
}

TEST(UploadChoice, TakesATypedDateOrRefusesIt)
{
    const CMyOleDateTime first(2023, 8, 27, 8, 0, 0), last(2023, 12, 24, 8, 0, 0);
    CDlgSendToServer dialog({{}, first, last, first}, SVR_SENDING_MODE::All);
    dialog.show();
    QApplication::setActiveWindow(&dialog);
    EXPECT_EQ(dialog.focusWidget(), dialog.findChild<QWidget *>("mode2"))
        << "in the date, an arrow key chooses";
    type(dialog, "date", "2512/2023");
    EXPECT_EQ(dialog.GetServerSendingMode(), SVR_SENDING_MODE::SinceDate);
    EXPECT_EQ(refusalOf(dialog), "Incorrect Date/hour !");
    type(dialog, "date", "26/08/2023");
    EXPECT_EQ(refusalOf(dialog), "No data available");
    type(dialog, "date", "15112023");
    EXPECT_EQ(refusalOf(dialog), "");
    EXPECT_EQ(dialog.chosenDate(), CMyOleDateTime(2023, 11, 15, 0, 0, 0));
}

TEST(WifiChooser, TheSelectedNetworkCountsHoweverItIsClosed)
{
    DlgWLANDiscover dialog({{"Ward <b>3</b>", 75, "WPA2"}, {"#", 70, "WPA2"}, {"家", 40, "OPEN"}});
    auto *list = dialog.findChild<QTreeWidget *>("list");
    EXPECT_EQ(list->topLevelItemCount(), 2) << "hidden networks have no row";
    EXPECT_EQ(dialog.GetSelectedNetwork(), "");
    list->topLevelItem(0)->setSelected(true);
    dialog.reject();
    EXPECT_EQ(dialog.GetSelectedNetwork(), "Ward <b>3</b>");
    EXPECT_EQ(dialog.GetAuthAlgo(), "WPA2");
}

TEST(PractitionerList, DeletesTheFileOfTheSelectedOne)
{
    const TestHome home;
    QDir(home.path()).mkpath("PRT");
    writeWholeFile(home.file("PRT/one.ini"), "x");
    writeWholeFile(home.file("kept.ini"), "x");
    CPractitionerListDlg dialog(home.path());
    dialog.AddPractitioner("one", "Dr One", "", "");
    dialog.AddPractitioner("../kept", "Dr Two", "", "");
    auto *list = dialog.findChild<CSmartList2Ctrl *>("list");
    const auto remove = [&](const QString &id, const QString &answer) {
        list->SetSelectedRow(id);
        if (!answer.isEmpty())
            pressInNextBox(answer);
        dialog.findChild<QAbstractButton *>("delete")->click();
    };
    remove("one", "cancel");
    EXPECT_TRUE(QFile::exists(home.file("PRT/one.ini")));
    remove("one", "ok");
    EXPECT_FALSE(QFile::exists(home.file("PRT/one.ini")));
    EXPECT_EQ(list->rows().size(), 1);
    EXPECT_EQ(dialog.GetSelectedPractitioner(), "");
    const auto notifier = RecordingNotifier::install();
    QDir(home.path()).mkpath("PRT/stuck.ini"); // a folder: not even root deletes it as a file
    dialog.AddPractitioner("stuck", "Dr Three", "", "");
    dialog.AddPractitioner("gone", "Dr Four", "", "");
    remove("stuck", "ok");
    remove("gone", "ok");
    EXPECT_EQ(notifier->messages(),
              std::vector{formatText(Txt::AccessToFileIsDenied, home.file("PRT/stuck.ini"))});
    EXPECT_EQ(list->rows().size(), 2) << "who was deleted by another window leaves the list";
    RecordingNotifier::restore();
    remove("../kept", {});
    EXPECT_TRUE(QFile::exists(home.file("kept.ini")));
    dialog.reject();
    EXPECT_EQ(dialog.GetSelectedPractitioner(), "../kept") << "it is still there";
}
