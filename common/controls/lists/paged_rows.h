#pragma once

#include "common/foundation/values/date_time.h"

#include <QFontMetrics>
#include <QString>

#include <algorithm>
#include <utility>
#include <variant>
#include <vector>

/// One cell of a row: the text that is shown and, for names, dates, durations and numbers, the value it sorts
/// by.
class CSmartList2Cell
{
public:
    CSmartList2Cell() = default;
    CSmartList2Cell(QString text) : m_text(std::move(text)) {}
    /// `order` is another text, such as nameOrder().
    CSmartList2Cell(QString text, QString order) : m_text(std::move(text)), m_value(std::move(order)) {}
    CSmartList2Cell(QString text, const CMyOleDateTime &date) : m_text(std::move(text)), m_value(date) {}
    CSmartList2Cell(QString text, const CMyOleDateTimeSpan &span) : m_text(std::move(text)), m_value(span) {}
    CSmartList2Cell(QString text, int number) : m_text(std::move(text)), m_value(number) {}

    const QString &GetCellStr() const { return m_text; }
    bool sameKind(const CSmartList2Cell &other) const { return m_value.index() == other.m_value.index(); }
    /// False for a date or duration that is not valid: it has no place among the others.
    bool hasOrder() const;
    /// Both of one kind and with an order.
    bool operator<(const CSmartList2Cell &other) const;

private:
    QString m_text;
    std::variant<std::monostate, QString, CMyOleDateTime, CMyOleDateTimeSpan, int> m_value;
};

/// One row of a list: its cells and the id by which the list selects and removes it.
class CSmartList2Row
{
public:
    explicit CSmartList2Row(unsigned index = 0, QString id = {}) : m_index(index), m_id(std::move(id)) {}

    unsigned GetRowIndex() const { return m_index; }
    const QString &GetRowID() const { return m_id; }
    void AddCell(CSmartList2Cell cell) { m_cells.push_back(std::move(cell)); }
    /// nullptr where the row has no such cell.
    const CSmartList2Cell *GetCell(int column) const;

    QString toolTip;

private:
    unsigned m_index;
    QString m_id;
    std::vector<CSmartList2Cell> m_cells;
};

/// One column of a list.
struct CSmartList2ColumnAttrib {
    QString title;
    int width = 0;              ///< pixels
    bool sortedByOwner = false; ///< a click on the title only tells the owner
};

/// The rows of a paged list, the page that is shown and the selected row.
/// The selection is an id: it survives paging, sorting and refilling.
class PagedRows
{
public:
    explicit PagedRows(int linesPerPage) : m_linesPerPage(linesPerPage) {}

    void add(CSmartList2Row row) { m_rows.push_back(std::move(row)); }
    /// Every row with that id.
    void remove(const QString &id);
    /// Page and selection wait for the next rows.
    void clear() { m_rows.clear(); }
    const std::vector<CSmartList2Row> &rows() const { return m_rows; }
    void setToolTip(int row, const QString &text);

    int linesPerPage() const { return m_linesPerPage; }
    /// The selected row stays on the page, else the first one.
    void setLinesPerPage(int lines);
    /// Never beyond the last page that has rows.
    int page() const { return std::min(m_page, lastPage()); }
    int lastPage() const { return m_rows.empty() ? 0 : (int(m_rows.size()) - 1) / m_linesPerPage; }
    void showPage(int page) { m_page = std::clamp(page, 0, lastPage()); }
    /// How many lines of the page hold a row.
    int lineCount() const;
    /// What the page shows, "Displaying patients 1-22 of 23"; the pattern's language decides the order.
    QString pageText(const QString &pattern, const QString &name) const;
    /// nullptr for a line without a row.
    const CSmartList2Row *rowOnLine(int line) const;

    /// Also shows the page of that row, the first page when there is none. An empty id deselects.
    void select(const QString &id);
    void selectLine(int line);
    /// Empty while no row has the selected id.
    QString selectedId() const;
    /// -1 when the selected row is not on the page.
    int selectedLine() const;
    /// One line down or up, across the border of a page; false when there is nowhere to go.
    bool selectNext();
    bool selectPrevious();

    /// Ascending, and back to the first page. Rows without a value in that column stay where the others
    /// leave them.
    void sort(int column);

private:
    std::vector<int> ranks(int column) const;

    int m_linesPerPage;
    int m_page = 0;
    std::vector<CSmartList2Row> m_rows;
    QString m_selectedId;
};

/// The text, or its beginning with ".." when it needs more than that many pixels.
QString shortenedText(const QString &text, int width, const QFontMetrics &metrics);
