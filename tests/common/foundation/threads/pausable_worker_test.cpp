#include "common/foundation/threads/pausable_worker.h"

#include <gtest/gtest.h>

#include <atomic>
#include <random>

using namespace std::chrono_literals;

TEST(PausableWorker, EveryCallReturnsInWhateverOrderTwoThreadsMakeThem)
{
    std::atomic<int> running = 0, most = 0, passes = 0;
    PausableWorker worker([&](PausableWorker &self) {
        most = std::max(most.load(), ++running);
        if (++passes % 3 == 0)
            self.wait(1h);
        --running;
    });
    const auto order = [&](unsigned seed) {
        std::minstd_rand random(seed);
        for (int i = 0; i < 4000; ++i) {
            switch (random() % 4) {
            case 0:
                worker.start();
                break;
            case 1:
                worker.pause();
                break;
            case 2:
                worker.resume();
                break;
            default:
                worker.stop();
            }
        }
    };
    std::thread other(order, 1);
    order(2);
    other.join();

    worker.stop();
    EXPECT_EQ(worker.state(), PausableWorker::State::Stopped);
    EXPECT_EQ(running, 0);
    EXPECT_LE(most, 1); // 0 when no pass could begin between two calls
    const int before = passes;
    worker.start();
    while (passes == before)
        std::this_thread::yield();
}

TEST(PausableWorker, PauseReturnsOnlyWhenThePassHasEndedAlsoWhileTheWorkerIsBeingStopped)
{
    std::atomic<bool> inPass = false;
    PausableWorker worker([&](PausableWorker &self) {
        inPass = true;
        self.wait(1h);
        std::this_thread::sleep_for(20ms);
        inPass = false;
    });
    for (const bool stopping : {false, true}) {
        worker.start();
        worker.resume();
        while (!inPass)
            std::this_thread::yield();
        std::thread other;
        if (stopping) {
            other = std::thread([&] { worker.stop(); });
            while (worker.state() == PausableWorker::State::Running)
                std::this_thread::yield();
        }
        worker.pause();
        EXPECT_FALSE(inPass) << "stopping: " << stopping;
        if (other.joinable())
            other.join();
    }
}

TEST(PausableWorker, APassMayStopItsWorkerAndAnExceptionPausesIt)
{
    std::atomic<int> passes = 0;
    PausableWorker worker([&](PausableWorker &self) {
        if (++passes == 1)
            throw std::runtime_error("the device is gone");
        self.stop();
    });
    const auto waitFor = [&](PausableWorker::State state) {
        while (worker.state() != state)
            std::this_thread::yield();
    };
    worker.start();
    waitFor(PausableWorker::State::Paused);
    EXPECT_EQ(passes, 1);
    worker.resume();
    waitFor(PausableWorker::State::Stopped);
    worker.start();
    waitFor(PausableWorker::State::Stopped);
    EXPECT_EQ(passes, 3);
}
