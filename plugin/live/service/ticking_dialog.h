#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "plugin/live/commands/command_context.h"

#include <QTimer>

#include <chrono>

/// A technician's dialog that keeps the link to itself: it asks the device at every tick, without stalling
/// the window, and its buttons send their commands between two ticks.
class TickingDialog : public CQDVDialog
{
    Q_OBJECT
public:
    /// Reads the device and shows the dialog until it is closed. Throws what has ended it.
    void runOn(CommandContext &context);

protected:
    TickingDialog(std::chrono::milliseconds period, QWidget *parent);

    CommandContext &context() const { return *m_context; }
    /// Before the dialog is shown.
    virtual void readAtOpening() = 0;
    /// Left out while the poll before is under way.
    virtual void tick() = 0;
    /// From tick(). `done` gets the device's error, or null, and opens no box.
    enum class Poll { Reads, Writes };
    void poll(LiveWorker::Exchanges exchanges, std::function<void(const ProtocolException *)> done,
              Poll kind);
    /// Runs `work`, with its exchanges and boxes, while the ticks rest. A device error is shown and answers
    /// false; the dialog stays.
    bool command(const std::function<void()> &work);
    /// Of a write that a tick has made. It is told when the dialog has closed.
    virtual std::optional<Txt> untoldFailure() const { return {}; }
    /// For reads.
    void exchange(const LiveWorker::Exchanges &exchanges) { context().hold.run(exchanges); }
    /// Each stands for itself: when the program ends over the dialog, the device stays as it was last set.
    void change(const LiveWorker::Exchanges &exchanges)
    {
        context().change(exchanges);
        context().oweNothing();
    }
    /// Closes the dialog and those that it has opened; runOn() throws this.
    void endWith(std::exception_ptr failure);

private:
    CommandContext *m_context = nullptr;
    QTimer m_ticks;
    bool m_isPolling = false, m_isWriting = false;
    int m_commands = 0;
    std::exception_ptr m_failure;
};
