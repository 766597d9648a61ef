#pragma once

#include "gearbase/data/download/device_data.h"
#include "gearbase/data/recording/channel.h"

/// The oximeter measures on when the mask is off, and what it finds then must not be hidden.
enum class MaskOff { LeftOut, Counts };

/// Calls `use(sample, index)` with every sample outside the excluded zones. Those of a ramp count.
template <typename Use>
void forAnalysedSamples(const CKestoBaseData &data, const ChannelSpec &channel, Use use,
                        MaskOff maskOff = MaskOff::LeftOut)
{
    const std::size_t count = channel.sampleCount();
    const std::vector<std::uint8_t> excluded = maskOff == MaskOff::LeftOut
                                                   ? data.timeNotAnalysed(count, channel.rate(), false)
                                                   : data.FillZIBuffer(count, channel.rate(), false, false);
    const ChannelSpec::Samples &samples = channel.GetDataSignal();
    for (std::size_t i = 0; i < samples.size(); ++i)
        if (!excluded[i])
            use(samples[i], i);
}

/// For channels of one byte: -1 and 255 stand for a sample that is missing.
constexpr bool isMeasured(std::int32_t sample)
{
    return sample >= 0 && sample < 255;
}
