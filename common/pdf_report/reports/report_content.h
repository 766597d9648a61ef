#pragma once

#include "common/pdf_report/reports/report_data.h"

class Canvas;
class CPDFDocument;

/// A report: a title and groups of rows, tables and graphs, for the screen and for paper. No widget.
/// A group that does not exist raises std::invalid_argument.
class ReportContent
{
public:
    virtual ~ReportContent() = default;

    void SetTitle(const QString &title);
    /// Over every style, also of later items and tables.
    void SetAllFont(const QString &face);
    void SetTitleProperties(TXT_FONT_STYLE style);
    void SetGroupProperties(TXT_FONT_STYLE style);
    /// The groups go; title and styles stay.
    void DeleteAllItems();

    int AddGroup(const QString &title);
    /// Both answer the item's place in the group. A blank one is an empty row in the item's style.
    int AddItemToGroup(int group, const CReportWndItem &item);
    int AddBlankItemToGroup(int group, const CReportWndItem &item);
    /// Table and graph stay the caller's, who may fill them afterwards and keeps them until DeleteAllItems().
    void AddTableToGroup(int group, const Table *table);
    /// The size is in points.
    void AddGraphToGroup(int group, const CGraph *graph, double width, double height);
    /// On paper the group starts a page.
    void AddPageBreak(int group);
    void SetTitleUnderline(int group, bool underlined);
    /// A frame, in place of the underline.
    void DrawSurroundingRect(int group);
    void SetGroupDisposition(int group, int bits);
    /// With graphBeside 1 the first graph stands right of the rows, where there is room for both.
    void SetGroupAlignmentProperties(int group, int valueColumns, int graphBeside);

    const ReportData &reportData() const { return m_report; }

    /// All of it, from y = 0.
    void Draw(Canvas &canvas, double width) const;
    /// From y on, which ends below it; y = 0 is the top margin. A group that fits a page stays whole, unless
    /// the options ask to fill the pages. Throws CPDFException.
    void ExportPDF(CPDFDocument &document, double &y) const;

protected:
    virtual void contentChanged() {}

private:
    template <typename Change>
    void change(int group, Change apply);

    ReportData m_report;
};
