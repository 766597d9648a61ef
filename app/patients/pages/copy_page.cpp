#include "app/patients/pages/copy_page.h"

#include "app/patients/app_shell.h"
#include "app/patients/filing/patient_document.h"
#include "app/patients/pages/patient_manager.h"
#include "app/patients/progress_box.h"
#include "app/patients/registry/folder_copy.h"
#include "common/controls/dialogs/background_work.h"
#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/lists/paged_list.h"
#include "common/controls/style/icons.h"
#include "common/controls/style/look.h"
#include "common/controls/widgets/picture_buttons.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/patient_root.h"
#include "common/foundation/texts/notifier.h"
#include "common/foundation/texts/text_comparison.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QStorageInfo>

#include <algorithm>

namespace
{

constexpr int linesPerPage = 28, pictureSize = 32;
const QString section = QStringLiteral("CopyUtility"), importRootKey = QStringLiteral("RightPath"),
              exportRootKey = QStringLiteral("ExportPath");
/// The folder of the export once it has held patients, and where its disk was mounted then.
const QString filledRootKey = QStringLiteral("FilledPath"), filledMountKey = QStringLiteral("FilledMount");

/// Breaks on a narrow page: two lines are no higher than the buttons beside them. A height that depends on
/// the width would make the page scroll, which then gives its lists all that they could use.
class Explanation : public QLabel
{
public:
    Explanation() : QLabel(::text(Txt::UseThisInterfaceToSafelyCopyPatients))
    {
        setFont(look::font(look::smallText));
        setWordWrap(true);
        QPalette colors = palette();
        colors.setColor(QPalette::WindowText, look::accent);
        setPalette(colors);
    }
    bool hasHeightForWidth() const override { return false; }
};

/// The folder then lies on what is above the mount point that was noted.
bool isDiskAway(const QString &filledRoot)
{
    const QString mount = appProfile().text(section, filledMountKey),
                  holder = QStorageInfo(filledRoot).rootPath();
    return mount != holder && mount.startsWith(holder.endsWith('/') ? holder : holder + '/');
}

QLabel *newPicture(const QPixmap &picture)
{
    auto *label = new QLabel;
    label->setPixmap(picture);
    label->setAlignment(Qt::AlignCenter);
    return label;
}

} // namespace

CopyPage::CopyPage(AppShell &shell, PatientMgrView &manager, QWidget *parent)
    : PatientPage(parent), m_manager(manager), m_imports(shell.pages().current == Page::ImportFiles)
{
    shell.showIdentityBand(false, false);
    m_left.root = shell.patientRoot();
    if (!appProfile().contains(section, exportRootKey)) // older profiles have one folder for both
        appProfile().setText(section, exportRootKey, appProfile().text(section, importRootKey));
    m_right.root = appProfile().text(section, m_imports ? importRootKey : exportRootKey);

    auto *choose = new MyButton;
    choose->LoadButImage("choose-folder", {look::icon, look::icon});
    choose->setObjectName("chooseRight");
    choose->setToolTip(text(Txt::SelectPatientsRootDirectory));
    connect(choose, &QAbstractButton::clicked, this, &CopyPage::OnChooseRightFolder);

    auto *sides = new QHBoxLayout;
    sides->setSpacing(look::margin);
    sides->addWidget(buildSide(
        m_left, "left", text(m_imports ? Txt::LocalTargetDirectoryOfCopy : Txt::LocalSourceDirectoryOfCopy),
        nullptr));
    sides->addWidget(buildSide(
        m_right, "right", text(m_imports ? Txt::SourceDirectoryOfCopy : Txt::TargetDirectoryOfCopy), choose));
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(look::margin, look::margin, look::margin, look::margin);
    layout->setSpacing(look::margin);
    auto *top = new QHBoxLayout;
    top->setSpacing(look::gap);
    top->addWidget(buildHeading(), 1);
    m_commands = buildCommands();
    top->addWidget(m_commands);
    layout->addLayout(top);
    layout->addLayout(sides, 1);
    setFocusProxy(source().list);

    // One patient is selected, on one side.
    connect(m_left.list, &CSmartList2Ctrl::selectionChanged, m_right.list,
            [this] { m_right.list->SetSelectedRow({}); });
    connect(m_right.list, &CSmartList2Ctrl::selectionChanged, m_left.list,
            [this] { m_left.list->SetSelectedRow({}); });
    FillFolderPatientList(m_left);
    FillFolderPatientList(m_right);
}

QString CopyPage::title() const
{
    return text(m_imports ? Txt::ImportOfPatientFiles : Txt::ExportOfPatientFiles);
}

QWidget *CopyPage::buildHeading()
{
    auto *heading = new QWidget;
    auto *layout = new QHBoxLayout(heading);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(look::gap);
    layout->addWidget(
        newPicture(icon("copy-patients").pixmap(QSize(pictureSize, pictureSize), devicePixelRatio())));
    layout->addWidget(new Explanation, 1);
    return heading;
}

QWidget *CopyPage::buildSide(Side &side, const QString &name, const QString &label, QWidget *chooser)
{
    const std::vector<CSmartList2ColumnAttrib> columns{
        {text(Txt::Name), 200}, {text(Txt::SerialNumber), 118}, {text(Txt::Folder), 118}};
    side.list = new CSmartList2Ctrl(columns, linesPerPage, text(Txt::Patients));
    side.list->setObjectName(name + "Patients");
    side.path = new QLineEdit;
    side.path->setObjectName(name + "Root");
    side.path->setReadOnly(true);

    auto *column = new QWidget;
    auto *layout = new QVBoxLayout(column);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(look::gap);
    layout->addWidget(new QLabel(label));
    auto *root = new QHBoxLayout;
    root->addStrut(look::controlHeight + 4); // the lists begin at one height
    if (chooser)
        root->addWidget(chooser);
    root->addWidget(side.path, 1);
    layout->addLayout(root);
    layout->addWidget(side.list, 100);
    layout->addStretch(1); // what the list does not take
    return column;
}

/// The buttons, and an arrow that points at the target.
QWidget *CopyPage::buildCommands()
{
    auto *commands = new QWidget;
    auto *layout = new QHBoxLayout(commands);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(look::gap);
    const auto add = [&](Txt caption, const char *name, void (CopyPage::*command)()) {
        auto *button = new MyButton(BUTTON_WIDTH::W160, text(caption));
        button->setObjectName(name);
        connect(button, &QAbstractButton::clicked, this, command);
        layout->addWidget(button);
    };
    add(Txt::CopySelection, "copySelection", &CopyPage::OnCopySelection);
    add(Txt::CopyAll, "copyAll", &CopyPage::OnCopyAll);
    const QPixmap arrow = icon("arrow-right").pixmap(QSize(pictureSize, pictureSize), devicePixelRatio());
    if (m_imports)
        layout->insertWidget(0, newPicture(arrow.transformed(QTransform::fromScale(-1, 1))));
    else
        layout->addWidget(newPicture(arrow));
    return commands;
}

/// A folder that has gone is forgotten.
void CopyPage::FillFolderPatientList(Side &side)
{
    side.list->EraseAllRows();
    side.patients.clear();
    if (!side.root.isEmpty()) {
        ProgressBox box(this);
        const Progress progress = box.progress();
        auto patients = CPUIDFinder::ListPatientsOfFolder(side.root, progress);
        if (!patients && progress.stop.stop_requested())
            Notifier::current().tell(text(Txt::ListIsIncomplete));
        else if (!patients)
            side.root.clear();
        else
            for (const QString &puid : unlistedPatientsOf(side.root, *patients))
                patients->push_back({puid, {}, puid, {}, {}, {}});
        side.patients = std::move(patients).value_or(std::vector<CPUIDIdentity>());
        for (const CPUIDIdentity &patient : side.patients) {
            CSmartList2Row row(0, patient.puid);
            row.AddCell({patient.GetDisplayName(), nameOrder(patient.lastName, patient.firstName)});
            row.AddCell(patient.serialNumber);
            row.AddCell(patient.puid);
            side.list->AddRow(std::move(row));
        }
    }
    if (!m_imports && &side == &m_right && !side.patients.empty() && !isDiskAway(side.root)) {
        appProfile().setText(section, filledRootKey, side.root);
        appProfile().setText(section, filledMountKey, QStorageInfo(side.root).rootPath());
    }
    side.list->SetSelectedRow({});
    m_commands->setEnabled(!m_left.root.isEmpty() && !m_right.root.isEmpty());
    side.path->setText(side.root);
    side.path->setToolTip(Qt::convertFromPlainText(side.root));
}

void CopyPage::OnChooseRightFolder()
{
    const QString root = m_manager.ChoosePatientRoot(m_right.root);
    if (root.isEmpty())
        return;
    appProfile().setText(section, m_imports ? importRootKey : exportRootKey, root);
    if (!m_imports) {
        appProfile().remove(section, filledRootKey);
        appProfile().remove(section, filledMountKey);
    }
    m_right.root = root;
    FillFolderPatientList(m_right);
}

void CopyPage::OnCopySelection()
{
    const std::vector<CPUIDIdentity> &patients = source().patients;
    const auto selected =
        std::ranges::find(patients, source().list->GetSelectedRowID(), &CPUIDIdentity::puid);
    if (selected == patients.end())
        CDlgConfirmation(window()).ShowConfirmationDlg(Txt::NoPatientSelected, Txt{}, "patient-warning",
                                                       false);
    else
        copy({*selected});
}

void CopyPage::OnCopyAll()
{
    // A disk or share that is away leaves its bare mount point. One that is mounted on demand is there once
    // the folder has been entered.
    if (!m_imports && target().root == appProfile().text(section, filledRootKey) &&
        (!hasPatientFolders(target().root) || isDiskAway(target().root))) {
        CDlgConfirmation question(window());
        question.preferCancel();
        if (question.ShowConfirmationDlg(formatText(Txt::CopyTargetLacksCopies, target().root),
                                         text(Txt::DoYouWantToContinue), "patient-warning",
                                         true) != BoxResult::Ok)
            return;
        appProfile().remove(section, filledMountKey); // noted anew when the list is filled
    }
    source().list->SelectAllRows();
    copy({source().patients.rbegin(), source().patients.rend()});
    source().list->SetSelectedRow({});
}

void CopyPage::copy(const std::vector<CPUIDIdentity> &patients)
{
    if (source().root.isEmpty() || target().root.isEmpty() || patients.empty())
        return;
    FolderCopy copy(source().root, target().root, canRestoreDownload);
    const auto workWithBox = [this](const auto &work) {
        ProgressBox box(this);
        return work(box.progress());
    };
    if (workWithBox([&](const Progress &progress) { return copy.findPatients(patients, progress); })) {
        copy.chooseTargets([this](const CPUIDIdentity &patient, const CPUIDIdentity &known) {
            return askSamePatient(patient, known);
        });
        workWithBox([&](const Progress &progress) { copy.CopyPatients(progress); });
    }
    const std::vector<CPUIDIdentity> differing = copy.differing();
    if (!differing.empty() && askToTakeOver(differing))
        workWithBox([&](const Progress &progress) { copy.takeOverEntries(progress); });
    FillFolderPatientList(target());
    if (!copy.isComplete()) // somebody may have gone there, or be another by now
        FillFolderPatientList(source());
    workAside(this, [&] { syncDisk(target().root); }); // which the user may pull out now
    if (const std::vector<CError> errors = copy.errors(); !errors.empty())
        Notifier::current().tell(errors);
    if (copy.isComplete())
        CDlgConfirmation(window()).ShowConfirmationDlg(Txt::OperationDone, Txt{}, "information", false);
}

SamePatient CopyPage::askSamePatient(const CPUIDIdentity &patient, const CPUIDIdentity &known)
{
    const auto describe = [](const CPUIDIdentity &person) {
        const QString born = person.hasBirthDate() ? person.birthDate.Format(text(Txt::DatePattern)) : "--";
        return QString("%1:  %2,  %3").arg(person.puid, person.GetDisplayName(), born);
    };
    CDlgConfirmation question(window());
    question.SetTextStr(text(Txt::PatientWithSimilarProfileFoundInDirectory) + ": " + known.puid,
                        patient.puid + ": " + text(Txt::AddDataToPatientFile) + " ?");
    question.SetStrings({describe(patient), describe(known)});
    question.SetBitmapID("patient-warning");
    question.SetButton_YESNO_ID(Txt::Yes_2073, Txt::No_2332);
    switch (question.DoModal()) {
    case BoxResult::Yes:
        return SamePatient::Yes;
    case BoxResult::No:
        return SamePatient::No;
    default:
        return SamePatient::Cancel;
    }
}

bool CopyPage::askToTakeOver(const std::vector<CPUIDIdentity> &differing)
{
    std::vector<QString> lines;
    for (const CPUIDIdentity &patient : differing)
        lines.push_back(patient.GetDisplayName() + " (" + patient.puid + ')');
    CDlgConfirmation question(window());
    question.preferCancel();
    return question.ShowTableDlg(Txt::CopiedRecordsDiffer, Txt::TakeOverCopiedRecords, lines,
                                 "patient-warning", true) == BoxResult::Ok;
}
