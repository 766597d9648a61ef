#include "common/controls/lists/tree_list.h"

#include "common/controls/style/icons.h"
#include "common/controls/style/look.h"
#include "common/foundation/texts/texts.h"

#include <QComboBox>
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QSignalBlocker>
#include <QTreeWidget>
#include <QVBoxLayout>

#include <algorithm>

namespace
{

constexpr int rootKeyRole = Qt::UserRole, detailKeyRole = Qt::UserRole + 1;

TickRows::DetailKey keyOf(const QTreeWidgetItem *item)
{
    return {item->data(0, rootKeyRole).toString(), item->data(0, detailKeyRole).toString()};
}

QTreeWidgetItem *newItem(const TickRows::DetailKey &key, const QString &text)
{
    auto *item = new QTreeWidgetItem;
    item->setText(0, text);
    item->setData(0, rootKeyRole, key.first);
    item->setData(0, detailKeyRole, key.second);
    return item;
}

} // namespace

CListTreeNavCtrl::CListTreeNavCtrl(int style, QWidget *parent)
    : QWidget(parent), m_style(style), m_tree(new QTreeWidget)
{
    m_tree->setObjectName("tree");
    m_tree->setColumnCount(0);
    m_tree->setExpandsOnDoubleClick(false);
    m_tree->setUniformRowHeights(true);
    m_tree->header()->setSectionsMovable(false);
    m_tree->header()->setSectionsClickable(style & OrderByTitle);
    m_tree->header()->setSectionResizeMode(style & ResizableColumns ? QHeaderView::Interactive
                                                                    : QHeaderView::Fixed);
    connect(m_tree, &QTreeWidget::itemChanged, this, &CListTreeNavCtrl::tickClicked);
    connect(m_tree->header(), &QHeaderView::sectionClicked, this, [this](int column) {
        if (column == 0 && Unbuild())
            Build(!m_reverse);
    });

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(look::gap);
    layout->addWidget(m_tree);
    setFocusProxy(m_tree);
    if (style & (FirstLastButtons | RootCombo))
        addNavigation();
}

void CListTreeNavCtrl::addNavigation()
{
    auto *row = new QHBoxLayout;
    static_cast<QVBoxLayout *>(layout())->addLayout(row);
    if (m_style & RootCombo) {
        m_comboLabel = new QLabel;
        m_comboLabel->setTextFormat(Qt::PlainText);
        m_combo = new QComboBox;
        m_combo->setObjectName("rootCombo");
        connect(m_combo, &QComboBox::activated, this, [this](int index) {
            QTreeWidgetItem *root = m_tree->topLevelItem(m_reverse ? m_combo->count() - 1 - index : index);
            if (root->childCount())
                m_tree->scrollToItem(root->child(root->childCount() - 1));
            m_tree->scrollToItem(root);
        });
        row->addWidget(m_comboLabel);
        row->addWidget(m_combo, 1);
    }
    row->addStretch();
    if (m_style & FirstLastButtons) {
        for (const bool last : {false, true}) {
            auto *button = new QPushButton(icon(last ? "last-page" : "first-page"), {});
            button->setObjectName(last ? "last" : "first");
            button->setAccessibleName(text(last ? Txt::LastPage : Txt::FirstPage));
            connect(button, &QPushButton::clicked, this, [this, last] { showEnd(last); });
            row->addWidget(button);
        }
    }
}

void CListTreeNavCtrl::SetColumns(const QStringList &titles)
{
    m_tree->setColumnCount(titles.size() + 1); // the last one has no title and fills the rest
    m_tree->setHeaderLabels(titles + QStringList(QString()));
}

bool CListTreeNavCtrl::AddRoot(const QString &rootKey, const QString &label)
{
    if (m_built || m_tree->columnCount() == 0)
        return false;
    m_rows.addRoot(rootKey, label);
    return true;
}

bool CListTreeNavCtrl::AddDetail(const QString &rootKey, const QString &detailKey,
                                 const std::vector<QString> &texts, bool checked)
{
    return !m_built && int(texts.size()) <= m_tree->columnCount() &&
           m_rows.addDetail(rootKey, detailKey, texts, checked);
}

bool CListTreeNavCtrl::Build(bool reverse)
{
    if (m_built)
        return false;
    m_built = true;
    m_reverse = reverse;
    m_tree->ensurePolished(); // rows take their height from the style when the first one is measured
    addItems();
    m_tree->expandAll(); // so that every row counts for the widths
    for (int column = 0; column < m_tree->columnCount(); ++column)
        m_tree->resizeColumnToContents(column);
    m_tree->collapseAll();
    for (const auto &[key, detail] : m_rows.details()) // a choice that is hidden would look like none
        if (detail.checked && !GetCheck(key.first).value_or(true))
            findItem(key)->parent()->setExpanded(true);
    m_tree->header()->setSortIndicatorShown(m_style & OrderByTitle);
    m_tree->header()->setSortIndicator(0, reverse ? Qt::DescendingOrder : Qt::AscendingOrder);
    showEnd(false);
    return true;
}

void CListTreeNavCtrl::addItems()
{
    const QSignalBlocker blocker(m_tree);
    QList<QTreeWidgetItem *> roots;
    const auto add = [&](const auto &entry) {
        const auto &[key, detail] = entry;
        if (roots.isEmpty() || keyOf(roots.last()).first != key.first)
            roots.append(newItem({key.first, {}}, m_rows.roots().at(key.first)));
        QTreeWidgetItem *item = newItem(key, detail.texts.front());
        for (int column = 1; column < int(detail.texts.size()); ++column)
            item->setText(column, detail.texts[column]);
        roots.last()->addChild(item);
    };
    const auto &details = m_rows.details();
    if (m_reverse)
        std::for_each(details.rbegin(), details.rend(), add);
    else
        std::for_each(details.begin(), details.end(), add);
    m_tree->addTopLevelItems(roots);
    for (QTreeWidgetItem *root : roots)
        root->setFirstColumnSpanned(true);
    showTicks();
    if (m_combo) {
        m_combo->clear();
        for (const QTreeWidgetItem *root : roots)
            m_combo->insertItem(m_reverse ? 0 : m_combo->count(), root->text(0));
    }
}

bool CListTreeNavCtrl::Unbuild()
{
    if (!m_built)
        return false;
    m_tree->clear();
    m_built = false;
    return true;
}

bool CListTreeNavCtrl::ChangeItem(const QString &rootKey, const QString &detailKey, int column,
                                  const QString &text)
{
    TickRows::Detail *detail = m_rows.find({rootKey, detailKey});
    if (!m_built || !detail || column < 1 || column >= int(detail->texts.size()))
        return false;
    detail->texts[column] = text;
    findItem({rootKey, detailKey})->setText(column, text);
    return true;
}

std::optional<bool> CListTreeNavCtrl::GetCheck(const QString &rootKey, const QString &detailKey) const
{
    const auto detail = m_rows.details().find({rootKey, detailKey});
    if (detail == m_rows.details().end())
        return std::nullopt;
    return detail->second.checked;
}

bool CListTreeNavCtrl::SetCheck(const QString &rootKey, bool checked)
{
    const bool found = m_rows.setRoot(rootKey, checked);
    showTicks();
    return found;
}

bool CListTreeNavCtrl::SetCheck(const QString &rootKey, const QString &detailKey, bool checked)
{
    TickRows::Detail *detail = m_rows.find({rootKey, detailKey});
    if (detail)
        detail->checked = checked;
    showTicks();
    return detail;
}

void CListTreeNavCtrl::SetCheckAll(bool checked)
{
    m_rows.setAll(checked);
    showTicks();
}

void CListTreeNavCtrl::SetComboLabel(const QString &text)
{
    if (m_comboLabel)
        m_comboLabel->setText(text);
}

void CListTreeNavCtrl::toggleRoot(TickRows &rows, const QString &rootKey)
{
    rows.setRoot(rootKey, !rows.rootChecked(rootKey).value_or(true));
}

void CListTreeNavCtrl::toggleDetail(TickRows &rows, const TickRows::DetailKey &key)
{
    if (TickRows::Detail *detail = rows.find(key))
        detail->checked = !detail->checked;
}

/// Also reached by a changed text; then the tick is as the rows have it.
void CListTreeNavCtrl::tickClicked(QTreeWidgetItem *item)
{
    const TickRows::DetailKey key = keyOf(item);
    const bool isRoot = !item->parent();
    const bool before =
        isRoot ? GetCheck(key.first).value_or(false) : GetCheck(key.first, key.second).value_or(false);
    if (before == (item->checkState(0) == Qt::Checked))
        return;
    if (isRoot)
        toggleRoot(m_rows, key.first);
    else
        toggleDetail(m_rows, key);
    showTicks();
}

void CListTreeNavCtrl::showTicks()
{
    const QSignalBlocker blocker(m_tree);
    const auto show = [](QTreeWidgetItem *item, std::optional<bool> checked) {
        item->setCheckState(0, checked.value_or(false) ? Qt::Checked : Qt::Unchecked);
    };
    for (int i = 0; i < m_tree->topLevelItemCount(); ++i) {
        QTreeWidgetItem *root = m_tree->topLevelItem(i);
        show(root, GetCheck(keyOf(root).first));
        for (int j = 0; j < root->childCount(); ++j)
            show(root->child(j), GetCheck(keyOf(root->child(j)).first, keyOf(root->child(j)).second));
    }
}

/// Scrolls to the first or last row and names its night in the box.
void CListTreeNavCtrl::showEnd(bool last)
{
    if (last)
        m_tree->scrollToBottom();
    else
        m_tree->scrollToTop();
    if (m_combo && m_combo->count())
        m_combo->setCurrentIndex(last == m_reverse ? 0 : m_combo->count() - 1);
}

QTreeWidgetItem *CListTreeNavCtrl::findItem(const TickRows::DetailKey &key) const
{
    for (int i = 0; i < m_tree->topLevelItemCount(); ++i) {
        QTreeWidgetItem *root = m_tree->topLevelItem(i);
        for (int j = 0; j < root->childCount(); ++j)
            if (keyOf(root->child(j)) == key)
                return root->child(j);
    }
    return nullptr;
}
