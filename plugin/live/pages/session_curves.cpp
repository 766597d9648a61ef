#include "plugin/live/pages/session_curves.h"

#include "common/foundation/texts/texts.h"
#include "common/graphs/canvas/display_coef.h"
#include "plugin/device/sessions/device_session.h"

#include <algorithm>
#include <functional>

using namespace session_look;

CTextBox session_look::font(const CColor &colour, HAlign align)
{
    return {"Arial", 9, colour, align, VAlign::Centre};
}

CTextBox session_look::numbersFont()
{
    CTextBox numbers = font();
    numbers.SetFontSize(7.5);
    return numbers;
}

namespace
{

const CColor frameGrey(192, 192, 192), gridGrey(226, 230, 233), markGrey(128, 128, 128), magenta(255, 0, 255),
    green(0, 230, 0);

constexpr double legendWidth = 132 * pixel, numbersWidth = 36 * pixel;
constexpr double stripHeight = 16 * pixel, panelGap = 2 * pixel;
constexpr double highestLeak = 153, leakUnit = 0.6; // l/min
constexpr int settingsChanged = 0x80, countBits = 0x7F;

namespace automatic
{
enum Row : unsigned { Pressure, Leak, Events, Runs, Snores, UpperAirway, LimitLeak };
}

namespace bilevel
{
enum Row : unsigned { Rate, Spontaneous, Leak, Events, Marks, Volume = 7 };
constexpr int noBreath = 0x40, maskOff = 0x20;
} // namespace bilevel

struct Legend {
    QString text;
    CColor colour;
};

/// A strip or a panel: the minutes from left to right, the values from 0 to `highest`.
class Panel
{
public:
    Panel(Canvas &canvas, const DeviceSession &session, const CDoubleRect &area, double highest = 255)
        : m_canvas(canvas), m_session(session), m_area(area), m_highest(highest),
          m_scale({area.left + pixel, area.top + pixel, area.right - 2 * pixel, area.bottom - pixel}, 0,
                  session.Get1mnBlocNumber(), 0, highest)
    {
    }

    const CDoubleRect &area() const { return m_area; }
    double x(unsigned minute) const { return m_scale.x(minute); }

    void frame() const
    {
        m_canvas.setPen(frameGrey, pixel);
        m_canvas.setFill(frameGrey, Fill::None);
        m_canvas.rectangle(m_area);
    }

    /// Lines at the multiples of `step` for which a number has room; numbers are divided by `unit`.
    void axis(int step, int unit = 1) const
    {
        const double stepHeight = m_scale.y(0) - m_scale.y(step);
        if (stepHeight <= 0)
            return;
        step *= 1 + static_cast<int>(std::min(lineHeight / stepHeight, m_highest));
        for (int value = 0; value <= m_highest; value += step) {
            const double y = m_scale.y(value), right = m_area.right;
            m_canvas.setPen(gridGrey, pixel);
            m_canvas.lines({{m_area.left, y, right, y}});
            m_canvas.setPen(ink, pixel);
            m_canvas.lines({{right - 3 * pixel, y, right + 3 * pixel, y}});
            // Kept beside its own panel, clear of the numbers of the next.
            const double top = std::min(std::max(y - lineHeight / 2, m_area.top - 2 * pixel),
                                        m_area.bottom - lineHeight + 2 * pixel);
            m_canvas.text(QString::number(value / unit),
                          {right + 6 * pixel, top, right + numbersWidth, top + lineHeight}, numbersFont());
        }
    }

    void curve(unsigned row, double factor, const CColor &colour, double width = pixel) const
    {
        std::vector<QPointF> points;
        for (unsigned minute = 0; minute < m_session.Get1mnBlocNumber(); ++minute)
            points.emplace_back(x(minute), y(m_session.GetCurveData(row, minute) * factor));
        if (points.size() < 2)
            return;
        m_canvas.setPen(colour, width);
        m_canvas.polyline(points);
    }

    /// From the bottom up to the value that `height` makes of the minute's byte.
    void bars(unsigned row, const std::function<double(int)> &height, const CColor &colour,
              double width = pixel) const
    {
        std::vector<QLineF> lines;
        for (unsigned minute = 0; minute < m_session.Get1mnBlocNumber(); ++minute)
            if (const double value = height(m_session.GetCurveData(row, minute)); value > 0)
                lines.emplace_back(x(minute), m_area.bottom - pixel, x(minute), y(value));
        m_canvas.setPen(colour, width);
        m_canvas.lines(lines);
    }

    /// From bottom to top, in the minutes that have one of the bits.
    void marks(unsigned row, int bits, const CColor &colour, double width) const
    {
        bars(
            row, [&](int byte) { return (byte & bits) != 0 ? m_highest : 0; }, colour, width);
    }

    /// Side by side, halfway up.
    void legend(std::initializer_list<Legend> legends) const
    {
        writeLegends(legends, m_area.right + 6 * pixel, (m_area.top + m_area.bottom - lineHeight) / 2);
    }

    /// One below the other, beside the numbers of the axis.
    void axisLegend(std::initializer_list<Legend> legends) const
    {
        double top = (m_area.top + m_area.bottom - static_cast<double>(legends.size()) * lineHeight) / 2;
        for (const Legend &legend : legends) {
            writeLegends({legend}, m_area.right + numbersWidth, top);
            top += lineHeight;
        }
    }

private:
    double y(double value) const { return m_scale.y(std::clamp(value, 0.0, m_highest)); }

    void writeLegends(std::initializer_list<Legend> legends, double left, double top) const
    {
        for (const auto &[text, colour] : legends) {
            m_canvas.text(text, {left, top, m_area.right + legendWidth, top + lineHeight}, font(colour));
            left += m_canvas.textSize(text, font()).width() + 6 * pixel;
        }
    }

    Canvas &m_canvas;
    const DeviceSession &m_session;
    const CDoubleRect m_area;
    const double m_highest;
    const DisplayCoef m_scale;
};

/// Hands out the panels of an area from top to bottom, framed.
class PanelStack
{
public:
    PanelStack(Canvas &canvas, const DeviceSession &session, const CDoubleRect &area)
        : m_canvas(canvas), m_session(session), m_rest(area)
    {
    }

    double rest() const { return std::max(m_rest.bottom - m_rest.top, 0.0); }
    Panel next(double height, double highest = 255)
    {
        const Panel panel(m_canvas, m_session, {m_rest.left, m_rest.top, m_rest.right, m_rest.top + height},
                          highest);
        m_rest.top += height + panelGap;
        panel.frame();
        return panel;
    }

private:
    Canvas &m_canvas;
    const DeviceSession &m_session;
    CDoubleRect m_rest;
};

QString withUnit(Txt label, Txt unit)
{
    return text(label) + '(' + text(unit) + ')';
}

/// The elapsed time stands under those lines at which it has room.
void drawTimeGrid(Canvas &canvas, const Panel &whole, unsigned minutes)
{
    const unsigned step = minutes < 60 ? 1 : minutes < 240 ? 5 : 15;
    const CDoubleRect &area = whole.area();
    const CTextBox numbers = numbersFont();
    const double width = canvas.textSize("00:00", numbers).width() + 6 * pixel;
    double freeFrom = area.left;
    std::vector<QLineF> lines;
    for (unsigned minute = 0; minute < minutes; minute += step) {
        const double x = whole.x(minute);
        const bool isLabelled = x >= freeFrom;
        lines.emplace_back(x, area.top, x, area.bottom + (isLabelled ? 3 * pixel : 0));
        if (!isLabelled)
            continue;
        freeFrom = x + width;
        canvas.text(formatText(QStringLiteral("%02u:%02u"), minute / 60, minute % 60),
                    {x, area.bottom + 2 * pixel, freeFrom, area.bottom + 2 * pixel + lineHeight}, numbers);
    }
    canvas.setPen(gridGrey, pixel);
    canvas.lines(lines);
}

} // namespace

void DrawAutoCurves(Canvas &canvas, const CDoubleRect &area, const DeviceSession &session)
{
    using namespace automatic;
    if (session.Get1mnBlocNumber() < 2)
        return;
    const CDoubleRect plots(area.left, area.top, area.right - legendWidth, area.bottom);
    PanelStack stack(canvas, session, plots);
    constexpr double countsInStrip = 3.5; // four pixels for each
    const Panel obstructive = stack.next(stripHeight, countsInStrip);
    const Panel central = stack.next(stripHeight, countsInStrip);
    const Panel snores = stack.next(20 * pixel);
    const Panel runs = stack.next(stripHeight, countsInStrip);
    const Panel airway = stack.next(30 * pixel);
    const Panel leak = stack.next(stack.rest() * 0.45, highestLeak);
    const Panel pressure = stack.next(stack.rest());

    obstructive.legend({{text(Txt::OBSAHI), blue}});
    central.legend({{text(Txt::CNTAHI), orange}});
    snores.legend({{text(Txt::Snorings), magenta}, {text(Txt::NewSetting), markGrey}});
    runs.legend({{text(Txt::FLRuns), green}});
    airway.legend({{text(Txt::SessionUpperAirway), green}});
    leak.axisLegend(
        {{text(Txt::SessionLimitLeak), red}, {withUnit(Txt::SessionLeak, Txt::LMin), leakColour}});
    pressure.axisLegend({{withUnit(Txt::SessionPressure, Txt::CmH2O), blue}});
    leak.axis(10);
    pressure.axis(10, 10);

    pressure.curve(Pressure, 1, blue);
    leak.curve(Leak, leakUnit, leakColour);
    leak.curve(LimitLeak, leakUnit, red, 2 * pixel);
    Panel(canvas, session, plots).marks(Runs, settingsChanged, markGrey, 2 * pixel);
    obstructive.bars(
        Events, [](int byte) { return (byte & 3) + (byte >> 4 & 3); }, blue);
    central.bars(
        Events, [](int byte) { return (byte >> 2 & 3) + (byte >> 6 & 3); }, orange);
    runs.bars(
        Runs, [](int byte) { return byte & countBits; }, green);
    snores.bars(
        Snores, [](int byte) { return 8 * (byte & countBits); }, magenta);
    airway.curve(UpperAirway, 1, green);
}

void DrawBilevelCurves(Canvas &canvas, const CDoubleRect &area, const DeviceSession &session)
{
    using namespace bilevel;
    const CDoubleRect plots(area.left, area.top, area.right - legendWidth, area.bottom - lineHeight);
    const Panel whole(canvas, session, plots);
    drawTimeGrid(canvas, whole, session.Get1mnBlocNumber());
    PanelStack stack(canvas, session, plots);
    const Panel events = stack.next(stripHeight), states = stack.next(stripHeight);
    const double height = (stack.rest() - 3 * panelGap) / 4;
    const Panel rate = stack.next(height, 31), spontaneous = stack.next(height, 100);
    const Panel leak = stack.next(height, highestLeak), volume = stack.next(height, 2550);

    events.legend({{text(Txt::AHI_2056), blue}});
    states.legend({{text(Txt::SessionNoBreath), ink}, {text(Txt::MaskDisconnectedLabel), blue}});
    rate.axisLegend({{withUnit(Txt::SessionRate, Txt::Bpm), blue}});
    spontaneous.axisLegend({{text(Txt::SessionSpontaneous), orange}});
    leak.axisLegend({{withUnit(Txt::SessionLeak, Txt::LMin), leakColour}});
    volume.axisLegend({{withUnit(Txt::SessionVolume, Txt::SessionMillilitres), darkGreen}});
    canvas.text(text(Txt::NewSetting), {plots.right + numbersWidth, plots.bottom, area.right, area.bottom},
                font(red));
    rate.axis(5);
    spontaneous.axis(10);
    leak.axis(50);
    volume.axis(500);

    whole.marks(Marks, settingsChanged, red, 2 * pixel);
    states.marks(Marks, noBreath, markGrey, 2 * pixel);
    states.marks(Marks, maskOff, blue, 2 * pixel);
    events.marks(Events, 0xFF, blue, pixel);
    rate.curve(Rate, 1, blue);
    spontaneous.curve(Spontaneous, 1, orange);
    leak.curve(Leak, leakUnit, leakColour);
    volume.curve(Volume, 10, darkGreen);
}
