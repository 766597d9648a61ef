#include "app/shell/end_requests.h"

#include "app/shell/main_window.h"

#include <QCoreApplication>
#include <QEvent>

#include <array>
#include <cerrno>
#include <csignal>

#include <sys/socket.h>
#include <unistd.h>

namespace
{

/// A signal can come as long as the process lives: they are never closed.
std::array<int, 2> ends{-1, -1};

void passOn(int)
{
    const int error = errno;
    [[maybe_unused]] const ssize_t written = ::write(ends[0], "", 1);
    errno = error;
}

/// Answers the end at which the signals arrive.
int listen()
{
    if (ends[1] >= 0 ||
        ::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0, ends.data()) != 0)
        return ends[1];
    struct sigaction action = {};
    action.sa_handler = passOn;
    action.sa_flags = SA_RESTART;
    for (const int signal : {SIGTERM, SIGHUP, SIGINT})
        ::sigaction(signal, &action, nullptr);
    return ends[1];
}

} // namespace

EndRequests::EndRequests(CMainFrame &window) : m_window(window), m_signals(listen(), QSocketNotifier::Read)
{
    connect(&m_signals, &QSocketNotifier::activated, this, [this] {
        char byte;
        while (::read(ends[1], &byte, 1) > 0) {
        }
        m_window.endAtOnce();
    });
    QCoreApplication::instance()->installEventFilter(this);
}

/// The session's log-out comes as a plain request to quit. So does the end that follows when the window has
/// been closed.
bool EndRequests::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() != QEvent::Quit || watched != QCoreApplication::instance() || !m_window.isVisible())
        return false;
    m_window.endAtOnce();
    return true;
}
