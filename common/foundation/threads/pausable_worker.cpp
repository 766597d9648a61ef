#include "common/foundation/threads/pausable_worker.h"

PausableWorker::PausableWorker(Pass pass) : m_pass(std::move(pass)) {}

PausableWorker::~PausableWorker()
{
    stop();
}

void PausableWorker::start()
{
    if (isCalledFromPass())
        return;
    const std::lock_guard joining(m_joining);
    {
        const std::lock_guard lock(m_mutex);
        if (m_state != State::Stopped && m_state != State::Stopping)
            return;
    }
    if (m_thread.joinable())
        m_thread.join();
    const std::lock_guard lock(m_mutex);
    m_thread = std::thread([this] { run(); });
    m_threadId = m_thread.get_id();
    m_state = State::Running;
}

void PausableWorker::pause()
{
    std::unique_lock lock(m_mutex);
    if (m_state == State::Running)
        m_state = State::Pausing;
    m_changed.notify_all();
    if (std::this_thread::get_id() != m_threadId)
        m_changed.wait(lock, [this] { return m_state != State::Pausing && m_state != State::Stopping; });
}

void PausableWorker::resume()
{
    const std::lock_guard lock(m_mutex);
    if (m_state == State::Paused || m_state == State::Pausing)
        m_state = State::Running;
    m_changed.notify_all();
}

void PausableWorker::stop()
{
    if (isCalledFromPass()) {
        askToStop();
        return;
    }
    // Asked for under this lock, so that no start() comes between the request and the join.
    const std::lock_guard joining(m_joining);
    askToStop();
    if (m_thread.joinable())
        m_thread.join();
}

void PausableWorker::askToStop()
{
    const std::lock_guard lock(m_mutex);
    if (m_state != State::Stopped)
        m_state = State::Stopping;
    m_changed.notify_all();
}

bool PausableWorker::isCalledFromPass() const
{
    const std::lock_guard lock(m_mutex);
    return std::this_thread::get_id() == m_threadId;
}

PausableWorker::State PausableWorker::state() const
{
    const std::lock_guard lock(m_mutex);
    return m_state;
}

bool PausableWorker::wait(std::chrono::milliseconds time)
{
    std::unique_lock lock(m_mutex);
    return !m_changed.wait_for(lock, time, [this] { return m_state != State::Running; });
}

bool PausableWorker::shouldYield() const
{
    return state() != State::Running;
}

void PausableWorker::run()
{
    std::unique_lock lock(m_mutex);
    while (m_state != State::Stopping) {
        if (m_state == State::Running) {
            lock.unlock();
            bool failed = false;
            try {
                m_pass(*this);
            } catch (...) {
                failed = true;
            }
            lock.lock();
            if (failed && m_state == State::Running)
                m_state = State::Pausing;
            continue;
        }
        m_state = State::Paused;
        m_changed.notify_all();
        m_changed.wait(lock, [this] { return m_state != State::Paused; });
    }
    m_state = State::Stopped;
    m_threadId = {};
    m_changed.notify_all();
}
