#include "common/pdf_report/reports/table_layout.h"

#include "common/controls/style/look.h"
#include "common/pdf_report/reports/report_table.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace
{

/// Around the text of a cell. Without borders a table reads as captions and values, flush with the rows.
struct Padding {
    double left, right, vertical;
};
constexpr Padding inGrid{2.5, 2.5, 2.25}, withoutGrid{0, 12, 1.5};

Padding paddingOf(const Table &table)
{
    return table.hasBorders() ? inGrid : withoutGrid;
}

void includeCells(std::vector<ColumnNeed> &needs, const Table &table, const ReportTexts &texts)
{
    const Padding padding = paddingOf(table);
    for (int column = 0; column < table.columnCount(); ++column) {
        for (int row = 0; row < table.rowCount(); ++row) {
            const Table::Cell &cell = table.cell(column, row);
            needs[column].include(texts, cell.text.trimmed(), cell.box, padding.left + padding.right);
        }
    }
}

/// The narrowest columns with text grow first, so that a grid gets equal columns where it can.
void widen(std::vector<double> &widths, double total)
{
    std::vector<double *> growing;
    for (double &width : widths)
        if (width > 0)
            growing.push_back(&width);
    if (growing.empty())
        for (double &width : widths)
            growing.push_back(&width);
    std::ranges::sort(growing, [](const double *a, const double *b) { return *a > *b; });
    auto remaining = static_cast<double>(growing.size());
    for (double *width : growing) {
        *width = std::max(*width, total / remaining--);
        total -= *width;
    }
}

std::vector<double> columnWidths(const Table &table, const std::vector<const Table *> &neighbours,
                                 const ReportTexts &texts, double room)
{
    std::vector<ColumnNeed> needs(table.columnCount());
    includeCells(needs, table, texts);
    for (const Table *other : neighbours)
        if (other != &table && other->columnCount() == table.columnCount())
            includeCells(needs, *other, texts);
    std::vector<double> widths = fitColumns(needs, room);

    const double factor = texts.medium() == Medium::Paper ? table.paperFactor() : 1;
    const double wanted = std::min(table.size().width() * pointsPerPixel * factor, room);
    const double spare = wanted - std::reduce(widths.begin(), widths.end());
    if (table.hasBorders())
        widen(widths, spare > 0.1 * wanted ? wanted : room); // a crowded grid takes all the room there is
    else if (spare > 0)
        for (double &width : widths)
            width += spare / table.columnCount();
    return widths;
}

/// Neighbours of one colour are joined: a reader would show a seam between them.
void addShade(ReportStrip &strip, const CDoubleRect &area, const CColor &color)
{
    ReportStrip::Shade *last = strip.shades.empty() ? nullptr : &strip.shades.back();
    if (last && last->color == color && last->area.right == area.left)
        last->area.right = area.right;
    else
        strip.shades.push_back({area, color});
}

void addBorders(ReportStrip &strip, const QRectF &area, int sides)
{
    const std::pair<Table::Side, QLineF> edges[] = {{Table::Top, {area.topLeft(), area.topRight()}},
                                                    {Table::Bottom, {area.bottomLeft(), area.bottomRight()}},
                                                    {Table::Left, {area.topLeft(), area.bottomLeft()}},
                                                    {Table::Right, {area.topRight(), area.bottomRight()}}};
    for (const auto &[side, edge] : edges)
        if (sides & side)
            strip.rules.push_back(edge);
}

/// The lines of text in each column.
using RowLines = std::vector<QStringList>;

/// One part, unless the row is taller than that.
std::vector<RowLines> wrapRow(const Table &table, int row, const std::vector<double> &widths,
                              const ReportTexts &texts, double tallest)
{
    const Padding padding = paddingOf(table);
    std::vector<RowLines> parts(1, RowLines(widths.size()));
    for (int column = 0; column < table.columnCount(); ++column) {
        const Table::Cell &cell = table.cell(column, row);
        const QStringList lines =
            texts.lines(cell.text.trimmed(), cell.box, widths[column] - padding.left - padding.right);
        const double linesInPart =
            std::max(1.0, std::floor((tallest - 2 * padding.vertical) / texts.lineHeight(cell.box)));
        for (qsizetype i = 0; i < lines.size(); ++i) {
            const auto part = static_cast<std::size_t>(i / linesInPart);
            if (part == parts.size())
                parts.emplace_back(widths.size());
            parts[part][column] << lines[i];
        }
    }
    return parts;
}

ReportStrip layOutRow(const Table &table, int row, const RowLines &lines, const std::vector<double> &widths,
                      const ReportTexts &texts, double left, double leastHeight)
{
    const Padding padding = paddingOf(table);
    const bool isGrid = table.hasBorders();
    ReportStrip strip;
    strip.tie = ReportStrip::Tie::Block;
    strip.height = leastHeight;
    for (int column = 0; column < table.columnCount(); ++column) {
        const double lineHeight = texts.lineHeight(table.cell(column, row).box);
        strip.height = std::max(strip.height, lines[column].size() * lineHeight + 2 * padding.vertical);
    }
    for (int column = 0; column < table.columnCount(); ++column) {
        const Table::Cell &cell = table.cell(column, row);
        const QRectF area(left, 0, widths[column], strip.height);
        left = area.right();
        if (cell.background)
            addShade(strip, CDoubleRect(area), *cell.background);
        addBorders(strip, area, cell.sides);
        if (cell.text.trimmed().isEmpty())
            continue;
        CTextBox box = texts.style(cell.box);
        box.SetHAlign(isGrid && column > 0 ? HAlign::Centre : HAlign::Left);
        strip.texts.push_back(
            {lines[column].join('\n'), CDoubleRect(area.adjusted(padding.left, 0, -padding.right, 0)), box});
    }
    return strip;
}

/// A strip for each line.
void addLegend(std::vector<ReportStrip> &strips, const QString &legend, const ReportTexts &texts, double left,
               double room)
{
    CTextBox box = texts.style({});
    box.SetFontColor(CColor(look::mutedText));
    box.SetFontStyle(TXT_FONT_STYLE::Italic);
    double spaceAbove = 3;
    for (const QString &line : texts.lines(legend, box, room)) {
        strips.back().tie = ReportStrip::Tie::Always;
        ReportStrip &strip = strips.emplace_back();
        strip.spaceAbove = std::exchange(spaceAbove, 0);
        strip.height = texts.lineHeight(box);
        strip.texts.push_back({line, {left, 0, left + room, strip.height}, box});
    }
}

} // namespace

std::vector<ReportStrip> layOutTable(const Table &table, const std::vector<const Table *> &neighbours,
                                     const ReportTexts &texts, double left, double room, double tallest)
{
    std::vector<ReportStrip> strips;
    if (table.columnCount() == 0 || table.rowCount() == 0)
        return strips;
    const std::vector<double> widths = columnWidths(table, neighbours, texts, room);
    const double rowHeight = std::min(table.size().height() * pointsPerPixel / table.rowCount(), tallest);
    for (int row = 0; row < table.rowCount(); ++row)
        for (const RowLines &lines : wrapRow(table, row, widths, texts, tallest))
            strips.push_back(layOutRow(table, row, lines, widths, texts, left, rowHeight));
    if (table.hasBorders())
        strips.front().spaceAbove = 2;
    if (const QString legend = table.legend().trimmed(); !legend.isEmpty())
        addLegend(strips, legend, texts, left, room);
    strips.back().tie = ReportStrip::Tie::Group;
    return strips;
}
