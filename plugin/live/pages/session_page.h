#pragma once

#include "plugin/live/link/session_browsing.h"
#include "plugin/live/pages/live_page.h"
#include "plugin/live/pages/session_panels.h"

#include <QTimer>

#include <optional>

class QProgressBar;
class QPushButton;

/// The page of one session as the device holds it: the one in progress, which it follows, or a stored one,
/// with buttons to the older and the newer.
class CDisplaySessionView : public Page_BaseView
{
    Q_OBJECT
public:
    CDisplaySessionView(const CKestoAutoData &data, quint16 language, QWidget *parent = nullptr);
    ~CDisplaySessionView() override;

    // Both empty the page, which then waits for the worker. Sizes in words.
    void followSessionInProgress(int headerWords, std::uint32_t currentSessionSize);
    void browse(int headerWords, SessionBrowser browser);

    void OnWorkerData(const WorkerResult &result) override;
    void PreparePage() override {}
    void left() override { m_animation.stop(); }

    /// None before the first one has been read.
    const DeviceSession *session() const { return m_session.get(); }
    const QString &title() const { return m_caption.title; }

signals:
    void sessionWanted(const SessionPlace &place);
    void storedSessionShown(const DeviceSession &session);
    void exportRequested();

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    void begin(int headerWords, std::uint32_t currentSessionSize);
    void showSessionInProgress(const QByteArray &record);
    void showStoredSession(const QByteArray &record);
    QString titleOf(int number) const;
    void askForSession();
    void setWaiting(bool isWaiting);

    std::optional<SessionBrowser> m_browser; ///< none for the session in progress
    int m_headerWords = 0;
    std::uint32_t m_currentSessionSize = 0;
    std::unique_ptr<DeviceSession> m_session;
    SessionCaption m_caption;

    QPushButton *m_export, *m_older, *m_newer;
    QProgressBar *m_progress;
    QTimer m_animation; ///< runs while a stored session is awaited
};
