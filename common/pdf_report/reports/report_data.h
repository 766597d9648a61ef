#pragma once

#include "common/pdf_report/reports/report_table.h"

#include <variant>

class CGraph;

/// One row of a report.
struct CReportWndItem {
    /// Tabs divide the value into columns. A caption without a value has the whole width.
    QString caption, value;
    CTextBox captionBox, valueBox;

    void SetTextProperties(const CTextBox &box) { captionBox = valueBox = box; }
};

/// Rows and tables in the order in which they were added, then graphs.
struct ReportGroup {
    struct Graph {
        const CGraph *graph;
        QSizeF size; ///< points
    };

    QString title;
    std::vector<std::variant<CReportWndItem, const Table *>> entries;
    std::vector<Graph> graphs;
    bool startsPage = false, isUnderlined = false, isFramed = false, hasGraphBeside = false;
    int valueColumns = 1;
    int disposition = 0; ///< kept, and changes no drawing
};

/// What a report holds, apart from where it stands.
struct ReportData {
    QString title;
    QString font; ///< over every style; empty: each its own
    TXT_FONT_STYLE titleStyle = TXT_FONT_STYLE::Bold, groupStyle = TXT_FONT_STYLE::Bold;
    std::vector<ReportGroup> groups;
};
