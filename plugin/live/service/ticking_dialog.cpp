#include "plugin/live/service/ticking_dialog.h"

#include "common/foundation/threads/program_end.h"

#include <QScopeGuard>

TickingDialog::TickingDialog(std::chrono::milliseconds period, QWidget *parent) : CQDVDialog(parent)
{
    m_ticks.setInterval(period);
    m_ticks.setTimerType(Qt::PreciseTimer);
    connect(&m_ticks, &QTimer::timeout, this, [this] {
        if (!m_context->window)
            endWith(std::make_exception_ptr(WindowGone()));
        else if (isVisible() && !m_isPolling && m_commands == 0)
            tick();
    });
}

void TickingDialog::runOn(CommandContext &context)
{
    m_context = &context;
    context.requireSameDevice();
    readAtOpening();
    if (!m_failure) {
        m_ticks.start();
        exec();
        m_ticks.stop();
    }
    if (!m_failure && !untoldFailure()) // what has failed before has been told
        context.oweNothing();
    if (ProgramEnd::isUnderWay() && !m_isWriting)
        context.hold.cancelTick();
    context.hold.finishTick(); // its write may still fail
    if (context.window) {
        if (m_failure)
            std::rethrow_exception(m_failure);
        if (const std::optional<Txt> failure = untoldFailure())
            context.tellFailure(*failure);
    }
    context.requireWindow();
}

void TickingDialog::poll(LiveWorker::Exchanges exchanges, std::function<void(const ProtocolException *)> done,
                         Poll kind)
{
    m_isWriting = kind == Poll::Writes;
    if (m_isWriting)
        exchanges = m_context->onSameDevice(std::move(exchanges));
    m_isPolling = m_context->hold.start(std::move(exchanges), [this, done](std::exception_ptr failure) {
        m_isPolling = false;
        try {
            if (failure)
                std::rethrow_exception(failure);
        } catch (const ProtocolException &error) {
            if (m_isWriting)
                m_context->owe();
            return done(&error);
        } catch (...) {
            return endWith(failure);
        }
        done(nullptr);
    });
}

bool TickingDialog::command(const std::function<void()> &work)
{
    if (!m_context)
        return false;
    ++m_commands;
    const auto goOn = qScopeGuard([this] { --m_commands; });
    try {
        try {
            m_context->requireWindow();
            m_context->hold.finishTick();
            if (!m_failure)
                work();
            return !m_failure;
        } catch (const ProtocolException &error) {
            m_context->tellFailure(error.message());
        }
    } catch (...) {
        endWith(std::current_exception());
    }
    return false;
}

void TickingDialog::endWith(std::exception_ptr failure)
{
    if (!m_failure)
        m_failure = std::move(failure);
    for (QDialog *above : findChildren<QDialog *>())
        if (above->isVisible())
            above->done(Rejected);
    done(Rejected);
}
