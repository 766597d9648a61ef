#include "common/pdf_report/reports/report_table.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

void Table::SetTableDimension(int columns, int rows)
{
    if (columns < 0 || rows < 0)
        throw std::invalid_argument("a table cannot have a negative number of columns or rows");
    m_columns = columns;
    m_rows = rows;
    m_cells.assign(static_cast<std::size_t>(columns) * rows, {});
}

void Table::SetTableRect(double left, double top, double right, double bottom)
{
    m_size = {std::abs(right - left), std::abs(bottom - top)};
}

std::size_t Table::indexOf(int column, int row) const
{
    if (column < 0 || column >= m_columns || row < 0 || row >= m_rows)
        throw std::invalid_argument(
            QString("the table has no cell in column %1, row %2").arg(column).arg(row).toStdString());
    return static_cast<std::size_t>(row) * m_columns + column;
}

void Table::FillRow(int row, const std::vector<QString> &cells)
{
    if (std::ssize(cells) > m_columns)
        throw std::invalid_argument("the row has more texts than the table has columns");
    for (int column = 0; column < m_columns; ++column)
        at(column, row).text = column < std::ssize(cells) ? cells[column] : QString();
}

void Table::SetCellNoBorder()
{
    for (Cell &cell : m_cells)
        cell.sides = 0;
}

void Table::SetCellBorder(int column, int row, int sides)
{
    at(column, row).sides = sides & AllSides;
}

bool Table::hasBorders() const
{
    return std::ranges::any_of(m_cells, [](const Cell &cell) { return cell.sides != 0; });
}

void Table::SetAllCellTextClr(const CColor &color)
{
    for (Cell &cell : m_cells)
        cell.box.SetFontColor(color);
}

void Table::SetOneRowTextClr(int row, const CColor &color)
{
    for (int column = 0; column < m_columns; ++column)
        SetCELLTextClr(column, row, color);
}

void Table::SetCELLTextClr(int column, int row, const CColor &color)
{
    at(column, row).box.SetFontColor(color);
}

void Table::SetCELLTextBkGndClr(int column, int row, const CColor &color)
{
    at(column, row).background = color;
}

void Table::SetCELLTextProperties(int column, int row, const CTextBox &box)
{
    at(column, row).box = box;
}

void Table::SetFromCELLTextProperties(int column, int row, const CTextBox &box)
{
    SetCELLTextProperties(column, row, box); // refuses a corner outside the table
    for (int r = row; r < m_rows; ++r)
        for (int c = column; c < m_columns; ++c)
            SetCELLTextProperties(c, r, box);
}

void Table::SetOneRowTextProperties(int row, const CTextBox &box, const CColor &background)
{
    for (int column = 0; column < m_columns; ++column) {
        SetCELLTextProperties(column, row, box);
        SetCELLTextBkGndClr(column, row, background);
    }
}

void Table::SetOneColumnTextProperties(int column, const CTextBox &box, const CColor &background)
{
    for (int row = 0; row < m_rows; ++row) {
        SetCELLTextProperties(column, row, box);
        SetCELLTextBkGndClr(column, row, background);
    }
}
