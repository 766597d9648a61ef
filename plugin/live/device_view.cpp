#include "plugin/live/device_view.h"

#include "common/foundation/notifier.h"
#include "plugin/live/download_page.h"
#include "plugin/live/panel_page.h"

#include <QStackedWidget>

#include <utility>

namespace
{

/// Not so when the device itself has reported what is wrong.
bool isLinkFailure(const ProtocolException &error)
{
    return error.error == ProtocolError::Link && error.message() == protocolMessage(error.error, error.code);
}

} // namespace

CKestoAutoDevice::CKestoAutoDevice(Shell &shell, QWidget *parent)
    : QScrollArea(parent), m_shell(shell), m_pages(new QStackedWidget), m_panel(new Page_MainView(m_data)),
      m_downloadPage(new DownloadPage(m_data))
{
    m_pages->setMinimumSize(915, 630);
    m_pages->addWidget(m_panel);
    m_pages->addWidget(m_downloadPage);
    setWidget(m_pages);
    setWidgetResizable(true);
    setFrameShape(QFrame::NoFrame);

    connect(m_panel, &Page_MainView::keyPressed, this, [this](int mask) {
        if (m_worker)
            m_worker->pressKey(mask);
    });
    connect(m_panel, &Page_MainView::downloadRequested, this, &CKestoAutoDevice::startDownload);
    connect(m_downloadPage, &DownloadPage::cancelled, this, &CKestoAutoDevice::cancelDownload);
}

CKestoAutoDevice::~CKestoAutoDevice()
{
    if (m_worker)
        m_worker->stop();
}

Back CKestoAutoDevice::goBack()
{
    if (m_pages->currentWidget() == m_panel)
        return Back::DevicePanel;
    cancelDownload();
    return Back::Stepped;
}

void CKestoAutoDevice::showPanel()
{
    m_pages->setCurrentWidget(m_panel);
    if (m_worker)
        m_worker->setMode(DevicePanel{m_data.currentSettings()});
}

// Commands

void CKestoAutoDevice::requireWindow(const QPointer<CKestoAutoDevice> &window)
{
    if (!window)
        throw WindowGone();
}

bool CKestoAutoDevice::runCommand(const std::function<void(LinkHold &)> &command)
{
    if (!m_worker)
        return false;
    LinkHold hold(m_worker, this);
    ++m_commandsRunning;
    bool isDone = false;
    Txt problem{};
    try {
        command(hold);
        isDone = true;
    } catch (const WindowGone &) {
        return false;
    } catch (const LinkHold::Cancelled &) {
        // as the user wished
    } catch (const ProtocolException &error) {
        problem = error.message();
        hold.leavePaused();
        if (isLinkFailure(error))
            m_linkFailure = problem;
    } catch (const std::exception &) {
        problem = Txt::UnknownError;
    }
    if (--m_commandsRunning == 0 && m_linkFailure) {
        endFailedLink();
        return false;
    }
    if (problem != Txt{})
        Notifier::current().tell(text(problem));
    return isDone;
}

/// The user connects again; nothing does it for him.
void CKestoAutoDevice::endFailedLink()
{
    Txt message = *std::exchange(m_linkFailure, {});
    if (message == Txt::ProtocolUnknownError) // a cable that is pulled has no message of its own
        message = Txt::NoConnectionPleaseVerifyTheCableConnection;
    const QPointer<CKestoAutoDevice> window(this);
    m_panel->setLinkGood(false);
    m_pages->setCurrentWidget(m_panel);
    stopWorker();
    if (window && message != Txt{})
        Notifier::current().tell(text(message));
    if (window)
        m_shell.endDeviceSession();
}

void CKestoAutoDevice::stopWorker()
{
    const std::shared_ptr<LiveWorker> worker = std::exchange(m_worker, nullptr);
    if (!worker)
        return;
    try {
        workAside(this, [&] { worker->stop(); });
    } catch (const WindowGone &) {
        // and the worker has ended
    }
}

// Results

void CKestoAutoDevice::takeResults()
{
    const QPointer<CKestoAutoDevice> window(this);
    const std::vector<WorkerResult> results =
        m_worker ? m_worker->takeResults() : std::vector<WorkerResult>();
    for (const WorkerResult &result : results)
        if (window)
            std::visit([this](const auto &specific) { take(specific); }, result);
}

void CKestoAutoDevice::take(const PanelReadings &readings)
{
    m_data.currentSettings() = readings.settings;
    if (!readings.accessory.isEmpty())
        m_data.SetAccessoryData(readings.accessory);
    m_panel->OnWorkerData(readings);
}

void CKestoAutoDevice::take(const MemoryProgress &progress)
{
    m_downloadPage->OnWorkerData(progress);
    if (!progress.download.isEmpty())
        finishDownload(progress.download);
}

void CKestoAutoDevice::take(const LinkFailure &failure)
{
    m_linkFailure = failure.message;
    if (m_commandsRunning == 0)
        endFailedLink();
}
