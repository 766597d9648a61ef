#include "gearbase/dialogs/card/recording_selection.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/dialogs/waiting_box.h"
#include "common/controls/lists/column_list.h"
#include "common/controls/style/look.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/texts/held_messages.h"
#include "common/foundation/texts/notifier.h"
#include "gearbase/data/card/card_folder.h"

#include <QFileDialog>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QProgressDialog>
#include <QPushButton>
#include <QShortcut>
#include <QTimer>

#include <array>

namespace
{

constexpr std::array titles{Txt::SerialNumber, Txt::MachineType, Txt::FileName,    Txt::FileDate,
                            Txt::DataHDSets,   Txt::PatientID,   Txt::PatientName, Txt::RelativePath};

/// The path column is for support: the profile switches it on.
int shownColumns()
{
    const QString shown = appProfile().text("Dovozeraro", "DisplayPath").trimmed();
    return shown.compare("TRUE", Qt::CaseInsensitive) == 0 ? titles.size() : titles.size() - 1;
}

} // namespace

CDlgOxyFileSelect::CDlgOxyFileSelect(std::unique_ptr<CGridSourceEngine> engine, QWidget *parent)
    : CQDVDialog(parent), m_engine(std::move(engine)), m_folder(cardSource()),
      m_folderField(new QLineEdit(m_folder)), m_list(new CMyCListCtrl)
{
    setWindowTitle(text(Txt::SelectFileToDownload));
    m_engine->SetParameter(text(Txt::Unknown_2083), CGridSourceEngine::Parameter::UnknownText);

    m_list->setObjectName("recordings");
    QStringList headers;
    for (int column = 0; column < shownColumns(); ++column)
        headers += text(titles[column]);
    m_list->setHeaderLabels(headers);
    connect(m_list, &QTreeWidget::itemClicked, this, &CDlgOxyFileSelect::tick);
    auto *space = new QShortcut(Qt::Key_Space, m_list, nullptr, nullptr, Qt::WidgetShortcut);
    connect(space, &QShortcut::activated, this, [this] { tick(m_list->currentItem()); });

    auto *box = new QGroupBox(text(Txt::SelectFileToDownload));
    auto *content = new QVBoxLayout(box);
    content->setSpacing(look::gap);
    content->addWidget(buildFolder());
    content->addWidget(m_list, 1);
    auto *layout = columnWithMargins(this);
    layout->addWidget(box, 1);
    layout->addWidget(buildButtons());
    updateButtons();
    resize(980, 460);
    m_list->setFocus();
}

CDlgOxyFileSelect::~CDlgOxyFileSelect() = default;

QWidget *CDlgOxyFileSelect::buildFolder()
{
    auto *row = new QWidget;
    m_folderField->setObjectName("folder");
    m_folderField->setReadOnly(true);
    auto *change = new QPushButton(text(Txt::Modify));
    change->setObjectName("changeFolder");
    change->setAutoDefault(false);
    connect(change, &QPushButton::clicked, this, &CDlgOxyFileSelect::changeFolder);
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(look::gap);
    layout->addWidget(new QLabel(text(Txt::SDCardOrSeekLocation)));
    layout->addWidget(m_folderField, 1);
    layout->addWidget(change);
    return row;
}

QWidget *CDlgOxyFileSelect::buildButtons()
{
    auto *row = new QWidget;
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(look::gap);
    layout->addStretch(1);
    const auto add = [&](Txt caption, const char *name) {
        auto *button = new QPushButton(text(caption));
        button->setObjectName(name);
        button->setAutoDefault(false);
        layout->addWidget(button);
        return button;
    };
    m_withoutCurves = add(Txt::ComplianceSessions, "complianceOnly");
    connect(m_withoutCurves, &QPushButton::clicked, this, [this] { import(Choice::ComplianceOnly); });
    m_withCurves = add(Txt::ComplianceAndHDCurves, "withCurves");
    connect(m_withCurves, &QPushButton::clicked, this, [this] { import(Choice::ComplianceAndCurves); });
    connect(add(Txt::Cancel, "cancel"), &QPushButton::clicked, this, &QDialog::reject);
    return row;
}

void CDlgOxyFileSelect::showEvent(QShowEvent *event)
{
    CQDVDialog::showEvent(event);
    if (std::exchange(m_wasShown, true))
        return;
    QTimer::singleShot(0, this, [this] {
        if (m_folder.isEmpty() || !QDir(m_folder).exists())
            changeFolder();
        else if (!Update_Data())
            Notifier::current().tell(text(Txt::TheMemoryCardContainsNoData));
    });
}

/// False when the folder holds no recording.
bool CDlgOxyFileSelect::Update_Data()
{
    m_folderField->setText(m_folder);
    m_engine->Clear();
    m_engine->SetParameter(m_folder, CGridSourceEngine::Parameter::Folder);
    const bool found = scan();
    DisplayData();
    return found;
}

/// True also when the user did not want to wait.
bool CDlgOxyFileSelect::scan()
{
    const HeldMessages messages; // until the box has gone
    QProgressDialog box(text(Txt::PleaseWait), text(Txt::Cancel), 0, 0, this);
    box.setWindowTitle(text(Txt::KVO));
    box.setWindowModality(Qt::ApplicationModal);
    box.setMinimumDuration(400);
    ignoreStrayReturn(box);
    int folders = 0;
    const bool found = m_engine->Scan([&] {
        box.setValue(folders++);
        return !box.wasCanceled();
    });
    return found || box.wasCanceled();
}

void CDlgOxyFileSelect::DisplayData()
{
    m_tickedRow = -1;
    m_list->clear();
    for (int row = 0; row < m_engine->GetRowCount(); ++row) {
        auto *item = new QTreeWidgetItem(m_list);
        item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable);
        item->setCheckState(0, Qt::Unchecked);
        for (int column = 0; column < m_list->columnCount(); ++column) {
            QString cell = "-";
            m_engine->GetCellText(column, row, cell);
            item->setText(column, cell);
        }
        item->setTextAlignment(CGridSourceEngine::RecordingCount, Qt::AlignCenter);
    }
    m_list->AdjustColonneWidth(15);
    updateButtons();
}

void CDlgOxyFileSelect::updateButtons()
{
    const QTreeWidgetItem *ticked = m_list->topLevelItem(m_tickedRow);
    m_withoutCurves->setEnabled(ticked);
    m_withCurves->setEnabled(ticked && ticked->text(CGridSourceEngine::RecordingCount) != "0");
}

/// Until the user has found recordings or gives up.
void CDlgOxyFileSelect::changeFolder()
{
    while (true) {
        const QString chosen =
            QFileDialog::getExistingDirectory(this, text(Txt::PleaseSelectSDCardOrDataSource),
                                              QDir(m_folder).exists() ? m_folder : whereCardsAre());
        if (chosen.isEmpty())
            return;
        if (!QFileInfo(chosen).isReadable())
            continue;
        m_folder = chosen;
        storeCardSource(m_folder);
        if (Update_Data())
            return;
        CDlgConfirmation(this).ShowConfirmationDlg(formatText(Txt::NoDataFolderWithin, m_folder), QString(),
                                                   "error", false);
    }
}

/// At most one row is ticked; a click on it takes the tick away.
void CDlgOxyFileSelect::tick(QTreeWidgetItem *item)
{
    if (!item)
        return;
    if (QTreeWidgetItem *before = m_list->topLevelItem(m_tickedRow))
        before->setCheckState(0, Qt::Unchecked);
    const int row = m_list->indexOfTopLevelItem(item);
    if (std::exchange(m_tickedRow, row == m_tickedRow ? -1 : row) != row)
        item->setCheckState(0, Qt::Checked);
    updateButtons();
}

void CDlgOxyFileSelect::import(Choice choice)
{
    m_choice = choice;
    m_path.clear();
    if (m_tickedRow >= 0)
        m_engine->GetCellText(CGridSourceEngine::Path, m_tickedRow, m_path);
    accept();
}
