#include "plugin/live/link/link_hold.h"

#include "common/foundation/threads/program_end.h"

#include <QCoreApplication>
#include <QScopedValueRollback>

#include <utility>

LinkHold::LinkHold(std::shared_ptr<LiveWorker> worker, QWidget *window, std::function<void()> beforeResume)
    : m_worker(std::move(worker)), m_window(window), m_beforeResume(std::move(beforeResume))
{
    connect(this, &LinkHold::tickEnded, this, &LinkHold::reportTick, Qt::QueuedConnection);
    m_worker->claim();
}

LinkHold::~LinkHold()
{
    m_cancelled = true;
    if (m_tick.valid())
        m_tick.wait();
    prepareResume();
    m_worker->endClaim();
}

void LinkHold::run(const LiveWorker::Exchanges &exchanges, EndedBy end)
{
    finishTick();
    const QScopedValueRollback noTick(m_refusesTicks, true);
    m_hasPaused = true;
    m_cancelled = false;
    const auto isCancelled = [this, end] {
        return m_cancelled || (end == EndedBy::ProgramEnd && ProgramEnd::isUnderWay());
    };
    const auto cancel = [this] { m_cancelled = true; };
    try {
        workAside(
            m_window, [&] { m_worker->exchange(exchanges, isCancelled); },
            end == EndedBy::Cancel ? cancel : std::function<void()>());
    } catch (const std::exception &) {
        checkCancelled(); // what follows from Cancel is no error
        throw;
    }
    checkCancelled();
}

void LinkHold::checkCancelled() const
{
    if (m_cancelled || m_worker->hasEnded())
        throw Cancelled();
}

void LinkHold::resume()
{
    finishTick();
    prepareResume();
    m_worker->goOnWithinClaim();
}

void LinkHold::prepareResume()
{
    if (std::exchange(m_hasPaused, false) && m_window && m_beforeResume)
        m_beforeResume();
}

bool LinkHold::start(LiveWorker::Exchanges exchanges, std::function<void(std::exception_ptr)> done)
{
    if (m_tick.valid() || m_refusesTicks)
        return false;
    m_hasPaused = true;
    m_cancelled = false;
    m_tickDone = std::move(done);
    m_tick = std::async(std::launch::async, [this, exchanges = std::move(exchanges)] {
        std::exception_ptr failure;
        try {
            m_worker->exchange(exchanges, [this] { return m_cancelled.load(); });
            checkCancelled();
        } catch (...) {
            failure = std::current_exception();
        }
        if (m_cancelled) // what follows from that is no error
            failure = std::make_exception_ptr(Cancelled());
        emit tickEnded();
        return failure;
    });
    return true;
}

void LinkHold::finishTick()
{
    if (!m_tick.valid())
        return;
    const QScopedValueRollback noOtherTick(m_refusesTicks, true);
    workAside(m_window, [tick = m_tick] { tick.wait(); }); // its end is reported meanwhile
    QCoreApplication::sendPostedEvents(this);              // or here, when the program ends
}

void LinkHold::reportTick()
{
    const std::exception_ptr failure = std::exchange(m_tick, {}).get();
    const auto done = std::exchange(m_tickDone, {});
    if (m_window)
        done(failure);
}
