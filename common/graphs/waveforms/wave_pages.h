#pragma once

#include "common/graphs/canvas/canvas.h"
#include "common/graphs/waveforms/wave_graph.h"

/// The samples of each page, one after the other and cut to `all`. Pages without samples are left out.
std::vector<SampleRange> wavePages(SampleRange all, const std::vector<int> &pageLengths);
/// Less than one sample a page means one page.
std::vector<SampleRange> wavePages(SampleRange all, int samplesPerPage);

/// Title, frame and waveforms of one page; `samplesAcross` of them would fill its width.
void drawWavePage(Canvas &canvas, const CWaveFormGraph &graph, CDoubleRect area, SampleRange page,
                  int samplesAcross, const QString &fontFace);
