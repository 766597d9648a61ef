#pragma once

#include <QTimer>

#include <deque>
#include <functional>

/// A modal box or a menu waits for its answer. That lasts until its event loop has returned, a moment longer
/// than it is seen: whoever opened it must still be there then.
bool isBoxOpen();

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
