#pragma once

#include "gearbase/data/recording/breath_cycle.h"

#include <cstdint>
#include <span>
#include <vector>

class ChannelSpec;

/// Stretches found in a signal, in samples.
struct EVENT_DATA {
    std::vector<std::int32_t> starts, lengths;
};

/// The search for falls of the oxygen saturation: its thresholds and what it found.
struct AROUSAL_DATA {
    std::int32_t threshold = 3;           ///< percent below the maximum before the fall
    std::int32_t window = 0;              ///< samples within which a fall begins and within which it ends
    std::int32_t minimum = 0;             ///< samples that a fall lasts at least
    std::int32_t recovery = 2;            ///< percent above the lowest value that end a fall
    std::vector<std::int32_t> starts;     ///< the maximum before the fall
    std::vector<std::int32_t> references; ///< the first sample below the threshold
    std::vector<std::int32_t> ends;
};

/// Breaths and flow in, runs of flow-limited breaths out; start and end samples.
struct FLOWLIM_DATA {
    std::span<const RespiratoryFlowCycle> cycles;
    std::span<const std::int32_t> flow;
    std::vector<std::int32_t> starts, ends;
};

/// Detectors over one signal of a recording. Samples of 255 and -1 are missing.
/// The samples belong to the caller and outlive the object.
class ET3Tools
{
public:
    ET3Tools(const ChannelSpec &channel, std::span<const std::int32_t> samples);
    ET3Tools(int samplesPerSecond, std::span<const std::int32_t> samples);

    /// What `breathMarks` holds where a breath is marked, and elsewhere.
    static constexpr std::int32_t breath = 192, noBreath = 64;
    /// What the outputs hold inside an event; 0 elsewhere.
    static constexpr std::int32_t inEvent = 128;

    /// Stretches without a marked breath. `output` is as long as the signal.
    void ApneaDet(std::span<const std::int32_t> breathMarks, std::span<std::int32_t> output,
                  int minimumSeconds, EVENT_DATA &found) const;
    /// Runs of breaths whose amplitude lies `decreasePercent` below that of the breaths before, for two
    /// minutes at most. A run that holds an apnoea of `apnoeaSeconds` is none.
    void HypopneaDet(std::span<const std::int32_t> breathMarks, std::span<std::int32_t> output,
                     int minimumSeconds, int decreasePercent, int apnoeaSeconds, EVENT_DATA &found) const;
    /// The breaths on a belt.
    void THO_ABD_BreathDetection(int inspirationSensitivity, int expirationSensitivity,
                                 std::vector<RespiratoryFlowCycle> &cycles) const;
    /// The breaths on the flow, and for every sample the respiratory rate x 5.1.
    void FlowRate(int inspirationSensitivity, int expirationSensitivity,
                  std::vector<RespiratoryFlowCycle> &cycles, std::span<std::int32_t> rates) const;
    /// Falls of the oxygen saturation, in a signal without missing samples; answers their number.
    int PTTArousal(AROUSAL_DATA &data) const;

private:
    int m_rate;
    std::span<const std::int32_t> m_samples;
};

/// Finds runs of flow-limited breaths.
class CalculFlowLimitation
{
public:
    explicit CalculFlowLimitation(FLOWLIM_DATA &data) : m_data(data) {}
    void ProcessFL();

private:
    FLOWLIM_DATA &m_data;
};
