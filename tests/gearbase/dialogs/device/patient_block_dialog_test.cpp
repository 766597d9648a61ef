#include "gearbase/dialogs/device/patient_block_dialog.h"

#include "tests/support/worked_dialog.h"

#include <gtest/gtest.h>

TEST(PatientBlockDialog, GivesBackWhatWasTyped)
{
    const PatientInformationsDlg::Names names{"Martin", "Anne", "Dr Roux", "Dr Blanc"};
    for (const char *button : {"ok", "cancel"}) {
        PatientInformationsDlg dialog(names);
        dialog.show();
        auto &firstName = control<QLineEdit>(dialog, "firstName");
        EXPECT_EQ(firstName.text(), "Anne");
        firstName.setText("Marie-Antoinette Łucja");
        EXPECT_EQ(refusalOf(dialog), formatText(Txt::TextTooLong, 20)) << "the device has no room for it";
        firstName.setText(" Marie-Antoinette Łuc");
        click(dialog, button);
        PatientInformationsDlg::Names expected = names;
        if (dialog.result() == QDialog::Accepted)
            expected.firstName = "Marie-Antoinette Łuc";
        EXPECT_EQ(dialog.result() == QDialog::Accepted, button == std::string("ok"));
        EXPECT_EQ(dialog.names(), expected);
    }
}
