#include "gearbase/dialogs/device/maintenance_dialogs.h"

#include "gearbase/dialogs/device/stack_dialog.h"
#include "tests/support/plain_device.h"
#include "tests/support/worked_dialog.h"

#include <QListWidget>
#include <gtest/gtest.h>

TEST(MaintenanceDialogs, StartWithTheHarmlessChoice)
{
    EXPECT_EQ(CBDDSAV().choice(), CBDDSAV::Choice::None);

    CDeviceDataConfigurationDlg erase;
    EXPECT_EQ(erase.eraseMode(), CDeviceDataConfigurationDlg::Erase::Sessions);
    click(erase, "newPatient");
    EXPECT_EQ(erase.eraseMode(), CDeviceDataConfigurationDlg::Erase::NewPatient);

    CDlgSetStreamingMode streaming(true);
    click(streaming, "tenHertz"); // disabled
    EXPECT_EQ(streaming.GetStreamingFrequency(), -1);
    click(streaming, "streaming");
    EXPECT_EQ(streaming.GetStreamingFrequency(), 25);
    click(streaming, "tenHertz");
    EXPECT_EQ(streaming.GetStreamingFrequency(), 10);

    CBDDChannelDisplaySelect channels(0x81);
    click(channels, "channel1");
    click(channels, "channel3");
    EXPECT_EQ(channels.channels(), 0x84);
}

TEST(MaintenanceDialogs, TakeOnlyACounterThatTheDeviceCanHold)
{
    CDlgSNandCounterChange dialog("OLD", 1234567);
    EXPECT_EQ(refusalOf(dialog), "[0 ... 65535]");
    for (const char *wrong : {"65536", "1234.5", "12,345", "-1"}) {
        type(dialog, "hours", wrong);
        EXPECT_EQ(refusalOf(dialog), "[0 ... 65535]") << wrong;
    }
    type(dialog, "hours", " 65535 ");
    const std::pair<QString, QString> refused[] = {
        {" ", text(Txt::SerialNumberMissing)},
        {QString(21, '1'), formatText(Txt::TextTooLong, 20)},
        {"NV Ł", formatText(Txt::CharacterNotPossible, QString("Ł"))}};
    for (const auto &[serialNumber, refusal] : refused) {
        control<QLineEdit>(dialog, "serialNumber").setText(serialNumber);
        EXPECT_EQ(refusalOf(dialog), refusal);
    }
    type(dialog, "serialNumber", " NV 123 ");
    EXPECT_EQ(refusalOf(dialog), "");
    EXPECT_EQ(dialog.GetCounterH(), 65535U);
    EXPECT_EQ(dialog.GetSerialNumber(), "NV 123");
}

TEST(StackDialog, NumbersTheEntriesOfEachStack)
{
    using Entry = std::array<std::uint8_t, CKestoStackData::entryBytes>;
    const CKestoDeviceInfo info(Entry{5, 5, 3, 21, 14, 7});
    const CKestoDeviceHHError error(Entry{12, 1, 2, 22, 3, 4});
    const CKestoDeviceError withoutClock(Entry{7, 0, 0, 0, 0, 0});
    PlainDeviceData data;
    data.AddInfoToStack(info);
    data.AddHHErrorToStack(error);
    data.AddErrorToStack(withoutClock);
    data.AddErrorToStack(CKestoDeviceError(Entry{}));
    const CKestoInfosErrorsDlg dialog(data);
    const std::pair<const char *, QString> expected[] = {
        {"infos", "1    05/03/2021 14:07    " + info.GetLabel() + " (In 05)"},
        {"errors", "1    " + withoutClock.GetLabel() + " (Er 07)"},
        {"humidifierErrors", "1    01/02/2022 03:04    " + error.GetLabel() + " (Er 12)"},
        {"accessoryErrors", "No message."}};
    for (const auto &[name, line] : expected) {
        const auto &list = control<QListWidget>(dialog, name);
        ASSERT_EQ(list.count(), 1) << name;
        EXPECT_EQ(list.item(0)->text().toStdString(), line.toStdString());
    }
}
