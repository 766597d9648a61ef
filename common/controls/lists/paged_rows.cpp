#include "common/controls/lists/paged_rows.h"

#include "common/foundation/texts/texts.h"

#include <algorithm>

namespace
{

constexpr int withoutRank = -1;

struct RankedRow {
    int rank, row;
};

/// The order that the list has always given to equal values: while a row is greater than the next one, it
/// moves to the end.
std::vector<int> settledOrder(const std::vector<int> &ranks)
{
    std::vector<RankedRow> settled, waiting, moved;
    for (std::size_t i = 0; i < ranks.size(); ++i)
        waiting.push_back({ranks[i], int(i)});
    while (!waiting.empty()) {
        moved.clear();
        for (const RankedRow next : waiting) {
            while (next.rank != withoutRank && !settled.empty() && settled.back().rank > next.rank) {
                moved.push_back(settled.back());
                settled.pop_back();
            }
            settled.push_back(next);
        }
        std::swap(waiting, moved);
    }
    std::vector<int> order;
    for (const RankedRow &place : settled)
        order.push_back(place.row);
    return order;
}

} // namespace

bool CSmartList2Cell::hasOrder() const
{
    if (const auto *date = std::get_if<CMyOleDateTime>(&m_value))
        return date->isValid();
    if (const auto *span = std::get_if<CMyOleDateTimeSpan>(&m_value))
        return span->isValid();
    return true;
}

bool CSmartList2Cell::operator<(const CSmartList2Cell &other) const
{
    if (const auto *date = std::get_if<CMyOleDateTime>(&m_value))
        return *date < std::get<CMyOleDateTime>(other.m_value);
    if (const auto *span = std::get_if<CMyOleDateTimeSpan>(&m_value))
        return *span < std::get<CMyOleDateTimeSpan>(other.m_value);
    if (const auto *number = std::get_if<int>(&m_value))
        return *number < std::get<int>(other.m_value);
    if (const auto *order = std::get_if<QString>(&m_value))
        return *order < std::get<QString>(other.m_value);
    return m_text < other.m_text;
}

const CSmartList2Cell *CSmartList2Row::GetCell(int column) const
{
    return column >= 0 && column < int(m_cells.size()) ? &m_cells[column] : nullptr;
}

void PagedRows::remove(const QString &id)
{
    std::erase_if(m_rows, [&](const CSmartList2Row &row) { return row.GetRowID() == id; });
    m_page = page();
}

void PagedRows::setToolTip(int row, const QString &text)
{
    if (row >= 0 && row < int(m_rows.size()))
        m_rows[row].toolTip = text;
}

void PagedRows::setLinesPerPage(int lines)
{
    const int row = page() * m_linesPerPage + std::max(selectedLine(), 0);
    if (!m_rows.empty())
        m_page = row / lines;
    m_linesPerPage = lines;
}

int PagedRows::lineCount() const
{
    return std::min(m_linesPerPage, int(m_rows.size()) - page() * m_linesPerPage);
}

QString PagedRows::pageText(const QString &pattern, const QString &name) const
{
    const int total = int(m_rows.size());
    const int first = total ? page() * m_linesPerPage + 1 : 0;
    const int last = total ? first + lineCount() - 1 : 0;
    switch (pattern.left(pattern.indexOf("%s")).count("%d")) {
    case 0:
        return formatText(pattern, name, first, last, total);
    case 1:
        return formatText(pattern, total, name, first, last);
    case 2:
        return formatText(pattern, first, last, name, total);
    default:
        return formatText(pattern, total, first, last, name);
    }
}

const CSmartList2Row *PagedRows::rowOnLine(int line) const
{
    return line >= 0 && line < lineCount() ? &m_rows[page() * m_linesPerPage + line] : nullptr;
}

void PagedRows::select(const QString &id)
{
    m_selectedId = id;
    m_page = 0;
    for (std::size_t i = 0; i < m_rows.size() && !id.isEmpty(); ++i)
        if (m_rows[i].GetRowID() == id)
            m_page = int(i) / m_linesPerPage;
}

void PagedRows::selectLine(int line)
{
    const CSmartList2Row *row = rowOnLine(line);
    m_selectedId = row ? row->GetRowID() : QString();
}

QString PagedRows::selectedId() const
{
    const bool isThere = std::any_of(m_rows.begin(), m_rows.end(), [&](const CSmartList2Row &row) {
        return row.GetRowID() == m_selectedId;
    });
    return isThere ? m_selectedId : QString();
}

int PagedRows::selectedLine() const
{
    for (int line = 0; line < lineCount() && !m_selectedId.isEmpty(); ++line)
        if (rowOnLine(line)->GetRowID() == m_selectedId)
            return line;
    return -1;
}

bool PagedRows::selectNext()
{
    int line = selectedLine() + 1;
    if (line == lineCount()) {
        if (page() == lastPage())
            return false;
        showPage(page() + 1);
        line = 0;
    }
    selectLine(line);
    return true;
}

bool PagedRows::selectPrevious()
{
    int line = selectedLine() - 1;
    if (line == -1 && page() > 0) {
        showPage(page() - 1);
        line = m_linesPerPage - 1;
    }
    if (line < 0)
        return false;
    selectLine(line);
    return true;
}

/// The place of each row's cell among the values of the column, equal for equal values.
std::vector<int> PagedRows::ranks(int column) const
{
    const CSmartList2Cell *kind = nullptr;
    std::vector<int> sorted;
    for (std::size_t i = 0; i < m_rows.size(); ++i) {
        const CSmartList2Cell *cell = m_rows[i].GetCell(column);
        if (cell && !kind)
            kind = cell;
        if (cell && cell->hasOrder() && cell->sameKind(*kind))
            sorted.push_back(int(i));
    }
    const auto less = [&](int a, int b) { return *m_rows[a].GetCell(column) < *m_rows[b].GetCell(column); };
    std::sort(sorted.begin(), sorted.end(), less);
    std::vector<int> ranks(m_rows.size(), withoutRank);
    int rank = 0;
    for (std::size_t i = 0; i < sorted.size(); ++i)
        ranks[sorted[i]] = i > 0 && less(sorted[i - 1], sorted[i]) ? ++rank : rank;
    return ranks;
}

void PagedRows::sort(int column)
{
    m_page = 0;
    if (m_rows.empty())
        return;
    const std::vector<int> places = ranks(column);
    std::vector<int> order(m_rows.size());
    if (*std::max_element(places.begin(), places.end()) + 1 == int(m_rows.size())) {
        for (std::size_t i = 0; i < places.size(); ++i)
            order[places[i]] = int(i);
    } else {
        order = settledOrder(places);
    }
    std::vector<CSmartList2Row> rows;
    rows.reserve(m_rows.size());
    for (const int i : order)
        rows.push_back(std::move(m_rows[i]));
    m_rows = std::move(rows);
}

QString shortenedText(const QString &text, int width, const QFontMetrics &metrics)
{
    if (metrics.horizontalAdvance(text) < width)
        return text;
    const QString end = QStringLiteral("..");
    qsizetype fits = 0, tooLong = text.size();
    while (tooLong - fits > 1) {
        const qsizetype middle = (fits + tooLong) / 2;
        (metrics.horizontalAdvance(text.left(middle) + end) < width ? fits : tooLong) = middle;
    }
    if (fits > 0 && text[fits - 1].isHighSurrogate())
        --fits;
    return fits > 0 ? text.left(fits) + end : QString();
}
