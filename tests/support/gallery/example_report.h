#pragma once

#include "common/pdf_report/reports/report_content.h"

#include <deque>
#include <memory>

namespace example
{

/// Fills a report with the kinds of groups that the analysis makes, and owns their tables and graphs.
class Report
{
public:
    explicit Report(ReportContent &content);
    ~Report();

private:
    using Texts = std::vector<std::vector<QString>>;

    int addRows(const QString &title, const Texts &rows);
    Table &addTable(int group, const Texts &rows, double width, double height);
    void addStatistics();
    void addPolygraphy();

    ReportContent &m_content;
    std::deque<Table> m_tables;
    std::vector<std::unique_ptr<CGraph>> m_graphs;
};

} // namespace example
