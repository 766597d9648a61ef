#include "common/pdf_report/reports/group_layout.h"

#include "common/controls/style/look.h"
#include "common/graphs/charts/graph.h"
#include "common/pdf_report/document/title_box.h"
#include "common/pdf_report/reports/table_layout.h"

#include <algorithm>
#include <span>

namespace
{

using Tie = ReportStrip::Tie;

constexpr double groupGap = 9.75; // just fits the statistics of an auto device on one page
constexpr double graphGap = 9, columnGap = 12, rowGap = 3;
constexpr double inset = titleBoxInset, frameInset = 7.5;
/// A graph gives up this much of its width to stand beside the rows or another graph.
constexpr double narrowestGraph = 0.85;
/// Graphs below the rows grow up to this to end where the lines do.
constexpr double widestGraph = 1.6;

/// The value in its columns; none when it is blank.
QStringList valuesOf(const CReportWndItem &item, int columns)
{
    if (item.value.trimmed().isEmpty())
        return {};
    QStringList values = item.value.split('\t');
    if (values.size() > columns)
        values = values.mid(0, columns - 1) << values.mid(columns - 1).join(' ');
    for (QString &value : values)
        value = value.trimmed();
    return values;
}

/// The captions first, then the columns of values.
std::vector<ColumnNeed> columnNeeds(const ReportGroup &group, const ReportTexts &texts)
{
    std::vector<ColumnNeed> needs(1);
    for (const auto &entry : group.entries) {
        const auto *item = std::get_if<CReportWndItem>(&entry);
        const QStringList values = item ? valuesOf(*item, group.valueColumns) : QStringList();
        if (values.isEmpty())
            continue;
        needs.resize(std::max<std::size_t>(needs.size(), values.size() + 1));
        needs[0].include(texts, item->caption, item->captionBox, columnGap);
        for (qsizetype i = 0; i < values.size(); ++i)
            needs[i + 1].include(texts, values[i], item->valueBox, i > 0 ? columnGap : 0);
    }
    return needs;
}

/// Makes the strips of one group.
class GroupLayout
{
public:
    /// Where there is room the values start at `captionWidth`, in line with those of the other groups.
    GroupLayout(const ReportGroup &group, const ReportTexts &texts, const ReportRoom &room,
                double captionWidth)
        : m_group(group), m_texts(texts), m_left(group.isFramed ? frameInset : inset),
          m_room(std::max(room.width - 2 * m_left, 1.0)), m_tallest(room.tallestStrip()),
          m_captionWidth(captionWidth), m_needs(columnNeeds(group, texts))
    {
        for (const auto &entry : group.entries)
            if (const auto *table = std::get_if<const Table *>(&entry))
                m_tables.push_back(*table);
        for (const auto &[graph, size] : group.graphs)
            if (texts.medium() == Medium::Screen || graph->CanPrint())
                m_graphs.push_back({graph, {size.width(), std::min(size.height(), m_tallest)}});
    }

    std::vector<ReportStrip> make(TXT_FONT_STYLE titleStyle)
    {
        if (m_group.isFramed)
            addSpace(rowGap);
        addTitle(titleStyle);
        const std::size_t firstRow = m_strips.size();
        const double besideWidth = widthBesideRows();
        addEntries(besideWidth > 0 ? m_room - besideWidth - graphGap : m_room);
        if (besideWidth > 0)
            addGraphBeside(firstRow, besideWidth);
        addGraphsBelow(std::span(m_graphs).subspan(besideWidth > 0 ? 1 : 0));
        if (m_group.isFramed) {
            m_strips.back().tie = Tie::Always;
            addSpace(frameInset - rowGap / 2);
        }
        for (ReportStrip &strip : m_strips)
            strip.isFramed = m_group.isFramed;
        return std::move(m_strips);
    }

private:
    struct Cell {
        QString text;
        CTextBox box;
        double left, right;
    };

    void addSpace(double height)
    {
        ReportStrip &strip = m_strips.emplace_back();
        strip.height = height;
        strip.tie = Tie::Always;
    }

    /// A strip for each line, so that a text longer than a page can go on on the next.
    void addRow(const std::vector<Cell> &cells, Tie tie)
    {
        double lineHeight = 0;
        for (const Cell &cell : cells)
            lineHeight = std::max(lineHeight, m_texts.lineHeight(cell.box));
        const std::size_t first = m_strips.size();
        for (const auto &[text, box, left, right] : cells) {
            const QStringList lines = m_texts.lines(text, box, right - left);
            m_strips.resize(std::max<std::size_t>(m_strips.size(), first + lines.size()));
            for (qsizetype i = 0; i < lines.size(); ++i)
                if (!lines[i].trimmed().isEmpty())
                    m_strips[first + i].texts.push_back(
                        {lines[i], {left, 0, right, lineHeight}, m_texts.style(box)});
        }
        for (ReportStrip &line : std::span(m_strips).subspan(first)) {
            line.height = lineHeight;
            line.tie = std::max(tie, Tie::Block);
        }
        m_strips[first].spaceAbove = rowGap;
        m_strips.back().tie = tie;
    }

    void addTitle(TXT_FONT_STYLE style)
    {
        if (m_group.title.trimmed().isEmpty())
            return;
        CTextBox box;
        box.SetFontSize(10);
        box.SetFontStyle(style);
        box.SetFontColor(CColor(look::bandText));
        addRow({{m_group.title.simplified(), box, m_left, m_left + m_room}}, Tie::Always);
        addSpace(rowGap);
        if (m_group.isUnderlined && !m_group.isFramed)
            m_strips.back().rules.emplace_back(m_left, rowGap / 2, m_left + m_room, rowGap / 2);
    }

    void addItem(const CReportWndItem &item, const std::vector<double> &widths, double room)
    {
        const QStringList values = valuesOf(item, m_group.valueColumns);
        const double right = m_left + room;
        double x = m_left + widths[0];
        std::vector<Cell> cells{
            {item.caption, item.captionBox, m_left, values.isEmpty() ? right : x - columnGap}};
        if (values.size() == 1) {
            cells.push_back({values[0], item.valueBox, x, right});
        } else {
            CTextBox figures = item.valueBox;
            figures.SetHAlign(HAlign::Right);
            for (qsizetype i = 0; i < values.size(); x += widths[++i])
                cells.push_back({values[i], figures, i > 0 ? x + columnGap : x, x + widths[i + 1]});
        }
        addRow(cells, Tie::Group);
    }

    void addEntries(double room)
    {
        std::vector<double> widths = fitColumns(m_needs, room);
        double spare = room;
        for (const double width : widths)
            spare -= width;
        widths[0] += std::max(0.0, std::min(m_captionWidth - widths[0], spare));
        for (const auto &entry : m_group.entries) {
            if (const auto *item = std::get_if<CReportWndItem>(&entry))
                addItem(*item, widths, room);
            else
                std::ranges::move(
                    layOutTable(*std::get<const Table *>(entry), m_tables, m_texts, m_left, room, m_tallest),
                    std::back_inserter(m_strips));
        }
    }

    /// Of the first graph; 0 when it does not stand there.
    double widthBesideRows() const
    {
        if (!m_group.hasGraphBeside || m_graphs.empty() || m_group.entries.empty() || !m_tables.empty())
            return 0;
        double free = m_room - graphGap;
        for (const ColumnNeed &need : m_needs)
            free -= need.whole;
        const double wanted = m_graphs.front().size.width();
        return free >= wanted * narrowestGraph ? std::min(free, wanted) : 0;
    }

    void addGraphBeside(std::size_t firstRow, double width)
    {
        const auto &[graph, size] = m_graphs.front();
        m_strips[firstRow].graphs.push_back(
            {graph, {m_left + m_room - width, 0, m_left + m_room, size.height()}});
        double rowsHeight = -m_strips[firstRow].spaceAbove;
        for (ReportStrip &strip : std::span(m_strips).subspan(firstRow)) {
            // The page cannot end beside the graph.
            rowsHeight += strip.spaceAbove + strip.height;
            strip.tie = rowsHeight < size.height() ? Tie::Always : Tie::Block;
        }
        m_strips.back().height += std::max(0.0, size.height() - rowsHeight);
        m_strips.back().tie = Tie::Group;
    }

    /// As many side by side as fit.
    void addGraphsBelow(std::span<const ReportGroup::Graph> graphs)
    {
        while (!graphs.empty()) {
            std::size_t count = 1;
            double wanted = graphs[0].size.width();
            while (count < graphs.size() &&
                   (wanted + graphs[count].size.width()) * narrowestGraph + count * graphGap <= m_room)
                wanted += graphs[count++].size.width();
            const double filling = (m_room - (count - 1) * graphGap) / wanted;
            const double scale = filling <= widestGraph ? filling : 1;
            ReportStrip &strip = m_strips.emplace_back();
            strip.spaceAbove = 2 * rowGap;
            double x = m_left;
            for (const auto &[graph, size] : graphs.first(count)) {
                strip.graphs.push_back({graph, {x, 0, x + size.width() * scale, size.height()}});
                x += size.width() * scale + graphGap;
                strip.height = std::max(strip.height, size.height());
            }
            graphs = graphs.subspan(count);
        }
    }

    const ReportGroup &m_group;
    const ReportTexts &m_texts;
    const double m_left, m_room, m_tallest, m_captionWidth;
    const std::vector<ColumnNeed> m_needs;
    std::vector<const Table *> m_tables;
    std::vector<ReportGroup::Graph> m_graphs;
    std::vector<ReportStrip> m_strips;
};

ReportStrip titleStrip(const ReportData &report, const ReportTexts &texts, double width)
{
    CTextBox box = texts.style({});
    box.SetFontSize(texts.medium() == Medium::Paper ? 9 : 12); // on paper like the patient sheet above it
    box.SetFontStyle(report.titleStyle);
    box.SetFontColor(reportAccentText());
    const QStringList lines = texts.lines(report.title.trimmed(), box, width - 2 * inset);
    ReportStrip strip;
    strip.tie = Tie::Always;
    strip.height = (lines.size() + 0.5) * texts.lineHeight(box);
    strip.shades.push_back({{0, 0, width, strip.height}, titleBoxGrey()});
    strip.texts.push_back({lines.join('\n'), {inset, 0, width - inset, strip.height}, box});
    return strip;
}

} // namespace

std::vector<ReportStrip> layOutGroups(const ReportData &report, Canvas &canvas, const ReportRoom &room)
{
    const ReportTexts texts(canvas, report.font);
    double captionWidth = 0;
    for (const ReportGroup &group : report.groups)
        captionWidth = std::max(captionWidth, std::min(columnNeeds(group, texts)[0].whole, room.width / 2));

    std::vector<ReportStrip> all;
    if (!report.title.trimmed().isEmpty())
        all.push_back(titleStrip(report, texts, room.width));
    bool startsPage = false; // an empty group hands it on
    for (const ReportGroup &group : report.groups) {
        startsPage |= group.startsPage;
        std::vector<ReportStrip> strips =
            GroupLayout(group, texts, room, captionWidth).make(report.groupStyle);
        if (strips.empty())
            continue;
        strips.front().spaceAbove = groupGap;
        strips.front().startsPage = std::exchange(startsPage, false);
        strips.back().tie = Tie::None;
        std::ranges::move(strips, std::back_inserter(all));
    }
    return all;
}
