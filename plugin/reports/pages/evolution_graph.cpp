#include "plugin/reports/pages/evolution_graph.h"

#include "common/controls/style/look.h"
#include "common/controls/widgets/picture_buttons.h"
#include "common/graphs/calendars/profile_graph.h"
#include "common/graphs/canvas/painter_canvas.h"
#include "common/graphs/charts/chart_frame.h"
#include "common/pdf_report/document/pdf_document.h"
#include "common/pdf_report/document/title_box.h"
#include "gearbase/analysis/pages/report_page.h"
#include "plugin/reports/groups/report_styles.h"

#include <QPainter>
#include <QScrollBar>
#include <QWheelEvent>

#include <algorithm>

namespace
{

constexpr int bandCount = std::tuple_size_v<EvolutionBands>;
constexpr int inset = 5, buttonPicture = 18; // as on the night calendar

} // namespace

CGraphEvolutionTT::CGraphEvolutionTT(const PeriodAnalysis &analysis, QWidget *parent)
    : QWidget(parent), m_analysis(analysis), m_scrollBar(new QScrollBar(Qt::Horizontal, this)),
      m_withdrawButton(new MyButton(this))
{
    for (CProfileGraph *&band : m_bands) {
        band = new CProfileGraph(this);
        band->SetDrawFrame(false);
        // Days are chosen in the calendars: a click here must not seem to choose one.
        connect(band, &CProfileGraph::dayClicked, this, &CGraphEvolutionTT::markSelection);
    }
    m_scrollBar->setObjectName("evolutionDays");
    connect(m_scrollBar, &QScrollBar::valueChanged, this, &CGraphEvolutionTT::scrollBands);

    m_withdrawButton->setObjectName("toggle-report");
    m_withdrawButton->LoadButImage("toggle-report", {buttonPicture, buttonPicture});
    m_withdrawButton->setToolTip(text(Txt::ShowOrHideTheReport));
    m_withdrawButton->setAccessibleName(text(Txt::ShowOrHideTheReport));
    connect(m_withdrawButton, &MyButton::clicked, this, &CGraphEvolutionTT::withdrawClicked);
}

void CGraphEvolutionTT::UpdateGraphs()
{
    if (m_days.empty())
        fillEvolutionBands(m_bands, m_analysis, {}, {}, Medium::Screen);
    else
        fillEvolutionBands(m_bands, m_analysis, m_days.front(), m_days.back(), Medium::Screen);
    markSelection();
    m_scrollBar->setValue(m_scrollBar->maximum());
    arrange();
}

void CGraphEvolutionTT::markSelection()
{
    // Marks say something only where days in between are left out.
    const bool hasGaps = !m_days.empty() && (m_days.back() - m_days.front()).GetDays() >= std::ssize(m_days);
    for (CProfileGraph *band : m_bands)
        band->SelectItems(hasGaps ? m_days : Days(), false);
    scrollBands(m_scrollBar->value());
}

void CGraphEvolutionTT::placeBands(int bottom)
{
    const int top = look::bandHeight + inset, bandHeight = std::max(0, (bottom - top) / bandCount);
    for (int i = 0; CProfileGraph * band : m_bands)
        band->setGeometry(inset, top + i++ * bandHeight, width() - 2 * inset, bandHeight);
}

/// A trend shows only when many days are in view: they get narrower, down to a few pixels, before they
/// scroll. A band gives a day twice the size of the X axis's font, in which it writes nothing on screen.
void CGraphEvolutionTT::narrowDays()
{
    constexpr double narrowest = 2.5, widest = 16, spareDays = 2;
    const auto layout = m_bands.front()->screenLayout();
    if (!layout)
        return;
    const double day =
        std::clamp(layout->plot.Width() / (layout->period.count() + spareDays), narrowest, widest);
    for (CProfileGraph *band : m_bands)
        band->SetXAxisFont({}, day / 2);
}

void CGraphEvolutionTT::arrange()
{
    const QSize button = m_withdrawButton->sizeHint();
    m_withdrawButton->setGeometry(
        {{width() - button.width() - inset, (look::bandHeight - button.height()) / 2}, button});
    placeBands(height() - inset);
    narrowDays();

    const auto layout = m_bands.front()->screenLayout();
    const bool atEnd = m_scrollBar->value() == m_scrollBar->maximum();
    m_scrollBar->setRange(0, layout ? layout->mostScrolled() : 0);
    m_scrollBar->setVisible(m_scrollBar->maximum() > 0);
    if (m_scrollBar->maximum() > 0) {
        const int barHeight = m_scrollBar->sizeHint().height(), barTop = height() - inset - barHeight;
        m_scrollBar->setPageStep(layout->daysPerPage);
        m_scrollBar->setGeometry(look::gap, barTop, width() - 2 * look::gap, barHeight);
        placeBands(barTop);
    }
    if (atEnd)
        m_scrollBar->setValue(m_scrollBar->maximum());
    scrollBands(m_scrollBar->value());
}

void CGraphEvolutionTT::scrollBands(int days)
{
    for (CProfileGraph *band : m_bands)
        band->setFirstDay(days);
}

void CGraphEvolutionTT::ExportPDF(CPDFDocument &document, const CMyOleDateTime &first,
                                  const CMyOleDateTime &last) const
{
    constexpr double titleHeight = 22, gap = 6;
    std::array<CProfileGraph, bandCount> bands;
    fillEvolutionBands({&bands[0], &bands[1], &bands[2], &bands[3]}, m_analysis, first, last, Medium::Paper);

    const CDoubleRect sheet = document.GetPageSize().printable();
    const double step = (sheet.Height() - titleHeight + gap) / bandCount;
    const int firstPage = document.currentPage();
    for (double top = sheet.top + titleHeight; CProfileGraph & band : bands) {
        band.SetCorvaneFrameRectangle();
        document.GotoPage(firstPage);
        band.ExportPDF(document, {sheet.left, top, sheet.right, top + step - gap});
        top += step;
    }

    CTextBox title = reportStyle::lead();
    title.SetFontColor(reportAccentText());
    for (int page = firstPage, lastPage = document.currentPage(); page <= lastPage; ++page) {
        document.GotoPage(page);
        DrawTitleBox(document.canvas(), text(Txt::TreatmentEvolutionProfile),
                     {sheet.left, sheet.top, sheet.right, sheet.top + titleHeight - gap}, title);
    }
}

void CGraphEvolutionTT::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    PainterCanvas canvas(painter);
    ChartData frame;
    frame.title.text = text(Txt::TreatmentEvolutionProfile);
    frame.title.box.SetFont(CKestoReportChildWnd::GetLanguageFont());
    frame.title.box.SetFontStyle(CKestoReportChildWnd::emphasis());
    const CDoubleRect area(0, 0, width() * pointsPerPixel, height() * pointsPerPixel);
    drawGround(canvas, frame, area);
    drawFrame(canvas, frame, area);
    drawTitle(canvas, frame, area);
}

void CGraphEvolutionTT::resizeEvent(QResizeEvent *)
{
    arrange();
}

void CGraphEvolutionTT::wheelEvent(QWheelEvent *event)
{
    m_scrollBar->event(event);
}
