#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "common/foundation/values/date_time.h"

class QLabel;
class QProgressBar;
class QPushButton;

/// For a box that asks for patience: a Return that was meant for the box before does not press its Cancel.
/// Escape does, and the button itself.
void ignoreStrayReturn(QDialog &box);

/// Asks for patience, for a number of seconds or until Cancel. It ends with Accepted when the time is over.
class CWaitingDlg : public CQDVDialog
{
    Q_OBJECT
public:
    explicit CWaitingDlg(QWidget *parent = nullptr);

    void setMessage(const QString &message);
    /// Shows another message while the box is open; one that differs in case only changes nothing.
    void UpdateMessage(const QString &message);
    /// 1 to 3600; any other value waits until Cancel.
    void setWaitingTimeSec(int seconds);
    /// Neither progress nor Cancel: for work that cannot be broken off.
    void showMessageOnly();
    /// Without a loop of its own, painted completely when the call returns: the caller's work may then block.
    void showBeside();

    int getSecondsElapsed() const { return m_elapsed; }
    /// Without a Cancel button Escape does nothing either.
    void reject() override;

protected:
    void showEvent(QShowEvent *event) override;
    void timerEvent(QTimerEvent *event) override;

private:
    QLabel *m_message;
    QProgressBar *m_progress;
    QPushButton *m_cancel;
    CMyOleDateTime m_start;
    int m_waitingTime = 10;
    int m_elapsed = 0;
    int m_timer = 0;
};
