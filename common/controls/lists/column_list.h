#pragma once

#include <QTreeWidget>

/// A plain list with columns, whole rows selected.
class CMyCListCtrl : public QTreeWidget
{
    Q_OBJECT
public:
    explicit CMyCListCtrl(QWidget *parent = nullptr);

    /// Fits each column to its content and its header, with so many pixels more in all but the last.
    void AdjustColonneWidth(int extra);
};
