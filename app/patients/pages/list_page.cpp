#include "app/patients/pages/list_page.h"

#include "app/patients/app_shell.h"
#include "app/patients/filing/patient_document.h"
#include "app/patients/forms/search_panel.h"
#include "app/patients/pages/patient_list_pdf.h"
#include "app/patients/pages/patient_manager.h"
#include "app/patients/progress_box.h"
#include "common/controls/lists/paged_list.h"
#include "common/controls/style/look.h"
#include "common/controls/style/wait_cursor.h"
#include "common/controls/widgets/alphabet_bar.h"
#include "common/controls/widgets/labels.h"
#include "common/controls/widgets/page_links.h"
#include "common/controls/widgets/picture_buttons.h"
#include "common/foundation/files/app_folders.h"
#include "common/foundation/patient/patient_record.h"
#include "common/foundation/patient/patient_root.h"
#include "common/foundation/patient/physician.h"
#include "common/foundation/texts/notifier.h"

#include <QDir>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>

#include <algorithm>
#include <utility>

namespace
{

constexpr int linesPerPage = 22;
constexpr int widestRoot = 420, widestTitle = 800; // pixels

/// "LIST OF PATIENTS : RESULTS OF SEARCH (DU)"
QString searchTitle(const QString &what)
{
    return (text(Txt::ListOfPatients) + " : " + text(Txt::ResultsOfSearch) + " (" + what + ')').toUpper();
}

/// Empty without a filter.
QString titleOf(const PatientFilter &filter)
{
    if (!filter.search.isEmpty())
        return searchTitle(filter.search);
    return filter.letter.isNull() ? QString()
                                  : text(Txt::ListOfPatientsBeginningWith) + " : " + filter.letter;
}

} // namespace

ListPage::ListPage(AppShell &shell, PatientMgrView &manager, QWidget *parent)
    : PatientPage(parent), m_shell(shell), m_manager(manager), m_registry(shell.patientRoot()),
      m_search(new CSearchPanelCtrl), m_listTitle(new CSmartText),
      m_displayAll(new CSmartGfxButtonCtrl(text(Txt::DISPLAYALL), "display-all")),
      m_letters(new CSmartList2SortCtrl)
{
    m_shell.showIdentityBand(true, true);
    m_manager.setBandTool(buildRootChooser());
    m_displayAll->setObjectName("displayAll");
    m_listTitle->setObjectName("listTitle");
    QSizePolicy keepsRoom = m_displayAll->sizePolicy();
    keepsRoom.setRetainSizeWhenHidden(true);
    m_displayAll->setSizePolicy(keepsRoom);

    auto *layout = new QGridLayout(this);
    layout->setContentsMargins(look::margin, look::margin, look::margin, look::margin);
    layout->setSpacing(look::gap);
    layout->setColumnStretch(1, 1);
    layout->setRowStretch(2, 100);
    layout->setRowStretch(4, 1); // what the list does not take
    layout->setRowMinimumHeight(1, m_listTitle->fontMetrics().height());
    layout->addWidget(m_search, 0, 0, Qt::AlignLeft);
    layout->addWidget(m_displayAll, 0, 1, Qt::AlignRight);
    layout->addWidget(m_listTitle, 1, 0, 1, 2, Qt::AlignLeft | Qt::AlignVCenter);
    layout->addWidget(buildList(), 2, 0, 1, 2);
    layout->addWidget(m_letters, 2, 2);
    layout->addWidget(buildLinks(), 3, 0, 1, 2, Qt::AlignLeft);
    m_letters->setMaximumHeight(m_list->maximumHeight());
    setFocusProxy(m_search);

    connect(m_search, &CSearchPanelCtrl::searchTyped, this, &ListPage::search);
    connect(m_search, &CSearchPanelCtrl::searchRequested, this, &ListPage::completeSearch);
    connect(m_search, &CSearchPanelCtrl::practitionerChosen, this, &ListPage::searchPractitioner);
    connect(m_search, &CSearchPanelCtrl::listWanted, this, [this] {
        m_list->setFocus();
        m_list->IncrementSelLine();
    });
    connect(m_displayAll, &CSmartGfxButtonCtrl::clicked, this, &ListPage::showAll);
    connect(m_letters, &CSmartList2SortCtrl::letterChosen, this, &ListPage::showLetter);
    connectList();

    readPatients();
    showAll();
}

QWidget *ListPage::buildList()
{
    const std::vector<CSmartList2ColumnAttrib> columns{
        {text(Txt::LastName), 200, true},    {text(Txt::FirstName), 140, true},
        {text(Txt::DateOfBirth), 120, true}, {text(Txt::PatientID), 120, true},
        {text(Txt::Device_2088), 140, true}, {text(Txt::SerialNumber), 130, true}};
    m_list = new CSmartList2Ctrl(columns, linesPerPage, text(Txt::Patients));
    m_list->setObjectName("patients");
    m_list->AddExtraIcon("new-patient", false, Txt::NewPatient);
    m_list->AddExtraIcon("print-list", false, Txt::Printing);
    return m_list;
}

QWidget *ListPage::buildLinks()
{
    auto *links = new CNavigationCtrl(Qt::Horizontal);
    links->AddNavigationLabels(0, text(Txt::ListOfDeletedPatients), int(Page::DeletedPatients));
    links->AddNavigationLabels(1, text(Txt::ImportOfPatientFiles), int(Page::ImportFiles));
    links->AddNavigationLabels(2, text(Txt::ExportOfPatientFiles), int(Page::ExportFiles));
    connect(links, &CNavigationCtrl::pageRequested, this,
            [this](int page) { m_manager.goToPage(static_cast<Page>(page)); });
    return links;
}

/// The folder of all patients, with a button for another one.
QWidget *ListPage::buildRootChooser()
{
    auto *tool = new QWidget;
    auto *layout = new QHBoxLayout(tool);
    layout->setContentsMargins(0, 0, 0, 0);
    auto *path = new QLabel;
    path->setTextFormat(Qt::PlainText);
    path->setText(path->fontMetrics().elidedText(m_shell.patientRoot(), Qt::ElideMiddle, widestRoot));
    path->setToolTip(Qt::convertFromPlainText(m_shell.patientRoot()));
    auto *button = new MyButton;
    button->LoadButImage("choose-folder", {look::icon, look::icon});
    button->setObjectName("chooseRoot");
    button->setToolTip(text(Txt::SelectPatientsRootDirectory));
    layout->addWidget(path);
    layout->addWidget(button);
    connect(button, &QAbstractButton::clicked, this, &ListPage::chooseRoot);
    return tool;
}

void ListPage::connectList()
{
    connect(m_list, &CSmartList2Ctrl::selectionChanged, this, &ListPage::choose);
    connect(m_list, &CSmartList2Ctrl::selectionCleared, &m_manager, &PatientMgrView::ClearCurrentPatient);
    connect(m_list, &CSmartList2Ctrl::rowActivated, this, [this](const QString &puid) {
        if (m_shell.document().patientId() == puid || choose(puid))
            m_manager.goToPage(Page::History);
    });
    connect(m_list, &CSmartList2Ctrl::headerClicked, this,
            [this](int column) { sort(static_cast<PatientColumn>(column)); });
    connect(m_list, &CSmartList2Ctrl::iconClicked, this, [this](const QString &picture) {
        if (picture == "new-patient")
            startNewPatient();
        else if (picture == "print-list")
            printList();
    });
}

/// Up and Down choose a patient wherever the focus is.
void ListPage::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Down)
        m_list->IncrementSelLine();
    else if (event->key() == Qt::Key_Up)
        m_list->DecrementSelLine();
    else
        PatientPage::keyPressEvent(event);
}

/// Makes him the current patient. False when he has gone since the list was read, or somebody else has his
/// identifier: the user is told, and sees the present list.
bool ListPage::choose(const QString &puid)
{
    m_leftOut.reset();
    m_manager.selectPatient(puid);
    if (m_registry.isStillListed(*m_shell.document().patient()))
        return true;
    CPUIDFinder::noteOutdated(*m_shell.document().patient()); // or the list was wrong
    m_manager.ClearCurrentPatient();
    readPatients();
    applyFilter(m_filter);
    if (m_registry.isReached()) // else he knows why
        Notifier::current().tell(formatText(Txt::PatientHasLeftTheList, puid));
    return false;
}

// What the list shows

void ListPage::readPatients()
{
    readWithBox(&CPUIDFinder::LoadAndMatchFolders);
    static bool isToldOfLimit = false;
    if (m_registry.isOverfull() && !std::exchange(isToldOfLimit, true))
        Notifier::current().tell(text(Txt::PatientsNumberLimitReached));
}

/// Does not match it with the folders: who has saved it did so, and a box would take the typed letters.
void ListPage::readPatientsIfChanged()
{
    if (m_registry.isOutdated())
        readWithBox(&CPUIDFinder::Load); // which is long for a list that has to be rebuilt
}

void ListPage::readWithBox(int (CPUIDFinder::*read)(const Progress &))
{
    bool isStopped = false;
    {
        ProgressBox box(&m_manager);
        const Progress progress = box.progress();
        (m_registry.*read)(progress);
        isStopped = progress.stop.stop_requested();
    }
    if (isStopped)
        Notifier::current().tell(text(Txt::ListIsIncomplete));
    if (!m_registry.isReached())
        Notifier::current().tell(formatText(Txt::PatientRootIsGone, m_registry.patientRoot()));
}

/// Nobody is marked among those found: Down begins at the first of them.
void ListPage::show(std::span<const std::size_t> positions, const QString &title)
{
    m_list->EraseAllRows();
    for (const std::size_t position : positions) {
        const CPUIDIdentity &patient = m_registry.identities()[position];
        CSmartList2Row row(static_cast<unsigned>(position), patient.puid);
        for (QString &cell : patientCells(patient))
            row.AddCell(std::move(cell));
        m_list->AddRow(std::move(row));
    }
    followCurrentPatient(positions.size() < m_registry.identities().size());
    m_list->SetSelectedRow(title.isEmpty() ? m_shell.document().patientId() : QString());
    m_list->showPage(0); // who sorts or searches looks for somebody else
    m_listTitle->ChangeText(m_listTitle->fontMetrics().elidedText(title, Qt::ElideRight, widestTitle));
    m_displayAll->setVisible(!title.isEmpty());
}

bool ListPage::hasCurrentPatientGone() const
{
    const std::shared_ptr<CSLDataPatient> patient = m_shell.document().patient();
    if (!patient)
        return false;
    const auto listed = m_registry.FindByPUID(patient->GetPUID());
    return listed ? !PatientMgrView::isListed(*patient, *listed)
                  : m_registry.isReached() && m_shell.document().hasPatientGone();
}

/// Whoever a search leaves out would be edited unseen in place of the one whom it has found. He comes back
/// with his line, unless somebody else has been chosen.
void ListPage::followCurrentPatient(bool isFiltered)
{
    CKVOMainDoc &document = m_shell.document();
    const auto leftOut = std::exchange(m_leftOut, nullptr);
    if (leftOut && !document.patient())
        document.setPatient(leftOut);
    if (hasCurrentPatientGone()) { // another's line would be marked, or a form offered that nobody can save
        m_manager.ClearCurrentPatient();
    } else if (isFiltered &&
               std::ranges::count(m_list->rows(), document.patientId(), &CSmartList2Row::GetRowID) == 0) {
        m_leftOut = document.patient();
        m_manager.ClearCurrentPatient();
    } else if (leftOut) {
        m_manager.UpdateIdentityPanel();
    }
}

void ListPage::applyFilter(const PatientFilter &filter)
{
    m_filter = filter;
    readPatientsIfChanged();
    show(findPatients(m_registry.identities(), m_filter), titleOf(m_filter));
}

void ListPage::showAll()
{
    m_letters->SetInitialState(0);
    applyFilter({});
    m_manager.UpdateIdentityPanel();
    m_list->SetSelectedRow(m_shell.document().patientId());
}

void ListPage::sort(PatientColumn column)
{
    {
        ProgressBox box(&m_manager);
        SortPatientRegistry(m_registry, column, box.progress());
    }
    if (const std::optional<Refusal> &refusal = m_registry.refusal();
        refusal && refusal->cause == Refusal::Cause::Busy)
        Notifier::current().tell(*refusal);
    m_search->clear();
    m_letters->SetInitialState(0);
    applyFilter({});
}

/// The list is sorted for all computers, and only when it is out of order.
void ListPage::showLetter(int letter)
{
    readPatientsIfChanged();
    if (!isInOrder(m_registry.identities(), PatientColumn::LastName))
        sort(PatientColumn::LastName);
    m_search->clear();
    m_letters->SetInitialState(letter);
    applyFilter({letter == 0 ? QChar() : QChar('A' + letter - 1), {}});
}

void ListPage::search(const QString &typed)
{
    const QString wanted = typed.trimmed();
    if (wanted.isEmpty())
        return showAll();
    m_letters->SetInitialState(0);
    applyFilter({{}, wanted});
}

void ListPage::completeSearch(const QString &typed)
{
    search(typed);
    m_search->clear();
    m_list->setFocus();
}

void ListPage::searchPractitioner(const CSLDataPhysician &practitioner)
{
    if (m_registry.isOutdated())
        applyFilter(m_filter); // the lines must be the registry's, also when the user stops the search
    ProgressBox box(&m_manager);
    const auto found = findPatientsOf(practitioner, m_registry, box.progress());
    if (!found)
        return;
    m_letters->SetInitialState(0);
    m_search->clear();
    m_filter = {};
    show(*found, searchTitle(practitioner.GetPhysicianTitleAndNameStr()));
}

void ListPage::printList()
{
    // A registry of its own: the lines on the screen stand for positions in the page's.
    CPUIDFinder registry(m_registry.patientRoot());
    if (ProgressBox box(&m_manager); registry.Load(box.progress()) != 0)
        return;
    const WaitCursor waiting;
    ProgressBox box(&m_manager);
    showPrintedPatientList(registry, m_shell.language(), box.progress());
}

// Ways to other pages

void ListPage::startNewPatient()
{
    if (CPUIDFinder(m_shell.patientRoot()).CanWriteListFile(true))
        m_manager.goToPage(Page::NewPatient);
}

void ListPage::chooseRoot()
{
    const QString root = m_manager.ChoosePatientRoot(m_shell.patientRoot());
    if (root.isEmpty())
        return;
    // Also the one in use: it may only stand in for the one of the profile.
    if (!choosePatientRoot(root))
        Notifier::current().tell(formatText(Txt::AccessToFileIsDenied, AppFolders::profile()));
    if (QDir(root) == QDir(m_shell.patientRoot()) && m_registry.isReached())
        return;
    m_manager.ClearCurrentPatient();
    m_shell.setPatientRoot(root);
    m_manager.goToPage(Page::PatientList);
    CPUIDFinder(root).CanWriteListFile(true);
}
