#pragma once

#include "common/graphs/waveforms/wave_layout.h"

/// The layout's window with all legends, on either medium. It costs columns times channels, however many
/// samples there are; what does not exist or has no room is left out.
void drawWaveforms(WaveSurface &surface, const CWaveFormGraph &graph, const WaveLayout &layout);

/// Over that, on the screen: the cursor with its time and values; the selection.
void drawWaveCursor(WaveSurface &surface, const CWaveFormGraph &graph, const WaveLayout &layout);
void drawWaveSelection(WaveSurface &surface, const CWaveFormGraph &graph, const WaveLayout &layout);
