#include "common/pdf_report/dialogs/pdf_options_dialog.h"

#include "tests/support/test_home.h"
#include "tests/support/worked_dialog.h"

#include <gtest/gtest.h>

TEST(PdfOptionsDialog, StoresThePasswordAsItWasTypedOrRefusesIt)
{
    const TestHome home;
    const QString refusal = text(Txt::PdfPasswordForm);
    const struct {
        QString typed, refusal, stored;
    } cases[] = {{" s3cret; ", {}, " s3cret; "},
                 {"Müller2024", refusal, " s3cret; "},
                 {QString(33, 'x'), refusal, " s3cret; "},
                 {QString(32, 'x'), {}, QString(32, 'x')},
                 {"", {}, ""}};
    for (const auto &[typed, refused, stored] : cases) {
        CDlgPDFOptions dialog;
        dialog.show();
        auto &field = control<QLineEdit>(dialog, "password");
        field.setText(typed);
        EXPECT_EQ(refusalOf(dialog), refused) << typed.toStdString();
        EXPECT_EQ(field.text(), typed);
        EXPECT_EQ(CPDFOptions().password, stored);
    }
}
