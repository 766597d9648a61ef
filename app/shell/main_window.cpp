#include "app/shell/main_window.h"

#include "app/patients/filing/device_data_file.h"
#include "app/patients/pages/configuration_pages.h"
#include "app/patients/pages/patient_manager.h"
#include "app/patients/progress_box.h"
#include "app/patients/registry/patient_registry.h"
#include "app/shell/application.h"
#include "app/shell/card_reading.h"
#include "app/shell/filing_dialogs.h"
#include "app/shell/identity_band.h"
#include "app/shell/patient_notes.h"
#include "app/shell/task_bar.h"
#include "app/shell/window_placement.h"
#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/style/icons.h"
#include "common/controls/style/wait_cursor.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/program_settings.h"
#include "common/foundation/patient/patient_record.h"
#include "common/foundation/texts/interface_language.h"
#include "common/foundation/texts/left_message.h"
#include "common/foundation/texts/notifier.h"
#include "gearbase/data/card/card_import.h"
#include "gearbase/data/card/settings_card.h"
#include "gearbase/data/download/device_data.h"
#include "gearbase/data/server/server_client.h"
#include "plugin/device/settings/settings_record.h"

#include <QApplication>
#include <QCloseEvent>
#include <QFileInfo>
#include <QHBoxLayout>
#include <QScopeGuard>
#include <QShortcut>
#include <QWindow>

#include <algorithm>

namespace
{

MainPaneView *makePatientManager(AppShell &shell, QWidget *parent)
{
    return new PatientMgrView(shell, parent);
}

} // namespace

CMainFrame::CMainFrame(CKVOMainApp &application, const Parts &parts)
    : m_application(application), m_parts(parts), m_plugins(parts.findInPlugin),
      m_document([&application] { return application.patientRoot(); }),
      m_asksForLanguage(setting::language.stored() == 0), m_connection(this)
{
    InterfaceLanguage::use(setting::language.stored());
    connect(&m_connection, &DeviceConnection::found, this, &CMainFrame::showDevice);
    connect(&m_connection, &DeviceConnection::failed, this, &CMainFrame::connectionFailed);
    connect(&m_connection, &DeviceConnection::cancelled, this, &CMainFrame::leaveDevice);
    build();
    addExpertKeys();
}

CMainFrame::~CMainFrame()
{
    m_requests.clear();
    if (!m_view)
        return;
    m_view->setLinkWorker(nullptr);
    m_view->aboutToBeReplaced();
    delete m_view->pane();
}

void CMainFrame::build()
{
    setObjectName("mainWindow");
    setWindowIcon(icon("program-logo"));
    m_taskBar = new CTaskWnd(*this, this);
    m_band = new CIdentityWnd;
    m_band->hide();
    m_viewArea = new QVBoxLayout;
    m_viewArea->setSpacing(0);
    m_viewArea->addWidget(m_band);
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addWidget(m_taskBar);
    layout->addLayout(m_viewArea, 1);

    CIdentityPanel &person = m_band->panel();
    connect(&person, &CIdentityPanel::editRequested, this, [this] { m_view->editPatient(); });
    connect(&person, &CIdentityPanel::deleteRequested, this, [this] { m_view->deletePatient(); });
    connect(&person, &CIdentityPanel::notesRequested, this, &CMainFrame::editNotes);
    connect(&person, &CIdentityPanel::historyRequested, this, [this] { m_view->showPage(Page::History); });
}

void CMainFrame::addExpertKeys()
{
    const auto add = [this](const char *keys, ExpertKey function) {
        auto *shortcut = new QShortcut(QKeySequence(keys), this);
        connect(shortcut, &QShortcut::activated, this, [this, function] { m_view->runExpertKey(function); });
    };
    add("Ctrl+Alt+Shift+F2", ExpertKey::HiddenOptions);
    // Ctrl+Alt with a function key changes the console on many systems: each has a second form.
    add("Ctrl+Alt+F8", ExpertKey::ExpertSettings);
    add("Alt+Shift+F8", ExpertKey::ExpertSettings);
    add("Ctrl+Alt+F9", ExpertKey::Maintenance);
    add("Alt+Shift+F9", ExpertKey::Maintenance);
}

void CMainFrame::showAsBefore()
{
    showAsPlaced(*this);
    windowHandle()->installEventFilter(this);
    showPatientManagerView();
    m_requests.add([this] { setLanguage(InterfaceLanguage::current(), false); });
    m_requests.add(&tellLeftMessage);
}

void CMainFrame::endAtOnce()
{
    m_requests.clear();
    savePlacement(*this);
    if (!m_end)
        m_end.emplace();
    Notifier::install(nullptr); // nobody is there to close a box
    QApplication::exit();
}

/// Nothing is broken off in the middle: not the opening of a link, a filing or an open question. The view is
/// asked before the connection ends.
void CMainFrame::closeEvent(QCloseEvent *event)
{
    const bool isBusy = m_requests.isRunning() || isBoxOpen();
    if (isBusy || !m_view->mayCloseWindow() || endConnection() == Answer::Refused) {
        event->ignore();
        return;
    }
    m_requests.clear();
    savePlacement(*this);
    event->accept();
}

/// A click or key that waits right behind the one that closes a box is lost, like any that the box holds off:
/// it could take away the page that is about to get the answer.
bool CMainFrame::eventFilter(QObject *, QEvent *event)
{
    static constexpr QEvent::Type presses[] = {QEvent::MouseButtonPress, QEvent::MouseButtonDblClick,
                                               QEvent::KeyPress};
    return std::ranges::count(presses, event->type()) > 0 && isBoxOpen() &&
           !QApplication::activePopupWidget(); // a menu gets its input through this window
}

// Views

/// The new view may talk to a device before it is seen; whatever comes of that, the former one goes.
bool CMainFrame::replaceView(const MakeView &make, bool isPatientManager)
{
    MainPaneView *const next = make();
    if (!next)
        return false;
    MainPaneView *const former = m_view;
    if (former)
        former->aboutToBeReplaced();
    m_taskBar->HideReportButtons();
    m_view = next;
    m_isPatientManager = isPatientManager;
    {
        const WaitCursor waiting;
        const auto exchange = qScopeGuard([&] {
            if (former) {
                former->pane()->hide();
                former->pane()->deleteLater();
            }
            m_viewArea->addWidget(next->pane(), 1);
            next->pane()->show();
            next->pane()->setFocus(); // or it would go to the first button of the task bar
        });
        next->setLinkWorker(m_connection.worker());
        next->setSettings(m_document.settings());
        next->setMemoryCard(m_document.cardSettings());
    }
    next->firstShown();
    return true;
}

void CMainFrame::showPatientManagerView()
{
    if (m_isPatientManager)
        return;
    const auto make = m_parts.createPatientManager ? m_parts.createPatientManager : makePatientManager;
    replaceView([&] { return make(*this, this); }, true);
}

bool CMainFrame::showPluginView(DeviceType type, DevicePlugins::View view)
{
    const CreateView create = m_plugins.load(type, view, InterfaceLanguage::current());
    if (!create)
        return false;
    if (view != DevicePlugins::View::Device && endConnection() == Answer::Refused)
        return false;
    if (!replaceView([&] { return create(*this, this); }, false)) {
        DevicePlugins::tellNotManaged();
        return false;
    }
    m_band->panel().ShowButtons(false);
    return true;
}

Answer CMainFrame::navigate(Request request, Page page)
{
    if (m_view->holdBack(request))
        return Answer::Done;
    if (leaveConnection() == Answer::Refused)
        return Answer::Refused;
    showPatientManagerView();
    return m_view->showPage(page) ? Answer::Done : Answer::Refused;
}

Answer CMainFrame::showConfiguration()
{
    return navigate(Request::Configuration, Page::Configuration);
}

Answer CMainFrame::showPatientManager(Page page)
{
    return navigate(Request::PatientManager, page);
}

Answer CMainFrame::showCardUtilities()
{
    return navigate(Request::CardUtilities, Page::CardUtilities);
}

Back CMainFrame::goBack()
{
    const Back step = m_view->goBack();
    if (step == Back::DevicePanel)
        leaveDevice();
    else if (step == Back::Analysis)
        showPatientManager(Page::History);
    return step;
}

// The connection to a device

Answer CMainFrame::toggleConnection()
{
    if (m_view->holdBack(Request::ConnectDevice))
        return Answer::Done;
    if (m_connection.state() != DeviceConnection::State::None) {
        const Answer answer = leaveConnection();
        if (answer == Answer::Ended)
            m_view->showPage(Page::Start);
        return answer;
    }
    showPatientManagerView();
    if (!m_view->showPage(Page::Start))
        return Answer::Refused;
    m_taskBar->select(Request::ConnectDevice);
    return m_connection.open() ? Answer::Done : Answer::Refused;
}

/// Done: there was none. Afterwards no view uses a device any more.
Answer CMainFrame::endConnection()
{
    const DeviceConnection::State state = m_connection.state();
    if (state == DeviceConnection::State::None)
        return Answer::Done;
    if (state == DeviceConnection::State::Opening)
        return Answer::Refused;
    {
        const WaitCursor waiting;
        m_view->setLinkWorker(nullptr);
        m_connection.close();
    }
    showPatientManagerView();
    m_taskBar->select(Request::None);
    return Answer::Ended;
}

/// As the user wishes, unless the device's view has something running that he would rather keep.
Answer CMainFrame::leaveConnection()
{
    const bool isInUse = m_connection.state() == DeviceConnection::State::InUse;
    return isInUse && !m_view->mayCloseWindow() ? Answer::Refused : endConnection();
}

void CMainFrame::showDevice(DEVICE_TYPE_HARDWARE type)
{
    if (!showPluginView(DeviceTypeHWtoSW(type), DevicePlugins::View::Device))
        leaveDevice();
}

void CMainFrame::connectionFailed(Txt message)
{
    leaveDevice();
    if (message != Txt{})
        Notifier::current().tell(text(message));
}

/// To the start page, wherever the program is.
void CMainFrame::leaveDevice()
{
    if (endConnection() == Answer::Refused)
        return;
    showPatientManagerView();
    m_view->showPage(Page::Start);
    m_taskBar->select(Request::None);
}

void CMainFrame::endDeviceSession()
{
    m_requests.add([this] {
        // When a filing has ended it meanwhile, the download is on the screen.
        if (m_connection.state() != DeviceConnection::State::None)
            leaveDevice();
    });
}

void CMainFrame::connectionTypeChanged()
{
    m_taskBar->UpdateConnectionButton();
    m_connection.connectionTypeChanged();
}

// Downloads

void CMainFrame::fileDownload(Download download)
{
    m_requests.add([this, download = std::move(download), source = QPointer<QWidget>(m_view->pane())] {
        file(download, source);
    });
}

/// Only what is on disk is erased from its source, and only while the view that has read it is still there.
void CMainFrame::file(const Download &download, const QPointer<QWidget> &source)
{
    FilingDialogs questions(*this, this);
    const FilingResult result = ImportDownload(m_document, download.data, questions);
    const bool isOnDisk = result == FilingResult::Filed || result == FilingResult::AlreadyFiled;
    if (isOnDisk && source && download.eraseSource)
        download.eraseSource();
    const bool isFromCard =
        download.data && download.data->GetComplianceOrigin() == COMPLIANCE_ORIGIN::SdCard;
    if (isFromCard && (isOnDisk || result == FilingResult::Cancelled))
        SDFileMgr::GetSDFileMgr().RollbackCopiedFiles();

    if (result == FilingResult::Cancelled || result == FilingResult::Failed) {
        if (m_connection.state() != DeviceConnection::State::InUse)
            leaveDevice();
        return;
    }
    const bool wasConnected = endConnection() == Answer::Ended;
    if (wasConnected || m_isPatientManager) // a lost link has closed the device's view before
        openDownload();
    else
        m_view->showData(m_document.currentData(), m_document.patient());
    showIdentityBand(true, false);
}

void CMainFrame::openSelectedDownload()
{
    m_requests.add([this] { openDownload(); });
}

void CMainFrame::openDownload()
{
    const QString path = m_document.dataFilePath();
    const auto header = ReadDataFileHeader(path);
    if (!header) {
        if (QFileInfo(path).isReadable())
            Notifier::current().tell(formatText(Txt::UnableToOpenFile, path));
        return;
    }
    if (showPluginView(header->deviceType, DevicePlugins::View::Analysis))
        m_view->openDataFile();
}

bool CMainFrame::loadSelectedDownload(std::shared_ptr<CKestoBaseData> empty)
{
    const WaitCursor waiting;
    if (!empty || !LoadDataFile(*empty, m_document.dataFilePath()))
        return false;
    m_document.SetCurrentData(empty);
    m_view->showData(empty, m_document.patient());
    return true;
}

bool CMainFrame::loadPresentSettings(CPPCSettings &target)
{
    return m_document.GetLastDownloadSettings(target);
}

std::shared_ptr<CKestoBaseData> CMainFrame::joinReadings(const CKestoBaseData &ofDevice)
{
    return m_document.joinReadings(ofDevice, ProgressBox(this).progress());
}

void CMainFrame::analyse(std::shared_ptr<CKestoBaseData> merged)
{
    m_requests.add([this, merged = std::move(merged)] { analyseMerged(merged); });
}

void CMainFrame::analyseMerged(const std::shared_ptr<CKestoBaseData> &merged)
{
    if (!merged) {
        CDlgConfirmation(this).ShowConfirmationDlg(Txt::NoDataAvailable, Txt::PleaseSelectAPeriodToAnalyse,
                                                   {}, false);
        return;
    }
    merged->SetMergedData();
    m_document.SetCurrentData(merged);
    if (showPluginView(merged->GetDeviceType(), DevicePlugins::View::Analysis))
        m_view->showData(merged, m_document.patient());
}

// Memory cards

void CMainFrame::importMemoryCard()
{
    m_requests.add([this] { readMemoryCard(); });
}

void CMainFrame::readMemoryCard()
{
    CardChoice choice;
    const CardChoice::Outcome outcome = choice.ask(patientRoot(), this);
    if (outcome == CardChoice::Outcome::Unreadable)
        leaveCardReading(Request::None);
    if (outcome != CardChoice::Outcome::Ready ||
        !showPluginView(choice.device(), DevicePlugins::View::Analysis))
        return;
    m_view->readMemoryCard(choice.reading());
    if (!choice.isBackup())
        return;
    CMultiMsgListDlg list(text(Txt::ErrorsAndWarnings), this);
    list.AddMessage(text(Txt::LoadedComplianceDataWillNotBeThe), true);
    list.DoModal();
}

void CMainFrame::cardReadingEnded(Request heldBack)
{
    m_requests.add([this, heldBack] { leaveCardReading(heldBack); });
}

void CMainFrame::leaveCardReading(Request heldBack)
{
    if (!m_document.currentData())
        CDlgConfirmation(this).ShowConfirmationDlg(Txt::OperationAborted, Txt{}, "error", false);
    showPatientManagerView();
    m_view->showPage(Page::CardUtilities);
    m_taskBar->select(Request::CardUtilities);
    m_taskBar->request(heldBack);
}

void CMainFrame::editCardSettings()
{
    m_requests.add([this] { openSettingsEditor(); });
}

void CMainFrame::openSettingsEditor()
{
    const auto settings = m_document.settings();
    const auto card = m_document.cardSettings();
    if (!settings)
        return;
    if (card && !(card->GetMask() & CKestoAutoSettings::PressureUnitGroup))
        settings->SetPressureUnit(setting::pressureUnit.stored() == "HPA" ? CPAP_PRESSURE_UNIT::HPa
                                                                          : CPAP_PRESSURE_UNIT::CmH2O);
    showPluginView(settings->GetDeviceType(), DevicePlugins::View::Settings);
}

void CMainFrame::settingsEditorClosed()
{
    m_requests.add([this] {
        showPatientManagerView();
        m_view->showPage(m_document.cardSettings() ? Page::CardProgramming : Page::Start);
    });
}

// Reports

void CMainFrame::showReports(std::optional<ReportCommand> open)
{
    m_taskBar->ShowReportButtons(open);
}

void CMainFrame::hideReports()
{
    m_taskBar->HideReportButtons();
}

void CMainFrame::showReportTools(ReportCommand report)
{
    m_taskBar->ShowTools(report);
}

void CMainFrame::restoreReportSelection()
{
    m_taskBar->restoreReportSelection();
}

void CMainFrame::setOximetryReports(bool available)
{
    m_taskBar->setOximetryReports(available);
}

// Patient

QString CMainFrame::patientRoot() const
{
    return m_application.patientRoot();
}

void CMainFrame::setPatientRoot(const QString &folder)
{
    m_application.setPatientRoot(folder);
}

void CMainFrame::showIdentityBand(bool shown, bool buttons)
{
    m_band->panel().ShowButtons(buttons);
    m_band->setVisible(shown);
}

void CMainFrame::showIdentity(const CPUIDIdentity &identity, std::shared_ptr<CSLDataPatient> patient)
{
    if (patient)
        m_band->panel().SetIdentity(identity, *patient);
    else
        clearIdentity();
}

void CMainFrame::clearIdentity()
{
    m_band->panel().clear();
}

void CMainFrame::editNotes()
{
    const std::shared_ptr<CSLDataPatient> patient = m_document.patient();
    if (!patient)
        return;
    const QString free = patient->GetFreeNotes(), oximetry = patient->GetOxyNotes();
    EditPatientNotes(*patient, this);
    if (patient->GetFreeNotes() != free || patient->GetOxyNotes() != oximetry)
        m_view->notesChanged();
}

// The program

void CMainFrame::setLanguage(quint16 id, bool store)
{
    const quint16 language = InterfaceLanguage::use(id);
    m_asksForLanguage = false;
    if (language == InterfaceLanguage::Dutch) {
        appProfile().setNumber("Compliance", "WithoutHypopneaCNT", 1);
        appProfile().setNumber("Compliance", "ActionTypeVisuRampe", 1);
    }
    m_taskBar->allowUpload(InterfaceLanguage::allowsUpload(language) &&
                           !CHTTPWrap::configuredServer().isEmpty());
    m_taskBar->languageChanged();
    m_band->panel().languageChanged();
    setWindowTitle(text(Txt::KVO) + ' ' + CKVOMainApp::version());
    if (store)
        tellUnlessStored(setting::language.store(language));
    m_view->languageChanged(language);
}

void CMainFrame::showAbout()
{
    CKVOMainApp::showAbout(this);
}
