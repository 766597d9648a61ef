#pragma once

#include <QTimer>

#include <deque>
#include <functional>

/// What views ask of the main window, run in order after the asking call has returned: one at a time, and
/// never behind the back of an open box.
class ShellRequests : public QObject
{
public:
    explicit ShellRequests(QObject *parent = nullptr);

    void add(std::function<void()> request);
    /// Forgets what has not run yet.
    void clear() { m_waiting.clear(); }
    bool isRunning() const { return m_running; }

private:
    void runNext();

    std::deque<std::function<void()>> m_waiting;
    QTimer m_timer;
    bool m_running = false;
};
