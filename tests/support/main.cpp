#include "common/controls/style/steady_hand.h"
#include "tests/support/test_home.h"

#include <QApplication>
#include <gtest/gtest.h>

/// Every test program starts here: without a screen unless one is asked for, and never on a user's own data.
int main(int argc, char **argv)
{
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    const TestHome home;
    qputenv("XDG_CONFIG_HOME", home.path().toUtf8()); // where file dialogs note what they showed last
    QApplication application(argc, argv);
    const SteadyHand hand; // as in the program
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
