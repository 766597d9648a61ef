#include "common/graphs/calendars/calendar_graph.h"

#include "common/controls/widgets/picture_buttons.h"
#include "common/graphs/calendars/day_axis.h"
#include "common/graphs/charts/axis_drawing.h"
#include "common/graphs/charts/chart_frame.h"
#include "common/graphs/charts/curve_drawing.h"

#include <QMouseEvent>
#include <QScrollBar>
#include <QToolTip>

CCalendarGraph::CCalendarGraph(QWidget *parent)
    : DayGraph(parent), m_scrollBar(new QScrollBar(Qt::Horizontal, this)), m_zoomButton(new MyButton(this))
{
    m_data.x.ofDays = true;
    m_data.y.values.step = 1;
    setMouseTracking(true);

    m_scrollBar->setObjectName("dayScrollBar");
    m_scrollBar->setCursor(Qt::ArrowCursor);
    m_scrollBar->hide();
    connect(m_scrollBar, &QScrollBar::valueChanged, this, &CCalendarGraph::scrollTo);

    m_zoomButton->setObjectName("zoom");
    m_zoomButton->LoadButImage("zoom", {18, 18});
    m_zoomButton->setAccessibleName(text(Txt::Zoom));
    m_zoomButton->setToolTip(text(Txt::ZoomInZoomOut));
    m_zoomButton->hide();
    connect(m_zoomButton, &MyButton::clicked, this, &CCalendarGraph::toggleZoom);
}

CCalendarGraph::CCalendarGraph(double yMin, double yMax, const CMyOleDateTime &firstDay,
                               const CMyOleDateTime &lastDay, QWidget *parent)
    : CCalendarGraph(parent)
{
    m_data.y.values.min = yMin;
    m_data.y.values.max = yMax;
    SetXAxisRange(firstDay, lastDay);
}

void CCalendarGraph::ResetGraph()
{
    m_style.zoomed = false;
    DayGraph::ResetGraph();
}

void CCalendarGraph::ShowNumberOnHAxis(bool numbers)
{
    m_style.dayNumbers = numbers;
    changed();
}

void CCalendarGraph::ShowSettingsChangedSymbol(SettingsSymbols where)
{
    m_style.settingsSymbols = where;
    changed();
}

void CCalendarGraph::SetLanguage(quint16 language)
{
    m_style.language = language;
    changed();
}

void CCalendarGraph::GetFirstDateItem(CMyOleDateTime &day) const
{
    day = dateOfDay(chartDays(m_data).value_or(DayRange{}).first);
}

void CCalendarGraph::GetLastDateItem(CMyOleDateTime &day) const
{
    day = dateOfDay(chartDays(m_data).value_or(DayRange{}).last);
}

std::optional<DayRange> CCalendarGraph::dayRange() const
{
    return DataAvailable() && m_data.x.ofDays ? chartDays(m_data) : std::nullopt;
}

std::optional<DayLayout> CCalendarGraph::layoutOfDays(const CDoubleRect &area, Medium medium,
                                                      const ChartPage &page) const
{
    auto period = dayRange();
    const auto selected = selection().span();
    if (period && selected && medium == Medium::Paper && m_style.kind != DayChartKind::Calendar)
        period = DayRange{std::max(period->first, selected->first), std::min(period->last, selected->last)};
    if (!period || period->count() < 1)
        return std::nullopt;
    auto layout = dayLayout(m_data, m_style, *period, area, medium, page);
    if (layout)
        borrowXScale(*layout, page);
    return layout;
}

std::optional<DayLayout> CCalendarGraph::screenLayout() const
{
    return layoutOfDays(GetDrawRect(), Medium::Screen, screenPage());
}

std::optional<ChartLayout> CCalendarGraph::chartLayout(const CDoubleRect &area, Medium medium,
                                                       const ChartPage &page) const
{
    return layoutOfDays(area, medium, page);
}

int CCalendarGraph::pageCount(const CDoubleRect &area) const
{
    if (parentGraph())
        return DayGraph::pageCount(area);
    const auto layout = layoutOfDays(area, Medium::Paper, {});
    return layout && layout->hasRoom() ? layout->pageCount() : 1;
}

bool CCalendarGraph::drawContent(Canvas &canvas, const CDoubleRect &area, const ChartPage &page) const
{
    const auto layout = layoutOfDays(area, canvas.medium(), page);
    if (layout && layout->hasRoom()) {
        if (layout->onScreen())
            drawDaySelection(canvas, m_data, m_style, *layout, selection().days());
        drawCurves(canvas, m_data, *layout);
        drawGrids(canvas, m_data, *layout, layout->clip.left, layout->clip.right);
        drawDayAxes(canvas, m_data, m_style, *layout);
        drawLegends(canvas, m_data, *layout);
    }
    return layout.has_value();
}

void CCalendarGraph::EnsureVisible(const CMyOleDateTime &date)
{
    if (!isVisible())
        m_dayToShow = date;
    const auto layout = screenLayout();
    const auto day = dayIfSet(date);
    if (layout && day && !layout->shown().contains(*day))
        m_scrolled = std::clamp(*day - layout->period.first, 0, layout->mostScrolled());
    placeControls();
    update();
}

void CCalendarGraph::scrollTo(int days)
{
    m_scrolled = std::max(0, days);
    m_dayToShow.reset();
    update();
}

void CCalendarGraph::toggleZoom()
{
    m_style.zoomed = !m_style.zoomed;
    m_scrolled = 0;
    if (const auto selected = selection().span())
        EnsureVisible(dateOfDay(selected->first));
    else
        changed();
}

void CCalendarGraph::updateControls()
{
    DayGraph::updateControls();
    placeControls();
}

void CCalendarGraph::placeControls()
{
    if (m_style.kind == DayChartKind::Profile) // its owner has one bar for all profiles
        return;
    auto layout = screenLayout();
    if (layout && !layout->hasRoom())
        layout.reset();
    if (layout && layout->allDaysFit() && isVisible() && m_style.kind == DayChartKind::Calendar)
        m_style.zoomed = false;
    placeScrollBar(layout);
    m_zoomButton->move(3, height() - m_zoomButton->height() - 3);
    m_zoomButton->setVisible(layout && !layout->allDaysFit());
}

void CCalendarGraph::placeScrollBar(const std::optional<DayLayout> &layout)
{
    const bool needed = layout && layout->pageCount() > 1;
    m_scrollBar->setVisible(needed);
    if (!needed)
        return;
    const double bottom = layout->area.bottom - pointsPerPixel;
    m_scrollBar->setGeometry(
        toPixels({layout->clip.left, bottom - dayScrollBarHeight, layout->slotsRight(), bottom}));
    const QSignalBlocker quiet(m_scrollBar);
    m_scrollBar->setRange(0, layout->mostScrolled());
    m_scrollBar->setPageStep(layout->daysPerPage);
    m_scrollBar->setValue(layout->scrolled());
}

std::optional<int> CCalendarGraph::dayAt(const QPointF &pixel) const
{
    const auto layout = screenLayout();
    const auto day = layout ? layout->slotAt(toPoints(pixel)) : std::nullopt;
    return day && layout->shown().contains(*day) ? day : std::nullopt;
}

bool CCalendarGraph::event(QEvent *event)
{
    if (event->type() != QEvent::ToolTip)
        return DayGraph::event(event);
    constexpr int shownMs = 1500;
    const auto *help = static_cast<QHelpEvent *>(event);
    if (const auto day = dayAt(help->pos()))
        QToolTip::showText(help->globalPos(), dateOfDay(*day).Format(text(Txt::DatePattern)), this, {},
                           shownMs);
    else
        QToolTip::hideText();
    return true;
}

void CCalendarGraph::showEvent(QShowEvent *event)
{
    if (const auto day = std::exchange(m_dayToShow, std::nullopt))
        EnsureVisible(*day);
    DayGraph::showEvent(event);
}

void CCalendarGraph::mousePressEvent(QMouseEvent *event)
{
    const auto layout = screenLayout();
    if (event->button() != Qt::LeftButton || !layout) {
        DayGraph::mousePressEvent(event);
        return;
    }
    const auto slot = layout->slotAt(toPoints(event->position()));
    DaySelection chosen;
    if (slot && layout->shown().contains(*slot)) {
        chosen.select(selection().days()); // without the mark "all", which no click leaves
        chosen.click(*slot, event->modifiers());
    } else if (selection().empty()) {
        return;
    }
    setSelection(std::move(chosen), true);
    emit dayClicked(dateOfDay(slot.value_or(0)));
}

void CCalendarGraph::mouseMoveEvent(QMouseEvent *event)
{
    setCursor(dayAt(event->position()) ? Qt::PointingHandCursor : Qt::ArrowCursor);
}
