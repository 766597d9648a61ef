#pragma once

#include "common/controls/dialogs/background_work.h"
#include "plugin/live/link/live_worker.h"

#include <QPointer>
#include <QWidget>

#include <atomic>
#include <functional>
#include <future>
#include <memory>

/// One command's claim on the link, and the only way to talk to the device beside the worker. Claims may
/// nest; the worker goes on when the last one has ended.
class LinkHold : public QObject
{
    Q_OBJECT
public:
    /// The user has pressed Cancel.
    struct Cancelled {
    };

    /// `beforeResume` runs whenever the worker is about to go on after an exchange.
    LinkHold(std::shared_ptr<LiveWorker> worker, QWidget *window, std::function<void()> beforeResume = {});
    ~LinkHold() override;

    /// What may end exchanges early: nothing ends writes and erases. With Cancel the program's end does, too.
    enum class EndedBy { Nothing, ProgramEnd, Cancel };
    /// Returns when `exchanges` have been carried out, on a thread of their own: they work on values that the
    /// window does not use.
    void run(const LiveWorker::Exchanges &exchanges, EndedBy end = EndedBy::Nothing);
    /// Between two commands of `exchanges`.
    void checkCancelled() const;
    /// The link has failed, or was ended: nothing reaches the device any more.
    bool hasEnded() const { return m_worker->hasEnded(); }
    /// From an exchange that has sent a change. Whatever fails after it in this command leaves open what the
    /// device holds.
    void noteChange() { m_hasBegunChange = true; }
    bool hasBegunChange() const { return m_hasBegunChange; }
    void forgetChange() { m_hasBegunChange = false; }
    /// The worker goes on until the next exchange: before a dialog that follows one. Else it rests until
    /// the command ends.
    void resume();

    /// One tick of a dialog that keeps the link: returns at once and shows no box. `done` runs on the
    /// window's thread, with what was thrown or null; never after the hold has ended. A tick is left out,
    /// with false, while the one before is under way. run() and resume() wait for it.
    bool start(LiveWorker::Exchanges exchanges, std::function<void(std::exception_ptr)> done);
    /// Returns when no tick is under way any more and its `done` has run. Before a ticking dialog goes.
    void finishTick();
    /// Before it, when the tick only reads and nobody waits for what it brings.
    void cancelTick() { m_cancelled = true; }

signals:
    /// From the tick's thread. It carries nothing: the outcome waits in the tick's future.
    void tickEnded();

private:
    void reportTick();
    void prepareResume();

    const std::shared_ptr<LiveWorker> m_worker;
    const QPointer<QWidget> m_window;
    const std::function<void()> m_beforeResume;
    bool m_hasPaused = false;
    bool m_refusesTicks = false;
    std::shared_future<std::exception_ptr> m_tick;
    std::function<void(std::exception_ptr)> m_tickDone;
    std::atomic_bool m_cancelled = false;
    std::atomic_bool m_hasBegunChange = false;
};
