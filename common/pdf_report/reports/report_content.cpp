#include "common/pdf_report/reports/report_content.h"

#include "common/pdf_report/document/pdf_document.h"
#include "common/pdf_report/reports/report_layout.h"

#include <algorithm>
#include <stdexcept>

void ReportContent::SetTitle(const QString &title)
{
    m_report.title = title;
    contentChanged();
}

void ReportContent::SetAllFont(const QString &face)
{
    m_report.font = face;
    contentChanged();
}

void ReportContent::SetTitleProperties(TXT_FONT_STYLE style)
{
    m_report.titleStyle = style;
    contentChanged();
}

void ReportContent::SetGroupProperties(TXT_FONT_STYLE style)
{
    m_report.groupStyle = style;
    contentChanged();
}

void ReportContent::DeleteAllItems()
{
    m_report.groups.clear();
    contentChanged();
}

int ReportContent::AddGroup(const QString &title)
{
    m_report.groups.emplace_back().title = title;
    contentChanged();
    return static_cast<int>(m_report.groups.size()) - 1;
}

template <typename Change>
void ReportContent::change(int group, Change apply)
{
    if (group < 0 || group >= std::ssize(m_report.groups))
        throw std::invalid_argument("the report has no group " + std::to_string(group));
    apply(m_report.groups[group]);
    contentChanged();
}

int ReportContent::AddItemToGroup(int group, const CReportWndItem &item)
{
    change(group, [&](ReportGroup &changed) { changed.entries.emplace_back(item); });
    return static_cast<int>(m_report.groups[group].entries.size()) - 1;
}

int ReportContent::AddBlankItemToGroup(int group, const CReportWndItem &item)
{
    return AddItemToGroup(group, {{}, {}, item.captionBox, item.valueBox});
}

void ReportContent::AddTableToGroup(int group, const Table *table)
{
    if (!table)
        throw std::invalid_argument("no table to add to the report");
    change(group, [&](ReportGroup &changed) { changed.entries.emplace_back(table); });
}

void ReportContent::AddGraphToGroup(int group, const CGraph *graph, double width, double height)
{
    if (!graph || !(width > 0 && height > 0))
        throw std::invalid_argument("no graph, or one without a size, to add to the report");
    change(group, [&](ReportGroup &changed) { changed.graphs.push_back({graph, {width, height}}); });
}

void ReportContent::AddPageBreak(int group)
{
    change(group, [](ReportGroup &changed) { changed.startsPage = true; });
}

void ReportContent::SetTitleUnderline(int group, bool underlined)
{
    change(group, [&](ReportGroup &changed) { changed.isUnderlined = underlined; });
}

void ReportContent::DrawSurroundingRect(int group)
{
    change(group, [](ReportGroup &changed) { changed.isFramed = true; });
}

void ReportContent::SetGroupDisposition(int group, int bits)
{
    change(group, [&](ReportGroup &changed) { changed.disposition = bits; });
}

void ReportContent::SetGroupAlignmentProperties(int group, int valueColumns, int graphBeside)
{
    change(group, [&](ReportGroup &changed) {
        changed.valueColumns = std::max(valueColumns, 1);
        changed.hasGraphBeside = graphBeside == 1;
    });
}

void ReportContent::Draw(Canvas &canvas, double width) const
{
    const ReportLayout layout(m_report, canvas, {width});
    layout.draw(canvas, 0, layout.height());
}

void ReportContent::ExportPDF(CPDFDocument &document, double &y) const
{
    // It has to fit both the page on which it starts and those that are added.
    const CDoubleRect first = document.GetPageSize().printable(), added = document.GetPageSize(0).printable();
    const ReportRoom room{std::min(first.Width(), added.Width()), std::min(first.Height(), added.Height())};
    ReportLayout(m_report, document.canvas(), room).print(document, y, !document.options().PageBreak);
}
