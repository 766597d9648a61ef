#pragma once

#include "common/pdf_report/reports/report_content.h"
#include "common/pdf_report/reports/report_table.h"

#include <QString>

#include <memory>
#include <vector>

class CGraph;

/// Fills one report, and owns its tables and graphs: it must live as long as the report is drawn.
/// It also keeps the report as lines of plain text.
class ReportWriter
{
public:
    explicit ReportWriter(ReportContent &content);
    ~ReportWriter();

    /// For groups and their layout.
    ReportContent &content() const { return m_content; }
    /// No group, table, graph or summary line is left; the fonts are those of the user's language.
    void restart(const QString &title);
    /// And its summary line.
    void addRow(int group, const QString &caption, const QString &value, const CTextBox &style);
    Table &addTable(int group);
    /// 280 x 90 points, in the branded frame.
    CGraph &addGraph(int group);
    void addSummaryLine(const QString &line) { m_summary.push_back(line); }
    /// "caption : value"
    void addSummaryLine(const QString &caption, const QString &value);
    const std::vector<QString> &GetSynthesisReportSummary() const { return m_summary; }
    /// In the order in which they were added.
    const std::vector<std::unique_ptr<CGraph>> &graphs() const { return m_graphs; }

private:
    ReportContent &m_content;
    std::vector<std::unique_ptr<Table>> m_tables;
    std::vector<std::unique_ptr<CGraph>> m_graphs;
    std::vector<QString> m_summary;
};
