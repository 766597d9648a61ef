#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

/// A thread that calls one function, pass after pass, and can be started, paused, resumed and stopped
/// in any order, any number of times and from any thread: every call returns.
/// Called from inside a pass, pause() and stop() only ask; the pass ends first.
class PausableWorker
{
public:
    enum class State { Stopped, Running, Pausing, Paused, Stopping };
    using Pass = std::function<void(PausableWorker &)>;

    /// An exception that leaves `pass` pauses the worker.
    explicit PausableWorker(Pass pass);
    ~PausableWorker();
    PausableWorker(const PausableWorker &) = delete;
    PausableWorker &operator=(const PausableWorker &) = delete;

    void start();
    /// Returns when no pass is running any more.
    void pause();
    void resume();
    void stop();

    State state() const;

    /// For the pass: waits, and answers false when it was cut short by pause() or stop().
    bool wait(std::chrono::milliseconds time);
    /// For the pass: somebody asked for a pause or the end.
    bool shouldYield() const;

private:
    void run();
    void askToStop();
    bool isCalledFromPass() const;

    const Pass m_pass;
    mutable std::mutex m_mutex;
    std::condition_variable m_changed;
    State m_state = State::Stopped;
    std::thread::id m_threadId;
    std::thread m_thread;
    std::mutex m_joining; ///< held while a thread is started or joined
};
