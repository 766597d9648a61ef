#include "app/patients/filing/device_data_file.h"
#include "gearbase/data/card/settings_card.h"
#include "gearbase/data/download/download_header.h"
#include "plugin/device/settings/settings_record.h"
#include "tests/app/patients/downloads.h"
#include "tests/app/patients/shown_pages.h"

#include <QAbstractButton>
#include <QLabel>

namespace
{

class CardPages : public ShownPages
{
protected:
    CardPages()
    {
        makePatient(root, "P1", "Dupont");
        view.showPage(Page::CardUtilities);
    }
};

} // namespace

TEST_F(CardPages, PrepareAPatientCardForThePatientsDevice)
{
    onNextBox([](QDialog &box) {
        EXPECT_EQ(box.findChild<QLabel *>("first")->text(), "No Patient selected");
        box.accept();
    });
    click("patientCard");
    view.selectPatient("P1");
    onNextBox([](QDialog &box) {
        EXPECT_EQ(box.findChild<QLabel *>("first")->text(), "No device defined for this patient");
        box.accept();
    });
    click("patientCard");
    EXPECT_EQ(shell.pages().current, Page::CardUtilities);

    // He has a new device since his last download: nothing of the old one may reach it.
    for (const auto &[serialNumber, pressure, time] :
         {std::tuple{"NEW", 111, "202404011200"}, std::tuple{"OLD", 55, "202404021200"}}) {
        const auto data = readDevice(usedDevice(3, serialNumber));
        dynamic_cast<CKestoAutoSettings &>(*data->GetCurrentSettings()).SetConsPressure(pressure);
        ASSERT_TRUE(SaveDataFile(*data, "P1", root + "/P1_KV/P1_" + time + ".kv2"));
    }
    CSLDataPatient onAnotherComputer("P1", root);
    ASSERT_EQ(onAnotherComputer.Load(), 0);
    ASSERT_EQ(onAnotherComputer.SetCurrentDevice(DeviceType::Auto2700, "NEW", true), 0);
    click("patientCard");
    ASSERT_EQ(shell.pages().current, Page::CardProgramming);
    EXPECT_EQ(find<QLabel>("item0").text(), "S.N. = NEW (Nuvo)");
    EXPECT_EQ(dynamic_cast<CKestoAutoSettings &>(*shell.document().settings()).GetConsPressure(), 111);

    ASSERT_TRUE(QDir(root).rename("P1_KV", "P2_KV")); // a colleague has given him another identifier
    view.showPage(Page::CardUtilities);
    click("patientCard");
    EXPECT_EQ(shell.pages().current, Page::CardUtilities);
    EXPECT_EQ(told->messages(), std::vector{formatText(Txt::PatientHasGone, "P1")});
}

TEST_F(CardPages, NameTheFactoryValuesAmongThePatientsSettings)
{
    constexpr auto fromLink = COMPLIANCE_ORIGIN::DirectLink, fromCard = COMPLIANCE_ORIGIN::SdCard;
    constexpr int bothAccessories = 0x03;
    const struct {
        COMPLIANCE_ORIGIN origin;
        int accessories;
        bool isDamaged;
        const char *named;
    } downloads[] = {
        {fromLink, 0, false,
         "These settings were in force on 01/04/2024 14:05. "
         "What has been changed since, over the link or by a card, is not among them."},
        {fromLink, bothAccessories, false, "Heated tube"},
        {fromCard, 0, false, "Presso Start, Pressure unit, Display brightness"},
        {fromCard, bothAccessories, false,
         "Presso Start, Pressure unit, Display brightness, Humidifier, Heated tube"},
        {fromCard, 0, true, "The settings start from factory values, not from the patient's prescription."}};
    view.selectPatient("P1");
    shell.document().patient()->SetCurrentDevice(DeviceType::Auto2700, "SIM0000123", true);
    int minute = 10;
    for (const auto &[origin, accessories, isDamaged, named] : downloads) {
        DeviceDescription device = usedDevice(1);
        device.settings.flags = accessories;
        device.sessions[0].settings = device.settings;
        device.sessions[0].damaged = isDamaged;
        QByteArray image = MemoryImage(device).download();
        DownloadHeader header = *DownloadHeader::fromBytes(image);
        header.origin = origin;
        header.settingsStackCount = 0;
        const auto data = readDevice(device);
        data->SetRawData(image.replace(0, DownloadHeader::size, header.toBytes()));
        dynamic_cast<CKestoAutoSettings &>(*data->GetCurrentSettings()).SetEnableDisableFlag(accessories);
        ASSERT_TRUE(SaveDataFile(*data, "P1", root + QString("/P1_KV/P1_2024040112%1.kv2").arg(++minute)));

        view.showPage(Page::CardUtilities);
        click("patientCard");
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        const auto *notice = view.findChild<QLabel *>("factoryValues");
        EXPECT_EQ(notice ? notice->text().section('\n', -1).toStdString() : "", named);
    }
}

TEST_F(CardPages, PrepareAMaintenanceCardForATypeOfDevice)
{
    view.selectPatient("P1");
    pressInNextBox("cancel");
    click("maintenanceCard");
    EXPECT_EQ(shell.pages().current, Page::CardUtilities);
    EXPECT_FALSE(shell.document().patient());
    onNextBox([](QDialog &box) {
        auto *ok = box.findChild<QWidget *>("ok");
        EXPECT_FALSE(ok->isEnabled());
        box.findChild<QAbstractButton *>("type2720")->click();
        EXPECT_TRUE(ok->isEnabled());
        QTest::mouseClick(ok, Qt::LeftButton);
    });
    click("maintenanceCard");
    EXPECT_EQ(shell.pages().current, Page::CardProgramming);
    EXPECT_EQ(shell.document().settings()->GetDeviceType(), DeviceType::Bilevel2720);
    EXPECT_EQ(shell.document().cardSettings()->GetCardType(), SDCARD_CARD_TYPE::Maintenance);

    view.resize(680, 600);
    QApplication::processEvents();
    const QWidget &edit = find<QWidget>("edit2");
    EXPECT_EQ(edit.visibleRegion(), edit.rect()) << "also in a narrow window";
}

TEST_F(CardPages, ImportWithoutACurrentPatient)
{
    view.selectPatient("P1");
    click("import");
    EXPECT_FALSE(shell.document().patient() || shell.bandShown);
    EXPECT_EQ(shell.asked, QStringList("importMemoryCard"));
}
