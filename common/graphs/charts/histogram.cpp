#include "common/graphs/charts/histogram.h"

#include "common/graphs/charts/chart_layout.h"

#include <algorithm>
#include <cmath>

namespace
{

using Series = Histo::Series;

constexpr double pixel = pointsPerPixel;
constexpr double labelGap = 3 * pixel;
constexpr double tickShare = 0.02;
constexpr double smallestValueFont = 6;

/// What a series takes of each class, and where its axis stands.
enum class Side { Whole, Left, Right };

std::optional<int> capFrom(int cap)
{
    return cap == -1 ? std::nullopt : std::optional(cap);
}

Series withoutCap(Series series)
{
    series.cap.reset();
    return series;
}

QString number(const Series &series, int value)
{
    return series.factor ? valueLabel("%.1f", value * *series.factor) : QString::number(value);
}

QString valueText(const Series &series, int value)
{
    if (series.cap && !series.factor && value > *series.cap)
        return '>' + QString::number(*series.cap);
    return number(series, value);
}

/// The graduations between the two ends.
std::vector<int> innerMarks(HistoAxis axis)
{
    std::vector<int> marks;
    for (const double value : graduations(axis.min, axis.max, axis.step)) {
        if (value > axis.min && value < axis.max)
            marks.push_back(static_cast<int>(value));
    }
    return marks;
}

/// Labels stand at the multiples of as many steps as one of them needs.
bool isLabelled(int value, HistoAxis axis, const Scale &scale, double labelSize)
{
    const double steps = std::floor(labelSize / std::abs(axis.step * scale.factor)) + 1;
    return std::fmod(value, axis.step * steps) == 0;
}

bool canDraw(const CDoubleRect &area, HistoAxis x, HistoAxis y)
{
    const double size = area.Width() * area.Height();
    return std::isfinite(size) && size > 0 && x.min != x.max && y.min != y.max;
}

/// One drawing of a histogram. A label that would run into a bar or an earlier label is left out.
class HistoPainter
{
public:
    HistoPainter(Canvas &canvas, const CDoubleRect &area, const HistoStyle &style, HistoAxis x)
        : m_canvas(canvas), m_plot(area.toRectF()), m_style(style), m_xAxis(x),
          m_x(Scale::between(x.min, x.max, m_plot.left, m_plot.right))
    {
        m_canvas.save();
    }
    ~HistoPainter() { m_canvas.restore(); }
    HistoPainter(const HistoPainter &) = delete;
    HistoPainter &operator=(const HistoPainter &) = delete;

    void bars(const Series &series, Side side = Side::Whole);
    void hatching(HistoAxis y, const std::vector<HistoBar> &bars);
    /// The line with its ticks, and the values above the bars of that axis.
    void yAxis(const Series &series, Side side = Side::Whole);
    void xAxis();
    void xNumbers();
    void endTexts(const QString &left, const QString &right);
    void barTexts(const std::vector<HistoBar> &bars, const QStringList &texts);

private:
    Scale yScale(HistoAxis y) const { return Scale::between(y.min, y.max, m_plot.bottom, m_plot.top); }
    double tick() const { return m_plot.Height() * tickShare; }
    double halfClass() const { return m_style.classWidth * m_x.factor / 2; }
    double penWidth() const { return std::max(m_style.penWidth, 1) * pixel; }
    QString xNumber(int value) const { return QString::number(value / std::max(m_style.xDivisor, 1)); }
    CDoubleRect place(const HistoBar &bar, HistoAxis y, Side side) const;
    void values(const Series &series, Side side);
    void underAxis(const QString &text, double centre, double gap = pixel / 2);
    /// Nothing where another text stands within `gap` at either side.
    void write(const QString &text, const QRectF &room, CTextBox font, double gap = pixel / 2);
    bool isFree(const QRectF &area) const;

    Canvas &m_canvas;
    const CDoubleRect m_plot;
    const HistoStyle &m_style;
    const HistoAxis m_xAxis;
    const Scale m_x;
    std::vector<QRectF> m_bars, m_labels;
};

CDoubleRect HistoPainter::place(const HistoBar &bar, HistoAxis axis, Side side) const
{
    const auto y = [&](int value) { return std::clamp(yScale(axis)(value), m_plot.top, m_plot.bottom); };
    const double left = m_x(bar.left), right = m_x(bar.right), middle = (left + right) / 2;
    return {side == Side::Right ? middle : left, y(bar.value), side == Side::Left ? middle : right,
            y(bar.base)};
}

void HistoPainter::bars(const Series &series, Side side)
{
    for (const HistoBar &bar : series.bars) {
        const CDoubleRect whole = place(bar, series.axis, Side::Whole), own = place(bar, series.axis, side);
        // A black edge would leave nothing of a narrow bar's colour.
        const bool narrow = std::round(whole.Width() / pixel) < 2 && !series.factor;
        m_canvas.setPen(narrow ? CColor(bar.color) : CColor(BASIC_COLOR::Black), penWidth());
        m_canvas.setFill(CColor(bar.color));
        m_canvas.rectangle(own);
        m_bars.push_back(own.toRectF());
        if (side != Side::Right)
            m_canvas.lines({{whole.left, whole.bottom, whole.left, whole.bottom - tick()},
                            {whole.right, whole.bottom, whole.right, whole.bottom - tick()}});
    }
}

void HistoPainter::hatching(HistoAxis y, const std::vector<HistoBar> &bars)
{
    m_canvas.setPen(BASIC_COLOR::Black, penWidth());
    m_canvas.setFill(BASIC_COLOR::Black, Fill::HatchedUp);
    for (const HistoBar &bar : bars)
        m_canvas.rectangle(place(bar, y, Side::Whole));
}

void HistoPainter::values(const Series &series, Side side)
{
    if (m_style.penWidth == 0)
        return;
    // The highest bars choose first, and all values of a series share a size that fits the widest.
    std::vector<HistoBar> bars = series.bars;
    std::erase_if(bars, [](const HistoBar &bar) { return bar.value == 0; });
    std::ranges::stable_sort(bars, std::greater(), &HistoBar::value);
    if (bars.empty())
        return;
    double room = 0;
    for (const HistoBar &bar : bars)
        room = std::max(room, place(bar, series.axis, side).Width());
    CTextBox font = m_style.font;
    while (font.GetFontSize() - 1 >= smallestValueFont &&
           m_canvas.textSize(valueText(series, bars.front().value), font).width() > room)
        font.SetFontSize(font.GetFontSize() - 1);

    for (const HistoBar &bar : bars) {
        const QString text = valueText(series, bar.value);
        const QSizeF size = m_canvas.textSize(text, font);
        const QRectF own = place(bar, series.axis, side).toRectF();
        const QRectF label({own.center().x() - size.width() / 2, own.top() - size.height()}, size);
        const QRectF ink = label.adjusted(pixel, pixel, -pixel, -2 * pixel);
        if (std::ranges::none_of(m_bars, [&](const QRectF &other) { return other.intersects(ink); }))
            write(text, label, font);
    }
}

void HistoPainter::yAxis(const Series &series, Side side)
{
    const bool right = side == Side::Right;
    const double x = right ? m_plot.right : m_plot.left, inwards = right ? -1 : 1;
    const double barWidth =
        m_plot.Width() / static_cast<double>(std::max<std::size_t>(series.bars.size(), 1));
    const double tickLength = std::min(m_plot.Width() * tickShare, barWidth * 0.3);
    const Scale y = yScale(series.axis);
    const double height = m_canvas.textSize(number(series, series.axis.max), m_style.font).height();

    std::vector<double> ticks;
    for (const int value : innerMarks(series.axis)) {
        if (!isLabelled(value, series.axis, y, height))
            continue;
        ticks.push_back(y(value));
        const QString text = number(series, value);
        const double width = m_canvas.textSize(text, m_style.font).width();
        write(text, {right ? x + labelGap : x - labelGap - width, y(value) - height / 2, width, height},
              m_style.font);
    }
    values(series, side);

    std::vector<QLineF> lines{{x, m_plot.top, x, m_plot.bottom}};
    for (const double tick : ticks) {
        // It gives way to the value above a bar beside the axis.
        const QRectF inner(std::min(x, x + inwards * tickLength), tick - pixel / 2, tickLength, pixel);
        lines.emplace_back(x - inwards * pixel, tick, isFree(inner) ? x + inwards * tickLength : x, tick);
    }
    m_canvas.setPen(BASIC_COLOR::Black, pixel);
    m_canvas.lines(lines);
}

void HistoPainter::xAxis()
{
    std::vector<QLineF> lines{{m_plot.left, m_plot.bottom, m_plot.right, m_plot.bottom},
                              {m_plot.right, m_plot.bottom, m_plot.right, m_plot.bottom - tick()}};
    for (const int value : innerMarks(m_xAxis))
        lines.emplace_back(m_x(value), m_plot.bottom + pixel, m_x(value), m_plot.bottom - tick());
    m_canvas.setPen(BASIC_COLOR::Black, pixel);
    m_canvas.lines(lines);
}

void HistoPainter::xNumbers()
{
    const double width = m_canvas.textSize(xNumber(m_xAxis.max), m_style.font).width() + labelGap;
    for (const int value : innerMarks(m_xAxis)) {
        if (isLabelled(value, m_xAxis, m_x, width))
            underAxis(xNumber(value), m_x(value) + halfClass());
    }
}

void HistoPainter::endTexts(const QString &left, const QString &right)
{
    const auto startAt = [this](const QString &text, double x) {
        underAxis(text, x + halfClass() + m_canvas.textSize(text, m_style.font).width() / 2, 5 * pixel);
    };
    startAt(left, m_x(static_cast<double>(m_xAxis.min) - m_xAxis.step));
    startAt(right, m_plot.right - 4 * pixel);
}

/// The last text takes its place first: it says what the classes end with.
void HistoPainter::barTexts(const std::vector<HistoBar> &bars, const QStringList &texts)
{
    const auto count = std::min(static_cast<std::size_t>(texts.size()), bars.size());
    for (std::size_t done = 0; done < count; ++done) {
        const std::size_t i = (done + count - 1) % count;
        underAxis(texts[static_cast<qsizetype>(i)], (m_x(bars[i].left) + m_x(bars[i].right)) / 2);
    }
}

void HistoPainter::underAxis(const QString &text, double centre, double gap)
{
    const QSizeF size = m_canvas.textSize(text, m_style.font);
    write(text, {{centre - size.width() / 2, m_plot.bottom + 2 * pixel}, size}, m_style.font, gap);
}

bool HistoPainter::isFree(const QRectF &area) const
{
    return std::ranges::none_of(m_labels, [&](const QRectF &label) { return label.intersects(area); });
}

void HistoPainter::write(const QString &text, const QRectF &room, CTextBox font, double gap)
{
    const QRectF ink = room.adjusted(-gap, pixel, gap, -pixel);
    if (text.isEmpty() || !isFree(ink))
        return;
    m_labels.push_back(ink);
    font.SetHAlign(HAlign::Centre);
    font.SetVAlign(VAlign::Top);
    m_canvas.text(text, CDoubleRect(room), font, Fit::Overflow);
}

} // namespace

Histo::Histo(HistoAxis x, HistoAxis y, std::vector<HistoBar> bars, std::vector<HistoBar> hatched)
    : m_x(x), m_series{y, std::move(bars), {}, {}}, m_hatched(std::move(hatched))
{
}

void Histo::SetYMaxValueDisplay(int cap)
{
    m_series.cap = capFrom(cap);
}

void Histo::Display(Canvas &canvas, const CDoubleRect &area, const HistoStyle &style) const
{
    if (!canDraw(area, m_x, m_series.axis))
        return;
    HistoPainter painter(canvas, area, style, m_x);
    painter.bars(m_series);
    painter.hatching(m_series.axis, m_hatched);
    painter.xAxis();
    painter.xNumbers();
    painter.yAxis(m_series);
}

void Histo::Display(Canvas &canvas, const CDoubleRect &area, const HistoStyle &style, const QString &left,
                    const QString &right) const
{
    if (!canDraw(area, m_x, m_series.axis))
        return;
    HistoPainter painter(canvas, area, style, m_x);
    painter.bars(m_series);
    painter.xAxis();
    painter.endTexts(left, right);
    painter.xNumbers();
    painter.yAxis(withoutCap(m_series));
}

void Histo::Display(Canvas &canvas, const CDoubleRect &area, const HistoStyle &style,
                    const QStringList &labels) const
{
    if (!canDraw(area, m_x, m_series.axis))
        return;
    HistoPainter painter(canvas, area, style, m_x);
    painter.bars(m_series);
    painter.xAxis();
    painter.barTexts(m_series.bars, labels);
    painter.yAxis(withoutCap(m_series));
}

void Histov2::SetSecondYAxis(HistoAxis axis, std::vector<HistoBar> bars)
{
    m_second.axis = axis;
    m_second.bars = std::move(bars);
}

void Histov2::SetYMaxValueDisplay2(int cap)
{
    m_second.cap = capFrom(cap);
}

void Histov2::DisplayDoubleYAxis(Canvas &canvas, const CDoubleRect &area, const HistoStyle &style) const
{
    if (!canDraw(area, m_x, m_series.axis) || !canDraw(area, m_x, m_second.axis))
        return;
    HistoPainter painter(canvas, area, style, m_x);
    painter.bars(m_series, Side::Left);
    painter.bars(m_second, Side::Right);
    painter.hatching(m_series.axis, m_hatched);
    painter.xAxis();
    painter.xNumbers();
    painter.yAxis(m_series, Side::Left);
    painter.yAxis(m_second, Side::Right);
}

NewHisto::NewHisto(int xExponent, int yExponent, HistoAxis x, HistoAxis y, std::vector<HistoBar> bars)
    : Histo(x, y, std::move(bars))
{
    if (xExponent != 0 || yExponent != 0)
        m_series.factor = std::pow(10.0, yExponent);
}
