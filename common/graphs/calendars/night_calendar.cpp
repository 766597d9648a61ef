#include "common/graphs/calendars/night_calendar.h"

#include "common/controls/style/look.h"
#include "common/controls/widgets/picture_buttons.h"
#include "common/foundation/texts/interface_language.h"
#include "common/graphs/calendars/night_drawing.h"

#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>

#include <algorithm>

namespace
{

constexpr int longestPageStep = 7;
constexpr int scrollBarWidth = 15, buttonPicture = 18; // pixels

MyButton *pictureButton(const char *name, Txt purpose, QWidget *parent)
{
    auto *button = new MyButton(parent);
    button->setObjectName(name);
    button->LoadButImage(name, {buttonPicture, buttonPicture});
    button->setToolTip(text(purpose));
    button->setAccessibleName(text(purpose));
    return button;
}

} // namespace

CNightCalendar::CNightCalendar(QWidget *parent)
    : DayGraph(parent), m_scrollBar(new QScrollBar(Qt::Vertical, this)),
      m_withdrawButton(pictureButton("toggle-report", Txt::ShowOrHideTheReport, this)),
      m_scrollButton(pictureButton("scroll-nights", Txt::OldestOrLatestNights, this))
{
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
    m_scrollBar->setObjectName("nights-bar");
    connect(m_scrollBar, &QScrollBar::valueChanged, this, [this](int position) {
        const auto nights = dayRange();
        const bool atEnd = !nights || position == m_scrollBar->maximum();
        m_topNight = atEnd ? std::nullopt : std::optional(nights->first + position);
        m_openingNight.reset();
        update();
    });
    connect(m_withdrawButton, &MyButton::clicked, this, &CNightCalendar::withdrawClicked);
    connect(m_scrollButton, &MyButton::clicked, this, &CNightCalendar::jumpToOtherEnd);
    SetTitle(text(Txt::NightCalendar) + ' ' + text(Txt::IncludeInRampAndOverLimitLeak));
}

CNightCalendar::CNightCalendar(const CMyOleDateTime &first, const CMyOleDateTime &last, QWidget *parent)
    : CNightCalendar(parent)
{
    SetYAxisRange(first, last);
}

void CNightCalendar::ResetGraph()
{
    m_rows = {};
    m_indicators.clear();
    DayGraph::ResetGraph();
}

void CNightCalendar::AddItem(const CNightCalendarItem &item)
{
    const auto before = m_rows.nights();
    m_rows.add(item);
    if (m_rows.nights() == before)
        update();
    else
        changed();
}

void CNightCalendar::SetAnalyzeValues(const AnalyzeParameters &parameters, const QString &title)
{
    m_indicators.setLimits(parameters, title);
    update();
}

void CNightCalendar::CheckIndicators_byDay(const CMyOleDateTime &timeInNight, double iah, double leakFlow,
                                           double pctOverLeakLimit, double pctUse)
{
    if (dayIfSet(timeInNight))
        m_indicators.set(nightNumber(timeInNight), {iah, leakFlow, pctOverLeakLimit, pctUse});
    update();
}

bool CNightCalendar::GetStartEndDateTime(const CMyOleDateTime &night, CMyOleDateTime &start,
                                         CMyOleDateTime &end) const
{
    const auto day = dayIfSet(night);
    const auto times = day ? m_rows.startAndEnd(*day) : std::nullopt;
    std::tie(start, end) = times.value_or(std::pair<CMyOleDateTime, CMyOleDateTime>());
    return times.has_value();
}

void CNightCalendar::SelectItems(const CMyOleDateTime &first, const CMyOleDateTime &last, bool ensureVisible)
{
    const auto nights = dayRange();
    const auto from = dayIfSet(first), to = dayIfSet(last);
    if (!nights || !from || !to || *from > *to)
        return;
    DaySelection chosen;
    chosen.select(DayRange{std::max(*from, nights->first), std::min(*to, nights->last)});
    setSelection(std::move(chosen), ensureVisible);
    emit selectionChanged();
}

void CNightCalendar::OpenOn(const CMyOleDateTime &night)
{
    m_openingNight = dayIfSet(night);
    changed();
}

void CNightCalendar::EnsureVisible(const CMyOleDateTime &night)
{
    const auto day = dayIfSet(night);
    const auto layout = screenLayout();
    if (m_seenWithData && day && layout && !layout->shown().contains(*day))
        m_scrollBar->setValue(*day - dayRange()->first);
}

int CNightCalendar::pageCount(const CDoubleRect &area) const
{
    const auto layout = layoutIn(area, Medium::Paper, {});
    return layout && layout->hasRoom() ? layout->pageCount() : 1;
}

std::optional<DayRange> CNightCalendar::dayRange() const
{
    return DataAvailable() && m_data.y.days ? m_data.y.days : m_rows.nights();
}

std::optional<NightLayout> CNightCalendar::layoutIn(const CDoubleRect &area, Medium medium,
                                                    const ChartPage &page) const
{
    auto nights = dayRange();
    if (!nights || !checkedRange(m_data.x.values))
        return std::nullopt;
    if (medium == Medium::Paper) {
        const std::set<int> &days = selection().days();
        const auto first = days.lower_bound(nights->first), behind = days.upper_bound(nights->last);
        if (first != behind)
            nights = DayRange{*first, *std::prev(behind)};
    }
    return NightLayout(area, medium, m_data.y.fontSize(), *nights, page);
}

std::optional<NightLayout> CNightCalendar::screenLayout() const
{
    return layoutIn(GetDrawRect(), Medium::Screen, screenPage());
}

ChartPage CNightCalendar::screenPage() const
{
    const auto nights = dayRange();
    if (!nights)
        return {};
    if (m_topNight && nights->contains(*m_topNight))
        return {.scrolled = *m_topNight - nights->first};
    if (m_openingNight && nights->contains(*m_openingNight))
        if (const auto layout = layoutIn(GetDrawRect(), Medium::Screen, {}))
            return {.scrolled = *m_openingNight + 1 - nights->first - layout->nightsPerPage()};
    return {.scrolled = nights->count()};
}

bool CNightCalendar::drawContent(Canvas &canvas, const CDoubleRect &area, const ChartPage &page) const
{
    const auto layout = layoutIn(area, canvas.medium(), page);
    if (!layout)
        return false;
    const bool onPaper = canvas.medium() == Medium::Paper;
    CTextBox dates = m_data.y.labels;
    if (onPaper)
        dates.SetFont(m_paperDatesFont);
    drawNights(canvas, {m_data, m_rows, m_indicators, selection(), *layout, *checkedRange(m_data.x.values),
                        dates, InterfaceLanguage::current(), onPaper && page.blackAndWhite});
    return true;
}

void CNightCalendar::updateControls()
{
    DayGraph::updateControls();
    updateScrollBar();
    const QSize size = m_withdrawButton->sizeHint();
    const int left = width() - size.width() - 5;
    m_withdrawButton->setGeometry({{left, (look::bandHeight - size.height()) / 2}, size});
    m_scrollButton->setGeometry({{left, look::bandHeight + 4}, size});
}

void CNightCalendar::updateScrollBar()
{
    const auto layout = screenLayout();
    const bool scrolls = layout && layout->hasRoom() && layout->lastPosition() > 0;
    m_scrollBar->setVisible(scrolls);
    m_scrollButton->setVisible(scrolls);
    const QSignalBlocker blocker(m_scrollBar);
    m_scrollBar->setRange(0, scrolls ? layout->lastPosition() : 0);
    if (!scrolls)
        return;
    m_scrollBar->setPageStep(std::min(layout->nightsPerPage(), longestPageStep));
    m_scrollBar->setValue(layout->shown().first - dayRange()->first);
    const QRect rows = toPixels(layout->plot());
    m_scrollBar->setGeometry(width() - scrollBarWidth - 5, rows.top(), scrollBarWidth, rows.height());
}

void CNightCalendar::jumpToOtherEnd()
{
    const int position = m_scrollBar->value(), end = m_scrollBar->maximum();
    m_scrollBar->setValue(position > longestPageStep || position == end ? 0 : end);
}

std::optional<CNightCalendarItem> CNightCalendar::itemAt(const QPointF &pixel) const
{
    const auto layout = screenLayout();
    const QPointF point = toPoints(pixel);
    const auto night = layout ? layout->nightAt(point.y()) : std::nullopt;
    if (!night)
        return std::nullopt;
    for (const NightRows::Piece &piece : m_rows.pieces(*night)) {
        const double left = layout->x(piece.from);
        if (point.x() >= left && point.x() <= std::max(layout->x(piece.to), left + pointsPerPixel))
            return *piece.block;
    }
    return std::nullopt;
}

std::optional<int> CNightCalendar::nightAt(const QPointF &pixel, NightLayout::Column column) const
{
    const auto layout = screenLayout();
    const QPointF point = toPoints(pixel);
    const auto night = layout ? layout->nightAt(point.y()) : std::nullopt;
    if (!night)
        return std::nullopt;
    CDoubleRect cell = layout->cell(layout->row(*night), column);
    if (column == NightLayout::Column::Date)
        cell.left = layout->area().left;
    return point.x() >= cell.left && point.x() < cell.right ? night : std::nullopt;
}

void CNightCalendar::paintEvent(QPaintEvent *event)
{
    DayGraph::paintEvent(event);
    m_seenWithData = m_seenWithData || screenLayout().has_value();
    if (hasFocus()) {
        QPainter painter(this);
        painter.setPen(look::accent);
        painter.drawRect(rect().adjusted(0, 0, -1, -1));
    }
}

void CNightCalendar::mousePressEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton)
        return;
    if (const auto night = nightAt(event->position(), NightLayout::Column::Date)) {
        DaySelection clicked = selection();
        if (clicked.click(*night, event->modifiers())) {
            setSelection(std::move(clicked), false);
            emit selectionChanged();
        }
    } else if (const auto layout = screenLayout();
               layout && layout->hasRoom() && !allSelected() &&
               layout->allNightsCell().toRectF().contains(toPoints(event->position()))) {
        SelectAllItems();
    }
}

void CNightCalendar::mouseReleaseEvent(QMouseEvent *event)
{
    if (const auto item = itemAt(event->position()); item && event->button() == Qt::LeftButton)
        emit itemClicked(*item);
}

void CNightCalendar::mouseDoubleClickEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton)
        return;
    if (const auto item = itemAt(event->position()))
        emit itemDoubleClicked(*item);
    else if (const auto night = nightAt(event->position(), NightLayout::Column::Recording);
             night && !recordingPicture(m_data, *night).isEmpty())
        emit symbolDoubleClicked(dateOfDay(*night));
}

void CNightCalendar::mouseMoveEvent(QMouseEvent *event)
{
    if (itemAt(event->position()))
        setCursor(Qt::PointingHandCursor);
    else
        unsetCursor();
}

void CNightCalendar::wheelEvent(QWheelEvent *event)
{
    scroll(event);
}

void CNightCalendar::keyPressEvent(QKeyEvent *event)
{
    scroll(event);
}

void CNightCalendar::scroll(QInputEvent *event)
{
    if (m_scrollBar->isVisible())
        m_scrollBar->event(event);
    else
        event->ignore();
}
