#include "gearbase/dialogs/device/patient_block_dialog.h"

#include <QLineEdit>
#include <QPushButton>
#include <QTest>
#include <gtest/gtest.h>

TEST(PatientBlockDialog, GivesBackWhatWasTyped)
{
    const PatientInformationsDlg::Names names{"Martin", "Anne", "Dr Roux", "Dr Blanc"};
    for (const char *button : {"ok", "cancel"}) {
        PatientInformationsDlg dialog(names);
        dialog.show();
        auto *firstName = dialog.findChild<QLineEdit *>("firstName");
        EXPECT_EQ(firstName->text(), "Anne");
        firstName->selectAll();
        QTest::keyClicks(firstName, "Marie-Antoinette Josephine");
        dialog.findChild<QPushButton *>(button)->click();
        PatientInformationsDlg::Names expected = names;
        if (dialog.result() == QDialog::Accepted)
            expected.firstName = "Marie-Antoinette Jos"; // what the device has room for
        EXPECT_EQ(dialog.result() == QDialog::Accepted, button == std::string("ok"));
        EXPECT_EQ(dialog.names(), expected);
    }
}
