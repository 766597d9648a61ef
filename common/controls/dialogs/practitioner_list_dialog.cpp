#include "common/controls/dialogs/practitioner_list_dialog.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/lists/paged_list.h"
#include "common/controls/style/look.h"
#include "common/foundation/files/safe_path.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/texts/notifier.h"
#include "common/foundation/texts/text_comparison.h"

#include <QDialogButtonBox>
#include <QFile>
#include <QLabel>
#include <QVBoxLayout>

#include <algorithm>

CPractitionerListDlg::CPractitionerListDlg(const QString &folder, QWidget *parent)
    : CQDVDialog(parent), m_folder(folder + "/PRT")
{
    setWindowTitle(text(Txt::ListOfPractitioners));
    auto *title = new QLabel(text(Txt::ListOfPractitioners));
    title->setFont(look::font(look::headingText, true));
    const std::vector<CSmartList2ColumnAttrib> columns{
        {text(Txt::Name), 170}, {text(Txt::Speciality), 140}, {text(Txt::Address_2025), 320}};
    m_list = new CSmartList2Ctrl(columns, 15, text(Txt::Practitioner));
    m_list->setObjectName("list");
    m_list->AddExtraIcon("delete", true, Txt::Delete);
    connect(m_list, &CSmartList2Ctrl::iconClicked, this, &CPractitionerListDlg::deleteSelected);
    connect(m_list, &CSmartList2Ctrl::rowActivated, this, &CPractitionerListDlg::accept);

    auto *layout = columnWithMargins(this);
    layout->addWidget(title);
    layout->addWidget(m_list);
    layout->addWidget(addButtons());
    layout->setSizeConstraint(QLayout::SetFixedSize);
    m_list->setFocus();
}

void CPractitionerListDlg::AddPractitioner(const QString &identifier, const QString &name,
                                           const QString &speciality, const QString &address)
{
    CSmartList2Row row(unsigned(m_list->rows().size()), identifier);
    row.AddCell({name, nameOrder(name)});
    row.AddCell(speciality);
    row.AddCell(address);
    m_list->AddRow(std::move(row));
    m_list->InitPage();
}

bool CPractitionerListDlg::takeBack()
{
    m_selected = m_list->GetSelectedRowID();
    return true;
}

void CPractitionerListDlg::deleteSelected()
{
    m_selected = m_list->GetSelectedRowID();
    const auto path = safeChild(m_folder, m_selected + ".ini");
    if (m_selected.isEmpty() || !path || !confirmDeletion())
        return;
    if (!QFile::remove(*path) && !isMissing(*path)) // another window may have deleted him
        return Notifier::current().tell(formatText(Txt::AccessToFileIsDenied, *path));
    m_list->DeleteRow(m_selected);
    m_selected.clear();
}

bool CPractitionerListDlg::confirmDeletion()
{
    const auto &rows = m_list->rows();
    const auto selected = std::ranges::find(rows, m_selected, &CSmartList2Row::GetRowID);
    const QString name = selected == rows.end() ? QString() : selected->GetCell(0)->GetCellStr();
    CDlgConfirmation question(this);
    question.preferCancel();
    return question.ShowConfirmationDlg(text(Txt::RemovePractitioner), name, "question", true) ==
           BoxResult::Ok;
}
