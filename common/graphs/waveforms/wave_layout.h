#pragma once

#include "common/graphs/waveforms/wave_graph.h"
#include "common/graphs/waveforms/wave_surface.h"

/// The samples that are drawn at one x.
struct WaveColumn {
    double x;
    SampleRange samples;
};

/// Where the parts of a waveform graph stand: events on top, curves, changes, and below them the time legend.
/// Pixels on the screen, points on paper.
struct WaveLayout {
    /// The samples stand between these two; the legends right of them.
    double curveLeft = 0, curveRight = 0;
    /// Kept free for a scroll bar, between curves and changes.
    CDoubleRect scrollArea;
    /// For each channel, with its legend; a twin has that of its twin; empty for zones and what is hidden.
    std::vector<CDoubleRect> rows;

    CDoubleRect events, curves, changes;
    /// Below the rows, as wide as they are; without height where there is none.
    CDoubleRect timeLegend;
    /// The rows of events and changes are too low for their names.
    bool squeezed = false;

    SampleRange window;
    /// So many samples fill the width; a short page shows fewer.
    int samplesAcross = 0;
    double columnWidth = 1;

    bool hasRoom() const { return plotWidth() >= 1 && curves.bottom >= curves.top; }
    double plotWidth() const { return curveRight - curveLeft - 2; }
    double x(int sample) const;
    /// The nearest within the window.
    int sampleAt(double x) const;
    /// The row without legend and frame.
    CDoubleRect plot(int row) const;
    /// The first of the rows whose plot holds the point.
    std::optional<int> rowAt(const QPointF &point) const;
    /// Rows as stretches of the height, between curveLeft and curveRight; neighbours are joined.
    std::vector<CDoubleRect> bands(const std::vector<int> &ofRows) const;
    std::vector<CDoubleRect> allBands() const;

    bool hasSeveralSamplesAColumn() const { return samplesAcross - 1 > plotWidth() / columnWidth; }
    /// Every sample of the window is in exactly one.
    std::vector<WaveColumn> columns() const;
};

/// The graph's window on show, in an area of the screen.
WaveLayout screenLayout(const CWaveFormGraph &graph, WaveSurface &surface, const CDoubleRect &area,
                        int scrollRoom);
WaveLayout paperLayout(const CWaveFormGraph &graph, WaveSurface &surface, const CDoubleRect &area,
                       SampleRange page, int samplesAcross);

/// The number of events or the code of changes under the point; empty where there is neither.
QString GetValueTagAt(const CWaveFormGraph &graph, const WaveLayout &layout, const QPointF &point);
