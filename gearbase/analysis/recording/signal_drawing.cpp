#include "gearbase/analysis/recording/signal_drawing.h"

#include "common/controls/style/look.h"
#include "common/foundation/texts/texts.h"
#include "common/foundation/values/device_values.h"
#include "gearbase/analysis/pages/report_page.h"
#include "gearbase/data/download/device_data.h"
#include "gearbase/data/recording/channel_set.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

namespace
{

// Points
constexpr double nameWidth = 84, scaleWidth = 22, rightMargin = 6, axisHeight = 13;
constexpr double lineHeight = 9, inset = 2, eventBarHeight = 2.25, narrowest = 1.5;
constexpr double nameSize = 7.5, smallSize = 6.75;

CTextBox style(double size, const QColor &colour, HAlign align, VAlign height = VAlign::Centre)
{
    return {CKestoReportChildWnd::GetLanguageFont(), size, CColor(colour), align, height};
}

CTextBox timeStyle()
{
    return style(nameSize, look::mutedText, HAlign::Centre);
}

/// So much of the colour on white.
CColor tint(const QColor &colour, double share)
{
    const auto mixed = [&](int part) { return static_cast<std::uint8_t>(255 - share * (255 - part)); };
    return {mixed(colour.red()), mixed(colour.green()), mixed(colour.blue())};
}

void fill(Canvas &canvas, const CDoubleRect &area, const CColor &colour, Blend blend = Blend::Normal)
{
    canvas.setNoPen();
    canvas.setFill(colour);
    canvas.setBlend(blend);
    canvas.rectangle(area);
    canvas.setBlend(Blend::Normal);
}

void frame(Canvas &canvas, const CDoubleRect &area, const QColor &colour, double width = 0)
{
    canvas.setPen(CColor(colour), width);
    canvas.setFill({}, Fill::None);
    canvas.rectangle(area);
}

/// Whole or not at all, in the middle, on a ground that keeps curves out of the letters.
bool writeIfItFits(Canvas &canvas, const QString &label, const CDoubleRect &area, const CTextBox &box,
                   const CColor &ground)
{
    if (area.Width() <= smallSize)
        return false;
    const double spare = area.Width() - canvas.textSize(label, box).width();
    if (spare < 0)
        return false;
    fill(canvas, {area.left + spare / 2, area.top, area.right - spare / 2, area.bottom}, ground);
    canvas.text(label, area, box);
    return true;
}

CColor groundOf(const Event &event)
{
    return tint(QColor(event.GetEventColor()), event.IsDesaturation() ? 0.15 : 0.35);
}

SignalStretch stretchOf(const Event &event)
{
    return {event.start, event.duration};
}

/// The samples of one channel across a row. Gaps stay empty; what exceeds the row runs along its edge.
class Curve
{
public:
    Curve(const ChannelSpec &channel, const SignalRow &row, SignalStretch stretch, const CDoubleRect &area)
        : m_samples(channel.GetDataSignal()), m_measured(channel), m_area(area),
          m_first(stretch.start * channel.rate()),
          m_perPoint(stretch.duration * channel.rate() / area.Width())
    {
        const double perValue = area.Height() / (row.high - row.low);
        m_yOfZero = area.bottom - (channel.GetRealValue(0) - row.low) * perValue;
        m_yPerStep = -(channel.GetRealValue(255) - channel.GetRealValue(0)) / 255 * perValue;
    }

    void draw(Canvas &canvas, double columnWidth) const
    {
        if (m_perPoint * columnWidth > 2)
            drawColumns(canvas, columnWidth);
        else
            drawLine(canvas);
    }

private:
    double yOf(std::int32_t sample) const
    {
        return std::clamp(m_yOfZero + sample * m_yPerStep, m_area.top, m_area.bottom);
    }
    std::size_t indexAt(double x) const
    {
        const double index = m_first + (x - m_area.left) * m_perPoint;
        return static_cast<std::size_t>(std::clamp(index, 0.0, static_cast<double>(m_samples.size())));
    }

    void drawLine(Canvas &canvas) const
    {
        std::vector<QPointF> run;
        const std::size_t end = std::min(indexAt(m_area.right) + 2, m_samples.size());
        for (std::size_t i = indexAt(m_area.left); i <= end; ++i) {
            if (i < end && m_measured.contain(m_samples[i])) {
                run.emplace_back(m_area.left + (static_cast<double>(i) - m_first) / m_perPoint,
                                 yOf(m_samples[i]));
                continue;
            }
            if (run.size() > 1)
                canvas.polyline(run);
            run.clear();
        }
    }

    void drawColumns(Canvas &canvas, double width) const
    {
        std::vector<EnvelopeColumn> run;
        const auto endRun = [&] {
            if (!run.empty())
                canvas.envelope(run, width);
            run.clear();
        };
        for (double x = m_area.left; x < m_area.right; x += width) {
            std::int32_t lowest = INT32_MAX, highest = -1;
            for (std::size_t i = indexAt(x), end = indexAt(x + width); i < end; ++i)
                if (m_measured.contain(m_samples[i])) {
                    lowest = std::min(lowest, m_samples[i]);
                    highest = std::max(highest, m_samples[i]);
                }
            if (highest < 0)
                endRun();
            else
                run.push_back({x, yOf(highest), yOf(lowest)});
        }
        endRun();
    }

    const ChannelSpec::Samples &m_samples;
    const MeasuredSamples m_measured;
    const CDoubleRect m_area;
    const double m_first, m_perPoint; ///< samples
    double m_yOfZero, m_yPerStep;
};

/// Seconds between the times of an axis.
int timeStep(double secondsPerPoint)
{
    constexpr double roomOfTime = 48;
    for (const int step : {5, 10, 15, 30, 60, 120, 300, 600, 900, 1800, 3600, 2 * 3600, 6 * 3600, 12 * 3600})
        if (step >= roomOfTime * secondsPerPoint)
            return step;
    return 24 * 3600;
}

} // namespace

SignalDrawing::SignalDrawing(const CKestoBaseData &recording, SignalRows rows, SignalStretch stretch,
                             const CDoubleRect &area)
    : m_recording(recording),
      m_rows(std::move(rows)), m_stretch{stretch.start, std::max(stretch.duration, 1.0)}, m_area(area),
      m_plot(area)
{
    m_plot.DeflateRect(nameWidth + scaleWidth, 0, rightMargin, axisHeight);
    m_plot.right = std::max(m_plot.right, m_plot.left + 1);
    m_plot.bottom = std::max(m_plot.bottom, m_plot.top + 1);
    const double weight = std::transform_reduce(m_rows.begin(), m_rows.end(), 0.0, std::plus(),
                                                std::mem_fn(&SignalRow::weight));
    m_rowEdges = {m_plot.top};
    for (const SignalRow &row : m_rows)
        m_rowEdges.push_back(m_rowEdges.back() + m_plot.Height() * row.weight / weight);
}

// Places

const ChannelSpec &SignalDrawing::channelOf(std::size_t row) const
{
    return m_recording.GetChannelMgr().GetChannelList().at(m_rows[row].channel);
}

CDoubleRect SignalDrawing::rowArea(std::size_t row) const
{
    return {m_plot.left, m_rowEdges.at(row), m_plot.right, m_rowEdges.at(row + 1)};
}

double SignalDrawing::xOf(double second) const
{
    return m_plot.left + (second - m_stretch.start) / m_stretch.duration * m_plot.Width();
}

double SignalDrawing::secondAt(double x) const
{
    return m_stretch.start + std::clamp((x - m_plot.left) / m_plot.Width(), 0.0, 1.0) * m_stretch.duration;
}

std::optional<CDoubleRect> SignalDrawing::areaOf(SignalStretch part, const CDoubleRect &within) const
{
    if (part.end() <= m_stretch.start || part.start >= m_stretch.end())
        return {};
    const double left = std::max(xOf(part.start), m_plot.left),
                 right = std::min(xOf(part.end()), m_plot.right);
    return CDoubleRect(left, within.top, std::max(right, left + narrowest), within.bottom);
}

std::optional<CDoubleRect> SignalDrawing::areaOf(const Event &event) const
{
    const auto row = std::ranges::find(m_rows, event.displayChannel, &SignalRow::channel);
    if (row == m_rows.end())
        return {};
    CDoubleRect within = rowArea(static_cast<std::size_t>(row - m_rows.begin()));
    if (event.eventClass == EventClass::Snoring) // it goes on during other events of its row
        within.top = within.bottom - within.Height() / 4;
    return areaOf(stretchOf(event), within);
}

std::optional<int> SignalDrawing::channelAt(const QPointF &point) const
{
    for (std::size_t row = 0; row < m_rows.size(); ++row)
        if (rowArea(row).toRectF().contains(point))
            return m_rows[row].channel;
    return {};
}

std::optional<Event> SignalDrawing::eventAt(const QPointF &point) const
{
    std::optional<Event> found;
    for (const Event &event : m_recording.GetAllEvents())
        if (const auto area = areaOf(event);
            area && area->toRectF().contains(point) && (!found || event.duration < found->duration))
            found = event;
    return found;
}

std::optional<int> SignalDrawing::zoneAt(const QPointF &point) const
{
    for (int index = 0; const Event &zone : m_recording.zones()) {
        if (const auto area = areaOf(stretchOf(zone), m_plot);
            zone.valid && area && area->toRectF().contains(point))
            return index;
        ++index;
    }
    return {};
}

// Drawing

void SignalDrawing::draw(Canvas &canvas, const CColor &background, double columnWidth) const
{
    canvas.save();
    fill(canvas, m_plot, background);
    drawTimeAxis(canvas);
    for (std::size_t row = 0; row < m_rows.size(); ++row)
        drawLegend(canvas, row);
    canvas.save();
    canvas.clip(m_plot);
    drawEvents(canvas);
    for (std::size_t row = 0; row < m_rows.size(); ++row) {
        const ChannelSpec &channel = channelOf(row);
        CDoubleRect area = rowArea(row);
        const double air = std::min(inset + 1, area.Height() / 8);
        area.DeflateRect(0, air, 0, air);
        if (channel.IsCH_POS()) {
            drawPositions(canvas, row);
        } else if (!channel.IsCH_DevEvt()) { // its marks are shown as events
            canvas.setPen(m_rows[row].colour, canvas.medium() == Medium::Paper ? 0.4 : pointsPerPixel);
            Curve(channel, m_rows[row], m_stretch, area).draw(canvas, columnWidth);
        }
    }
    drawZones(canvas);
    drawEventLabels(canvas);
    canvas.restore();
    frame(canvas, m_plot, look::border);
    canvas.restore();
}

std::vector<SignalDrawing::TimeLabel> SignalDrawing::timeLabels(Canvas &canvas) const
{
    const CMyOleDateTime start = m_recording.GetStartRecordTime();
    const auto clock = start.fields();
    const int step = timeStep(m_stretch.duration / m_plot.Width());
    const int sinceMidnight = clock.hour * 3600 + clock.minute * 60 + clock.second;
    const QString pattern = step < 60 ? text(Txt::TimePattern) : step < 6 * 3600 ? "%H:%M" : "%d/%m %H:%M";
    std::vector<TimeLabel> labels;
    for (double second = std::ceil((sinceMidnight + m_stretch.start) / step) * step - sinceMidnight;
         second <= m_stretch.end(); second += step) {
        const double x = xOf(second);
        const QString time = (start + CMyOleDateTimeSpan::fromSeconds(second)).Format(pattern);
        const double half = canvas.textSize(time, timeStyle()).width() / 2 + 1;
        labels.push_back({time, {x - half, m_plot.bottom + inset, x + half, m_area.bottom}});
    }
    return labels;
}

void SignalDrawing::drawTimeAxis(Canvas &canvas) const
{
    std::vector<QLineF> lines;
    for (const auto &[time, area] : timeLabels(canvas)) {
        const double x = std::midpoint(area.left, area.right);
        lines.emplace_back(x, m_plot.top, x, area.top);
        if (area.right <= m_area.right)
            canvas.text(time, area, timeStyle());
    }
    canvas.setPen(CColor(look::window));
    canvas.lines(lines);
}

/// Name, unit, scale, and the line below the row.
void SignalDrawing::drawLegend(Canvas &canvas, std::size_t row) const
{
    const ChannelSpec &channel = channelOf(row);
    const CDoubleRect area = rowArea(row);
    canvas.setPen(CColor(look::softBorder));
    canvas.lines({{m_area.left, area.bottom, area.right, area.bottom}});

    const bool hasScale = channel.DisplayMinMax() && area.Height() >= 1.6 * lineHeight;
    const bool hasUnitBelow = !channel.GetUnit().isEmpty() && area.Height() >= 1.8 * lineHeight;
    const double left = m_area.left + 2 * inset, right = area.left - (hasScale ? scaleWidth : inset);
    const double top = (area.top + area.bottom - (hasUnitBelow ? 2 : 1) * lineHeight) / 2;
    canvas.text(hasUnitBelow ? channel.GetDisplayName() : channel.GetDisplayNameAndUnit(),
                {left, top, right, top + lineHeight}, style(nameSize, look::text, HAlign::Left));
    if (hasUnitBelow)
        canvas.text(channel.GetUnit(), {left, top + lineHeight, right, top + 2 * lineHeight - 1},
                    style(smallSize, look::mutedText, HAlign::Left));
    if (!hasScale)
        return;
    const CDoubleRect scale(right, area.top + 0.5, area.left - inset, area.bottom);
    canvas.text(channel.GetFmtValue(CDM::Round(m_rows[row].high)).trimmed(), scale,
                style(smallSize, look::mutedText, HAlign::Right, VAlign::Top));
    canvas.text(channel.GetFmtValue(CDM::Round(m_rows[row].low)).trimmed(), scale,
                style(smallSize, look::mutedText, HAlign::Right, VAlign::Bottom));
}

void SignalDrawing::drawEvents(Canvas &canvas) const
{
    for (const Event &event : m_recording.GetAllEvents())
        if (auto area = areaOf(event)) {
            fill(canvas, *area, groundOf(event));
            area->bottom = area->top + eventBarHeight;
            fill(canvas, *area, CColor(QColor(event.GetEventColor())));
        }
}

void SignalDrawing::drawEventLabels(Canvas &canvas) const
{
    const CTextBox box = style(smallSize, look::text, HAlign::Centre);
    for (const Event &event : m_recording.GetAllEvents()) {
        auto area = areaOf(event);
        if (!area || area->Height() < lineHeight + eventBarHeight)
            continue;
        // A falling saturation leaves its room below.
        area->top = event.IsDesaturation() ? area->bottom - lineHeight : area->top + eventBarHeight;
        area->bottom = area->top + lineHeight;
        const QString length =
            formatText(QStringLiteral("  %.0f %s"), event.duration, text(Txt::SecondsUnit));
        if (!writeIfItFits(canvas, event.label + length, *area, box, groundOf(event)))
            writeIfItFits(canvas, event.label, *area, box, groundOf(event));
    }
}

/// A band with its name for each time in one position.
void SignalDrawing::drawPositions(Canvas &canvas, std::size_t row) const
{
    constexpr int perCode = 32;
    constexpr std::array colours{look::border, look::caution,   look::accent, look::good,
                                 look::bad,    look::mutedText, look::border, look::border};
    const ChannelSpec &channel = channelOf(row);
    const ChannelSpec::Samples &samples = channel.GetDataSignal();
    const double rate = channel.rate();
    const auto end = std::min(samples.size(), static_cast<std::size_t>(std::ceil(m_stretch.end() * rate)));
    for (auto i = static_cast<std::size_t>(m_stretch.start * rate); i < end;) {
        const std::size_t first = i;
        while (i < end && samples[i] == samples[first])
            ++i;
        const auto area =
            areaOf({static_cast<double>(first) / rate, static_cast<double>(i - first) / rate}, rowArea(row));
        if (!area || !MeasuredSamples(channel).contain(samples[first]))
            continue;
        const CColor ground = tint(colours[samples[first] / perCode % colours.size()], 0.22);
        fill(canvas, *area, ground);
        CTextBox box = style(nameSize, look::text, HAlign::Centre);
        box.SetFontColor(m_rows[row].colour);
        writeIfItFits(canvas, channel.GetFmtValue(samples[first]), *area, box, ground);
    }
}

void SignalDrawing::drawZones(Canvas &canvas) const
{
    canvas.setPen(CColor(look::disabledText));
    canvas.setFill(CColor(look::disabledText), Fill::HatchedUp);
    for (const Event &zone : m_recording.zones())
        if (const auto area = areaOf(stretchOf(zone), m_plot); area && zone.valid)
            canvas.rectangle(*area);
}

void SignalDrawing::drawValuesAt(Canvas &canvas, double second) const
{
    const double x = xOf(second);
    canvas.setPen(CColor(look::accent));
    canvas.lines({{x, m_plot.top, x, m_plot.bottom}});
    const CTextBox box = style(nameSize, look::textOnAccent, HAlign::Centre);
    const auto tagArea = [&](const QString &value, double middle) {
        const double width = canvas.textSize(value, box).width() + 3 * inset, half = lineHeight / 2 + 0.75;
        const double left = x + inset + width < m_plot.right ? x + inset : x - inset - width;
        return CDoubleRect(left, middle - half, left + width, middle + half);
    };
    const auto drawTag = [&](const QString &value, const CDoubleRect &area) {
        canvas.setNoPen();
        canvas.setFill(CColor(look::accent));
        canvas.rectangle(area, inset);
        canvas.text(value, area, box);
    };
    for (std::size_t row = 0; row < m_rows.size(); ++row)
        if (const QString value = signalValueAt(channelOf(row), second); !value.isEmpty())
            drawTag(value, tagArea(value, std::midpoint(m_rowEdges[row], m_rowEdges[row + 1])));

    const QString time = (m_recording.GetStartRecordTime() + CMyOleDateTimeSpan::fromSeconds(second))
                             .Format(text(Txt::TimePattern));
    const CDoubleRect area = tagArea(time, m_plot.bottom + axisHeight / 2 + 0.5);
    for (const TimeLabel &label : timeLabels(canvas))
        if (label.area.toRectF().intersects(area.toRectF()))
            fill(canvas, label.area, CColor(look::panel));
    drawTag(time, area);
}

void SignalDrawing::drawMark(Canvas &canvas, SignalStretch part) const
{
    if (const auto area = areaOf(part, m_plot)) {
        fill(canvas, *area, tint(look::accent, 0.18), Blend::Multiply);
        frame(canvas, *area, look::accent);
    }
}

void SignalDrawing::drawSelected(Canvas &canvas, const Event &event) const
{
    if (const auto area = areaOf(event))
        frame(canvas, *area, look::text, 1.5);
}
