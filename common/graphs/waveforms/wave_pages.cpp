#include "common/graphs/waveforms/wave_pages.h"

#include "common/foundation/texts/interface_language.h"
#include "common/foundation/texts/texts.h"
#include "common/graphs/waveforms/wave_drawing.h"
#include "common/pdf_report/document/pdf_document.h"

#include <algorithm>

namespace
{

QString pageTitle(const CWaveFormGraph &graph, SampleRange page)
{
    const QString pattern = text(Txt::DateDashHourPattern);
    return (graph.pdfTitle().isEmpty() ? text(Txt::Waveforms) : graph.pdfTitle()) + " (" +
           graph.GetTimeAt(page.first).Format(pattern) + "  ->  " +
           graph.GetTimeAt(page.end - 1).Format(pattern) + ')';
}

void drawOnCurrentPage(CPDFDocument &document, const CWaveFormGraph &graph, SampleRange page,
                       int samplesAcross)
{
    drawWavePage(document.canvas(), graph, document.GetPageSize().printable(), page, samplesAcross,
                 InterfaceLanguage::reportFont(document.language(), "Roboto"));
}

void printPages(CPDFDocument &document, double &y, const CWaveFormGraph &graph,
                const std::vector<SampleRange> &pages)
{
    if (pages.empty())
        return;
    const int samplesAcross =
        std::max(graph.GetPDFMaxPageSize(), std::ranges::max(pages, {}, &SampleRange::count).count());
    const CPDFPageSize size = document.GetPageSize();
    for (const SampleRange page : pages) {
        document.startPage(size);
        drawOnCurrentPage(document, graph, page, samplesAcross);
    }
    y = size.printable().bottom;
}

} // namespace

std::vector<SampleRange> wavePages(SampleRange all, const std::vector<int> &pageLengths)
{
    std::vector<SampleRange> pages;
    for (const int length : pageLengths) {
        const int count = std::min(length, all.count());
        if (count <= 0)
            continue;
        pages.push_back({all.first, all.first + count});
        all.first += count;
    }
    return pages;
}

std::vector<SampleRange> wavePages(SampleRange all, int samplesPerPage)
{
    if (samplesPerPage < 1)
        return wavePages(all, std::vector{all.count()});
    return wavePages(all, std::vector(std::max(all.count(), 0) / samplesPerPage + 1, samplesPerPage));
}

void drawWavePage(Canvas &canvas, const CWaveFormGraph &graph, CDoubleRect area, SampleRange page,
                  int samplesAcross, const QString &fontFace)
{
    page = graph.existing(page.first, page.count());
    if (page.count() == 0)
        return;
    WaveSurface surface(canvas, fontFace);
    CTextBox font = surface.font(10);
    font.SetFontStyle(TXT_FONT_STYLE::Bold);
    const QString title = pageTitle(graph, page);
    const double height = surface.size(title, font).height();
    surface.text(title, {area.left, area.top, area.right, area.top + height}, font);

    area.top += 2 * height;
    surface.frame(area, surface.style().frame);
    drawWaveforms(surface, graph, paperLayout(graph, surface, area, page, samplesAcross));
}

void CWaveFormGraph::ExportPDF(CPDFDocument &document, double &y, int samplesPerPage)
{
    m_samplesPerPage = samplesPerPage;
    printPages(document, y, *this, wavePages(printedSamples(), samplesPerPage));
}

void CWaveFormGraph::ExportPDF(CPDFDocument &document, double &y, const std::vector<int> &pageLengths)
{
    printPages(document, y, *this, wavePages(printedSamples(), pageLengths));
}

void CWaveFormGraph::DrawWaveFormPartPDF(CPDFDocument &document)
{
    m_samplesPerPage = shownSamples().count();
    DrawWaveFormPartPDF(document, m_start, m_displayed);
}

void CWaveFormGraph::DrawWaveFormPartPDF(CPDFDocument &document, int first, int count) const
{
    drawOnCurrentPage(document, *this, existing(first, count), m_samplesPerPage);
}
