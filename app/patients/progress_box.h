#pragma once

#include "common/foundation/texts/held_messages.h"
#include "common/foundation/threads/progress.h"

#include <QElapsedTimer>
#include <QProgressDialog>

/// Shows how far work on the user-interface thread is, once it takes longer than a moment, and lets the user
/// end it. Hand progress() to the work; the box must outlive it. While it lives, ask nothing: it takes every
/// click. What the work tells is shown when it has gone.
class ProgressBox
{
public:
    /// A page that is being made belongs to no window yet: the box takes the one on the screen.
    explicit ProgressBox(QWidget *parent);

    Progress progress();

private:
    void tell(std::size_t done, std::size_t total);

    HeldMessages m_messages; // before the dialog, to go after it
    QProgressDialog m_dialog;
    std::stop_source m_stop;
    std::size_t m_done = 0;
    QElapsedTimer m_sinceLast, m_sinceChange;
};
