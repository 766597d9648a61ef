#include "plugin/analysis/analysis_view.h"

#include "common/controls/dialogs/background_work.h"
#include "common/controls/dialogs/box_owner.h"
#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/dialogs/waiting_box.h"
#include "common/controls/style/look.h"
#include "common/foundation/files/program_settings.h"
#include "common/foundation/patient/patient_change.h"
#include "common/foundation/texts/notifier.h"
#include "common/graphs/calendars/calendar_graph.h"
#include "gearbase/analysis/recording/recording_analysis.h"
#include "gearbase/data/card/card_import.h"
#include "gearbase/dialogs/card/card_check_list.h"
#include "gearbase/dialogs/card/card_writing.h"
#include "gearbase/dialogs/device/stack_dialog.h"
#include "plugin/analysis/compliance_calendar.h"
#include "plugin/analysis/print_commands.h"
#include "plugin/analysis/recording_commands.h"
#include "plugin/analysis/session_dialog.h"
#include "plugin/analysis/session_facts.h"
#include "plugin/analysis/upload.h"
#include "plugin/device/settings/card_file.h"
#include "plugin/reports/pages/information_page.h"
#include "plugin/reports/pages/settings_page.h"
#include "plugin/reports/pages/synthesis_page.h"
#include "plugin/reports/pages/treatment_page.h"
#include "plugin/reports/waveforms/flow_page.h"
#include "plugin/reports/waveforms/waveform_page.h"
#include "plugin/settings/editor/factory_notice.h"

#include <QLabel>
#include <QPointer>
#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>

#include <algorithm>
#include <limits>

namespace
{

constexpr std::pair allFlowAreas{0, std::numeric_limits<int>::max()};

/// The user is not told of warnings, nor of files that a recorder has not finished.
std::vector<CError> worthTelling(std::vector<CError> errors)
{
    std::erase_if(errors, [](const CError &error) {
        return error.GetType() == CError::EErrorType::Warning || error == Txt::TheSizeOfFileIsIncorrect;
    });
    return errors;
}

/// Erases what has been read from the card, if the user agrees.
void eraseCard()
{
    SDFileMgr &card = SDFileMgr::GetSDFileMgr();
    if (setting::afterCardReading.stored() != 1 || !card.hasSomethingToErase())
        return;
    QWidget *window = boxOwner();
    MsgDlg question(window);
    question.preferCancel();
    if (question.DoModal(Txt::Warning, Txt::DoYouWantToEraseFromSD, Buttons::YesNo) != BoxResult::Yes)
        return;
    card.ClearErrors();
    CWaitingDlg box(window);
    box.setMessage(text(Txt::PleaseWait));
    box.showMessageOnly();
    box.showBeside();
    const bool isErased = card.EraseSourceFiles();
    box.hide();
    if (!isErased)
        Notifier::current().tell(card.GetErrors());
}

/// The parts one below the other, in the middle.
QWidget *centred(std::initializer_list<QWidget *> parts, QWidget *parent)
{
    auto *page = new QWidget(parent);
    page->hide();
    auto *layout = new QVBoxLayout(page);
    layout->setSpacing(look::margin);
    layout->addStretch();
    for (QWidget *part : parts)
        layout->addWidget(part, 0, Qt::AlignHCenter);
    layout->addStretch();
    return page;
}

template <typename Report>
std::unique_ptr<CKestoReportChildWnd> overPeriod(PeriodAnalysis &analysis)
{
    return std::make_unique<Report>(analysis);
}

/// Of the first flow recording in that night or a later one; not set when there is none.
CMyOleDateTime flowStartFrom(const CKestoFlowHRInterpreter &flow, const CMyOleDateTime &night)
{
    CMyOleDateTime first;
    for (int i = 0; i < flow.GetSessionCount(); ++i) {
        const CMyOleDateTime start = flow.GetSessionAt(i).GetDateTime();
        if (start.GetNCDate().GetTruncate('d') >= night && (!first.isSet() || start < first))
            first = start;
    }
    return first;
}

/// The check list of a patient's card, in a window of its own.
class PatientCardDialog : public CQDVDialog
{
public:
    PatientCardDialog(std::shared_ptr<CDeviceSDcard> card, std::shared_ptr<CKestoBaseSettings> settings,
                      std::shared_ptr<const CKestoBaseSettings> former, CSLDataPatient *patient,
                      QWidget *parent)
        : CQDVDialog(parent)
    {
        setWindowTitle(text(Txt::PatientCard));
        auto *list = new CMgrFormUpldCheckList(card, settings);
        connect(list, &CMgrFormUpldCheckList::writeRequested, this, [this, card, settings, former, patient] {
            writeMemoryCard(*card, *settings, former.get(), patient, this);
        });
        auto *layout = columnWithMargins(this);
        if (QLabel *notice = makeFactoryValuesNotice(*settings))
            layout->addWidget(notice);
        layout->addWidget(list, 1);
        layout->addWidget(addButtons(Txt::Close, Txt{}));
    }
};

} // namespace

/// A report page as the view knows it.
struct CKestoAutoAnalysis::PageKind {
    ANALYSIS_REPORT report;
    std::optional<ReportCommand> button;                             ///< none: it is only printed
    std::unique_ptr<CKestoReportChildWnd> (*make)(PeriodAnalysis &); ///< null: the page of the recordings
    Txt screenPrint{}; ///< the name of a print of its screen, if it has one
    Txt printQuestion = Txt::SaveScreenAsPdf;
};

const std::vector<CKestoAutoAnalysis::PageKind> &CKestoAutoAnalysis::pageKinds()
{
    using R = ANALYSIS_REPORT;
    using C = ReportCommand;
    static const std::vector<PageKind> kinds{
        {R::Synthesis, C::Synthesis, overPeriod<CKestoAutoSynthesisReport>},
        {R::Treatment, C::Pressure, overPeriod<CKestoAutoTreatmentReport>},
        {R::Oximetry, C::Oximetry, nullptr, Txt::RecordingReportTitle, Txt::SaveReportAsPdf},
        {R::Waveforms, C::Waveforms, overPeriod<CKestoAutoWaveFormsReport>, Txt::WaveFormReport},
        {R::Flow, C::Flow, overPeriod<CKestoAutoFlowHRReport>, Txt::FlowWave},
        {R::GlobalInformation, C::GlobalInfo, overPeriod<CKestoAutoGlobalInfoReport>},
        {R::SettingsHistory, std::nullopt, overPeriod<CKestoAutoSettingsReport>},
    };
    return kinds;
}

const CKestoAutoAnalysis::PageKind *CKestoAutoAnalysis::kindOf(std::optional<ANALYSIS_REPORT> report)
{
    const auto found = std::ranges::find(pageKinds(), report, &PageKind::report);
    return found == pageKinds().end() ? nullptr : &*found;
}

CKestoAutoAnalysis::CKestoAutoAnalysis(Shell &shell, QWidget *parent)
    : CKestoBaseAnalysis(parent), m_shell(shell), m_noDataNotice(buildNoData()),
      m_readingNotice(buildReading())
{
}

CKestoAutoAnalysis::~CKestoAutoAnalysis()
{
    dropPages();
}

QWidget *CKestoAutoAnalysis::buildNoData()
{
    auto *message = new QLabel(text(Txt::NoDataAvailable));
    message->setObjectName("noData");
    return centred({message}, this);
}

QWidget *CKestoAutoAnalysis::buildReading()
{
    auto *title = new QLabel(text(Txt::DownloadingCompliance));
    title->setFont(look::font(look::headingText, true));
    auto *progress = new QProgressBar;
    progress->setRange(0, 0); // nobody knows how much there is
    progress->setFixedWidth(320);
    progress->setTextVisible(false);
    m_cancel = new QPushButton(text(Txt::Cancel));
    m_cancel->setObjectName("cancel");
    m_cancel->setAutoDefault(true); // Return presses it
    connect(m_cancel, &QPushButton::clicked, this, &CKestoAutoAnalysis::stopReading);
    return centred({title, progress, m_cancel}, this);
}

// Data

void CKestoAutoAnalysis::showData(std::shared_ptr<CKestoBaseData> data,
                                  std::shared_ptr<CSLDataPatient> patient)
{
    dropData();
    if (auto own = std::dynamic_pointer_cast<CKestoAutoData>(data)) {
        if (patient && own->GetOxyIndex() && own->GetOxyIndex()->HasData())
            m_recordings = std::make_unique<RecordingCommands>(own, patient, this);
        m_analysis = std::make_unique<PeriodAnalysis>(std::move(own), std::move(patient));
        connect(m_analysis.get(), &PeriodAnalysis::changed, this, &CKestoAutoAnalysis::selectionChanged);
        calendar().SetLanguage(m_shell.language());
        fillComplianceCalendar(calendar(), *m_analysis);
        selectionChanged();
        data->DisplaySessionOverlapProblem();
    }
    if (!isReading())
        showWhatThereIs();
}

void CKestoAutoAnalysis::openDataFile()
{
    if (m_shell.loadSelectedDownload(std::make_shared<CKestoAutoData>()))
        return;
    dropData();
    showWhatThereIs();
}

void CKestoAutoAnalysis::dropData()
{
    dropPages();
    m_recordings.reset();
    m_analysis.reset();
    m_card.reset();
    m_cardSettings.reset();
    m_formerSettings.reset();
    m_flowAreas = allFlowAreas;
}

void CKestoAutoAnalysis::showWhatThereIs()
{
    cover(m_analysis ? nullptr : m_noDataNotice);
    if (!m_analysis) {
        m_shell.hideReports();
        return;
    }
    m_shell.setOximetryReports(m_recordings != nullptr);
    // The task bar presses that button at once.
    m_shell.showReports(m_analysis->nights().empty() ? ReportCommand::GlobalInfo : ReportCommand::Synthesis);
}

const Days &CKestoAutoAnalysis::selectedDays() const
{
    return m_analysis->selectedDays();
}

CMyOleDateTime CKestoAutoAnalysis::lastDayInUse() const
{
    return m_analysis->daysInUse().back();
}

void CKestoAutoAnalysis::select(Days days)
{
    using By = PeriodAnalysis::By;
    const bool isFlow = shownReport() == ANALYSIS_REPORT::Flow;
    if (isFlow && !days.empty())
        m_analysis->pendingPosition = flowStartFrom(m_analysis->data().GetFlowHR(), days.front());
    // The flow keeps its nights: a click beside the days shows no effect there, and must have none later.
    const By whom = isFlow && days.empty() ? By::Page : By::User;
    m_analysis->select(std::move(days), whom);
}

void CKestoAutoAnalysis::selectChosenDays()
{
    m_analysis->selectChosenDays();
}

CKestoBaseAnalysis::SettingsList CKestoAutoAnalysis::FillDlgSettingsBuffer() const
{
    SettingsList records;
    const Days &days = m_analysis->daysInUse();
    for (const PeriodAnalysis::Night &night : m_analysis->nights()) {
        const CMyOleDateTime noon = night.figures->GetDateTime();
        if (noon < days.front() || noon.GetNCDate() > days.back())
            continue;
        // The first prescription has a row too: all rows together cover all nights.
        if (!records.empty() && night.figures->GetDatesChangeSettingsCount() == 0)
            continue;
        records.push_back(std::make_unique<CKestoAutoSettings>(
            dynamic_cast<const CKestoAutoSettings &>(*night.figures->GetLastsettingsOnAVSession())));
        records.back()->SetDate(noon);
        records.back()->SetPressureUnit(m_analysis->data().currentSettings().GetPressureUnit());
    }
    return records;
}

std::vector<CMyOleDateTime> CKestoAutoAnalysis::FillDlgDateArray() const
{
    return m_analysis->data().GetLastFlowHR();
}

bool CKestoAutoAnalysis::useFlowOf(CheckedRun dates)
{
    CKestoAutoData &data = m_analysis->data();
    std::pair areas{data.flowAreaOfDate(dates.first), data.flowAreaOfDate(dates.last)};
    if (data.RunFlowHRInterpreter(areas.first, areas.second) && !flowRecordingsInRange(data).empty()) {
        m_flowAreas = areas;
        return true;
    }
    data.RunFlowHRInterpreter(m_flowAreas.first, m_flowAreas.second);
    return false;
}

void CKestoAutoAnalysis::applyParameters(const AnalyzeParameters &parameters)
{
    m_analysis->setParameters(parameters);
    if (m_recordings)
        m_recordings->recording().applyThresholds();
}

void CKestoAutoAnalysis::notesChanged()
{
    if (m_recordings)
        m_recordings->notesChanged();
}

// Pages

std::unique_ptr<CKestoReportChildWnd> CKestoAutoAnalysis::makePage(ANALYSIS_REPORT report)
{
    const PageKind *kind = kindOf(report);
    if (!kind || (!kind->make && !m_recordings) ||
        (report == ANALYSIS_REPORT::Flow && !m_analysis->data().RunFlowHRInterpreter()))
        return nullptr;
    std::unique_ptr<CKestoReportChildWnd> made =
        kind->make ? kind->make(*m_analysis) : m_recordings->makePage();
    using Report = CKestoReportChildWnd;
    connect(made.get(), &Report::parametersRequested, this, &CKestoAutoAnalysis::OnReportRClick);
    connect(made.get(), &Report::printRequested, this, &CKestoAutoAnalysis::OnActionEditionWaveForm);
    connect(made.get(), &Report::sessionRequested, this, &CKestoAutoAnalysis::showSession);
    connect(made.get(), &Report::recordingRequested, this, &CKestoAutoAnalysis::showRecordingOf);
    return made;
}

void CKestoAutoAnalysis::showSession(const CMyOleDateTime &within)
{
    if (const DeviceSession *session = sessionAt(*m_analysis, within))
        SessionDialog(*session, m_analysis->data().currentSettings(), this).exec();
}

void CKestoAutoAnalysis::showRecordingOf(const CMyOleDateTime &night)
{
    if (m_recordings && m_recordings->recording().chooseNight(night))
        return m_shell.showReports(ReportCommand::Oximetry);
    if (m_analysis->data().RunFlowHRInterpreter())
        m_analysis->pendingPosition = flowStartFrom(m_analysis->data().GetFlowHR(), night);
    m_shell.showReports(ReportCommand::Flow);
}

// Commands

void CKestoAutoAnalysis::runReport(ReportCommand command)
{
    if (!m_analysis || isReading())
        return;
    try {
        const auto kind = std::ranges::find(pageKinds(), command, &PageKind::button);
        if (kind == pageKinds().end())
            runTool(command);
        else if (openReport(kind->report))
            return m_shell.showReportTools(command);
        m_shell.restoreReportSelection();
    } catch (const WindowGone &) {
        // The view has been deleted while the command waited.
    }
}

/// False when it does not open; unless he has cancelled, the user has been told why.
bool CKestoAutoAnalysis::openReport(ANALYSIS_REPORT report)
{
    if (report == ANALYSIS_REPORT::Oximetry && m_recordings && !m_recordings->load())
        return false;
    const bool isShown = ShowReport(report);
    // Other pages and prints need the flow of all nights.
    if (shownReport() != ANALYSIS_REPORT::Flow && m_flowAreas != allFlowAreas) {
        m_flowAreas = allFlowAreas;
        auto [first, last] = allFlowAreas;
        m_analysis->data().RunFlowHRInterpreter(first, last);
    }
    if (!isShown)
        Notifier::current().tell(text(Txt::NoDataAvailable));
    return isShown;
}

void CKestoAutoAnalysis::runTool(ReportCommand command)
{
    CKestoReportChildWnd *shown = shownPage();
    switch (command) {
    case ReportCommand::Print:
        selectChosenDays();
        printComposedReport(printer(), *m_analysis, this);
        return updateShownPage();
    case ReportCommand::Upload:
        if (const auto all = m_shell.joinReadings(m_analysis->data()))
            uploadSessions(dynamic_cast<const CKestoAutoData &>(*all), this);
        return;
    case ReportCommand::PatientCard:
        return showPatientCard();
    case ReportCommand::Period:
        return shownReport() == ANALYSIS_REPORT::Oximetry ? m_recordings->choosePeriods() : choosePeriod();
    case ReportCommand::ReportSettings:
        return OnReportRClick();
    case ReportCommand::AddScreenCopy:
        return shown ? shown->memoriseView() : void();
    case ReportCommand::ViewScreenCopies:
        return shown ? shown->openMemorisedViews() : void();
    case ReportCommand::PrintScreen:
    case ReportCommand::PrintHdReport:
        return OnActionEditionWaveForm();
    default:
        return Notifier::current().tell(text(Txt::NoDataAvailable));
    }
}

void CKestoAutoAnalysis::runExpertKey(ExpertKey key)
{
    if (key == ExpertKey::Maintenance && m_analysis && !isReading())
        CKestoInfosErrorsDlg(m_analysis->data(), this).exec();
}

void CKestoAutoAnalysis::OnReportRClick()
{
    editParameters(m_analysis->parameters(), m_analysis->patient(), m_analysis->isBilevel());
}

/// What others have scored and written since the patient was opened belongs on the paper, which may replace
/// one that has it.
ReportPrinter CKestoAutoAnalysis::printer()
{
    if (CSLDataPatient *patient = m_analysis->patient(); patient && isFolderStillHis(*patient)) {
        if (CSLDataPatient present = presentRecord(*patient); present.isWhole())
            *patient = std::move(present);
        if (shownReport() == ANALYSIS_REPORT::Oximetry && m_analysis->data().fetchEvents())
            m_recordings->recording().applyThresholds();
    }
    return {*m_analysis, [this](ANALYSIS_REPORT report) { return page(report); }, m_shell.language()};
}

void CKestoAutoAnalysis::OnActionEditionWaveForm()
{
    if (const PageKind *kind = kindOf(shownReport()); kind && kind->screenPrint != Txt{})
        printScreen(printer(), *shownPage(), kind->screenPrint, kind->printQuestion, this);
}

/// The data shown may be older than what the patient's present device was told last.
std::shared_ptr<CKestoAutoSettings> CKestoAutoAnalysis::settingsForCard() const
{
    const CKestoAutoData &data = m_analysis->data();
    auto settings = std::make_shared<CKestoAutoSettings>(data.currentSettings());
    DeviceType type = DeviceType::None;
    QString serialNumber;
    const CSLDataPatient *patient = m_analysis->patient();
    if (!patient || patient->GetCurrentDevice(type, serialNumber) != 0 || type != data.GetDeviceType() ||
        serialNumber != data.GetSerialNumber() || m_shell.loadPresentSettings(*settings))
        return settings;
    *settings = CKestoAutoSettings(type);
    settings->SetSerialNumber(serialNumber);
    settings->markAllAsFactoryValues();
    return settings;
}

void CKestoAutoAnalysis::showPatientCard()
{
    const CKestoAutoData &data = m_analysis->data();
    if (!isAutoCpap(data.GetDeviceType()) && !isBilevel(data.GetDeviceType())) {
        Notifier::current().tell(text(Txt::FunctionNotAvailableForThisTypeOf));
        return;
    }
    if (const CSLDataPatient *patient = m_analysis->patient(); patient && !isFolderStillHis(*patient))
        return Notifier::current().tell(patientHasGone(*patient));
    // What was entered stays until a reading, perhaps at another computer, tells of other settings.
    const std::shared_ptr<const CKestoAutoSettings> present = settingsForCard();
    const bool isTold = !present->holdsFactoryValues(CKestoAutoSettings::Pressures);
    if (!m_card || (isTold && (!present->isSameTherapy(*m_formerSettings) ||
                               present->GetHeatedTubeLevel() != m_formerSettings->GetHeatedTubeLevel()))) {
        m_card = std::make_shared<CKestoAutoSDCard>(SDCARD_CARD_TYPE::Patient, true);
        m_cardSettings = std::make_shared<CKestoAutoSettings>(*present);
        m_formerSettings = present;
    } else if (isTold) {
        m_cardSettings->SetDate(present->GetDate());
    }
    const bool isKnown = !m_formerSettings->holdsFactoryValues(CKestoAutoSettings::Pressures);
    PatientCardDialog(m_card, m_cardSettings, isKnown ? m_formerSettings : nullptr, m_analysis->patient(),
                      this)
        .exec();
}

// Memory card

void CKestoAutoAnalysis::readMemoryCard(CardReading reading)
{
    if (isReading())
        return;
    m_heldBack = Request::None;
    m_cancel->setEnabled(true);
    m_shell.hideReports();
    cover(m_readingNotice);
    m_reader = std::make_unique<CardReader>();
    connect(m_reader.get(), &CardReader::ended, this, &CKestoAutoAnalysis::endReading);
    m_reader->start(reading);
}

void CKestoAutoAnalysis::stopReading()
{
    if (!isReading())
        return;
    m_cancel->setEnabled(false);
    m_reader->stop();
}

bool CKestoAutoAnalysis::holdBack(Request request)
{
    if (!isReading())
        return false;
    m_heldBack = request;
    stopReading();
    return true;
}

Back CKestoAutoAnalysis::goBack()
{
    if (!isReading())
        return Back::Analysis;
    stopReading();
    return Back::Stepped;
}

void CKestoAutoAnalysis::endReading()
{
    const QPointer<CKestoAutoAnalysis> view(this);
    const CardReader::Result result = m_reader->takeResult();
    m_reader.reset();
    showWhatThereIs();
    if (const std::vector<CError> errors = worthTelling(result.errors); !errors.empty())
        Notifier::current().tell(errors);
    if (result.hasNoSession)
        Notifier::current().tell(text(Txt::NoValidSession));
    if (!view)
        return;
    if (result.data)
        m_shell.fileDownload({result.data, &eraseCard});
    else
        m_shell.cardReadingEnded(m_heldBack);
}
