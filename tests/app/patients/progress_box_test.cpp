#include "app/patients/progress_box.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/recording_notifier.h"

#include <QApplication>
#include <QPushButton>
#include <QThread>
#include <QTimer>
#include <gtest/gtest.h>

#include <thread>

namespace
{

/// How many of the steps were done. Those of one thing tell the same all the time.
std::size_t workWithBox(std::size_t steps, bool isOneThing = false)
{
    ProgressBox box(nullptr);
    const Progress progress = box.progress();
    std::size_t done = 0;
    while (done < steps && (isOneThing ? progress(0, 1) : progress(done, steps))) {
        QThread::msleep(2);
        ++done;
    }
    return done;
}

} // namespace

TEST(ProgressBox, AppearsWhenWorkTakesLongAndEndsItOnCancel)
{
    for (const bool isOneThing : {false, true}) {
        QTimer cancel;
        QObject::connect(&cancel, &QTimer::timeout, [] {
            QWidget *const box = QApplication::activeModalWidget();
            ASSERT_NE(box, nullptr) << "requests do not wait yet";
            box->findChild<QPushButton *>()->click();
        });
        cancel.start(10);

        const std::size_t steps = 2000, done = workWithBox(steps, isOneThing);
        EXPECT_GT(done, 1u) << "short work shows no box";
        EXPECT_LT(done, steps);
    }
}

TEST(ProgressBox, IsCancelledByReturnOnlyOnItsButton)
{
    for (const bool isOnButton : {false, true}) {
        int returns = 0;
        QTimer user;
        QObject::connect(&user, &QTimer::timeout, [&] {
            if (QWidget *box = QApplication::activeModalWidget()) {
                if (isOnButton)
                    QTest::keyClick(box->windowHandle(), Qt::Key_Tab);
                QTest::keyClick(box->windowHandle(), Qt::Key_Return);
                ++returns;
            }
        });
        user.start(10);

        const std::size_t total = 200, done = workWithBox(total);
        EXPECT_GT(returns, 0);
        EXPECT_EQ(done < total, isOnButton) << "one that was meant for the box before ends nothing";
    }
}

TEST(ProgressBox, HoldsWhatTheWorkTellsUntilItHasGone)
{
    const auto told = RecordingNotifier::install();
    {
        const ProgressBox outer(nullptr);
        {
            const ProgressBox box(nullptr);
            Notifier::current().tell("first");
            std::jthread(
                [] { Notifier::current().tell({CError(CError::EErrorType::Error, Txt::NoDataAvailable)}); });
        }
        Notifier::current().tell("second");
        EXPECT_TRUE(told->messages().empty() && told->errors().empty());
    }
    EXPECT_EQ(told->messages(), std::vector<QString>({"first", "second"}));
    EXPECT_EQ(told->errors().size(), 1u);
    RecordingNotifier::restore();
}

TEST(ProgressBox, BelongsToTheWindowOnTheScreen)
{
    QWidget window, page; // which has no window yet
    window.show();
    const ProgressBox box(&page);
    EXPECT_NE(window.findChild<QProgressDialog *>(), nullptr);
}
