#include "gearbase/dialogs/device/access_code.h"

#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/profile_file.h"
#include "tests/support/modal_box.h"
#include "tests/support/test_home.h"

#include <QLineEdit>
#include <gtest/gtest.h>

namespace
{

bool unlocks(AccessCode code, const QString &typed, QDialog::DialogCode answer = QDialog::Accepted)
{
    onNextBox([&](QDialog &box) {
        box.findChild<QLineEdit *>()->setText(typed);
        box.done(answer);
    });
    return askAccessCode(code, nullptr);
}

TEST(AccessCode, TheDeliveredCodeHoldsUntilTheProfileHasItsOwn)
{
    TestHome home;
    const ProfileFile file(AppFolders::besideProgram("access_codes.ini"));
    const QString delivered = file.text("Access", "Maintenance");
    EXPECT_TRUE(unlocks(AccessCode::Maintenance, delivered));
    EXPECT_FALSE(unlocks(AccessCode::HiddenOptions, delivered));

    appProfile().setText("Access", "Maintenance", "pebble");
    EXPECT_TRUE(unlocks(AccessCode::Maintenance, "PEBBLE"));
    EXPECT_FALSE(unlocks(AccessCode::Maintenance, "pebble", QDialog::Rejected));
    for (const QString &wrong : {delivered, QString("pebbles"), QString()})
        EXPECT_FALSE(unlocks(AccessCode::Maintenance, wrong));
    EXPECT_TRUE(unlocks(AccessCode::HiddenOptions, file.text("Access", "HiddenOptions")));
}

} // namespace
