#include "common/graphs/calendars/day_axis.h"

#include "common/foundation/patient/oximetry_index.h"
#include "common/graphs/charts/axis_drawing.h"
#include "common/graphs/charts/chart_frame.h"

#include <algorithm>

namespace
{

constexpr double paperPen = 0.25, labelDrop = 3;
const QSizeF screenArrow(3, 4), paperArrow(5, 4);

/// Draws the axis of days of one view or page.
class DayAxis
{
public:
    DayAxis(Canvas &canvas, const ChartData &data, const DayStyle &style, const DayLayout &layout)
        : m_canvas(canvas), m_data(data), m_style(style), m_layout(layout), m_shown(layout.shown()),
          m_y(layout.plot.bottom), m_isProfile(style.kind == DayChartKind::Profile)
    {
    }

    void draw() const
    {
        std::vector<int> weeks = weekStarts();
        if (m_layout.onScreen()) {
            const std::vector<int> labelled = labelWeeksOnScreen(weeks);
            if (m_layout.squeezed())
                std::erase_if(weeks, [&](int day) { return std::ranges::count(labelled, day) == 0; });
            if (!m_isProfile)
                drawSymbolsOnScreen();
        } else if (m_isProfile) {
            labelWeeksOnPaper(weeks);
        } else {
            labelDaysOnPaper();
        }
        drawLines(weeks);
    }

private:
    std::vector<int> weekStarts() const
    {
        const bool counted = m_style.dayNumbers && !m_layout.onScreen();
        int day = m_shown.first;
        while (counted ? (day - m_layout.period.first) % 7 != 0 : !isMonday(day))
            ++day;
        std::vector<int> starts;
        for (; day <= m_shown.last; day += 7)
            starts.push_back(day);
        return starts;
    }

    QString label(int day) const
    {
        return m_style.dayNumbers ? QString::number(day - m_layout.period.first + 1)
                                  : dayLabel(day, m_style.language);
    }

    /// Those of the days whose labels, `width` wide from their slot on, neither touch nor pass `right`.
    /// An axis is never left without a date: the first day then has one.
    std::vector<int> withRoom(const std::vector<int> &days, double width, double right) const
    {
        std::vector<int> kept;
        for (const int day : days) {
            const double left = m_layout.slotLeft(day);
            if (left + width < right && (kept.empty() || left >= m_layout.slotLeft(kept.back()) + width))
                kept.push_back(day);
        }
        return kept.empty() ? std::vector{m_shown.first} : kept;
    }

    std::vector<int> labelWeeksOnScreen(const std::vector<int> &weeks) const
    {
        const QSizeF size = m_canvas.textSize("Aaa 99/99/9999 (Lu)", m_data.y.labels);
        const double indent = m_layout.slotWidth() / 4;
        const std::vector<int> days = withRoom(weeks, size.width(), m_layout.slotsRight() - indent);
        for (const int day : days)
            write(label(day), m_layout.slotLeft(day) + indent, size, m_data.y.labels);
        return days;
    }

    void labelWeeksOnPaper(const std::vector<int> &weeks) const
    {
        constexpr double indent = 3;
        CTextBox box = m_data.x.labels;
        box.SetFontStyle(TXT_FONT_STYLE::Bold);
        const QSizeF size = m_canvas.textSize(dayLabel(m_shown.first, m_style.language), box) + QSizeF(5, 0);
        for (const int day : withRoom(weeks, size.width(), m_layout.area.right - indent))
            write(dayLabel(day, m_style.language), m_layout.slotLeft(day) + indent, size, box);
    }

    void write(const QString &text, double left, const QSizeF &size, const CTextBox &box) const
    {
        // The last label of a printed profile may run on under the caption.
        const double top = m_y + labelDrop + (m_isProfile && !m_layout.onScreen() ? 2 : 0);
        m_canvas.text(text, CDoubleRect(QRectF(QPointF(left, top), size)), box, Fit::Overflow);
    }

    /// Dates read downwards, in narrow slots in smaller letters; where even those touch, some are left out.
    void labelDaysOnPaper() const
    {
        constexpr double smallestLetters = 6;
        const double slot = m_layout.slotWidth();
        CTextBox box = m_data.y.labels;
        box.SetHAlign(HAlign::Centre);
        if (!m_style.dayNumbers) {
            box.SetOrientation(TXT_ORIENTATION::Degrees270);
            box.SetFontSize(std::min(box.GetFontSize(), std::max(smallestLetters, std::floor(slot))));
        }
        const double breadth =
            m_style.dayNumbers ? m_canvas.textSize(label(m_shown.last), box).width() + 2 : box.GetFontSize();
        const int stride = static_cast<int>(std::min(std::ceil(breadth / slot), 1e6));
        double longest = 0;
        for (int day = m_shown.first; day <= m_shown.last; day += stride) {
            const QSizeF size = m_canvas.textSize(label(day), box);
            const double length = m_style.dayNumbers ? size.height() : size.width();
            write(label(day), m_layout.x(day) - breadth / 2, {breadth, length}, box);
            longest = std::max(longest, length);
        }
        for (const int day : settingChanges())
            drawSettingsChangedSymbol(m_canvas, symbolArea(day, m_y + labelDrop + longest + 3));
    }

    std::vector<int> settingChanges() const
    {
        const std::set<int> &days = m_data.settingChangeDays;
        return {days.lower_bound(m_shown.first), days.upper_bound(m_shown.last)};
    }

    double symbolWidth() const { return std::clamp(m_layout.slotWidth(), 5.0, daySymbolSize.width()); }

    CDoubleRect symbolArea(int day, double top) const
    {
        const double half = symbolWidth() / 2;
        return {m_layout.x(day) - half, top, m_layout.x(day) + half, top + daySymbolSize.height()};
    }

    void drawSymbolsOnScreen() const
    {
        const double underLabels = m_y + labelDrop + m_canvas.textSize("0", m_data.y.labels).height();
        const bool under = m_style.settingsSymbols == SettingsSymbols::UnderLabels;
        if (m_style.settingsSymbols != SettingsSymbols::None) {
            for (const int day : settingChanges())
                drawSettingsChangedSymbol(m_canvas,
                                          symbolArea(day, under ? underLabels : m_layout.plot.top - 5));
        }

        // A symbol that is wider than its slot covers those of the next days.
        const double covered = std::round(symbolWidth() / m_layout.slotWidth()) - 1;
        std::optional<int> previous;
        const auto &nights = m_data.oximetryNights;
        const auto end = nights.upper_bound(m_shown.last);
        for (auto night = nights.lower_bound(m_shown.first); night != end; ++night) {
            const auto &[day, status] = *night;
            if (previous && day <= *previous + covered)
                continue;
            const bool second = under && m_data.settingChangeDays.contains(day);
            m_canvas.symbol(CSLDataOxyIndex::Get_SPO2_CORDIX_status_resID(status, {}),
                            symbolArea(day, underLabels + (second ? daySymbolSize.height() + 1 : 0)));
            previous = day;
        }
    }

    void drawLines(const std::vector<int> &weeks) const
    {
        const bool screen = m_layout.onScreen();
        const double top = m_layout.plot.top - dayAxisOvershoot(m_layout.medium), tick = screen ? 1 : 0.5;
        std::vector<QLineF> across;
        for (const int day : weeks) {
            if (day > m_shown.first)
                across.emplace_back(m_layout.slotLeft(day), top, m_layout.slotLeft(day), m_y);
        }
        drawGridLines(m_canvas, across, paperPen);

        const double end = screen ? m_layout.plot.right + 10 : m_layout.slotLeft(m_shown.last + 1) + 15;
        std::vector<QLineF> lines{{m_layout.slotLeft(m_shown.first), m_y, end, m_y}};
        const auto addTick = [&](int day) {
            lines.emplace_back(m_layout.slotLeft(day), m_y - tick, m_layout.slotLeft(day), m_y + tick);
        };
        if (screen ? m_layout.squeezed() : m_layout.slotWidth() < 1) {
            std::ranges::for_each(weeks, addTick);
        } else {
            for (int day = m_shown.first + 1; day <= m_shown.last; ++day)
                addTick(day);
        }
        m_canvas.save();
        useAxisInk(m_canvas, paperPen);
        m_canvas.lines(lines);
        drawArrowToRight(m_canvas, {end, m_y}, screen ? screenArrow : paperArrow);
        m_canvas.restore();
        drawCaptionBesideAxis(m_canvas, m_data, m_layout, end + 3,
                              screen ? m_data.title.box.GetFontStyle() : TXT_FONT_STYLE::Bold);
    }

    Canvas &m_canvas;
    const ChartData &m_data;
    const DayStyle &m_style;
    const DayLayout &m_layout;
    const DayRange m_shown;
    const double m_y;
    const bool m_isProfile;
};

/// A printed profile shows every fifth or second value, by the height of its axis, but never the lowest
/// alone.
int profileStride(const ChartData &data, const DayLayout &layout)
{
    const ValueRange &range = layout.ranges.y;
    for (const int stride : {5, 2}) {
        if (layout.plot.Height() / data.y.fontSize() >= stride &&
            stride * range.step <= range.max - range.min)
            return stride;
    }
    return 1;
}

} // namespace

void drawDayAxes(Canvas &canvas, const ChartData &data, const DayStyle &style, const DayLayout &layout)
{
    if (data.x.drawn)
        DayAxis(canvas, data, style, layout).draw();
    if (!data.y.drawn)
        return;
    ValueAxis axis;
    axis.x = layout.slotLeft(layout.shown().first);
    axis.overshoot = dayAxisOvershoot(layout.medium);
    axis.arrow = layout.onScreen() ? screenArrow : paperArrow;
    if (!layout.onScreen()) {
        axis.linesTo = layout.slotLeft(layout.shown().last + 1);
        axis.stride = style.kind == DayChartKind::Profile ? profileStride(data, layout) : 1;
    }
    drawValueAxis(canvas, data, layout, axis);
}

void drawDaySelection(Canvas &canvas, const ChartData &data, const DayStyle &style, const DayLayout &layout,
                      const std::set<int> &selected)
{
    const double underLabels = style.kind == DayChartKind::Profile ? 5 : 33;
    const double bottom = layout.plot.bottom + canvas.textSize("0", data.y.labels).height() + underLabels;
    canvas.save();
    canvas.setNoPen();
    canvas.setFill(BASIC_COLOR::PaleBlueGrey);
    canvas.setBlend(Blend::Multiply);
    const auto end = selected.upper_bound(layout.shown().last);
    for (auto day = selected.lower_bound(layout.shown().first); day != end;) {
        const int first = *day;
        int behind = first;
        for (; day != end && *day == behind; ++day)
            ++behind;
        const double left = layout.slotLeft(first);
        canvas.rectangle({left, layout.plot.top - 5, std::max(layout.slotLeft(behind), left + 1),
                          std::min(bottom, layout.area.bottom - 1)});
    }
    canvas.restore();
}
