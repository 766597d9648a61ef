#include "common/controls/dialogs/mask_chooser.h"

#include "common/controls/lists/column_list.h"
#include "common/controls/style/look.h"
#include "common/foundation/files/app_folders.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

CDlgMask::CDlgMask(QWidget *parent)
    : CQDVDialog(parent), m_masks(AppFolders::home()), m_filter(new QLineEdit), m_list(new CMyCListCtrl)
{
    setWindowTitle(text(Txt::MaskSelection));
    auto *title = new QLabel(text(Txt::MaskSelection));
    title->setFont(look::font(look::headingText, true));
    auto *label = new QLabel(text(Txt::Search_3106));
    label->setBuddy(m_filter);
    m_filter->setObjectName("filter");
    m_filter->setClearButtonEnabled(true);
    connect(m_filter, &QLineEdit::textChanged, this, &CDlgMask::fill);
    m_list->setObjectName("list");
    m_list->setColumnCount(3); // maker, type, model
    m_list->setHeaderHidden(true);
    connect(m_list, &QTreeWidget::itemDoubleClicked, this, &CDlgMask::accept);
    connect(m_list, &QTreeWidget::itemSelectionChanged, this, &CDlgMask::enableOk);

    auto *search = new QHBoxLayout;
    search->addWidget(label);
    search->addWidget(m_filter);
    auto *layout = columnWithMargins(this);
    layout->setSpacing(look::gap);
    layout->addWidget(title);
    layout->addLayout(search);
    layout->addWidget(m_list, 1);
    layout->addSpacing(look::gap);
    layout->addWidget(addButtons());
    resize(520, 480);

    fill();
    m_list->AdjustColonneWidth(look::margin);
    m_filter->setFocus();
}

void CDlgMask::fill()
{
    m_list->clear();
    for (const Mask &mask : m_masks.matching(m_filter->text())) {
        auto *item = new QTreeWidgetItem(m_list, {mask.maker, mask.typeLabel(), mask.model});
        item->setData(0, Qt::UserRole, mask.leak);
    }
    enableOk();
}

void CDlgMask::enableOk()
{
    okButton()->setEnabled(chosen());
}

const QTreeWidgetItem *CDlgMask::chosen() const
{
    return m_list->topLevelItemCount() == 1 ? m_list->topLevelItem(0) : m_list->selectedItems().value(0);
}

bool CDlgMask::takeBack()
{
    m_leak = chosen()->data(0, Qt::UserRole).toInt(); // without one, OK is disabled
    return true;
}
