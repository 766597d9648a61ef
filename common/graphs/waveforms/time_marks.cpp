#include "common/graphs/waveforms/time_marks.h"

#include "common/foundation/texts/texts.h"

#include <algorithm>
#include <map>

namespace
{

using Instant = WaveTimes::Instant;
using Kind = TimeMark::Kind;

constexpr Instant second = 1000, minute = 60 * second, hour = 60 * minute;
constexpr Instant longestGap = 61 * second;
constexpr double longTick = 10;

/// Marks stand every `step`, beginning `phase` after a round time.
struct Rhythm {
    Instant step, phase;
    Instant full;

    Instant latestUpTo(Instant instant) const
    {
        return (instant + step - phase) / step * step + phase - step;
    }
    Kind kind(Instant mark) const
    {
        return mark % full == 0 ? Kind::Full : mark % (full / 2) == 0 ? Kind::Half : Kind::Small;
    }
};

std::optional<Rhythm> rhythmOf(const CWaveFormGraph &graph, const WaveLayout &layout, Medium medium,
                               double labelWidth)
{
    const Instant full = graph.marksEachMinute() ? minute : hour;
    const double density = layout.samplesAcross / layout.plotWidth() * (medium == Medium::Paper ? 7 : 10);
    if (density <= 10)
        return Rhythm{full / 12, 0, full};
    if (density <= 30)
        return Rhythm{full / 2, 0, full};
    if (density <= 60)
        return Rhythm{full, 0, full};
    if (density <= 120)
        return Rhythm{2 * full, full, full};
    if (!graph.marksEachMinute())
        return std::nullopt;

    const int stepMs = graph.times().runs(layout.window.first, layout.window.end).front().stepMs;
    const double labelTime = 1.5 * labelWidth * layout.samplesAcross / layout.plotWidth() * stepMs;
    for (const Instant step :
         {minute, 2 * minute, 5 * minute, 10 * minute, 30 * minute, hour, 2 * hour, 6 * hour, 24 * hour}) {
        if (step >= labelTime)
            return Rhythm{step, 0, full};
    }
    return std::nullopt;
}

/// The marks whose time lies after `since`, on the samples of the run before `end`.
void addMarks(std::vector<TimeMark> &marks, const Rhythm &rhythm, const WaveTimes::Run &run, Instant since,
              int end)
{
    for (;;) {
        const int sample = run.firstAtOrAfter(rhythm.latestUpTo(since) + rhythm.step);
        if (sample >= std::min(end, run.end()))
            return;
        since = run.at(sample);
        marks.push_back({sample, rhythm.kind(rhythm.latestUpTo(since))});
    }
}

/// Writes times below their marks where no other stands yet.
class TimeLabels
{
public:
    TimeLabels(WaveSurface &surface, const CWaveFormGraph &graph, const WaveLayout &layout)
        : m_surface(surface), m_graph(graph), m_layout(layout)
    {
    }

    void write(const std::vector<TimeMark> &marks, Kind kind, const QString &pattern, const CColor &color)
    {
        const CTextBox font = m_surface.font(m_surface.style().timeFont, color);
        const double width =
            m_surface.size(CMyOleDateTime(2000, 10, 20, 20, 0, 0).Format(pattern), font).width();
        if (width > m_layout.plotWidth())
            return;
        for (const TimeMark &mark : marks) {
            const double left = std::clamp(m_layout.x(mark.sample) - width / 2, m_layout.curveLeft,
                                           m_layout.curveRight - width);
            if (mark.kind != kind || !take(left, left + width))
                continue;
            m_surface.text(
                m_graph.GetTimeAt(mark.sample).Format(pattern),
                {left, m_layout.timeLegend.top + longTick, left + width, m_layout.timeLegend.bottom}, font);
        }
    }

private:
    bool take(double left, double right)
    {
        const double apart = m_surface.isPaper() ? 3 : 10;
        const auto next = m_leftByRight.upper_bound(left - apart);
        if (next != m_leftByRight.end() && next->second < right + apart)
            return false;
        m_leftByRight[right] = left;
        return true;
    }

    WaveSurface &m_surface;
    const CWaveFormGraph &m_graph;
    const WaveLayout &m_layout;
    std::map<double, double> m_leftByRight;
};

/// The ticks of one kind, and their lines through the bands; one for each column.
std::vector<QLineF> linesOf(const std::vector<TimeMark> &marks, Kind kind, const WaveLayout &layout,
                            double tick, const std::vector<CDoubleRect> &bands)
{
    std::vector<QLineF> lines;
    for (const TimeMark &mark : marks) {
        const double x = layout.x(mark.sample);
        if (mark.kind != kind || (!lines.empty() && x - lines.back().x1() < layout.columnWidth))
            continue;
        for (const CDoubleRect &band : bands)
            lines.emplace_back(x, band.top, x, band.bottom);
        lines.emplace_back(x, layout.timeLegend.top + 1, x, layout.timeLegend.top + tick);
    }
    return lines;
}

} // namespace

std::vector<TimeMark> timeMarks(const CWaveFormGraph &graph, const WaveLayout &layout, Medium medium,
                                double labelWidth)
{
    std::vector<TimeMark> marks;
    const SampleRange window = layout.window;
    if (window.count() <= 0 || !layout.hasRoom())
        return marks;
    const std::optional<Rhythm> rhythm = rhythmOf(graph, layout, medium, labelWidth);
    for (const WaveTimes::Run &run : graph.times().runs(window.first, window.end)) {
        const int first = std::max(run.first, window.first);
        const Instant now = run.at(first);
        Instant before = first > 0 ? graph.times().instantAt(first - 1) : now - std::max(run.stepMs, 1);
        if (first == run.first && first > 0 && (now < before || now - before > longestGap)) {
            marks.push_back({first, Kind::Jump});
            before = now;
        }
        if (rhythm)
            addMarks(marks, *rhythm, run, before, window.end);
    }
    return marks;
}

void drawTimeLegend(WaveSurface &surface, const CWaveFormGraph &graph, const WaveLayout &layout)
{
    if (layout.timeLegend.Height() == 0)
        return;
    const WaveStyle &style = surface.style();
    const std::vector<TimeMark> marks =
        timeMarks(graph, layout, surface.isPaper() ? Medium::Paper : Medium::Screen,
                  surface.size("88:88", surface.font(style.timeFont)).width());
    const std::vector<CDoubleRect> bands = layout.allBands();
    const CColor strong(180, 200, 180), faint(200, 220, 200);
    surface.rules(linesOf(marks, Kind::Small, layout, 2, bands), faint);
    if (surface.isPaper())
        surface.rules(linesOf(marks, Kind::Half, layout, 5, bands), strong);
    else
        surface.dashes(linesOf(marks, Kind::Half, layout, 5, bands), strong, style.lineWidth);
    surface.rules(linesOf(marks, Kind::Full, layout, longTick, bands), strong);
    surface.dashes(linesOf(marks, Kind::Jump, layout, longTick, {}), style.jump, style.lineWidth);

    // Dates tell most, so they choose their places first.
    TimeLabels labels(surface, graph, layout);
    const QString time = "%H:%M";
    if (!surface.isPaper())
        labels.write(marks, Kind::Jump, text(Txt::DayAtHourPattern), style.jump);
    labels.write(marks, Kind::Jump, time, surface.isPaper() ? BASIC_COLOR::Black : style.jump);
    labels.write(marks, Kind::Full, time, BASIC_COLOR::Black);
}
