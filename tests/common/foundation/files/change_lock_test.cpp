#include "common/foundation/files/file_stamp.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/locked_elsewhere.h"
#include "tests/support/patience.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

#include <atomic>
#include <future>
#include <thread>

#include <sys/resource.h>

using namespace std::chrono_literals;

TEST(ChangeLock, TakesOverOnlyALockThatNobodyHasTouchedWhileItWaited)
{
    const TestHome home;
    const struct {
        ChangeLock::Patience patience;
        bool isTouched, isTaken;
    } cases[] = {{{100ms, 10s}, false, false}, {{5s, 100ms}, false, true}, {{300ms, 100ms}, true, false}};
    for (const auto &c : cases) {
        SCOPED_TRACE(&c - cases);
        const LockedElsewhere other(home.file("list"), c.patience);
        QFile lockFile(other.file());
        // By the other computer's clock it is old.
        ASSERT_TRUE(
            lockFile.open(QIODevice::ReadWrite) &&
            lockFile.setFileTime(QDateTime::currentDateTime().addDays(-1), QFile::FileModificationTime));
        std::atomic<bool> isOver = !c.isTouched;
        const std::jthread owner([&] {
            for (; !isOver; std::this_thread::sleep_for(10ms))
                lockFile.setFileTime(QDateTime::currentDateTime(), QFile::FileModificationTime);
        });
        EXPECT_EQ(static_cast<bool>(ChangeLock(home.file("list"))), c.isTaken);
        isOver = true;
    }
}

TEST(ChangeLock, IsNotTakenFromAnOwnerWhomTheDiskKeepsWaiting)
{
    const TestHome home;
    const LockedElsewhere other(home.file("list"), {300ms, 100ms});
    EXPECT_FALSE(ChangeLock(home.file("list"), {[](auto, auto) { std::this_thread::sleep_for(200ms); }}))
        << "each look took longer than a living owner needs to touch it";
}

TEST(ChangeLock, StopsWaitingWhenItIsAskedTo)
{
    const TestHome home;
    const LockedElsewhere other(home.file("list"), {});
    int asked = 0;
    std::stop_source stop;
    const auto stopAtThird = [&](auto, auto) {
        if (++asked == 3)
            stop.request_stop();
    };
    EXPECT_FALSE(ChangeLock(home.file("list"), {stopAtThird, stop.get_token()}));
    EXPECT_EQ(asked, 3);
    EXPECT_TRUE(ChangeLock(home.file("missing/list"))) << "the write will tell";
}

TEST(ChangeLock, IsNotTakenForAbandonedHoweverLongItIsHeld)
{
    const TestHome home;
    ChangeLock::setPatience({5s, 100ms});
    const ChangeLock lock(home.file("list"));
    for (int i = 0; i < 3; ++i) {
        const FileStamp before = FileStamp::of(home.file("list.lock"));
        const auto isTouched = [&] { return !(FileStamp::of(home.file("list.lock")) == before); };
        EXPECT_TRUE(QTest::qWaitFor(isTouched, patience));
    }
    ChangeLock::setPatience({});
}

TEST(ChangeLock, IsGotAgainOnlyByTheThreadThatHasIt)
{
    const TestHome home;
    ChangeLock::setPatience({100ms, 10s});
    const auto isGot = [&] { return static_cast<bool>(ChangeLock(home.file("list"))); };
    const auto isGotElsewhere = [&] { return std::async(std::launch::async, isGot).get(); };
    {
        const ChangeLock lock(home.file("list"));
        EXPECT_TRUE(isGot());
        EXPECT_FALSE(isGotElsewhere()) << "although it was given back once";
    }
    EXPECT_TRUE(isGotElsewhere());
    ChangeLock::setPatience({});
}

TEST(ChangeLock, IsNoWayRoundWhenTheDiskFailsForAMoment)
{
    const TestHome home;
    const LockedElsewhere other(home.file("list"));
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    const rlimit none{0, files.rlim_max};
    setrlimit(RLIMIT_NOFILE, &none);
    EXPECT_FALSE(ChangeLock(home.file("list"), {[&](auto, auto) { setrlimit(RLIMIT_NOFILE, &files); }}));
    setrlimit(RLIMIT_NOFILE, &files);
}
