#include "common/controls/dialogs/waiting_box.h"

#include "common/foundation/values/clock.h"

#include <QCoreApplication>
#include <QDialogButtonBox>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QShortcut>
#include <QTimerEvent>
#include <QVBoxLayout>

namespace
{
constexpr int longestTime = 3600; // seconds
constexpr int endlessSteps = 10;
constexpr int tick = 100; // ms
} // namespace

void ignoreStrayReturn(QDialog &box)
{
    for (auto *button : box.findChildren<QPushButton *>()) {
        button->setAutoDefault(false);
        for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Enter})
            new QShortcut(key, button, button, &QPushButton::click, Qt::WidgetShortcut);
    }
    box.setFocus();
}

CWaitingDlg::CWaitingDlg(QWidget *parent)
    : CQDVDialog(parent), m_message(new QLabel), m_progress(new QProgressBar)
{
    m_message->setObjectName("message");
    m_message->setTextFormat(Qt::PlainText);
    m_message->setAlignment(Qt::AlignCenter);
    m_message->setWordWrap(true);
    m_message->setMinimumSize(320, 2 * fontMetrics().lineSpacing());
    m_progress->setTextVisible(false);
    QDialogButtonBox *buttons = addButtons(Txt{}, Txt::Cancel);
    buttons->setCenterButtons(true);
    m_cancel = buttons->findChild<QPushButton *>("cancel");
    ignoreStrayReturn(*this);

    auto *layout = columnWithMargins(this);
    layout->addWidget(m_message);
    layout->addWidget(m_progress);
    layout->addWidget(buttons);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    setWaitingTimeSec(m_waitingTime);
}

void CWaitingDlg::setMessage(const QString &message)
{
    m_message->setText(message);
}

void CWaitingDlg::UpdateMessage(const QString &message)
{
    if (message.compare(m_message->text(), Qt::CaseInsensitive) != 0)
        setMessage(message);
}

void CWaitingDlg::setWaitingTimeSec(int seconds)
{
    m_waitingTime = seconds > 0 && seconds <= longestTime ? seconds : 0;
    m_progress->setRange(0, m_waitingTime ? m_waitingTime : endlessSteps);
    m_progress->setValue(0);
}

void CWaitingDlg::showMessageOnly()
{
    setWaitingTimeSec(0); // whoever does the work ends it
    m_progress->hide();
    m_cancel->hide();
    m_cancel->parentWidget()->hide();
}

void CWaitingDlg::showBeside()
{
    show();
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
}

void CWaitingDlg::reject()
{
    if (!m_cancel->isHidden())
        CQDVDialog::reject();
}

void CWaitingDlg::showEvent(QShowEvent *event)
{
    m_start = Clock::now();
    m_elapsed = 0;
    if (!m_timer)
        m_timer = startTimer(tick);
    CQDVDialog::showEvent(event);
}

/// Seconds come from the clock: ticks get lost while the program is busy.
void CWaitingDlg::timerEvent(QTimerEvent *event)
{
    if (event->timerId() != m_timer)
        return CQDVDialog::timerEvent(event);
    m_elapsed = int((Clock::now() - m_start).GetTotalSeconds());
    if (!isVisible() || (m_waitingTime && m_elapsed > m_waitingTime)) {
        killTimer(m_timer);
        m_timer = 0;
        if (isVisible())
            accept();
        return;
    }
    m_progress->setValue(m_waitingTime ? m_elapsed : m_elapsed % (endlessSteps + 1));
}
