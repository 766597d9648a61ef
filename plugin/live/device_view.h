#pragma once

#include "gearbase/main_pane.h"
#include "plugin/device/download_data.h"
#include "plugin/live/link_hold.h"

#include <QScrollArea>

#include <functional>
#include <memory>
#include <optional>

class DownloadPage;
class Page_MainView;
class QStackedWidget;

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
    void aboutToBeReplaced() override { stopWorker(); }
    Back goBack() override;

private:
    /// Runs one command. A device error ends it and is shown; a failed link ends the connection, too.
    /// True: the command came to its end. False: the window may be gone.
    bool runCommand(const std::function<void(LinkHold &)> &command);
    /// After a box or a wait, during which anything may have happened.
    static void requireWindow(const QPointer<CKestoAutoDevice> &window);
    void endFailedLink();
    void stopWorker();
    void showPanel();

    void takeResults();
    void take(const PanelReadings &readings);
    void take(const MemoryProgress &progress);
    void take(const LinkFailure &failure);

    // Take-over and give-back of the link
    void takeOver(ProtocolRSThread &lent);
    void readDevice(LinkHold &hold, ProtocolRSThread &lent);
    void showFavourite(const NewProtocol &protocol);
    void storeFavourite(NewProtocol &protocol);

    // Download
    void startDownload();
    void beginReading(LinkHold &hold);
    void cancelDownload();
    void finishDownload(const QByteArray &image);
    std::function<void()> eraser();
    void eraseSessions(bool asks, std::uint32_t writePosition);

    Shell &m_shell;
    CKestoAutoData m_data;
    ProtocolRSThread *m_lent = nullptr;
    std::shared_ptr<LiveWorker> m_worker; ///< none after a failed link
    int m_commandsRunning = 0;
    std::optional<Txt> m_linkFailure; ///< kept until the commands have ended

    QStackedWidget *m_pages;
    Page_MainView *m_panel;
    DownloadPage *m_downloadPage;      ///< on show while a download runs
    std::uint32_t m_writePosition = 0; ///< of the device when the download began
};
