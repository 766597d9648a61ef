#include "tests/end_to_end/running_program.h"

#include "app/patients/pages/patient_manager.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/patient_record.h"
#include "common/foundation/values/clock.h"
#include "gearbase/data/card/settings_card.h"
#include "tests/app/patients/patients_on_disk.h"
#include "tests/support/full_disk.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/patience.h"
#include "tests/support/worked_dialog.h"

#include <QAbstractSlider>
#include <QGroupBox>

namespace
{

/// From the card page through the real windows to the file on the card.
class CardProgramming : public RunningProgram
{
protected:
    CardProgramming()
    {
        QDir().mkpath(card);
        person.answers["fileNameEdit"] = [this](QDialog &chooser) {
            control<QLineEdit>(chooser, "fileNameEdit").setText(card);
            choosesFolder ? chooser.accept() : chooser.reject();
            return QString();
        };
        person.answers["yes"] = [this](QDialog &box) {
            const bool asks = control(box, "yes").isVisible();
            questions += asks;
            return asks ? "yes" : "ok";
        };
    }
    ~CardProgramming() override { Clock::reset(); }

    void openPatientCard(DeviceType type)
    {
        ASSERT_TRUE(makePatient(root, "P1", "Dupont"));
        CSLDataPatient patient = patientOnDisk();
        ASSERT_EQ(patient.SetCurrentDevice(type, "NV0042", true), 0);
        press("memoryCard");
        ASSERT_TRUE(restsAt(Place::CardPage));
        dynamic_cast<PatientMgrView &>(window->activeView()).selectPatient("P1");
        press("patientCard");
        waitForCheckList();
    }

    void waitForCheckList()
    {
        ASSERT_TRUE(QTest::qWaitFor(
            [this] {
                const auto *write = window->findChild<QWidget *>("write");
                return write && write->isVisible() && !QApplication::activeModalWidget();
            },
            patience));
    }

    void editSettings(const char *button, const std::function<void(QDialog &)> &edit)
    {
        bool isEdited = false;
        person.answers["pressureGroup"] = [&](QDialog &dialog) {
            edit(dialog);
            isEdited = true;
            return "ok";
        };
        press(button);
        ASSERT_TRUE(QTest::qWaitFor([&] { return isEdited; }, patience));
        waitForCheckList();
    }

    static void tick(QDialog &dialog, const char *group)
    {
        QTest::keyClick(&control<QGroupBox>(dialog, group), Qt::Key_Space);
    }

    CSLDataPatient patientOnDisk() const
    {
        CSLDataPatient patient("P1", root);
        EXPECT_EQ(patient.Load(), 0);
        return patient;
    }

    /// The bytes at these places, as the device reads them.
    std::vector<int> onCard(const std::vector<int> &places) const
    {
        const QByteArray file = readWholeFile(card + "/upload.dat");
        std::vector<int> bytes;
        for (const int place : places)
            bytes.push_back(static_cast<std::uint8_t>(file.at(place)) ^ 0xA7);
        return bytes;
    }

    static constexpr int kind = 1, hardware = 3, maskHigh = 24, maskLow = 25;
    const QString card = home.file("card");
    bool choosesFolder = true;
    int questions = 0;
};

TEST_F(CardProgramming, AMaintenanceCardCarriesTheHumidifierAlone)
{
    person.answers["type2700"] = [](QDialog &box) {
        click(box, "type2700");
        return "ok";
    };
    press("memoryCard");
    press("maintenanceCard");
    waitForCheckList();
    EXPECT_FALSE(control(*window, "write").isEnabled()) << "nothing is chosen yet";

    editSettings("edit2", [](QDialog &dialog) {
        tick(dialog, "humidifierGroup");
        control<QAbstractSlider>(dialog, "humidifier").setValue(7);
    });
    editSettings("edit2", [](QDialog &dialog) {
        for (const auto *group : dialog.findChildren<QGroupBox *>())
            EXPECT_EQ(group->isChecked(), group->objectName() == "humidifierGroup");
    });
    EXPECT_EQ(control<QLabel>(*window, "item2").text(), "Humidifier : 7");
    EXPECT_FALSE(window->findChild<QWidget *>("factoryValues"));
    press("write");
    EXPECT_EQ(onCard({kind, hardware, maskHigh, maskLow, 563}), (std::vector{9, 0x33, 0x01, 0x00, 7}));
    EXPECT_EQ(person.told, std::vector<QString>{"Write done.\nYou can remove memory card from reader."});
    EXPECT_EQ(questions, 0) << "there is no patient to keep a note for";
}

class PatientCard : public CardProgramming, public testing::WithParamInterface<DeviceType>
{
};

INSTANTIATE_TEST_SUITE_P(, PatientCard, testing::Values(DeviceType::Auto2700, DeviceType::Bilevel2720),
                         deviceName);

TEST_P(PatientCard, CarriesAChangedPressureAndLeavesANote)
{
    const bool isAuto = GetParam() == DeviceType::Auto2700;
    openPatientCard(GetParam());
    editSettings("edit1", [](QDialog &dialog) {
        tick(dialog, "pressureGroup");
        click(dialog, "cpap");
        auto &bar = control(control(dialog, "pressure"), "track");
        QTest::keyClick(&bar, Qt::Key_Home);
        for (int step = 0; step < 13; ++step)
            QTest::keyClick(&bar, Qt::Key_Right);
    });
    EXPECT_TRUE(control(*window, "factoryValues").isVisible()) << "nothing was ever downloaded";

    CSLDataPatient elsewhere = patientOnDisk(); // another computer writes a note meanwhile
    elsewhere.AddTechNotes("Mask changed");
    ASSERT_EQ(elsewhere.Save(false), 0);
    Clock::set({2024, 3, 5, 14, 7, 9});
    press("write");

    EXPECT_EQ(onCard({kind, hardware, maskHigh, maskLow, 549}),
              (std::vector{1, isAuto ? 0x33 : 0x36, 0x00, 0x04, 105}));
    const QString notes = patientOnDisk().GetTechNotes();
    EXPECT_TRUE(notes.startsWith(
        "Mask changed\r\n-----Patient card / Settings /  2024-03-05 14:07:09 -----\r\nMode : CPAP\r\n"))
        << notes.toStdString();
    EXPECT_TRUE(notes.contains("10.5 cmH2O"));

    // His name goes onto the card only with its group, and never onto that of a bilevel device.
    constexpr int initial = 38;
    EXPECT_EQ(onCard({initial}).front(), 0);
    window->document().cardSettings()->SetMask(0x0001);
    press("write");
    EXPECT_EQ(onCard({initial}).front(), isAuto ? 'D' : 0);
}

TEST_F(CardProgramming, ACardThatWasNotWrittenLeavesNoFileAndNoNote)
{
    openPatientCard(DeviceType::Auto2700);
    editSettings("edit1", [](QDialog &dialog) { tick(dialog, "pressureGroup"); });

    person.answers["row0"] = [](QDialog &) { return "cancel"; }; // to the table of what would be written
    press("write");
    person.answers.erase("row0");
    EXPECT_TRUE(QDir(card).isEmpty());
    choosesFolder = false;
    press("write");
    choosesFolder = true;
    {
        const FullDisk full(100);
        press("write");
    }
    ASSERT_TRUE(QTest::qWaitFor([] { return !QApplication::activeModalWidget(); }, patience));
    ASSERT_EQ(person.told.size(), 1U) << "a cancelled choice of the card is no failure";
    EXPECT_TRUE(person.told[0].startsWith("Operation failed.\nThe disk, stick or card is full"));
    EXPECT_TRUE(QDir(card).isEmpty());
    EXPECT_EQ(questions, 0);
    EXPECT_EQ(patientOnDisk().GetTechNotes(), "");
}

} // namespace
