#pragma once

#include "common/graphs/canvas/text_box.h"

#include <QSizeF>

#include <optional>

/// The texts and styles of a table in a report. Column first, then row, both from 0; a cell that does not
/// exist raises std::invalid_argument.
class Table
{
public:
    enum Side { Bottom = 1, Right = 2, Top = 4, Left = 8, AllSides = 15 };

    struct Cell {
        QString text;
        CTextBox box;
        std::optional<CColor> background;
        int sides = AllSides;
    };

    /// Empties texts and styles.
    void SetTableDimension(int columns, int rows);
    /// In pixels. The table grows where its texts need it, but never beyond the width of the report.
    void SetTableRect(double left, double top, double right, double bottom);
    /// How much wider it is on paper.
    void SetPDFRationW(double factor) { m_paperFactor = factor; }
    /// A short row leaves cells empty.
    void FillRow(int row, const std::vector<QString> &cells);
    void SetLegend(const QString &legend) { m_legend = legend; }

    void SetCellNoBorder();
    /// The sides that are drawn, as bits: ~Bottom is all but the bottom.
    void SetCellBorder(int column, int row, int sides);
    void SetAllCellTextClr(const CColor &color);
    void SetOneRowTextClr(int row, const CColor &color);
    void SetCELLTextClr(int column, int row, const CColor &color);
    void SetCELLTextBkGndClr(int column, int row, const CColor &color);
    void SetCELLTextProperties(int column, int row, const CTextBox &box);
    /// Every cell at or beyond both.
    void SetFromCELLTextProperties(int column, int row, const CTextBox &box);
    void SetOneRowTextProperties(int row, const CTextBox &box, const CColor &background);
    void SetOneColumnTextProperties(int column, const CTextBox &box, const CColor &background);

    int columnCount() const { return m_columns; }
    int rowCount() const { return m_rows; }
    const Cell &cell(int column, int row) const { return m_cells[indexOf(column, row)]; }
    const QString &cellText(int column, int row) const { return cell(column, row).text; }
    const QString &legend() const { return m_legend; }
    bool hasBorders() const;
    /// In pixels.
    QSizeF size() const { return m_size; }
    double paperFactor() const { return m_paperFactor; }

private:
    std::size_t indexOf(int column, int row) const;
    Cell &at(int column, int row) { return m_cells[indexOf(column, row)]; }

    int m_columns = 0, m_rows = 0;
    std::vector<Cell> m_cells;
    QSizeF m_size{0, 0};
    double m_paperFactor = 1;
    QString m_legend;
};
