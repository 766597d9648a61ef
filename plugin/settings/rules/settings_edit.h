#pragma once

#include "gearbase/data/card/settings_card.h"
#include "plugin/device/settings/settings_record.h"

#include <optional>

/// The rules by which a prescription is edited. The record falls into blocks (pressures, ramp times, HC+,
/// expert values, every other value by itself): an edit that changes something settles its block, that is,
/// brings each of its values into its range. All other blocks stay as they came, whatever they hold.
class SettingsEdit
{
public:
    enum class Value {
        Pressure,
        Minimum,
        Maximum,
        Epap,
        Ipap,
        RampStart,
        ApnoeaLimit,
        Frequency,
        Ratio,
        RiseTime,
        InspiratoryTrigger,
        ExpiratoryTrigger,
        Brightness,
        Humidifier,
        HeatedTube,
        MaskLeak
    };
    /// In the record's units; `highest` can be reached. With `lowest` above it the value cannot be edited.
    struct Range {
        int lowest, highest, step;
    };
    enum class Mode { Cpap, Automatic, Bpap };
    /// HC+ as the practitioner prescribes it.
    struct Comfort {
        enum When { Never, EntireSession, DuringRamp };
        When when = Never;
        int level = 0; ///< 0 to 2
        bool operator==(const Comfort &) const = default;
    };
    enum class Circuit { Tube15mm, Tube22mm, Specific };
    using Group = CKestoAutoSettings::Group;

    static constexpr int autoRamp = -1, rampStep = 5, longestRamp = 45; ///< minutes
    static constexpr int comfortLevels = 3, maskTypes = 4;

    /// `defaults` is of the same device type and gives the limits too. The card is read during the call only.
    SettingsEdit(const CKestoAutoSettings &edited, const CKestoAutoSettings &defaults,
                 const CDeviceSDcard *card = nullptr);

    CKestoAutoSettings result() const;
    /// For showing; what is handed on is result().
    const CKestoAutoSettings &record() const { return m_record; }
    void restoreDefaults();
    /// Takes the algorithm's parameters and detectors, nothing of the prescription.
    void takeAdvanced(const CKestoAutoSettings &advanced);

    // Values on a scale. Editing one of the other family is refused with std::invalid_argument.

    /// While the backup is off, the frequency is the one with which it would come on: ask isBackupOn().
    int value(Value) const;
    Range range(Value) const;
    /// With its unit, as it stands beside the bar.
    QString valueText(Value) const;
    /// A dragged thumb or a typed leak.
    void set(Value, int value);
    /// An arrow: -1 or 1.
    void step(Value, int direction);
    int pressureStep() const { return m_pressureStep; }

    // Mode and bilevel parameters

    Mode mode() const;
    /// Nothing happens when the device has no such mode.
    void setMode(Mode);
    bool isBackupOn() const;
    void setBackup(bool on);
    /// Why the pressure cannot rise within one inspiration; Txt{}: it can.
    Txt slopeHint() const;

    // Ramp, as the lists show it

    /// The practitioner's choice: 0, autoRamp or the longest time that the patient may choose.
    int rampLimit() const;
    void setRampLimit(int limit);
    /// The patient's choice; under Auto ramp 0 or longestRamp.
    int rampTime() const;
    void setRampTime(int minutes);

    // HC+ and expert values, of the auto-CPAP family only

    Comfort comfort() const;
    void setComfort(Comfort);
    bool offersComfortDuringRamp() const;
    bool isComfortOn() const;
    void setComfortOn(bool on);
    bool isDecreaseSlow() const;
    void setDecreaseSlow(bool slow);
    bool followsFlowLimitation() const;
    /// As the last detector it stays on: without any the device would give a fixed pressure.
    void setFollowsFlowLimitation(bool on);

    // Circuit, accessories and general values

    Circuit circuit() const;
    /// A specific calibration is made on the device and cannot be chosen.
    void setCircuit(Circuit);
    /// 0: a leak of one's own; 1 to 3: types A to C.
    int maskType() const;
    void setMaskType(int type);
    void setLeakOfChosenMask(int litresPerMinute);
    bool offersHumidifier() const;
    bool offersHeatedTube() const;
    void setPressoStart(bool on) { m_record.SetAutoOn(on); }
    void setUnit(CPAP_PRESSURE_UNIT unit) { m_record.SetPressureUnit(unit); }
    void setLocked(bool locked);

    // The groups that a memory card programs

    bool isForCard() const { return m_cardType.has_value(); }
    bool isTicked(Group group) const { return (m_ticks & group) != 0; }
    void setTicked(Group, bool ticked);
    /// The card's other items stay as they are. The expert group counts in the automatic mode only.
    void writeTicks(CDeviceSDcard &card) const;

private:
    static constexpr int fineStep = 5; ///< tenths of cmH2O

    int stored(Value) const;
    void store(Value, int value);
    int reference() const;
    int storedRampLimit() const;
    int storedRampTime() const;
    void storeRamp(int limit, int time);
    void storeComfort(Comfort, bool on);
    bool hasComfortDuringRamp() const;
    /// Nobody knows which ones the device has: a filed download of a bilevel device does not tell them.
    bool offersAllAccessories() const
    {
        return m_cardType == SDCARD_CARD_TYPE::Maintenance || (isForCard() && m_record.IsBilevel());
    }
    bool programs(Group group) const { return !isForCard() || isTicked(group); }
    void requireOwn(Value) const;

    void takeTicks(std::uint16_t mask);
    void move(Value, int target);
    void settle(Value);
    void settleBelow(Value, Value ceiling);
    void settlePressures();
    void settleRamp();
    void settleMaskLeak();
    void settleGroup(Group);
    void dropComfortWithoutRamp();

    void restoreAutoPressures();
    [[nodiscard]] bool restoreBilevelPrescription();
    void restoreHumidifier();
    void restoreCircuit();

    CKestoAutoSettings m_record, m_defaults;
    std::optional<SDCARD_CARD_TYPE> m_cardType;
    std::uint32_t m_ticks = 0;
    int m_pressureStep;
    int m_firstModeWord;
    int m_automaticWord; ///< with which the automatic mode comes on; the remembered one may be another
    int m_lastFrequency;
    bool m_cameWithComfortDuringRamp;
    bool m_pressuresSettled = false;
    Txt m_slopeCause = Txt::NewDeltaPressureTooHigh;
};

/// The step of the pressure bars in the profile, tenths of cmH2O: 5 or 10, any other counts as absent.
int profileStep(int absent);
/// False when the profile could not be written.
bool storeProfileStep(int step);
