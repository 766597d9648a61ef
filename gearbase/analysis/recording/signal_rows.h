#pragma once

#include "common/graphs/canvas/color.h"

#include <QString>

#include <cstdint>
#include <vector>

class CDisplayPresentation;
class ChannelSpec;
class CKestoBaseData;

/// How one channel of a recording is drawn.
struct SignalRow {
    int channel = 0; ///< its place in the channel list
    CColor colour = BASIC_COLOR::Black;
    double weight = 1;        ///< of its height, against the other rows
    double low = 0, high = 1; ///< the values at its lower and upper edge, as GetRealValue() gives them
};
using SignalRows = std::vector<SignalRow>;

enum class SignalScope { WholeNight, Page };

/// Makes the stored layout for this family and kind of recording the present one.
void loadPresentation(CDisplayPresentation &presentation, const CKestoBaseData &recording);

/// The shown channels by their slots. Where a slot has no bound, the night's own values give it. Gain and
/// offset act around the middle of the row, so that a magnified curve stays in sight.
SignalRows signalRows(const CKestoBaseData &recording, const CDisplayPresentation &presentation,
                      SignalScope scope);

/// The raw samples of a channel that are measurements; the others stand for gaps.
class MeasuredSamples
{
public:
    explicit MeasuredSamples(const ChannelSpec &channel);
    bool contain(std::int32_t sample) const
    {
        return sample >= m_lowest && sample <= m_highest && sample != m_filler;
    }

private:
    std::int32_t m_lowest = 0, m_highest = INT32_MAX, m_filler;
};

/// With its unit, or the name of the position; "--" in a gap, empty for a channel without a scale.
QString signalValueAt(const ChannelSpec &channel, double second);
