#include "common/graphs/charts/graph.h"

#include "common/controls/widgets/picture_buttons.h"
#include "common/graphs/canvas/painter_canvas.h"
#include "common/graphs/charts/axis_drawing.h"
#include "common/graphs/charts/chart_frame.h"
#include "common/graphs/charts/curve_drawing.h"
#include "common/pdf_report/document/pdf_document.h"

#include <QMenu>
#include <QMouseEvent>
#include <QPainter>

#include <stdexcept>

namespace
{

void setValues(ChartAxis &axis, const QString &caption, const ValueRange &values)
{
    axis.caption = caption;
    axis.ofDays = false;
    axis.values = values;
}

void setDays(ChartAxis &axis, const CMyOleDateTime &first, const CMyOleDateTime &last)
{
    const auto from = dayIfSet(first), to = dayIfSet(last);
    axis.ofDays = true;
    axis.days.reset();
    if (from && to)
        axis.days = DayRange{std::min(*from, *to), std::max(*from, *to)};
}

} // namespace

CGraph::CGraph(QWidget *parent) : QWidget(parent) {}

bool CGraph::DataAvailable() const
{
    return !m_data.curves.all().empty();
}

InRange CGraph::GetColorFromValue(double value, CColor &out) const
{
    return m_data.palette.GetColorFromValue(value, out);
}

bool CGraph::SettingsHaveBeenChanged(const CMyOleDateTime &date) const
{
    const auto day = dayIfSet(date);
    return day && m_data.settingChangeDays.contains(*day);
}

void CGraph::ResetGraph()
{
    m_data.curves = {};
    m_data.settingChangeDays.clear();
    m_data.settingChangeNights.clear();
    changed();
}

void CGraph::AddCurve(CCurve curve)
{
    m_data.curves.add(std::move(curve));
    changed();
}

void CGraph::SetXAxisRange(const QString &caption, double min, double max, double step, const QString &format)
{
    setValues(m_data.x, caption, {min, max, step, format});
    changed();
}

void CGraph::SetYAxisRange(const QString &caption, double min, double max, double step, const QString &format)
{
    setValues(m_data.y, caption, {min, max, step, format});
    changed();
}

void CGraph::SetXAxisRange(const CMyOleDateTime &first, const CMyOleDateTime &last)
{
    setDays(m_data.x, first, last);
    changed();
}

void CGraph::SetYAxisRange(const CMyOleDateTime &first, const CMyOleDateTime &last)
{
    setDays(m_data.y, first, last);
    changed();
}

void CGraph::SetXAxisRange(const QString &caption, const CMyOleDateTime &first, const CMyOleDateTime &last)
{
    m_data.x.caption = caption;
    setDays(m_data.x, first, last);
    changed();
}

void CGraph::SetYAxisRange(const QString &caption, const CMyOleDateTime &first, const CMyOleDateTime &last)
{
    m_data.y.caption = caption;
    setDays(m_data.y, first, last);
    changed();
}

void CGraph::LoadStandardPalette()
{
    m_data.palette = {};
    changed();
}

void CGraph::LoadShadingPalette(const CColor &low, const CColor &high, int a, int b)
{
    m_data.palette = {low, high, a, b};
    changed();
}

void CGraph::LoadShadingPalette(const CColor &low, const CColor &middle, const CColor &high, int a, int b)
{
    m_data.palette = {low, middle, high, a, b};
    changed();
}

void CGraph::AddSettingChange(const CMyOleDateTime &time)
{
    if (!dayIfSet(time))
        return;
    m_data.settingChangeDays.insert(dayNumber(time));
    m_data.settingChangeNights.insert(nightNumber(time));
    changed();
}

void CGraph::SetFlowHRLastDate(const std::vector<CMyOleDateTime> &times)
{
    m_data.flowNights.clear();
    for (const CMyOleDateTime &time : times) {
        if (dayIfSet(time))
            m_data.flowNights.insert(nightNumber(time));
    }
    changed();
}

void CGraph::SetOxyDates(const std::map<CMyOleDateTime, QString> &statusByTime)
{
    m_data.oximetryNights.clear();
    for (const auto &[time, status] : statusByTime) {
        if (dayIfSet(time))
            m_data.oximetryNights.emplace(nightNumber(time), status);
    }
    changed();
}

void CGraph::SetTitle(const QString &title, const QString &font, double size, TXT_FONT_STYLE style)
{
    setAccessibleName(title);
    m_data.title.text = title;
    m_data.title.box.SetFont(font, size);
    m_data.title.box.SetFontStyle(style);
    changed();
}

void CGraph::SetTitleFont(const QString &font)
{
    m_data.title.box.SetFont(font);
    changed();
}

void CGraph::SetTitleColor(const CColor &color)
{
    m_data.title.box.SetFontColor(color);
    changed();
}

void CGraph::SetTitleClipRect(double left, double top, double right, double bottom)
{
    m_data.title.area = {left, top, right, bottom};
    changed();
}

void CGraph::SetTitleDrawBorder(bool band)
{
    m_data.title.band = band;
    changed();
}

void CGraph::SetDrawFrame(bool drawn)
{
    m_data.framed = drawn;
    changed();
}

void CGraph::SetCorvaneFrameRectangle()
{
    m_data.brandedFrame = true;
    changed();
}

void CGraph::SetCurvesLegendsFont(const QString &font, double size, TXT_FONT_STYLE style)
{
    m_data.legends.SetFont(font, size);
    m_data.legends.SetFontStyle(style);
    changed();
}

void CGraph::SetTranslateLegende(int x, int y)
{
    m_data.legendOffset = {x, y};
    changed();
}

void CGraph::SetXAxisCaption(const QString &caption)
{
    m_data.x.caption = caption;
    changed();
}

void CGraph::SetYAxisCaption(const QString &caption)
{
    m_data.y.caption = caption;
    changed();
}

void CGraph::SetCaptionStyle(TXT_FONT_STYLE style)
{
    m_data.captionStyle = style;
    changed();
}

void CGraph::SetXCaptionUnderAxis()
{
    m_data.xCaptionUnderAxis = true;
    changed();
}

void CGraph::SetXAxisLimited(bool limited)
{
    m_data.xLimited = limited;
    changed();
}

void CGraph::SetXAxisFont(const QString &font, double size)
{
    m_data.x.labels.SetFont(font, size != 0 ? size : m_data.x.fontSize());
    changed();
}

void CGraph::SetYAxisFont(const QString &font, double size)
{
    m_data.y.labels.SetFont(font, size != 0 ? size : m_data.y.fontSize());
    changed();
}

void CGraph::SetXAxisColor(const CColor &color)
{
    m_data.x.labels.SetFontColor(color);
    changed();
}

void CGraph::SetYAxisColor(const CColor &color)
{
    m_data.y.labels.SetFontColor(color);
    changed();
}

void CGraph::SetXAxisLimitsColor(const CColor &color)
{
    m_data.xLimitsColor = color;
    changed();
}

void CGraph::SetDrawAxis(bool x, bool y)
{
    m_data.x.drawn = x;
    m_data.y.drawn = y;
    changed();
}

void CGraph::SetDrawGrids(bool horizontal, bool vertical)
{
    m_data.y.grid = horizontal;
    m_data.x.grid = vertical;
    changed();
}

void CGraph::SetGridLineWidth(double width, double dashOn, double dashOff)
{
    m_data.gridWidth = width;
    m_data.gridDashOn = dashOn;
    m_data.gridDashOff = dashOff;
    changed();
}

void CGraph::ShowOptions(bool shown)
{
    m_showOptions = shown;
    changed();
}

void CGraph::SetParentGraph(const CGraph *graph)
{
    for (const CGraph *lender = graph; lender; lender = lender->parentGraph()) {
        if (lender == this)
            throw std::invalid_argument("a chart cannot take its scale from itself");
    }
    m_parentGraph = graph;
    changed();
}

int CGraph::pageCount(const CDoubleRect &area) const
{
    return m_parentGraph ? m_parentGraph->pageCount(area) : 1;
}

void CGraph::Draw(Canvas &canvas, const CDoubleRect &anyArea, const ChartPage &page) const
{
    const CDoubleRect area(anyArea.toRectF());
    if ((canvas.medium() == Medium::Paper && !CanPrint()) || !(area.Width() > 0 && area.Height() > 0))
        return;
    drawGround(canvas, m_data, area);
    canvas.save();
    canvas.clip(area);
    if (!DataAvailable() || !drawContent(canvas, area, page))
        drawNoData(canvas, area);
    canvas.restore();
    drawFrame(canvas, m_data, area);
    drawTitle(canvas, m_data, area);
}

bool CGraph::drawContent(Canvas &canvas, const CDoubleRect &area, const ChartPage &page) const
{
    const auto layout = chartLayout(area, canvas.medium(), page);
    if (layout && layout->hasRoom()) {
        drawCurves(canvas, m_data, *layout);
        drawGrids(canvas, m_data, *layout, layout->plot.left, layout->plot.right);
        drawPlainAxes(canvas, m_data, *layout);
        drawLegends(canvas, m_data, *layout);
    }
    return layout.has_value();
}

std::optional<ChartLayout> CGraph::chartLayout(const CDoubleRect &area, Medium medium,
                                               const ChartPage &page) const
{
    auto layout = plainLayout(m_data, area, medium);
    if (layout)
        borrowXScale(*layout, page);
    return layout;
}

void CGraph::borrowXScale(ChartLayout &layout, const ChartPage &page) const
{
    if (!m_parentGraph)
        return;
    const ChartPage ofParent = layout.onScreen() ? m_parentGraph->screenPage() : page;
    if (const auto lent = m_parentGraph->chartLayout(layout.area, layout.medium, ofParent)) {
        layout.x = lent->x;
        layout.plot.left = lent->plot.left;
        layout.plot.right = lent->plot.right;
        layout.clip.left = lent->clip.left;
        layout.clip.right = lent->clip.right;
        if (lent->days)
            layout.days = lent->days;
    }
}

void CGraph::ExportPDF(CPDFDocument &document) const
{
    ExportPDF(document, document.GetPageSize().printable());
}

void CGraph::ExportPDF(CPDFDocument &document, const CDoubleRect &area) const
{
    if (!CanPrint())
        return;
    const int first = document.currentPage(), count = pageCount(CDoubleRect(area.toRectF()));
    for (int page = 0; page < count; ++page) {
        document.GotoPage(first + page);
        Draw(document.canvas(), area, {page, 0, document.IsNightCalendarInBW()});
    }
}

CDoubleRect CGraph::GetDrawRect() const
{
    return CDoubleRect(QRectF(QPointF(), toPoints(QPointF(width(), height()))));
}

QPointF CGraph::toPoints(const QPointF &pixel) const
{
    return {pixel.x() * 72 / logicalDpiX(), pixel.y() * 72 / logicalDpiY()};
}

QRect CGraph::toPixels(const CDoubleRect &area) const
{
    const auto x = [this](double point) { return qRound(point * logicalDpiX() / 72); };
    const auto y = [this](double point) { return qRound(point * logicalDpiY() / 72); };
    return {x(area.left), y(area.top), x(area.right) - x(area.left), y(area.bottom) - y(area.top)};
}

void CGraph::changed()
{
    updateControls();
    update();
}

void CGraph::updateControls()
{
    const bool wanted = m_showOptions && m_data.framed;
    if (wanted && !m_optionsButton) {
        m_optionsButton = new MyButton(this);
        m_optionsButton->setObjectName("chartOptions");
        m_optionsButton->LoadButImage("chart-options", {20, 20});
        m_optionsButton->setToolTip(text(Txt::Options));
        m_optionsButton->setAccessibleName(text(Txt::Options));
        m_optionsButton->move(1, 1);
        connect(m_optionsButton, &MyButton::clicked, this, &CGraph::openOptions);
    }
    if (m_optionsButton)
        m_optionsButton->setVisible(wanted);
}

void CGraph::openOptions()
{
    auto *menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    QAction *print = menu->addAction(text(Txt::Print));
    print->setCheckable(true);
    print->setChecked(CanPrint());
    connect(print, &QAction::toggled, this, &CGraph::SetPrint);
    menu->popup(m_optionsButton->mapToGlobal(m_optionsButton->rect().bottomLeft()));
}

void CGraph::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    PainterCanvas canvas(painter);
    Draw(canvas, GetDrawRect(), screenPage());
}

void CGraph::resizeEvent(QResizeEvent *)
{
    updateControls();
}

void CGraph::showEvent(QShowEvent *)
{
    updateControls();
}

void CGraph::mousePressEvent(QMouseEvent *event)
{
    if (event->button() == Qt::RightButton)
        emit rightClicked();
    else
        QWidget::mousePressEvent(event);
}
