#include "gearbase/analysis/pages/report_writer.h"

#include "common/foundation/files/shared_names.h"
#include "common/graphs/charts/graph.h"
#include "gearbase/analysis/pages/report_page.h"

ReportWriter::ReportWriter(ReportContent &content) : m_content(content) {}

ReportWriter::~ReportWriter() = default;

void ReportWriter::restart(const QString &title)
{
    m_content.DeleteAllItems();
    m_tables.clear();
    m_graphs.clear();
    m_summary.clear();
    m_content.SetTitle(title);
    m_content.SetAllFont(CKestoReportChildWnd::GetLanguageFont());
    m_content.SetTitleProperties(CKestoReportChildWnd::emphasis());
    m_content.SetGroupProperties(CKestoReportChildWnd::emphasis());
}

void ReportWriter::addRow(int group, const QString &caption, const QString &value, const CTextBox &style)
{
    m_content.AddItemToGroup(group, {caption, value, style, style});
    addSummaryLine(caption, value);
}

void ReportWriter::addSummaryLine(const QString &caption, const QString &value)
{
    addSummaryLine(caption + g_LabelSeparator + value);
}

Table &ReportWriter::addTable(int group)
{
    Table &table = *m_tables.emplace_back(std::make_unique<Table>());
    m_content.AddTableToGroup(group, &table);
    return table;
}

CGraph &ReportWriter::addGraph(int group)
{
    // Any higher, and the statistics of an auto-CPAP device need a second sheet for their last two graphs.
    constexpr double width = 280, height = 90;
    CGraph &graph = *m_graphs.emplace_back(std::make_unique<CGraph>());
    const QString font = CKestoReportChildWnd::GetLanguageFont();
    graph.SetTitleFont(font);
    graph.SetXAxisFont(font);
    graph.SetYAxisFont(font);
    graph.SetCurvesLegendsFont(font, 7, TXT_FONT_STYLE::Normal);
    graph.SetCaptionStyle(CKestoReportChildWnd::emphasis());
    graph.SetCorvaneFrameRectangle();
    m_content.AddGraphToGroup(group, &graph, width, height);
    return graph;
}
