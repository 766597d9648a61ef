#include "common/foundation/pausable_worker.h"

PausableWorker::PausableWorker(Pass pass) : m_pass(std::move(pass)) {}

PausableWorker::~PausableWorker()
{
    stop();
}

void PausableWorker::start()
{
    {
        const std::lock_guard lock(m_mutex);
        if (isOwnThread())
            return;
    }
    const std::lock_guard joining(m_joining);
    {
        const std::lock_guard lock(m_mutex);
        if (m_state != State::Stopped && m_state != State::Stopping)
            return;
    }
    if (m_thread.joinable())
        m_thread.join();
    const std::lock_guard lock(m_mutex);
    m_stop = std::stop_source();
    m_state = State::Running;
    m_thread = std::thread([this, token = m_stop.get_token()] { run(token); });
    m_threadId = m_thread.get_id();
}

void PausableWorker::pause()
{
    std::unique_lock lock(m_mutex);
    if (m_state == State::Running)
        m_state = State::Pausing;
    m_changed.notify_all();
    if (!isOwnThread())
        m_changed.wait(lock, [this] { return m_state != State::Pausing; });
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
    {
        const std::lock_guard lock(m_mutex);
        if (m_state != State::Stopped)
            m_state = State::Stopping;
        m_stop.request_stop();
        m_changed.notify_all();
        if (isOwnThread())
            return;
    }
    const std::lock_guard joining(m_joining);
    if (m_thread.joinable())
        m_thread.join();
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

std::stop_token PausableWorker::stopToken() const
{
    const std::lock_guard lock(m_mutex);
    return m_stop.get_token();
}

void PausableWorker::run(std::stop_token stop)
{
    std::unique_lock lock(m_mutex);
    while (!stop.stop_requested()) {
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
        if (m_state == State::Pausing) {
            m_state = State::Paused;
            m_changed.notify_all();
        }
        m_changed.wait(lock, [&] { return m_state != State::Paused || stop.stop_requested(); });
    }
    m_state = State::Stopped;
    m_threadId = {};
    m_changed.notify_all();
}
