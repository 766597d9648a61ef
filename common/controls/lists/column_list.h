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

protected:
    /// From a list without a selected row, Down leads to the first.
    void keyPressEvent(QKeyEvent *event) override;
};
