#include "common/controls/lists/column_list.h"

#include <QHeaderView>
#include <QKeyEvent>

#include <algorithm>

CMyCListCtrl::CMyCListCtrl(QWidget *parent) : QTreeWidget(parent)
{
    setRootIsDecorated(false);
    setUniformRowHeights(true);
    setAlternatingRowColors(true);
    ensurePolished(); // rows take their height from the style when the first one is measured
}

void CMyCListCtrl::AdjustColonneWidth(int extra)
{
    for (int column = 0; column < columnCount(); ++column) {
        const int fitting = std::max(sizeHintForColumn(column), header()->sectionSizeHint(column));
        setColumnWidth(column, fitting + (column + 1 < columnCount() ? extra : 0));
    }
}

/// With the focus Qt makes the first row the current one without selecting it, and goes on from there.
void CMyCListCtrl::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Down && currentItem() && selectedItems().isEmpty())
        currentItem()->setSelected(true);
    else
        QTreeWidget::keyPressEvent(event);
}
