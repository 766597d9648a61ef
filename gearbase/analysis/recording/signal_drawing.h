#pragma once

#include "common/foundation/therapy/respiratory_event.h"
#include "common/graphs/canvas/canvas.h"
#include "gearbase/analysis/recording/signal_rows.h"

#include <optional>

/// A part of a recording, in seconds from its start.
struct SignalStretch {
    double start = 0, duration = 0;

    double end() const { return start + duration; }
    bool operator==(const SignalStretch &) const = default;
};

/// Channels, events and excluded zones of a stretch of a recording within an area of a canvas, and what lies
/// under a point of it. It refers to the recording: make one for each drawing or question.
class SignalDrawing
{
public:
    SignalDrawing(const CKestoBaseData &recording, SignalRows rows, SignalStretch stretch,
                  const CDoubleRect &area);

    /// Dense curves are drawn in columns of that width.
    void draw(Canvas &canvas, const CColor &background, double columnWidth) const;
    // Over it:
    void drawValuesAt(Canvas &canvas, double second) const;
    /// Tints a part through all rows.
    void drawMark(Canvas &canvas, SignalStretch part) const;
    void drawSelected(Canvas &canvas, const Event &event) const;

    /// Where the curves are, without names and times.
    const CDoubleRect &plot() const { return m_plot; }
    CDoubleRect rowArea(std::size_t row) const;
    double xOf(double second) const;
    /// Held within the stretch.
    double secondAt(double x) const;
    std::optional<int> channelAt(const QPointF &point) const;
    /// Of several the shortest.
    std::optional<Event> eventAt(const QPointF &point) const;
    /// A place in the recording's zones().
    std::optional<int> zoneAt(const QPointF &point) const;

private:
    struct TimeLabel {
        QString time;
        CDoubleRect area; ///< its middle lies under that time
    };

    const ChannelSpec &channelOf(std::size_t row) const;
    /// Its part of `within`, wide enough to be seen; nothing outside the stretch.
    std::optional<CDoubleRect> areaOf(SignalStretch part, const CDoubleRect &within) const;
    /// Nothing when its channel is not shown, either.
    std::optional<CDoubleRect> areaOf(const Event &event) const;

    std::vector<TimeLabel> timeLabels(Canvas &canvas) const;
    void drawTimeAxis(Canvas &canvas) const;
    void drawLegend(Canvas &canvas, std::size_t row) const;
    void drawEvents(Canvas &canvas) const;
    void drawEventLabels(Canvas &canvas) const;
    void drawPositions(Canvas &canvas, std::size_t row) const;
    void drawZones(Canvas &canvas) const;

    const CKestoBaseData &m_recording;
    SignalRows m_rows;
    SignalStretch m_stretch;
    CDoubleRect m_area, m_plot;
    std::vector<double> m_rowEdges; ///< from the top; one more than rows
};
