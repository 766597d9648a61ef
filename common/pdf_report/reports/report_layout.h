#pragma once

#include "common/pdf_report/reports/report_data.h"
#include "common/pdf_report/reports/report_strip.h"

#include <span>

class CPDFDocument;

/// A report laid out for one medium and width, ready to be drawn in one piece or page by page.
/// It points to the report's graphs.
class ReportLayout
{
public:
    ReportLayout(const ReportData &report, Canvas &canvas, const ReportRoom &room);

    double width() const { return m_width; }
    double height() const;
    /// The groups that reach into that stretch.
    void draw(Canvas &canvas, double top, double bottom) const;
    /// From y on, which ends below it.
    void print(CPDFDocument &document, double &y, bool keepGroupsWhole) const;

private:
    using Strips = std::span<const ReportStrip>;

    /// From that strip on, all that are tied at least so firmly.
    Strips tiedRun(std::size_t first, ReportStrip::Tie tie) const;
    /// What has to stand on one page together with that strip.
    Strips unbrokenRun(std::size_t first, double pageHeight, bool keepGroupsWhole) const;
    void drawStrips(Canvas &canvas, Strips strips, QPointF corner) const;

    double m_width;
    std::vector<ReportStrip> m_strips;
};
