#include "gearbase/dialogs/preferences/preference_dialogs.h"

#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/profile_settings.h"
#include "gearbase/dialogs/preferences/link_setup_dialog.h"
#include "gearbase/dialogs/preferences/provider_dialog.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/test_home.h"
#include "tests/support/worked_dialog.h"

#include <QComboBox>
#include <QImage>
#include <QLineEdit>
#include <QPushButton>
#include <gtest/gtest.h>

TEST(PreferenceDialogs, ShiftTheClockByQuartersOfAnHour)
{
    const struct {
        int before;
        QString shown;
        int after;
    } cases[] = {
        {-1, "-00:15", -1}, {5, "+01:15", 5}, {48, "+12:00", 48}, {-48, "-12:00", -48}, {0, "+12:00", 48}};
    for (const auto &expected : cases) {
        CSetTimeShiftDlg dialog(static_cast<std::int8_t>(expected.before));
        EXPECT_EQ(dialog.findChild<QComboBox *>("sign")->currentText() +
                      dialog.findChild<QComboBox *>("amount")->currentText(),
                  expected.shown);
        EXPECT_EQ(dialog.GetTimeShift(), expected.after);
    }
}

TEST(PreferenceDialogs, TakeWhatFitsOnTheCard)
{
    CSetReferenceDlg reference("OLD");
    reference.show();
    auto &field = control<QLineEdit>(reference, "reference");
    field.setText("123456789");
    EXPECT_EQ(refusalOf(reference), formatText(Txt::TextTooLong, 8));
    field.setText("Łukasz");
    EXPECT_EQ(refusalOf(reference), formatText(Txt::CharacterNotPossible, QString("Ł")));
    field.setText("12345678 ");
    EXPECT_EQ(refusalOf(reference), "");
    EXPECT_EQ(reference.GetReference(), "12345678");

    CTargetDlg target;
    target.show();
    EXPECT_FALSE(target.findChild<QPushButton *>("ok")->isEnabled());
    QTest::mouseDClick(target.findChild<QWidget *>("type2710"), Qt::LeftButton, {}, {10, 10});
    EXPECT_EQ(target.result(), QDialog::Accepted);
    EXPECT_EQ(target.GetDeviceType(), DeviceType::Bilevel2710);
}

TEST(PreferenceDialogs, ChangeTheSpeedOfAnOpenLink)
{
    const TestHome home;
    CDlgRSLinkSetup dialog;
    dialog.ChangeSpeedOnly();
    EXPECT_FALSE(dialog.findChild<QWidget *>("bluetooth")->isEnabled());
    dialog.findChild<QComboBox *>("usbSpeed")->setCurrentText("115200");
    dialog.accept();
    EXPECT_EQ(dialog.GetSpeed(), 115200);
    EXPECT_EQ(CIniMgr().GetLink().speed, 921600U); // nothing is stored unasked

    appProfile().setText("CONNECTION", "Type", "RS232");
    for (const bool isOpen : {true, false}) {
        CDlgRSLinkSetup serial;
        if (isOpen)
            serial.ChangeSpeedOnly();
        serial.accept();
        EXPECT_EQ(serial.GetSpeed(), 0);
        EXPECT_TRUE(serial.SaveInConfigurationFile());
        EXPECT_EQ(CIniMgr().GetLink().type, "RS232");
    }
}

TEST(PreferenceDialogs, CopyTheLogoOfTheProviderWhenAllIsAccepted)
{
    const TestHome home;
    const auto told = RecordingNotifier::install();
    QDir().mkdir(home.file("kept"));
    QImage picture(20, 10, QImage::Format_RGB32);
    picture.fill(Qt::blue);
    ASSERT_TRUE(picture.save(home.file("logo.bmp")));
    const CIniMgr::Provider before{{}, "Clinic", "Anne \"Nan\" Lee", "Street 1\nTown"};

    for (const QString button : {"cancel", "ok"}) {
        CSetProviderDataDlg dialog(before, home.file("kept"));
        onNextBox([&](QDialog &box) {
            box.findChild<QLineEdit *>("fileNameEdit")->setText(home.file("logo.bmp"));
            box.accept();
        });
        dialog.findChild<QPushButton *>("browse")->click();
        dialog.findChild<QPushButton *>(button)->click();
        const bool isKept = button == "ok";
        EXPECT_EQ(QFileInfo::exists(home.file("kept/logo.bmp")), isKept);
        EXPECT_EQ(dialog.provider().logoFile, isKept ? home.file("kept/logo.bmp") : QString());
        EXPECT_EQ(dialog.provider().freeText, before.freeText);
        EXPECT_EQ(dialog.provider().techName, before.techName);
    }

    CSetProviderDataDlg dialog({home.file("kept/logo.bmp"), {}, {}, {}}, home.file("kept"));
    dialog.findChild<QPushButton *>("erase")->click();
    dialog.accept();
    EXPECT_EQ(dialog.provider().logoFile, "");
    EXPECT_TRUE(told->messages().empty());

    CSetProviderDataDlg uncopied(before, home.file("logo.bmp/no folder"));
    onNextBox([&](QDialog &box) {
        box.findChild<QLineEdit *>("fileNameEdit")->setText(home.file("logo.bmp"));
        box.accept();
    });
    uncopied.findChild<QPushButton *>("browse")->click();
    uncopied.accept();
    EXPECT_NE(uncopied.result(), QDialog::Accepted);
    EXPECT_EQ(uncopied.provider().logoFile, "");
    EXPECT_EQ(told->messages().size(), 1U);
    RecordingNotifier::restore();
}
