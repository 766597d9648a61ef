#include "plugin/live/pages/session_panels.h"

#include "common/foundation/texts/texts.h"
#include "common/foundation/values/device_values.h"
#include "common/graphs/charts/histogram.h"
#include "common/graphs/charts/shading_palette.h"
#include "plugin/device/sessions/auto_session.h"
#include "plugin/device/sessions/bilevel_session.h"
#include "plugin/live/pages/session_curves.h"
#include "plugin/live/pages/session_figures.h"

#include <algorithm>
#include <functional>

using namespace session_look;

namespace
{

constexpr double margin = 10 * pixel;
constexpr double lowestBox = 116 * pixel;
constexpr HistoAxis percents{0, 101, 10}, leaks{0, 153, 10}, rates{4, 31, 1};

CTextBox bold(double size = 9)
{
    CTextBox box = font();
    box.SetFontSize(size);
    box.SetFontStyle(TXT_FONT_STYLE::Bold);
    return box;
}

/// Answers where it ends.
double drawColumn(Canvas &canvas, const CDoubleRect &area, const FigureColumn &column)
{
    double y = area.top;
    const auto write = [&](const QString &line, const CTextBox &box) {
        canvas.text(line, {area.left, y, area.right, y + lineHeight}, box);
        y += lineHeight;
    };
    for (const FigureGroup &group : column) {
        if (!group.title.isEmpty())
            write(group.title, bold());
        for (const QString &line : group.lines)
            write(line, group.countsEvents ? font(blue) : font());
        y += lineHeight / 2;
    }
    return y;
}

/// The place of one histogram: a title above its plot, the numbers of the axis and a caption below.
struct Box {
    Canvas &canvas;
    CDoubleRect area;

    CDoubleRect plot() const
    {
        const double right = std::max(30 * pixel, area.Width() / 12); // the last class lies beyond its axis
        return {area.left + 26 * pixel, area.top + lineHeight + 12 * pixel, area.right - right,
                area.bottom - 2 * lineHeight};
    }
    void title(const QString &text, const CTextBox &box = font()) const
    {
        canvas.text(text, {area.left, area.top, area.right, area.top + lineHeight}, box);
    }
    void caption(const QString &text, const CTextBox &box = font(ink, HAlign::Centre)) const
    {
        canvas.text(text, {area.left, area.bottom - lineHeight, area.right - margin, area.bottom}, box);
    }
};

HistoStyle byClass()
{
    return {.font = numbersFont(), .classWidth = 1, .xDivisor = 1};
}

HistoStyle byHour()
{
    return {.font = numbersFont(), .classWidth = 0, .xDivisor = 60};
}

QString withUnit(Txt label, Txt unit)
{
    return text(label) + " (" + text(unit) + ')';
}

/// In minutes, for at most a day.
HistoAxis hoursOf(const DeviceSession &session)
{
    const int hours = CDM::CalculNombreHeuresEntieres(session.GetDurationHour(), session.GetDurationMin());
    return {0, 60 * std::clamp(hours, 1, 24), 60};
}

/// The last one is as wide as the minutes of its hour.
std::vector<HistoBar> hourBars(const DeviceSession &session, int highest, const CColor &colour,
                               const std::function<int(unsigned hour)> &value)
{
    const int end = std::min(60 * session.GetDurationHour() + session.GetDurationMin(), hoursOf(session).max);
    std::vector<HistoBar> bars;
    for (int start = 0; start < end; start += 60)
        bars.push_back({start, std::min(start + 60, end),
                        std::clamp(value(static_cast<unsigned>(start / 60)), 0, highest), 0,
                        colour.GetCOLORREF()});
    return bars;
}

std::vector<HistoBar> classBars(int first, const std::vector<double> &values, const CColor &colour)
{
    std::vector<HistoBar> bars;
    for (const double value : values) {
        bars.push_back({first, first + 1, CDM::Round(value), 0, colour.GetCOLORREF()});
        ++first;
    }
    return bars;
}

template <typename Session>
void DrawLeakPerHour(const Box &box, const Session &session, const CColor &colour)
{
    const auto leak = [&](unsigned hour) {
        return CDM::Round(CDM::Convert100e_LSEC_LMIN(session.Get_LeaksMoyHparH(hour)));
    };
    Histo(hoursOf(session), leaks, hourBars(session, leaks.max, colour, leak))
        .Display(box.canvas, box.plot(), byHour());
    box.title(withUnit(Txt::AverageLeakPerHour, Txt::LMin));
    box.caption(text(Txt::HourS));
}

/// Levels beyond the range of the device count with the class at that end.
void DrawPressureHistogram(const Box &box, const CKestoAutoSession &session, const SessionCaption &caption)
{
    constexpr int firstLevel = 3; // cmH2O
    const int lowest = caption.lowestPressure / 10 - 1;
    const HistoAxis axis{lowest, std::max(caption.highestPressure / 10 + 1, lowest + 1), 1};
    std::vector<double> shares(static_cast<std::size_t>(axis.max - axis.min + 1));
    for (unsigned level = 0; level < COUNTERS::levels; ++level) {
        const int pressure = std::clamp(firstLevel + static_cast<int>(level), axis.min, axis.max);
        shares[static_cast<std::size_t>(pressure - axis.min)] += session.Get_PcTmpsSncParPress(level);
    }
    Histo(axis, percents, classBars(axis.min, shares, blue))
        .Display(box.canvas, box.plot(), byClass(), "<4", ">20");
    box.title(text(Txt::SessionDuration));
    box.caption(withUnit(Txt::Pressures, Txt::CmH2O));
}

void DrawPressurePerHour(const Box &box, const CKestoAutoSession &session, const SessionCaption &caption)
{
    const HistoAxis axis{0, caption.highestPressure / 10 + 1, 10};
    const auto pressure = [&](unsigned hour) { return session.Get_PressionMoyHparH(hour); };
    const ShadingPalette palette(BASIC_COLOR::Cyan, BASIC_COLOR::Yellow, BASIC_COLOR::Red, 4, 21);
    std::vector<HistoBar> bars = hourBars(session, axis.max, blue, pressure);
    for (unsigned hour = 0; hour < bars.size(); ++hour) {
        CColor shade;
        palette.GetColorFromValue(pressure(hour), shade);
        bars[hour].color = shade.GetCOLORREF();
    }
    Histo(hoursOf(session), axis, bars).Display(box.canvas, box.plot(), byHour());
    box.title(withUnit(Txt::AveragePressurePerHour, Txt::CmH2O));
    box.caption(text(Txt::HourS));
}

std::vector<double> byRate(const std::function<double(unsigned level)> &value)
{
    std::vector<double> values;
    for (unsigned level = 0; level < Nuvo_bilevel::rateLevels; ++level)
        values.push_back(value(level));
    return values;
}

void DrawRateHistogram(const Box &box, const CBrivoBilevelSession &session)
{
    const auto shares = byRate([&](unsigned level) { return session.GetPcTmpsSncParFreq(level); });
    Histo(rates, percents, classBars(rates.min, shares, blue))
        .Display(box.canvas, box.plot(), byClass(), "3<", ">30");
    box.title(text(Txt::SessionDuration));
    box.caption(withUnit(Txt::Frequency, Txt::Bpm));
}

void DrawSpontaneousPerHour(const Box &box, const CBrivoBilevelSession &session)
{
    const auto share = [&](unsigned hour) { return session.Get_SpontCycHparH(hour); };
    const auto rate = [&](unsigned hour) { return session.Get_FreqMoyHparH(hour); };
    Histov2 histogram(hoursOf(session), percents, hourBars(session, 100, orange, share));
    histogram.SetSecondYAxis({0, rates.max, 10}, hourBars(session, rates.max, blue, rate));
    HistoStyle style = byHour();
    if (box.plot().Width() / (hoursOf(session).max / 60) < 32 * pixel)
        style.penWidth = 0; // no room for two values in an hour
    histogram.DisplayDoubleYAxis(box.canvas, box.plot(), style);
    box.title(text(Txt::PercentOfSpontaneousCycles), font(orange));
    box.caption(text(Txt::AverageRespiratoryRate), font(blue));
    box.caption(text(Txt::HourS), font(ink, HAlign::Right));
}

void DrawVolumeHistogram(const Box &box, const CBrivoBilevelSession &session)
{
    const auto volumes = byRate([&](unsigned level) { return 10 * session.GetVolumeParFreq(level); });
    const HistoAxis axis{0, CDM::Round(std::ranges::max(volumes)) + 50, 50};
    Histo(rates, axis, classBars(rates.min, volumes, darkGreen)).Display(box.canvas, box.plot(), byClass());
    box.title(text(Txt::EstimatedVtMl));
    box.caption(withUnit(Txt::Frequency, Txt::Bpm));
}

void drawHistograms(Canvas &canvas, const CDoubleRect &band, const DeviceSession &session,
                    const SessionCaption &caption)
{
    const auto box = [&](int index, int count) {
        const double width = band.Width() / count;
        return Box{canvas,
                   {band.left + index * width, band.top, band.left + (index + 1) * width, band.bottom}};
    };
    if (const auto *bilevel = dynamic_cast<const CBrivoBilevelSession *>(&session)) {
        DrawRateHistogram(box(0, 4), *bilevel);
        DrawSpontaneousPerHour(box(1, 4), *bilevel);
        DrawLeakPerHour(box(2, 4), *bilevel, leakColour);
        DrawVolumeHistogram(box(3, 4), *bilevel);
    } else if (const auto *automatic = dynamic_cast<const CKestoAutoSession *>(&session)) {
        DrawPressureHistogram(box(0, 3), *automatic, caption);
        DrawLeakPerHour(box(1, 3), *automatic, red);
        DrawPressurePerHour(box(2, 3), *automatic, caption);
    }
}

} // namespace

void drawSession(Canvas &canvas, const CDoubleRect &area, const DeviceSession &session,
                 const SessionCaption &caption)
{
    CDoubleRect inner = area;
    inner.DeflateRect(margin, margin / 2, margin, margin / 2);
    const double columnsTop = inner.top + 1.5 * lineHeight;
    canvas.text(caption.title, {inner.left, inner.top, inner.right, columnsTop}, bold(10.5));

    const auto columns = sessionFigures(session, caption.language, caption.unit);
    const double width = inner.Width() / static_cast<double>(columns.size());
    double left = inner.left, columnsEnd = columnsTop;
    for (const FigureColumn &column : columns) {
        const CDoubleRect place(left, columnsTop, left + width - margin, inner.bottom);
        columnsEnd = std::max(columnsEnd, drawColumn(canvas, place, column));
        left += width;
    }

    // The curves have the lower half, unless that leaves no room for the histograms.
    const double middle = std::max((area.top + area.bottom) / 2, columnsEnd + lowestBox);
    drawHistograms(canvas, {inner.left, columnsEnd, inner.right, middle}, session, caption);
    const CDoubleRect curves(inner.left, middle + margin / 2, inner.right, inner.bottom);
    if (session.GetSettings().IsBilevel())
        DrawBilevelCurves(canvas, curves, session);
    else
        DrawAutoCurves(canvas, curves, session);
}
