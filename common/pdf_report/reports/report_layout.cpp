#include "common/pdf_report/reports/report_layout.h"

#include "common/pdf_report/document/pdf_document.h"
#include "common/pdf_report/document/title_box.h"
#include "common/pdf_report/reports/group_layout.h"

#include <limits>

namespace
{

using Tie = ReportStrip::Tie;

/// Without the space above the first.
double heightOf(std::span<const ReportStrip> strips)
{
    double height = strips.empty() ? 0 : -strips.front().spaceAbove;
    for (const ReportStrip &strip : strips)
        height += strip.spaceAbove + strip.height;
    return height;
}

void drawFrame(Canvas &canvas, const CDoubleRect &area)
{
    canvas.save();
    canvas.setPen(reportAccent(), 0.75);
    canvas.setFill({}, Fill::None);
    canvas.rectangle(area, 4);
    canvas.restore();
}

} // namespace

ReportLayout::ReportLayout(const ReportData &report, Canvas &canvas, const ReportRoom &room)
    : m_width(room.width), m_strips(layOutGroups(report, canvas, room))
{
}

double ReportLayout::height() const
{
    return heightOf(m_strips);
}

ReportLayout::Strips ReportLayout::tiedRun(std::size_t first, Tie tie) const
{
    std::size_t end = first + 1;
    while (end < m_strips.size() && m_strips[end - 1].tie >= tie && !m_strips[end].startsPage)
        ++end;
    return Strips(m_strips).subspan(first, end - first);
}

ReportLayout::Strips ReportLayout::unbrokenRun(std::size_t first, double pageHeight,
                                               bool keepGroupsWhole) const
{
    for (const Tie tie : {Tie::Group, Tie::Block, Tie::Always}) {
        const bool isBrokenAlready =
            first > 0 && m_strips[first - 1].tie >= tie && !m_strips[first].startsPage;
        if (isBrokenAlready || (tie == Tie::Group && !keepGroupsWhole))
            continue;
        if (const Strips run = tiedRun(first, tie); heightOf(run) <= pageHeight)
            return run;
    }
    return Strips(m_strips).subspan(first, 1);
}

void ReportLayout::drawStrips(Canvas &canvas, Strips strips, QPointF corner) const
{
    std::optional<double> frameTop;
    for (const ReportStrip &strip : strips) {
        if (&strip != &strips.front())
            corner.ry() += strip.spaceAbove;
        if (strip.isFramed && !frameTop)
            frameTop = corner.y();
        strip.draw(canvas, corner);
        corner.ry() += strip.height;
        if (frameTop && (strip.tie == Tie::None || &strip == &strips.back())) {
            drawFrame(canvas, {corner.x(), *frameTop, corner.x() + m_width, corner.y()});
            frameTop.reset();
        }
    }
}

void ReportLayout::draw(Canvas &canvas, double top, double bottom) const
{
    double y = 0;
    for (std::size_t first = 0; first < m_strips.size();) {
        const Strips group = tiedRun(first, Tie::Group);
        y += first > 0 ? group.front().spaceAbove : 0;
        if (y <= bottom && y + heightOf(group) >= top)
            drawStrips(canvas, group, {0, y});
        y += heightOf(group);
        first += group.size();
    }
}

void ReportLayout::print(CPDFDocument &document, double &y, bool keepGroupsWhole) const
{
    constexpr double spaceBelow = 10;
    const double pageHeight = document.GetPageSize(0).printable().Height();
    for (std::size_t first = 0; first < m_strips.size();) {
        Strips run = unbrokenRun(first, pageHeight, keepGroupsWhole);
        const bool wantsNewPage = first > 0 || m_strips[first].startsPage;
        y = document.makeRoom(y, wantsNewPage ? std::numeric_limits<double>::infinity() : heightOf(run));

        const CDoubleRect page = document.GetPageSize().printable();
        std::size_t end = first + run.size();
        double bottom = y + heightOf(run);
        for (; end < m_strips.size() && !m_strips[end].startsPage; end += run.size()) {
            run = unbrokenRun(end, pageHeight, keepGroupsWhole);
            const double next = bottom + run.front().spaceAbove + heightOf(run);
            if (next > page.bottom)
                break;
            bottom = next;
        }
        drawStrips(document.canvas(), Strips(m_strips).subspan(first, end - first), {page.left, y});
        y = bottom + spaceBelow;
        first = end;
    }
}
