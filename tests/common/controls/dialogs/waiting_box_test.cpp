#include "common/controls/dialogs/waiting_box.h"

#include "common/foundation/values/clock.h"
#include "tests/support/keys_and_clicks.h"

#include <QProgressBar>
#include <QSignalSpy>
#include <gtest/gtest.h>

TEST(WaitingBox, EndsByTheClock)
{
    const struct {
        int waitingTime, elapsed, progress;
        bool isOpen;
    } cases[] = {{5, 3, 3, true}, {5, 5, 5, true}, {5, 6, 5, false}, {0, 4000, 7, true}, {4000, 12, 1, true}};
    for (const auto &[waitingTime, elapsed, progress, isOpen] : cases) {
        Clock::set(CMyOleDateTime(2023, 3, 5, 10, 0, 0));
        CWaitingDlg box;
        box.setWaitingTimeSec(waitingTime);
        box.showBeside();
        QTest::qWait(150);
        Clock::sleep(std::chrono::seconds(elapsed));
        QTest::qWait(250);
        EXPECT_EQ(box.isVisible(), isOpen) << waitingTime << ' ' << elapsed;
        EXPECT_EQ(box.getSecondsElapsed(), elapsed);
        if (isOpen)
            EXPECT_EQ(box.findChild<QProgressBar *>()->value(), progress) << waitingTime << ' ' << elapsed;
        else
            EXPECT_EQ(box.result(), QDialog::Accepted);
    }
    Clock::reset();
}

TEST(WaitingBox, IsNotCancelledByAReturnThatWasMeantForTheBoxBefore)
{
    const struct {
        std::vector<Qt::Key> keys;
        bool isOpen;
    } cases[] = {{{Qt::Key_Return, Qt::Key_Enter, Qt::Key_Space}, true},
                 {{Qt::Key_Tab, Qt::Key_Return}, false},
                 {{Qt::Key_Escape}, false}};
    for (const auto &[keys, isOpen] : cases) {
        CWaitingDlg box;
        box.showBeside();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&box));
        for (const Qt::Key key : keys)
            QTest::keyClick(box.windowHandle(), key);
        EXPECT_EQ(box.isVisible(), isOpen) << keys.front();
    }
}

TEST(WaitingBox, WithoutCancelStaysAsLongAsTheWork)
{
    Clock::set(CMyOleDateTime(2023, 3, 5, 10, 0, 0));
    CWaitingDlg box;
    box.showMessageOnly();
    box.showBeside();
    Clock::sleep(std::chrono::minutes(1));
    QTest::qWait(250);
    EXPECT_TRUE(box.isVisible());
    Clock::reset();
}
