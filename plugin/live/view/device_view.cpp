#include "plugin/live/view/device_view.h"

#include "common/foundation/texts/notifier.h"
#include "plugin/live/commands/device_records.h"
#include "plugin/live/commands/programmed_sets.h"
#include "plugin/live/commands/settings_commands.h"
#include "plugin/live/pages/download_page.h"
#include "plugin/live/pages/panel_page.h"
#include "plugin/live/service/accessory_setup.h"

#include <QScopeGuard>
#include <QScrollBar>
#include <QShortcut>
#include <QStackedWidget>

#include <utility>

CKestoAutoDevice::CKestoAutoDevice(Shell &shell, QWidget *parent)
    : QScrollArea(parent), m_shell(shell), m_pages(new QStackedWidget), m_panel(new Page_MainView(m_data)),
      m_downloadPage(new DownloadPage(m_data))
{
    m_pages->setMinimumSize(860, 630); // beside the task bar, on a screen of 960 pixels
    m_pages->addWidget(m_panel);
    m_pages->addWidget(m_downloadPage);
    setWidget(m_pages);
    setWidgetResizable(true);
    setFrameShape(QFrame::NoFrame);
    connect(verticalScrollBar(), &QScrollBar::valueChanged, this, &CKestoAutoDevice::keepFootOnScreen);
    connect(verticalScrollBar(), &QScrollBar::rangeChanged, this, &CKestoAutoDevice::keepFootOnScreen);

    connect(m_panel, &Page_MainView::keyPressed, this, [this](int mask) {
        if (m_worker)
            m_worker->pressKey(mask);
    });
    connect(m_panel, &Page_MainView::commandRequested, this, &CKestoAutoDevice::runPanelCommand);
    connect(new QShortcut(Qt::ALT | Qt::Key_S, this), &QShortcut::activated, this,
            [this] { runExpertKey(ExpertKey::Maintenance); });
}

CKestoAutoDevice::~CKestoAutoDevice()
{
    switchTo(m_panel);
    if (m_worker)
        m_worker->stop();
    storeDisplayChannels();
}

// Pages

bool CKestoAutoDevice::mayCloseWindow()
{
    return shownPage()->mayLeave();
}

Back CKestoAutoDevice::goBack()
{
    if (shownPage() == m_panel)
        return Back::DevicePanel;
    leavePage();
    return Back::Stepped;
}

Page_BaseView *CKestoAutoDevice::shownPage() const
{
    return static_cast<Page_BaseView *>(m_pages->currentWidget());
}

void CKestoAutoDevice::switchTo(Page_BaseView *page)
{
    if (m_pages->indexOf(page) < 0)
        m_pages->addWidget(page);
    connect(page, &Page_BaseView::cancelled, this, &CKestoAutoDevice::leavePage, Qt::UniqueConnection);
    Page_BaseView *former = shownPage();
    // Else its first button has it, which Return would press. On the panel one goes on from where one was.
    if (page != m_panel || !page->focusWidget())
        page->setFocus();
    m_pages->setCurrentWidget(page);
    keepFootOnScreen();
    if (former == page)
        return;
    horizontalScrollBar()->setValue(0); // a page begins with its title, however the last one was scrolled
    verticalScrollBar()->setValue(0);
    former->left();
}

void CKestoAutoDevice::keepFootOnScreen()
{
    shownPage()->liftFoot(verticalScrollBar()->maximum() - verticalScrollBar()->value());
}

void CKestoAutoDevice::showLivePage(Page_BaseView *page, WORKER_MODE mode)
{
    m_mode = std::move(mode);
    if (m_worker)
        m_worker->setMode(m_mode);
    switchTo(page);
}

void CKestoAutoDevice::showPanel()
{
    showLivePage(m_panel, DevicePanel{m_data.currentSettings()});
}

void CKestoAutoDevice::leavePage()
{
    const QPointer<CKestoAutoDevice> window(this);
    if (m_commandsRunning == 0 && shownPage()->mayLeave() && window)
        showPanel();
}

/// A job's copy of the settings would bring back what a command has just changed. Other jobs go on where
/// they were.
void CKestoAutoDevice::renewMode()
{
    m_data.currentSettings().SetSerialNumber(m_data.GetSerialNumber()); // a set-up may have changed it
    std::visit(
        [this](auto &job) {
            if constexpr (requires { job.settings; }) {
                job.settings = m_data.currentSettings();
                if (m_worker && m_isTakenOver)
                    m_worker->setMode(job);
            }
        },
        m_mode);
}

// Commands

void CKestoAutoDevice::runPanelCommand(PanelCommand command)
{
    switch (command) {
    case PanelCommand::Download:
        return startDownload();
    case PanelCommand::CurrentSession:
        run([this](CommandContext &context) { OnShowCurrentSession(context); });
        break;
    case PanelCommand::AllSessions:
        run([this](CommandContext &context) { OnShowRecordedSessions(context); });
        break;

    case PanelCommand::Settings:
        run([this](CommandContext &context) { OnProgramSettings(context, m_hiddenOptionsUnlocked); });
        break;
    case PanelCommand::ProgrammedSettings:
        run(OnProgrammedSettings);
        break;
    case PanelCommand::Erase:
        run(OnDataConfiguration);
        break;
    case PanelCommand::InventoryNumber:
        run(OnInventoryNumber);
        break;
    case PanelCommand::SerialPort:
        run(OnSerialPortSetup);
        break;
    case PanelCommand::Clock:
        run(OnDeviceClock);
        break;

    case PanelCommand::RealCurves:
        run([this](CommandContext &context) { OnShowRealCurves(context); });
        break;

    case PanelCommand::Accessory:
        run(OnAccessorySetup);
        break;

    case PanelCommand::Polygraph:
        run([this](CommandContext &context) { OnShowRealTimeAcquisition(context); });
        break;
    case PanelCommand::Sampling:
        run([this](CommandContext &context) { OnShowSampling(context); });
        break;
    }
}

bool CKestoAutoDevice::run(const std::function<void(CommandContext &)> &command)
{
    if (m_commandsRunning > 0)
        return false;
    if (!m_worker || !m_isTakenOver) {
        Notifier::current().tell(text(Txt::OperationFailed));
        return false;
    }
    return runCommand(command);
}

bool CKestoAutoDevice::runCommand(const std::function<void(CommandContext &)> &command)
{
    if (!m_worker)
        return false;
    LinkHold hold(m_worker, this, [this] { renewMode(); });
    CommandContext context{hold, m_data, m_shell, this};
    const auto word = qScopeGuard([&context] { context.leaveWord(); });
    ++m_commandsRunning;
    bool isDone = false;
    Txt problem{};
    try {
        command(context);
        context.oweNothing();
        context.requireWindow();
        isDone = true;
    } catch (const WindowGone &) {
        if (context.window) // the program ends
            --m_commandsRunning;
        return false;
    } catch (const LinkHold::Cancelled &) {
        // as the user wished
    } catch (const ProtocolException &error) {
        problem = error.message();
        if (isLinkFailure(error))
            m_linkFailure = problem;
    } catch (const std::exception &) {
        problem = Txt::UnknownError;
    }
    if (--m_commandsRunning == 0 && m_linkFailure) {
        endFailedLink([&context](Txt failure) { return context.noteFailure(failure); });
        return false;
    }
    if (problem != Txt{})
        Notifier::current().tell(context.noteFailure(problem));
    return isDone;
}

/// The user connects again; nothing does it for him.
void CKestoAutoDevice::endFailedLink(const std::function<QString(Txt)> &words)
{
    const Txt failure = *std::exchange(m_linkFailure, {});
    const QPointer<CKestoAutoDevice> window(this);
    m_panel->setLinkGood(false);
    stopWorker();
    if (window && failure != Txt{})
        Notifier::current().tell(words(failure));
    if (window)
        m_shell.endDeviceSession();
}

void CKestoAutoDevice::stopWorker()
{
    const std::shared_ptr<LiveWorker> worker = std::exchange(m_worker, nullptr);
    m_isTakenOver = false;
    const QPointer<CKestoAutoDevice> window(this);
    switchTo(m_panel);
    if (!worker || !window)
        return;
    try {
        workAside(this, [&] { worker->stop(); });
    } catch (const WindowGone &) {
        // and the worker has ended
    }
}

// Results

void CKestoAutoDevice::take(const auto &result)
{
    shownPage()->OnWorkerData(result);
}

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
        endFailedLink(errorText);
}
