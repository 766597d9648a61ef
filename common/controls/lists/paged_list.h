#pragma once

#include "common/controls/lists/paged_rows.h"
#include "common/controls/screen_reader/spoken_items.h"
#include "common/foundation/texts/texts.h"

#include <QWidget>

class MyButton;
class QAbstractButton;
class QHBoxLayout;
class QLabel;

/// A table that shows its rows in pages, with page buttons and extra pictures below it.
/// One row is selected by its id. Lines and columns share the room that the list gets; where it is scarce, a
/// page has fewer lines.
class CSmartList2Ctrl : public QWidget, public SpokenItems
{
    Q_OBJECT
public:
    /// `name` says what the rows are ("patients").
    CSmartList2Ctrl(std::vector<CSmartList2ColumnAttrib> columns, int linesPerPage, const QString &name,
                    QWidget *parent = nullptr);

    /// Rows are shown after InitPage(), SortColumn() or SetSelectedRow().
    void AddRow(CSmartList2Row row);
    void DeleteRow(const QString &id);
    /// Page and selection stay for the next rows.
    void EraseAllRows() { m_rows.clear(); }
    void InitPage();
    const std::vector<CSmartList2Row> &rows() const { return m_rows.rows(); }
    /// A text for the mouse over the first cell of a row, counted from the first row of the list.
    void AddToolTipForDlList(int row, const QString &text) { m_rows.setToolTip(row, text); }

    /// Shows the page of the row, too; an empty id deselects.
    void SetSelectedRow(const QString &id);
    void showPage(int page);
    /// Empty without a selected row.
    QString GetSelectedRowID() const { return m_rows.selectedId(); }
    void SelectAllRows();
    bool IsSelectAllRows() const { return m_allSelected; }
    /// One line down or up, as the arrow keys do.
    void IncrementSelLine();
    void DecrementSelLine();

    /// Ascending; a column sorted by its owner only sends headerClicked().
    void SortColumn(int column);
    /// A picture beside the page buttons. One that needs a selection is hidden while no line is selected.
    void AddExtraIcon(const QString &picture, bool needsSelection, Txt toolTip = Txt{});

    QSize GetControlSize() const { return sizeHint(); }
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    /// Where a line of the page stands.
    QRect lineRect(int line) const;

    int itemCount() const override { return m_rows.lineCount(); }
    QString itemText(int line) const override;
    QRect itemRect(int line) const override { return lineRect(line); }
    int currentItem() const override { return m_rows.selectedLine(); }

signals:
    /// By click or key.
    void selectionChanged(const QString &rowId);
    /// The selected line was clicked again.
    void selectionCleared();
    void rowActivated(const QString &rowId);
    void iconClicked(const QString &picture);
    void headerClicked(int column);

protected:
    bool event(QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void addTitles();
    void addPageButtons();
    QSize sizeWith(int lines, int gapBetweenLines) const;
    /// Of all lines together.
    int linesHeight() const;
    int titlesBottom() const;
    int columnsWidth() const;
    int columnLeft(int column) const;
    void markSortedTitle(int column);
    void moveSelection(bool (PagedRows::*move)());
    void selectLine(int line);
    void updateLine(int line);
    void updateIcons();
    /// -1 beside the lines that hold a row.
    int lineAt(const QPoint &point) const;
    void setHoveredLine(int line);
    void paintLine(QPainter &painter, int line) const;

    std::vector<CSmartList2ColumnAttrib> m_columns;
    const int m_mostLines; ///< of a page
    QString m_name;
    PagedRows m_rows;
    bool m_allSelected = false;
    bool m_isClicked = false; ///< the selected line: the next click on it deselects
    int m_hoveredLine = -1;

    std::vector<QAbstractButton *> m_titles;
    QHBoxLayout *m_buttons;
    QLabel *m_pageText;
    std::vector<MyButton *> m_iconsForSelection;
};
