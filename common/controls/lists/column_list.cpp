#include "common/controls/lists/column_list.h"

#include <QHeaderView>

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
