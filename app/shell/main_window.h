#pragma once

#include "app/patients/app_shell.h"
#include "app/patients/filing/patient_document.h"
#include "app/shell/device_connection.h"
#include "app/shell/device_plugins.h"
#include "app/shell/shell_requests.h"
#include "common/foundation/texts/interface_language.h"
#include "common/foundation/threads/program_end.h"

#include <QPointer>
#include <QWidget>

#include <functional>
#include <optional>

class CIdentityWnd;
class CKVOMainApp;
class CTaskWnd;
class QVBoxLayout;

/// The main window: the task bar, the identity band and one view at a time, which it makes and replaces. It
/// owns the connection to a device and what the views have in hand, and carries out what they ask for.
class CMainFrame : public QWidget, public AppShell
{
    Q_OBJECT
public:
    /// What a test puts in the place of the real ones.
    struct Parts {
        std::function<MainPaneView *(AppShell &, QWidget *parent)> createPatientManager;
        DevicePlugins::Find findInPlugin;
    };

    explicit CMainFrame(CKVOMainApp &application, const Parts &parts = {});
    ~CMainFrame() override;

    /// Shows the window as it was when the program ended last.
    void showAsBefore();
    /// For the system, which waits for no answer: every box is cancelled, and the program ends as soon as
    /// what is being written has been written.
    void endAtOnce();

    // What the plug-in's views ask for
    void fileDownload(Download download) override;
    void endDeviceSession() override;
    bool loadSelectedDownload(std::shared_ptr<CKestoBaseData> empty) override;
    bool loadPresentSettings(CPPCSettings &target) override;
    std::shared_ptr<CKestoBaseData> joinReadings(const CKestoBaseData &ofDevice) override;
    void cardReadingEnded(Request heldBack) override;
    void editCardSettings() override;
    void settingsEditorClosed() override;
    void showReports(std::optional<ReportCommand> open) override;
    void hideReports() override;
    void showReportTools(ReportCommand report) override;
    void restoreReportSelection() override;
    void setOximetryReports(bool available) override;
    quint16 language() const override { return m_asksForLanguage ? 0 : InterfaceLanguage::current(); }

    // What the application's own windows ask for
    QString patientRoot() const override;
    void setPatientRoot(const QString &folder) override;
    CKVOMainDoc &document() override { return m_document; }
    MainPaneView &activeView() override { return *m_view; }
    PageMemory &pages() override { return m_pages; }
    void showIdentityBand(bool shown, bool buttons) override;
    void showIdentity(const CPUIDIdentity &identity, std::shared_ptr<CSLDataPatient> patient) override;
    void clearIdentity() override;
    void openSelectedDownload() override;
    void analyse(std::shared_ptr<CKestoBaseData> merged) override;
    void importMemoryCard() override;
    void setLanguage(quint16 id, bool store) override;
    void connectionTypeChanged() override;
    Back goBack() override;
    Answer showConfiguration() override;
    Answer showPatientManager(Page page) override;
    Answer showCardUtilities() override;
    Answer toggleConnection() override;
    void editNotes() override;
    void showAbout() override;

protected:
    void closeEvent(QCloseEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void build();
    void addExpertKeys();

    // Views
    using MakeView = std::function<MainPaneView *()>;
    bool replaceView(const MakeView &make, bool isPatientManager);
    bool showPluginView(DeviceType type, DevicePlugins::View view);
    void showPatientManagerView();
    Answer navigate(Request request, Page page);

    // Connection
    Answer endConnection();
    Answer leaveConnection();
    void showDevice(DEVICE_TYPE_HARDWARE type);
    void connectionFailed(Txt message);
    void leaveDevice();

    // Requests, when their turn has come
    void file(const Download &download, const QPointer<QWidget> &source);
    void openDownload();
    void analyseMerged(const std::shared_ptr<CKestoBaseData> &merged);
    void leaveCardReading(Request heldBack);
    void openSettingsEditor();
    void readMemoryCard();

    CKVOMainApp &m_application;
    const Parts m_parts;
    const DevicePlugins m_plugins;
    CKVOMainDoc m_document;
    PageMemory m_pages;
    bool m_asksForLanguage; ///< none is stored: the first patient manager opens on that page
    ShellRequests m_requests;
    DeviceConnection m_connection;
    std::optional<ProgramEnd> m_end; ///< set by endAtOnce()

    CTaskWnd *m_taskBar = nullptr;
    CIdentityWnd *m_band = nullptr;
    QVBoxLayout *m_viewArea = nullptr;
    MainPaneView *m_view = nullptr; ///< always there once the window is built
    bool m_isPatientManager = false;
};
