#include "plugin/settings/editor/card_dialogs.h"

#include "gearbase/dialogs/card/card_check_list.h"
#include "plugin/device/settings/card_file.h"
#include "plugin/device/settings/device_dialogs.h"
#include "plugin/device/settings/settings_record.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/test_home.h"
#include "tests/support/worked_dialog.h"

#include <QGroupBox>
#include <gtest/gtest.h>

namespace
{

using Settings = CKestoAutoSettings;

/// The check list of a bilevel patient card that edits its settings in a dialog, as the analysis has it.
class CardDialogs : public testing::Test
{
protected:
    CardDialogs() { installDeviceHooks(); }
    ~CardDialogs() override { DeviceDialogs::install(std::make_unique<DeviceDialogs>()); }

    QString item(int row) const { return control<QLabel>(list, "item" + QString::number(row)).text(); }

    const TestHome home;
    const std::shared_ptr<Settings> settings = std::make_shared<Settings>(DeviceType::Bilevel2720);
    const std::shared_ptr<CDeviceSDcard> card =
        std::make_shared<CKestoAutoSDCard>(SDCARD_CARD_TYPE::Patient, true);
    CMgrFormUpldCheckList list{card, settings};
};

TEST_F(CardDialogs, EachAnswerShowsInItsRow)
{
    const struct {
        int row;
        const char *button, *shown;
        std::uint16_t mask;
    } steps[] = {{2, "no", "Bluetooth disabled", 0x0400},
                 {3, "yes", "Modem ON", 0x0C00},
                 {2, "cancel", "Unchanged on device", 0x0800},
                 {4, "cancel", "Unchanged on device", 0x0800},
                 {4, "ok", "+ 06:00", 0x1800},
                 {1, "cancel", "Unchanged on device", 0x1800}};
    const QWidget &write = control<QWidget>(list, "write");
    EXPECT_FALSE(write.isEnabled());
    for (const auto &[row, button, shown, mask] : steps) {
        pressInNextBox(button);
        click(list, "edit" + QString::number(row));
        EXPECT_EQ(item(row).toStdString(), shown);
        EXPECT_EQ(card->GetMask(), mask) << shown;
    }
    EXPECT_TRUE(write.isEnabled());
    click(list, "reset");
    EXPECT_FALSE(write.isEnabled());
    EXPECT_EQ(card->GetMask(), 0);
    EXPECT_EQ(item(3), "Unchanged on device");
    EXPECT_FALSE(list.findChild<QWidget *>("edit0"));
}

TEST_F(CardDialogs, DefaultKeepsTheFamilyAndTheSerialNumber)
{
    const int usual = settings->GetPairoConsPressure();
    settings->SetSerialNumber("NV123");
    settings->SetPairoConsPressure(usual + 30);
    onNextBox([](QDialog &box) {
        QTest::keyClick(&control<QGroupBox>(box, "pressureGroup"), Qt::Key_Space);
        click(box, "default");
        click(box, "ok");
    });
    click(list, "edit1");
    EXPECT_EQ(settings->GetDeviceType(), DeviceType::Bilevel2720);
    EXPECT_EQ(settings->GetSerialNumber(), "NV123");
    EXPECT_EQ(settings->GetPairoConsPressure(), usual);
    EXPECT_EQ(card->GetMask(), Settings::Pressures);
    EXPECT_TRUE(item(1).startsWith("Mode"));
}

TEST_F(CardDialogs, GrowsWithTheLinesOfThePrescription)
{
    list.show();
    onNextBox([](QDialog &box) {
        QTest::keyClick(&control<QGroupBox>(box, "pressureGroup"), Qt::Key_Space);
        click(box, "ok");
    });
    click(list, "edit1");
    QCoreApplication::processEvents();
    const QLabel &lines = control<QLabel>(list, "item1");
    EXPECT_GE(lines.height(), lines.sizeHint().height());
}

TEST_F(CardDialogs, EveryLineOfTheSettingsCanBeReadOnASmallScreen)
{
    list.show();
    card->SetMask(0x63F4);
    pressInNextBox("ok");
    click(list, "edit1");
    QApplication::processEvents();
    const auto &lines = control<QLabel>(list, "item1");
    EXPECT_GE(lines.height(), lines.sizeHint().height());
    EXPECT_GE(lines.visibleRegion().boundingRect().height(), 8 * lines.fontMetrics().height());
    EXPECT_LT(list.height(), 520);
}

TEST_F(CardDialogs, OnlyYesConfirms)
{
    for (const QString button : {"ok", "cancel"}) {
        pressInNextBox(button);
        EXPECT_EQ(DeviceDialogs::current().confirm("first", "second"), button == "ok");
    }
}

} // namespace
