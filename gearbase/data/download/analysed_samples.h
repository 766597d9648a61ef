#pragma once

#include "gearbase/data/download/device_data.h"
#include "gearbase/data/recording/channel.h"

/// Calls `use(sample, index)` with every sample outside the excluded zones. Those of a ramp count.
template <typename Use>
void forAnalysedSamples(const CKestoBaseData &data, const ChannelSpec &channel, Use use)
{
    const std::vector<std::uint8_t> excluded =
        data.FillZIBuffer(channel.sampleCount(), channel.rate(), false, false);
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
