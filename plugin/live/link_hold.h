#pragma once

#include "plugin/live/live_worker.h"

#include <QPointer>
#include <QWidget>

#include <atomic>
#include <functional>
#include <memory>

/// The window of a command has been deleted while the command waited: it must not be touched any more.
struct WindowGone {
};

/// Runs `work` on a thread of its own. Meanwhile the windows live but take no input, and after a moment a box
/// asks for patience, with a Cancel button if there is something to call for it.
/// Throws what `work` throws, or WindowGone.
void workAside(QWidget *window, const std::function<void()> &work, const std::function<void()> &cancel = {});

/// One command's claim on the link, and the only way to talk to the device beside the worker. Claims may
/// nest; the worker goes on when the last one has ended.
class LinkHold
{
public:
    /// The user has pressed Cancel.
    struct Cancelled {
    };

    LinkHold(std::shared_ptr<LiveWorker> worker, QWidget *window);
    ~LinkHold();
    LinkHold(const LinkHold &) = delete;
    LinkHold &operator=(const LinkHold &) = delete;

    /// Returns when `exchanges` have been carried out, on a thread of their own: they work on values that the
    /// window does not use. Sequences of reads can be cancelled, writes and erases never.
    void run(const LiveWorker::Exchanges &exchanges, bool canCancel = false);
    /// Between two commands of `exchanges`.
    void checkCancelled() const;
    /// After a device error: the worker rests until the next command.
    void leavePaused() { m_worker->restUntilNextClaim(); }

private:
    const std::shared_ptr<LiveWorker> m_worker;
    const QPointer<QWidget> m_window;
    std::atomic_bool m_cancelled = false;
};
