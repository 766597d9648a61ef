#pragma once

#include <QSocketNotifier>

class CMainFrame;

/// What the system asks of a running program: to end, by SIGTERM, SIGHUP or SIGINT, or because the session is
/// logged out. It reaches the event loop, also that of an open box. One for each process.
class EndRequests : public QObject
{
public:
    explicit EndRequests(CMainFrame &window);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    CMainFrame &m_window;
    QSocketNotifier m_signals;
};
