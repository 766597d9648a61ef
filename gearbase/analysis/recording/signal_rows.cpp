#include "gearbase/analysis/recording/signal_rows.h"

#include "common/foundation/values/device_values.h"
#include "gearbase/data/download/device_data.h"
#include "gearbase/data/recording/display_layout.h"

#include <algorithm>
#include <cmath>

namespace
{

struct Bounds {
    double low, high;
};

/// The values between which a channel stays, but for that share of its samples at either end.
Bounds usualValues(const ChannelSpec &channel, double share)
{
    constexpr std::size_t enough = 50'000;
    const ChannelSpec::Samples &all = channel.GetDataSignal();
    const MeasuredSamples measured(channel);
    ChannelSpec::Samples some;
    for (std::size_t i = 0, step = 1 + all.size() / enough; i < all.size(); i += step)
        if (measured.contain(all[i]))
            some.push_back(all[i]);
    if (some.empty())
        return {static_cast<double>(channel.minimum), static_cast<double>(channel.maximum)};
    const auto valueAt = [&](double rank) {
        const auto place = some.begin() + std::lround(rank * static_cast<double>(some.size() - 1));
        std::ranges::nth_element(some, place);
        return channel.GetRealValue(*place);
    };
    return {valueAt(share), valueAt(1 - share)};
}

Bounds widened(Bounds bounds, double step)
{
    return {std::floor(bounds.low / step) * step, (std::floor(bounds.high / step) + 1) * step};
}

/// Round, and the same on every page: else a shallow breath would look like a deep one.
Bounds boundsOfNight(const ChannelSpec &channel)
{
    constexpr double artefacts = 0.001, maskOff = 0.03;
    switch (channel.type) {
    case SaturationType:
        return {std::min(widened(usualValues(channel, 0), 5).low, 85.0), 100};
    case FlowType: {
        const Bounds usual = widened(usualValues(channel, artefacts), 10);
        const double peak = std::max({-usual.low, usual.high, 20.0});
        return {-peak, peak};
    }
    case PressureType:
        return widened(usualValues(channel, artefacts), 20);
    case HeartRateType:
        return widened(usualValues(channel, artefacts), 10);
    case LeakType:
        return {0, std::max(widened(usualValues(channel, maskOff), 10).high, 30.0)};
    case RateType:
    case VolumeType:
        return {0, widened(usualValues(channel, artefacts), 10).high};
    case ShareType:
        return {0, 100};
    case DetectionType:
        return {0, 1.5 * CChannelSpecManager::DET_HIGH_LEVEL};
    default:
        return widened(usualValues(channel, artefacts), 1);
    }
}

Bounds boundsOf(const ChannelSpec &channel, const CDisplayConfig::Slot &slot)
{
    Bounds bounds = boundsOfNight(channel);
    const auto choose = [&](double &bound, std::int32_t chosen) {
        if (chosen != CDisplayConfig::noBound)
            bound = std::min(std::max(chosen, channel.minimum), channel.maximum);
    };
    choose(bounds.low, slot.displayMinimum);
    choose(bounds.high, slot.displayMaximum);
    const double gain = slot.gain > 0 && std::isfinite(slot.gain) ? slot.gain : 1;
    const double offset = std::isfinite(slot.offset) ? slot.offset : 0;
    const double half = std::max(bounds.high - bounds.low, 1.0) / 2;
    const double middle = bounds.low + half - half / gain * offset / 100;
    return {middle - half / gain, middle + half / gain};
}

/// Marks need less room than curves; events are scored on the flow and the saturation.
double weightOf(const ChannelSpec &channel)
{
    if (channel.IsCH_SNG() || channel.IsCH_POS() || channel.GetName() == ChannelSpec::GetArteFactSPOCH_Name())
        return 0.55;
    return channel.IsCH_FLOW() ? 1.7 : channel.IsCH_SPO() ? 1.3 : 1;
}

CColor colourOf(const ChannelSpec &channel, const CDisplayConfig::Slot &slot)
{
    const CColor chosen(CColor::GetRGB(slot.colour));
    const QRgb own = channel.GetColor();
    return chosen.rgb() == ChannelSpec::noFixedColor ? CColor(qRed(own), qGreen(own), qBlue(own)) : chosen;
}

} // namespace

void loadPresentation(CDisplayPresentation &presentation, const CKestoBaseData &recording)
{
    const CChannelSpecManager &channels = recording.GetChannelMgr();
    presentation = CDisplayPresentation();
    presentation.SetDeviceRange(isBilevel(recording.GetDeviceType()) ? HD_display_devrange::Bilevel
                                                                     : HD_display_devrange::Cpap);
    if (!presentation.SortAndFillChannels(channels.GetChannelList()))
        throw std::logic_error("a recording has more channels than a layout has slots");
    if (channels.HasSPO2() && channels.HasCORDIX())
        presentation.LoadDisplayPresentationSPO2_CDX();
    else if (channels.HasSPO2())
        presentation.LoadDisplayPresentationSPO2();
    else if (channels.HasCORDIX())
        presentation.LoadDisplayPresentationCDX();
    else
        presentation.LoadDisplayPresentationHD();

    // A layout that has been read always gives the pulse all that the sensor can report: nobody chose that.
    const int pulse = presentation.GetCHDisplayIndex(ChannelSpec::GetHeartCH_Name());
    CDisplayConfig::Slot &slot = presentation.first.settings.at(pulse);
    slot.displayMinimum = slot.displayMaximum = CDisplayConfig::noBound;
}

SignalRows signalRows(const CKestoBaseData &recording, const CDisplayPresentation &presentation,
                      SignalScope scope)
{
    SignalRows rows;
    for (int number = 0; number < CDisplayConfig::byteNBMAX_CHANNEL; ++number) {
        const CDisplayConfig::Slot &slot = presentation.first.settings[number];
        const int place = presentation.GetChannelIndex(number);
        if (place < 0 || !(scope == SignalScope::Page ? slot.shown : presentation.inProfile[number]))
            continue;
        const ChannelSpec &channel = recording.GetChannelMgr().GetChannelList().at(place);
        const Bounds bounds = boundsOf(channel, slot);
        rows.push_back(
            {place, colourOf(channel, slot), weightOf(channel) * slot.height, bounds.low, bounds.high});
    }
    return rows;
}

MeasuredSamples::MeasuredSamples(const ChannelSpec &channel)
    : m_filler(channel.IsCH_R_R() ? -1 : CChannelSpecManager::CHANDEFVALUE)
{
    if (channel.IsCH_SPO() || channel.IsCH_R_R() || channel.type == HeartRateType)
        m_lowest = 1;
    if (channel.IsCH_SPO())
        m_highest = 100;
}

QString signalValueAt(const ChannelSpec &channel, double second)
{
    if (!channel.DisplayMinMax() && !channel.IsCH_POS())
        return {};
    const auto index = static_cast<std::size_t>(std::max(second, 0.0) * channel.rate());
    if (index >= channel.sampleCount() || !MeasuredSamples(channel).contain(channel.GetDataSignal()[index]))
        return g_NoValueText;
    const int value = CDM::Round(channel.GetRealValue(channel.GetDataSignal()[index]));
    return (channel.GetFmtValue(value) + ' ' + channel.GetUnit()).simplified();
}
