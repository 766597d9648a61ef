#include "app/patients/progress_box.h"

#include "common/controls/dialogs/box_owner.h"
#include "common/controls/dialogs/waiting_box.h"
#include "common/foundation/texts/texts.h"

#include <QCoreApplication>
#include <QThread>

namespace
{
constexpr int patience = 100; // ms without a box
constexpr int step = 50;      // ms between two looks at the user's input

QWidget *windowOf(QWidget *parent)
{
    return parent && parent->window()->isVisible() ? parent->window() : boxOwner();
}
} // namespace

ProgressBox::ProgressBox(QWidget *parent)
    : m_dialog(text(Txt::PleaseWait), text(Txt::Cancel), 0, 0, windowOf(parent))
{
    m_dialog.setWindowTitle(text(Txt::KVO));
    m_dialog.setWindowModality(Qt::ApplicationModal);
    m_dialog.setMinimumDuration(patience);
    m_dialog.setAutoReset(false);
    m_dialog.setAutoClose(false);
    m_dialog.setMinimumWidth(360);
    ignoreStrayReturn(m_dialog);
    m_dialog.reset();
}

Progress ProgressBox::progress()
{
    return {[this](std::size_t done, std::size_t total) { tell(done, total); }, m_stop.get_token()};
}

void ProgressBox::tell(std::size_t done, std::size_t total)
{
    if (m_sinceLast.isValid() && m_sinceLast.elapsed() < step)
        return;
    m_sinceLast.start();
    m_dialog.setMaximum(static_cast<int>(total));
    m_dialog.setValue(static_cast<int>(done));
    if (!m_sinceChange.isValid() || m_done != done)
        m_sinceChange.start();
    m_done = done;
    // The dialog ignores a value that stands. It is shown first: requests wait only behind a visible box.
    if (m_sinceChange.hasExpired(patience) && !m_dialog.wasCanceled()) {
        if (total == 1)
            m_dialog.setMaximum(0); // the bar moves by itself
        if (!m_dialog.isVisible()) {
            m_dialog.show();
            QThread::msleep(step); // the screen takes a moment: else the box is empty until the next look
        }
        QCoreApplication::processEvents();
    }
    if (m_dialog.wasCanceled())
        m_stop.request_stop();
}
