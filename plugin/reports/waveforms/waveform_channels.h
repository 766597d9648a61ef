#pragma once

#include "common/graphs/waveforms/wave_channel.h"
#include "plugin/reports/waveforms/wave_series.h"

/// One channel of a waveform view.
struct WaveformChannel {
    WaveSignal signal;
    WaveChannelSpec design;
};
using WaveformChannels = std::vector<WaveformChannel>;

/// What the two views of a page show.
struct PageChannels {
    /// An entry of the condensed view's list.
    struct Choice {
        QString caption;
        std::vector<WaveSignal> curves;
    };

    WaveformChannels condensed, larger;
    std::vector<Choice> choices;
};

PageChannels minuteChannels(bool bilevel);
PageChannels flowChannels(bool bilevel);

/// Throws std::invalid_argument when no channel shows the signal.
int rowOf(const WaveformChannels &channels, WaveSignal signal);
/// Of a twin: the curve in whose row it is drawn.
std::optional<int> twinRow(const WaveformChannels &channels, int row);
/// Of a zone and of the sessions: the rows across which they are drawn.
std::vector<int> crossedRows(const WaveformChannels &channels, int row);
