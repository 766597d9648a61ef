#include "common/foundation/values/device_values.h"
#include "gearbase/data/download/leak_tools.h"
#include "gearbase/data/download/oximetry_calculator.h"
#include "gearbase/data/recording/channel_set.h"
#include "gearbase/data/recording/signal_tools.h"
#include "plugin/device/download/download_data.h"

#include <algorithm>
#include <array>
#include <bit>
#include <optional>

namespace
{

constexpr std::int32_t missing = CChannelSpecManager::CHANDEFVALUE, missingBlock = -1;

CKestoAutoData::CalculatorFactory makeCalculator;

bool isMissing(std::int32_t sample)
{
    return sample == missing || sample == missingBlock;
}

/// A hidden channel of the same shape and length.
ChannelSpec derivedChannel(const ChannelSpec &source, const QString &code, ChannelType type, int number)
{
    ChannelSpec channel(code, source.minimum, source.maximum, source.rate(), source.bits, source.order, type);
    channel.LoadChannelString(code);
    channel.sourceName = QStringLiteral("Chan%1").arg(number);
    channel.BuildDataSignal(source.sampleCount());
    return channel;
}

/// The bits of `mask`, moved up so that the highest one becomes the high level.
void takeBits(const ChannelSpec &source, unsigned mask, ChannelSpec &target)
{
    const unsigned scale = CChannelSpecManager::DET_HIGH_LEVEL / std::bit_floor(mask);
    std::ranges::transform(source.GetDataSignal(), target.GetDataSignal().begin(), [=](std::int32_t sample) {
        return isMissing(sample) ? missing
                                 : static_cast<std::int32_t>((static_cast<unsigned>(sample) & mask) * scale);
    });
}

/// One channel for each thing that a device marks in one byte.
std::vector<ChannelSpec> splitMarks(const ChannelSpec &source, const QString &pattern, ChannelType type)
{
    using Masks = CChannelSpecManager;
    constexpr std::array<unsigned, 7> masks{
        Masks::MASQ_DET_LID,   Masks::MASQ_DET_PAUSE,   Masks::MASQ_DET_RFLT, Masks::MASQ_DET_HYPO,
        Masks::MASQ_DET_PHLID, Masks::MASQ_DET_CYCRPSA, Masks::MASQ_DET_RUN};
    std::vector<ChannelSpec> channels;
    for (std::size_t i = 0; i < masks.size() && !source.IsDataSignalEmpty(); ++i) {
        const int number = static_cast<int>(i);
        channels.push_back(derivedChannel(source, pattern.arg(number), type, number + 10));
        takeBits(source, masks[i], channels.back());
    }
    return channels;
}

} // namespace

bool CKestoAutoData::ProcessHDData(const AnalyzeParameters &parameters)
{
    const auto lowSaturation = static_cast<int>(parameters.GetOxyAnalyzeParameters().GetIZSatVal());
    const auto desaturation = static_cast<int>(parameters.GetOxyAnalyzeParameters().GetDesat());
    m_signalsReady = false;
    forgetRecording();
    if (currentSettings().IsBilevel()) {
        BuildDetectionsSignals();
        BuildBilevelIndicators();
        ParseIn01();
        BuildRespEventFromDeviceDETsignals();
        // The events need the breaths that the device started, the page shows the patient's own.
        if (ChannelSpec *breaths = channel(ChannelSpec::GetSPontCycCH_Name()))
            std::ranges::transform(
                breaths->GetDataSignal(), channel(ChannelSpec::GetMSKDiscCH_Name())->GetDataSignal(),
                breaths->GetDataSignal().begin(), [](std::int32_t driven, std::int32_t maskOff) {
                    return driven == missing ? missing : driven != 0 || maskOff != 0 ? 0 : 254;
                });
        BuildRespiratoryRateSignal(GetChannelIndex("DT5"));
        ProcessZIDesat(true, lowSaturation);
        ProcessResidualLeak();
    } else {
        ExtractRampfromLeak();
        if (channel(ChannelSpec::GetDETCh_Name()) && !BuildDetectionsSignals())
            return false;
        ParseIn01();
        ProcessZIDesat(true, lowSaturation);
        if (BuildRespEventFromDeviceDETsignals())
            ClassifyAPN();
        if (NoCORDIXData())
            DESatDetector(true, desaturation);
        ProcessResidualLeak();
        Invert_THO_ABD();
    }
    ParsePosition();
    ReadEvtsFromDisk();
    SortEventOnPosition();
    m_signalsReady = true;
    SetModifiedFlag(true);
    return true;
}

/// The device marks the ramp in the lowest bit of the leak.
void CKestoAutoData::ExtractRampfromLeak()
{
    ChannelSpec *leak = channel(ChannelSpec::GetLeakCH_Name());
    if (!leak)
        return;
    m_ramps.clear();
    const auto seconds = [&](std::size_t samples) {
        return static_cast<float>(samples) / static_cast<float>(leak->rate());
    };
    bool isInRamp = false;
    std::size_t start = 0, length = 0; // the length after the first sample
    ChannelSpec::Samples &samples = leak->GetDataSignal();
    for (std::size_t i = 0; i < samples.size(); ++i) {
        if (isMissing(samples[i]))
            continue;
        const bool isRamp = (samples[i] & 1) != 0;
        samples[i] &= ~1;
        if (isRamp && !isInRamp) {
            start = i;
            length = 0;
        } else if (isRamp) {
            ++length;
        } else if (isInRamp) {
            addRamp(seconds(start), seconds(length), EventOrigin::Device);
        }
        isInRamp = isRamp;
    }
    if (isInRamp && length > 0)
        addRamp(seconds(start), seconds(length), EventOrigin::Device);
}

bool CKestoAutoData::BuildDetectionsSignals()
{
    const ChannelSpec *detections = channel(ChannelSpec::GetDETCh_Name());
    if (!detections)
        return false;
    std::vector<ChannelSpec> channels = splitMarks(*detections, "DT%1", DetectionType);
    if (channels.empty())
        return false;
    ChannelSpec events = channels[1], snoring = channels[2];
    events.LoadChannelString(ChannelSpec::GetDevEvtCH_Name());
    snoring.LoadChannelString(ChannelSpec::GetSNGCH_Name());
    GetChannelMgr().AddChannel(std::move(snoring));
    GetChannelMgr().AddChannel(std::move(events));
    for (ChannelSpec &channel : channels)
        GetChannelMgr().AddChannel(std::move(channel));
    return true;
}

bool CKestoAutoData::ParseCommands(const ChannelSpec &commands)
{
    std::vector<ChannelSpec> channels = splitMarks(commands, "CM%1", CommandType);
    for (ChannelSpec &channel : channels)
        GetChannelMgr().AddChannel(std::move(channel));
    return !channels.empty();
}

bool CKestoAutoData::BuildBilevelIndicators()
{
    constexpr unsigned count = 5;
    const ChannelSpec *indicators = GetChannelMgr().GetCmdChannel();
    if (!indicators)
        return false;
    const auto known = static_cast<int>(GetChannelMgr().GetChannelList().size() % 256);
    for (unsigned bit = 0; bit < count; ++bit) {
        ChannelSpec channel = derivedChannel(*indicators, ChannelSpec::GetIndicatorsBilCH_Name(),
                                             DetectionType, known + static_cast<int>(bit));
        channel.SetBilevelY17DisplayName(bit);
        takeBits(*indicators, 1U << bit, channel);
        GetChannelMgr().AddChannel(std::move(channel));
    }
    return true;
}

/// Takes the mask's own leak off, and keeps in the result buffer how much leak the device can compensate.
void CKestoAutoData::ProcessResidualLeak()
{
    const ChannelSpec *pressure = channel(ChannelSpec::GetPressureCH_Name());
    ChannelSpec *leak = channel(ChannelSpec::GetLeakCH_Name());
    const auto *settings = dynamic_cast<const CKestoAutoSettings *>(GetSettings(0));
    const int ratio = pressure && leak ? pressure->rate() / leak->rate() : 0; // samples of each leak
    if (ratio < 1 || !settings)
        return;

    const auto meanPressure = [&, &samples =
                                      pressure->GetDataSignal()](std::size_t index) -> std::optional<int> {
        const std::size_t count = static_cast<std::size_t>(ratio), first = index * count;
        if (first + count > samples.size())
            return {};
        int sum = 0;
        for (std::size_t i = first; i < first + count; ++i) {
            if (isMissing(samples[i]))
                return {};
            sum += samples[i];
        }
        return sum / ratio;
    };
    const int a = settings->GetCoefficient_A_fuite(), b = settings->GetCoefficient_B_fuite();
    CDeviceDataManipulation mask;
    mask.KCoefficientCalculation(static_cast<std::uint8_t>(settings->GetTheoreticalMaskLeakValue()));
    leak->BuildResultBuffer();
    for (std::size_t i = 0; i < leak->sampleCount(); ++i) {
        std::int32_t &sample = leak->GetDataSignal()[i], &limit = leak->GetDataResult()[i];
        const std::optional<int> mean = meanPressure(i);
        limit = missingBlock;
        if (!mean || isMissing(sample)) {
            sample = missingBlock;
            continue;
        }
        if (sample < 1) {
            limit = missing;
            continue;
        }
        const auto second = static_cast<double>(i / static_cast<std::size_t>(leak->rate()));
        if (const CKestoBaseSettings *now =
                GetSettings(GetStartRecordTime() + CMyOleDateTimeSpan::fromSeconds(second), true))
            mask.KCoefficientCalculation(static_cast<std::uint8_t>(now->GetTheoreticalMaskLeakValue()));
        const auto at = static_cast<std::uint8_t>(*mean);
        const auto highest = static_cast<std::uint8_t>(CDM::Round((at * a + b * 100) / 60.0));
        sample = mask.ResidualLeakCalculation(static_cast<std::uint8_t>(sample), at);
        limit = mask.ResidualLeakCalculation(highest, at);
    }
}

/// Early firmware of one model exchanges the belts.
void CKestoAutoData::Invert_THO_ABD()
{
    constexpr int lastExchanged = 10800;
    ChannelSpec *thorax = channel(ChannelSpec::GetTHOCH_Name()),
                *abdomen = channel(ChannelSpec::GetABDCH_Name());
    if (thorax && abdomen && firmwareOf2700().value_or(lastExchanged + 1) <= lastExchanged)
        std::swap(thorax->GetDataSignal(), abdomen->GetDataSignal());
}

void CKestoAutoData::ParsePosition()
{
    if (ChannelSpec *position = GetChannelMgr().GetPositionChannel())
        position->ParsePOSITION_BATT();
}

void CKestoAutoData::SortEventOnPosition()
{
    const ChannelSpec *position = GetChannelMgr().GetPositionChannel();
    if (!position)
        return;
    for (Event &event : m_events)
        if (event.IsManualOrAlgo())
            event.position = static_cast<BodyPosition>(position->GetPosition(event.start));
}

void CKestoAutoData::setCalculatorFactory(CalculatorFactory factory)
{
    makeCalculator = std::move(factory);
}

void CKestoAutoData::PrepareOxyReport()
{
    if (!m_reportCalculator && makeCalculator)
        m_reportCalculator = makeCalculator(*this);
    if (m_reportCalculator)
        m_reportCalculator->ComputeAll();
}

double CKestoAutoData::ProcessSpontaneaousCycles() const
{
    if (m_flowCycles.empty())
        return -1;
    const RespiratoryFlowCycle &last = m_flowCycles.back();
    const std::vector<std::uint8_t> excluded =
        timeNotAnalysed(static_cast<std::size_t>(last.start) + 1, last.rate, false);
    int driven = 0, spontaneous = 0;
    for (const RespiratoryFlowCycle &cycle : m_flowCycles) {
        if (excluded[static_cast<std::size_t>(cycle.start)])
            continue;
        driven += cycle.isDriven();
        spontaneous += cycle.isSpontaneous();
    }
    const int known = driven + spontaneous;
    return known > 0 ? static_cast<double>(spontaneous) / known : -1;
}

void CKestoAutoData::BuildRespiratoryRateFromFlowSignal(const AlgoAdvParameters &parameters)
{
    constexpr int highest = 50, bits = 8, order = 14;
    const ChannelSpec *flow = channel(ChannelSpec::GetFlowCH_Name());
    if (!flow)
        return;
    ChannelSpec rates(ChannelSpec::GetR_RCH_Name(), 0, highest, flow->rate(), bits, order, RateType);
    rates.LoadChannelString(ChannelSpec::GetR_RCH_Name());
    rates.BuildDataSignal(flow->sampleCount());
    std::vector<RespiratoryFlowCycle> cycles;
    ET3Tools(*flow, flow->GetDataSignal())
        .FlowRate(parameters.getFlowInspDetSens(), parameters.getFlowExpDetSens(), cycles,
                  rates.GetDataSignal());
    GetChannelMgr().AddChannel(std::move(rates));
}
