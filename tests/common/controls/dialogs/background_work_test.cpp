#include "common/controls/dialogs/background_work.h"

#include "tests/support/keys_and_clicks.h"
#include "tests/support/recording_notifier.h"

#include <QPushButton>
#include <QTimer>
#include <gtest/gtest.h>

#include <future>

TEST(BackgroundWork, LosesClicksAndHoldsMessagesUntilItHasEnded)
{
    const auto notifier = RecordingNotifier::install();
    QPushButton button;
    int clicks = 0;
    QObject::connect(&button, &QPushButton::clicked, [&clicks] { ++clicks; });
    button.show();
    std::promise<void> told, clicked;
    QTimer::singleShot(0, [&] {
        told.get_future().wait();
        QTest::mouseClick(&button, Qt::LeftButton);
        EXPECT_TRUE(notifier->messages().empty());
        clicked.set_value();
    });
    workAside(&button, [&] {
        Notifier::current().tell("done");
        told.set_value();
        clicked.get_future().wait();
    });
    EXPECT_EQ(clicks, 0);
    EXPECT_EQ(notifier->messages().size(), 1u);
    QTest::mouseClick(&button, Qt::LeftButton);
    EXPECT_EQ(clicks, 1);
    RecordingNotifier::restore();
}
