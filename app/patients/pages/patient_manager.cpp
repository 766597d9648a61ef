#include "app/patients/pages/patient_manager.h"

#include "app/patients/app_shell.h"
#include "app/patients/filing/patient_document.h"
#include "app/patients/pages/card_pages.h"
#include "app/patients/pages/configuration_pages.h"
#include "app/patients/pages/copy_page.h"
#include "app/patients/pages/deleted_page.h"
#include "app/patients/pages/edit_pages.h"
#include "app/patients/pages/history_page.h"
#include "app/patients/pages/list_page.h"
#include "app/patients/progress_box.h"
#include "app/patients/registry/folder_copy.h"
#include "app/patients/registry/patient_registry.h"
#include "app/patients/registry/patient_renaming.h"
#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/style/icons.h"
#include "common/controls/style/look.h"
#include "common/foundation/patient/patient_change.h"
#include "common/foundation/texts/notifier.h"
#include "plugin/device/settings/card_file.h"
#include "plugin/device/settings/settings_record.h"

#include <QDir>
#include <QFileDialog>
#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QScrollArea>
#include <QStorageInfo>

#include <algorithm>

namespace
{

constexpr qint64 leastFreeBytes = 10'000'000;

/// What the program shows first: a picture.
class StartPage : public PatientPage
{
public:
    StartPage(AppShell &shell, PatientMgrView &, QWidget *parent) : PatientPage(parent)
    {
        shell.showIdentityBand(false, false);
    }

    QString title() const override { return {}; }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        icon("start-picture").paint(&painter, rect());
    }
};

template <typename PageClass>
PatientPage *make(AppShell &shell, PatientMgrView &manager, QWidget *parent)
{
    return new PageClass(shell, manager, parent);
}

struct PageEntry {
    Page page;
    PatientPage *(*make)(AppShell &shell, PatientMgrView &manager, QWidget *parent);
};

const PageEntry pages[] = {
    {Page::Start, make<StartPage>},
    {Page::PatientList, make<ListPage>},
    {Page::NewPatient, make<NewPatientPage>},
    {Page::EditPatient, make<EditPage>},
    {Page::DeletedPatients, make<DeletedPage>},
    {Page::History, make<HistoryPage>},
    {Page::CardUtilities, make<CardUtilitiesPage>},
    {Page::CardProgramming, make<CardProgrammingPage>},
    {Page::ImportFiles, make<CopyPage>},
    {Page::ExportFiles, make<CopyPage>},
    {Page::Configuration, make<ConfigurationPage>},
    {Page::Language, make<LanguagePage>},
};

/// The title of a page, on a coloured ground.
class Band : public QWidget
{
public:
    using QWidget::QWidget;

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        look::paintBand(painter, rect());
    }
};

} // namespace

PatientMgrView::PatientMgrView(AppShell &shell, QWidget *parent)
    : QWidget(parent), m_shell(shell), m_band(new Band), m_title(new QLabel), m_area(new QScrollArea)
{
    m_title->setObjectName("pageTitle");
    m_title->setTextFormat(Qt::PlainText);
    m_title->setFont(look::font(look::headingText, true));
    QPalette colors = m_title->palette();
    colors.setColor(QPalette::WindowText, look::bandText);
    m_title->setPalette(colors);
    auto *band = new QHBoxLayout(m_band);
    band->setContentsMargins(look::margin, 0, look::gap, 0);
    band->addWidget(m_title);
    band->addStretch(1);
    m_band->setFixedHeight(look::bandHeight + 6);
    m_band->hide();

    m_area->setWidgetResizable(true);
    m_area->setFrameShape(QFrame::NoFrame);
    m_area->setFocusPolicy(Qt::NoFocus);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addWidget(m_band);
    layout->addWidget(m_area, 1);
}

void PatientMgrView::firstShown()
{
    // The page codes of an earlier patient manager stay as they are until somebody asks for a page.
    if (!m_page)
        showWidget(new StartPage(m_shell, *this, nullptr));
    warnOfFullDisk();
    if (m_shell.language() == 0)
        goToPage(Page::Language);
}

void PatientMgrView::warnOfFullDisk()
{
    const QStorageInfo disk(m_shell.patientRoot());
    const bool isUnknown = !disk.isValid() || disk.bytesTotal() <= 0; // some mounts do not tell
    if (isUnknown || disk.bytesAvailable() >= leastFreeBytes)
        return;
    CDlgConfirmation(this).ShowConfirmationDlg(text(Txt::TheStorageIsFull) + " (" + disk.rootPath() + ')',
                                               QString(), "disk-full", false);
}

void PatientMgrView::aboutToBeReplaced()
{
    leavePage();
}

bool PatientMgrView::showPage(Page page)
{
    if (!mayLeavePage())
        return false;
    goToPage(page);
    return true;
}

Back PatientMgrView::goBack()
{
    const PageMemory &pages = m_shell.pages();
    switch (pages.current) {
    case Page::Start:
        return Back::Stayed;
    case Page::PatientList:
    case Page::CardUtilities:
    case Page::Configuration:
        goToPage(Page::Start);
        return Back::AtStart;
    default:
        return showPage(pages.previous) ? Back::Stepped : Back::Stayed;
    }
}

void PatientMgrView::notesChanged()
{
    if (m_page)
        m_page->notesChanged();
}

void PatientMgrView::languageChanged(quint16)
{
    if (!m_page)
        return;
    m_page->languageChanged();
    m_title->setText(m_page->title());
}

bool PatientMgrView::mayLeavePage()
{
    return !m_page || m_page->mayLeave();
}

void PatientMgrView::goToPage(Page page)
{
    const auto *entry = std::ranges::find(pages, page, &PageEntry::page);
    if (entry == std::end(pages))
        return;
    PageMemory &memory = m_shell.pages();
    if (memory.current != page)
        memory.previous = memory.current;
    memory.current = page;
    leavePage();
    showWidget(entry->make(m_shell, *this, nullptr));
}

void PatientMgrView::showWidget(PatientPage *page)
{
    m_page = page;
    const bool isTitled = !page->title().isEmpty();
    m_title->setText(page->title());
    m_band->setVisible(isTitled);
    QPalette colors = palette();
    colors.setColor(QPalette::Window, isTitled ? look::window : look::panel);
    m_area->viewport()->setPalette(colors);
    m_area->setWidget(page);
    page->setAutoFillBackground(false);
    page->setFocus();
    page->setFocusProxy(nullptr); // or Tab would pass over all that stands before the first field
}

/// Most page changes start in a button of the page that goes: it must survive its own event.
void PatientMgrView::leavePage()
{
    if (m_bandTool) {
        m_bandTool->hide();
        m_bandTool->deleteLater();
        m_bandTool.clear();
    }
    if (!m_page)
        return;
    m_area->takeWidget();
    m_page->deleteLater();
    m_page.clear();
}

void PatientMgrView::setBandTool(QWidget *tool)
{
    m_bandTool = tool;
    m_band->layout()->addWidget(tool);
}

QString PatientMgrView::ChoosePatientRoot(const QString &start)
{
    const QString chosen = QFileDialog::getExistingDirectory(this, text(Txt::SelectPatientsRootDirectory),
                                                             start.isEmpty() ? QDir::homePath() : start);
    return chosen.isEmpty() ? QString() : patientRootOf(chosen);
}

// The current patient

void PatientMgrView::selectPatient(const QString &puid)
{
    m_shell.document().clearPatient();
    m_shell.document().LoadPatient(puid);
    UpdateIdentityPanel();
}

void PatientMgrView::UpdateIdentityPanel()
{
    const std::shared_ptr<CSLDataPatient> patient = m_shell.document().patient();
    if (!patient)
        return m_shell.clearIdentity();
    // The registry knows the name also of a patient whose file cannot be read.
    CPUIDFinder registry(m_shell.patientRoot());
    registry.Load();
    const std::optional<CPUIDIdentity> listed = registry.FindByPUID(patient->GetPUID());
    m_shell.showIdentity(listed && isListed(*patient, *listed) ? *listed : CPUIDIdentity::of(*patient),
                         patient);
}

bool PatientMgrView::isListed(const CSLDataPatient &patient, const CPUIDIdentity &listed)
{
    return !isSomebodyElse(patient.person(), listed.person()) || isFolderStillHis(patient);
}

void PatientMgrView::ClearCurrentPatient()
{
    m_shell.document().clearPatient();
    m_shell.clearIdentity();
}

void PatientMgrView::editPatient()
{
    if (m_shell.document().patient())
        goToPage(Page::EditPatient);
    else
        Notifier::current().tell(text(Txt::NoPatientSelected));
}

void PatientMgrView::deletePatient()
{
    const std::shared_ptr<CSLDataPatient> patient = m_shell.document().patient();
    if (!patient || !CPUIDFinder(m_shell.patientRoot()).CanWriteListFile(true))
        return;
    // Several patients can bear one name, and another computer may have corrected it.
    const QString whom =
        CPUIDIdentity::of(presentRecord(*patient)).GetDisplayName() + " (" + patient->GetPUID() + ") ?";
    CDlgConfirmation question(this);
    question.preferCancel();
    if (question.ShowConfirmationDlg(text(Txt::DoYouReallyWantToRemovePatient), whom, "patient-warning",
                                     true) != BoxResult::Ok)
        return;
    const auto refusal = [&] {
        ProgressBox box(this);
        const Progress progress = box.progress();
        return deletePatientFolder(*patient, progress);
    }();
    if (refusal) {
        if (refusal->cause != Refusal::Cause::Stopped)
            Notifier::current().tell(*refusal);
        return;
    }
    ClearCurrentPatient();
    goToPage(Page::PatientList); // which misses his folder, and takes him out of the registry
}

bool PatientMgrView::PrepareCardObjects(DeviceType type, SDCARD_CARD_TYPE cardType)
{
    if (!isAutoCpap(type) && !isBilevel(type)) {
        Notifier::current().tell(text(Txt::FunctionNotAvailableForThisTypeOf));
        return false;
    }
    auto card = std::make_shared<CKestoAutoSDCard>(cardType, false);
    card->setSettingsView([&shell = m_shell] { shell.editCardSettings(); });
    m_shell.document().setCardObjects(std::make_shared<CKestoAutoSettings>(type), std::move(card));
    return true;
}
