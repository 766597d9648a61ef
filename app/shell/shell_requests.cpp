#include "app/shell/shell_requests.h"

#include <QApplication>
#include <QScopeGuard>
#include <QThread>

#include <utility>

namespace
{
constexpr int whileBoxIsOpen = 50; // ms
}

bool isBoxOpen()
{
    return QApplication::activeModalWidget() || QApplication::activePopupWidget() ||
           QThread::currentThread()->loopLevel() > 1;
}

ShellRequests::ShellRequests(QObject *parent) : QObject(parent)
{
    m_timer.setSingleShot(true);
    connect(&m_timer, &QTimer::timeout, this, &ShellRequests::runNext);
}

void ShellRequests::add(std::function<void()> request)
{
    m_waiting.push_back(std::move(request));
    if (!m_running && !m_timer.isActive())
        m_timer.start(0);
}

void ShellRequests::runNext()
{
    if (m_running || m_waiting.empty())
        return;
    if (isBoxOpen()) {
        m_timer.start(whileBoxIsOpen);
        return;
    }
    const auto request = std::move(m_waiting.front());
    m_waiting.pop_front();
    m_running = true;
    const auto done = qScopeGuard([this] {
        m_running = false;
        if (!m_waiting.empty())
            m_timer.start(0);
    });
    request();
}
