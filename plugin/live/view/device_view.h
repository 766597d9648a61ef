#pragma once

#include "plugin/live/commands/command_context.h"

#include <QScrollArea>

#include <functional>
#include <memory>
#include <optional>

class CDisplaySessionView;
class DownloadPage;
class Page_BaseView;
class Page_MainView;
class Page_RealCurveView;
class Page_RLTView;
class Page_SamplingView;
class QStackedWidget;
enum class PanelCommand;

/// The live window of a connected device: takes over the open link, polls the device through a worker and
/// carries out the commands of its pages, one of which is shown at a time.
class CKestoAutoDevice : public QScrollArea, public MainPaneView
{
    Q_OBJECT
public:
    CKestoAutoDevice(Shell &shell, QWidget *parent);
    ~CKestoAutoDevice() override;

    QWidget *pane() override { return this; }
    void setLinkWorker(ProtocolRSThread *worker) override;
    bool mayCloseWindow() override;
    void aboutToBeReplaced() override { stopWorker(); }
    Back goBack() override;
    void runExpertKey(ExpertKey key) override;

    /// Runs one command; refused before the take-over is complete and while another one runs. Afterwards
    /// the worker goes on in the mode of the page on show. True: the command came to its end. False: the
    /// window may be gone. Commands that have no button, such as OnPatientInformation, are run by it, too.
    bool run(const std::function<void(CommandContext &)> &command);

private:
    void runPanelCommand(PanelCommand command);
    /// Runs one command. A device error ends it and is shown; a failed link ends the connection, too.
    /// True: the command came to its end. False: the window may be gone.
    bool runCommand(const std::function<void(CommandContext &)> &command);
    /// `words` says what the user is told of what has ended it.
    void endFailedLink(const std::function<QString(Txt)> &words);
    void stopWorker();

    // Pages
    Page_BaseView *shownPage() const;
    /// The view takes a page that it does not hold yet. The page before is left, without a question.
    void showLivePage(Page_BaseView *page, WORKER_MODE mode);
    void switchTo(Page_BaseView *page);
    void keepFootOnScreen();
    void showPanel();
    /// Cancel and Back.
    void leavePage();
    void renewMode();

    void takeResults();
    void take(const PanelReadings &readings);
    void take(const MemoryProgress &progress);
    void take(const SessionReading &reading);
    void take(const LinkFailure &failure);
    /// What concerns only the page on show.
    void take(const auto &result);

    // Sessions and real curves
    CDisplaySessionView &sessionPage();
    void OnShowCurrentSession(CommandContext &context);
    void OnShowRecordedSessions(CommandContext &context);
    void OnShowRealCurves(CommandContext &context);

    // Take-over and give-back of the link
    void takeOver(ProtocolRSThread &lent);
    void readDevice(LinkHold &hold, ProtocolRSThread &lent);
    void showFavourite(const NewProtocol &protocol);
    void storeFavourite(NewProtocol &protocol);

    // Polygraph and samples
    void OnShowRealTimeAcquisition(CommandContext &context);
    void askPolygraphCode(CommandContext &context);
    void OnShowSampling(CommandContext &context);
    void storeDisplayChannels() const;

    // Expert keys
    void showHiddenOptions(CommandContext &context);
    /// Throws LinkHold::Cancelled when the page on show refuses.
    void returnToPanel(CommandContext &context);

    // Download
    void startDownload();
    void beginReading(LinkHold &hold);
    void finishDownload(const QByteArray &image);
    std::function<void()> eraser();
    void eraseSessions(bool asks, std::uint32_t writePosition);

    Shell &m_shell;
    CKestoAutoData m_data;
    ProtocolRSThread *m_lent = nullptr;
    std::shared_ptr<LiveWorker> m_worker; ///< none after a failed link
    WORKER_MODE m_mode;                   ///< as the page on show began it
    bool m_isTakenOver = false;
    bool m_hiddenOptionsUnlocked = false;
    int m_commandsRunning = 0;
    std::optional<Txt> m_linkFailure; ///< kept until the commands have ended

    QStackedWidget *m_pages;
    CDisplaySessionView *m_sessionPage = nullptr; ///< made when it is first shown, as the next
    Page_RealCurveView *m_realCurvePage = nullptr;
    Page_MainView *m_panel;
    Page_RLTView *m_polygraph = nullptr; ///< made when it is first shown, as the next
    Page_SamplingView *m_sampling = nullptr;
    DownloadPage *m_downloadPage;      ///< on show while a download runs
    std::uint32_t m_writePosition = 0; ///< of the device when the download began
};
