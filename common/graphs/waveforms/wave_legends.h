#pragma once

#include "common/graphs/waveforms/wave_layout.h"

/// The grids of the curves, with their ticks and numbers.
void drawValueScales(WaveSurface &surface, const CWaveFormGraph &graph, const WaveLayout &layout);
/// The frames of the rows, their names and pictures.
void drawRowLegends(WaveSurface &surface, const CWaveFormGraph &graph, const WaveLayout &layout);
/// On the screen: the time and the values of the curves at one sample, in the legends.
void drawValuesAt(WaveSurface &surface, const CWaveFormGraph &graph, const WaveLayout &layout, int sample);

/// Paper has its own: black, and pale red for twins.
CColor curveColor(const WaveSurface &surface, const CWaveFormChannel &channel);
