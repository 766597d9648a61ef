#include "plugin/settings/rules/settings_edit.h"

#include "common/foundation/files/profile_file.h"

#include <algorithm>
#include <stdexcept>

// The values on a scale and the mode; lists, switches and ticks are in settings_choices.cpp.

namespace
{

using Settings = CKestoAutoSettings;
using Value = SettingsEdit::Value;
using Range = SettingsEdit::Range;

constexpr Range frequencies{40, 250, 10}, ratios{105, 140, 5}, ownLeaks{20, 60, 2};
constexpr int middleBrightness = 5, automaticTube = 6;

bool isEmpty(const Range &range)
{
    return range.lowest > range.highest;
}

int bounded(int value, const Range &range)
{
    return isEmpty(range) ? value : std::clamp(value, range.lowest, range.highest);
}

/// A pressure travels in one byte.
Range pressures(int lowest, int highest, int step)
{
    return {std::max(lowest, 0), std::min(highest, 0xFF), step};
}

enum Family { Both, AutoCpap, Bilevel };
enum Block { Pressures, Alone };

/// Whose a value is, what an edit of it settles, and where the record keeps it.
struct ValueRow {
    Value value;
    Family family;
    Block block;
    int (*get)(const Settings &);
    void (*set)(Settings &, int);
    bool isPressure = false;
    Range range{};    ///< of a value whose limits depend on no other
    Txt slopeCause{}; ///< said when its edit leaves the pressure no time to rise
};

#define KEPT(name)                                                                                           \
    [](const Settings &s) -> int { return s.Get##name(); },                                                  \
        [](Settings &s, int number) { s.Set##name(number); }
#define KEPT_BY_FAMILY(name)                                                                                 \
    [](const Settings &s) -> int {                                                                           \
        if (s.IsBilevel())                                                                                   \
            return s.GetPairo##name();                                                                       \
        return s.Get##name();                                                                                \
    },                                                                                                       \
        [](Settings &s, int number) { s.IsBilevel() ? s.SetPairo##name(number) : s.Set##name(number); }

// clang-format off
constexpr ValueRow rows[]{
    {Value::Pressure,           Both,     Pressures, KEPT_BY_FAMILY(ConsPressure), true},
    {Value::Minimum,            AutoCpap, Pressures, KEPT(MinPressure), true},
    {Value::Maximum,            AutoCpap, Pressures, KEPT(MaxPressure), true},
    {Value::Epap,               Bilevel,  Pressures, KEPT(EPAP), true, {}, Txt::NewDeltaPressureTooHigh},
    {Value::Ipap,               Bilevel,  Pressures, KEPT(IPAP), true, {}, Txt::NewDeltaPressureTooHigh},
    {Value::RampStart,          Both,     Pressures, KEPT_BY_FAMILY(ComfortPressure), true},
    {Value::ApnoeaLimit,        AutoCpap, Alone,     KEPT(PresMaxCmdPause), true},
    {Value::Frequency,          Bilevel,  Pressures, KEPT(BackupFrequency), false, frequencies, Txt::NewBackupFValueTooHigh},
    {Value::Ratio,              Bilevel,  Pressures, KEPT(IERatio), false, {}, Txt::NewIERatioTooLow},
    {Value::RiseTime,           Bilevel,  Pressures, KEPT(RiseTime), false, {1, 5, 1}, Txt::NewRiseTimeTooHigh},
    {Value::InspiratoryTrigger, Bilevel,  Pressures, KEPT(PairoSensibiliteInspi), false, {1, 10, 1}},
    {Value::ExpiratoryTrigger,  Bilevel,  Pressures, KEPT(PairoSensibiliteExpi), false, {1, 10, 1}},
    {Value::Brightness,         Both,     Alone,     KEPT(LCDContrast), false, {1, 10, 1}},
    {Value::Humidifier,         Both,     Alone,     KEPT(HumidifierLevel), false, {0, 10, 1}},
    {Value::HeatedTube,         Both,     Alone,     KEPT(HeatedTubeLevel), false, {0, automaticTube, 1}},
    {Value::MaskLeak,           Both,     Alone,     [](const Settings &s) { return s.GetTheoreticalMaskLeakValue(); },
     [](Settings &s, int litres) { s.SetTheoreticalMaskLeak(s.GetTheoreticalMaskLeakCode(), litres); }, false, ownLeaks}};
// clang-format on
#undef KEPT
#undef KEPT_BY_FAMILY

const ValueRow &rowOf(Value value)
{
    const auto row = std::ranges::find(rows, value, &ValueRow::value);
    if (row == std::end(rows))
        throw std::invalid_argument("the settings hold no such value");
    return *row;
}

} // namespace

SettingsEdit::SettingsEdit(const Settings &edited, const Settings &defaults, const CDeviceSDcard *card)
    : m_record(edited), m_defaults(defaults), m_pressureStep(profileStep(fineStep)),
      m_firstModeWord(edited.GetModeAutoCPAP()), m_automaticWord(edited.GetAutoCPAPMemory()),
      m_lastFrequency(frequencies.lowest), m_cameWithComfortDuringRamp(hasComfortDuringRamp())
{
    if (card)
        m_cardType = card->GetCardType();

    // The only two values that are stored as shown without having been touched.
    if (maskType() != 0)
        settleMaskLeak();
    if (m_record.GetHeatedTubePlugged()) {
        if (stored(Value::HeatedTube) == automaticTube && !offersHumidifier())
            store(Value::HeatedTube, 1);
        settle(Value::HeatedTube);
    }

    if (card)
        takeTicks(card->GetMask());
}

Settings SettingsEdit::result() const
{
    Settings result = m_record;
    if (const int word = result.GetModeAutoCPAP(); word != 0 && word != m_firstModeWord)
        result.SetAutoCPAPMemory(word, false);
    return result;
}

void SettingsEdit::takeAdvanced(const Settings &advanced)
{
    const int apnoeaLimit = m_record.GetPresMaxCmdPause();
    static_cast<AlgorithmParameters &>(m_record) = advanced;
    m_record.SetPresMaxCmdPause(apnoeaLimit);
    m_record.SetPourcentDimAmpPause(advanced.GetPourcentDimAmpPause());
    if (m_record.GetModeAutoCPAP() != 0 && advanced.GetModeAutoCPAP() != 0)
        m_record.SetModeAutoCPAP(advanced.GetModeAutoCPAP(), false);
}

int SettingsEdit::stored(Value value) const
{
    return rowOf(value).get(m_record);
}

void SettingsEdit::store(Value value, int number)
{
    if (number != stored(value)) // some setters write a second copy, which may have come different
        rowOf(value).set(m_record, number);
}

int SettingsEdit::value(Value value) const
{
    const int number = stored(value);
    if (value == Value::Frequency && !isBackupOn())
        return m_lastFrequency;
    if (value == Value::Brightness && number != bounded(number, range(value)))
        return middleBrightness;
    return number;
}

int SettingsEdit::reference() const
{
    if (mode() == Mode::Cpap)
        return stored(Value::Pressure);
    return stored(mode() == Mode::Bpap ? Value::Epap : Value::Maximum);
}

Range SettingsEdit::range(Value value) const
{
    const int lowest = m_defaults.GetLimMiniPressure(), highest = m_defaults.GetLimMaxiPressure();
    const int lowestBilevel = m_defaults.GetBilevelLowestPressure();
    const int highestBilevel = m_defaults.GetBilevelHighestPressure();
    switch (value) {
    case Value::Pressure:
    case Value::Minimum:
    case Value::Maximum:
        return pressures(lowest, highest, m_pressureStep);
    case Value::Epap:
        return pressures(lowestBilevel, std::min(highest, highestBilevel), m_pressureStep);
    case Value::Ipap:
        return pressures(lowestBilevel, highestBilevel, m_pressureStep);
    case Value::RampStart: {
        const bool isOnStep = stored(value) % m_pressureStep == 0 && reference() % m_pressureStep == 0;
        return pressures(mode() == Mode::Bpap ? lowestBilevel : lowest, reference(),
                         isOnStep ? m_pressureStep : fineStep);
    }
    case Value::ApnoeaLimit:
        return pressures(stored(Value::Minimum), highest, m_pressureStep);
    case Value::Ratio:
        return {m_record.CheckIERatioBound(ratios.lowest), ratios.highest, ratios.step};
    default:
        return rowOf(value).range;
    }
}

QString SettingsEdit::valueText(Value which) const
{
    const int number = value(which);
    if (rowOf(which).isPressure) {
        const QString pressure = m_record.FormatPressure(number, true);
        return pressure.isEmpty() ? QStringLiteral("--") : pressure;
    }
    if (which == Value::Frequency)
        return QString::number(number / 10) + ' ' + text(Txt::Bpm);
    return which == Value::Ratio ? Settings::GetIERatioString(number) : QString::number(number);
}

void SettingsEdit::requireOwn(Value value) const
{
    if (rowOf(value).family == (m_record.IsBilevel() ? AutoCpap : Bilevel))
        throw std::invalid_argument("the value belongs to the other family of devices");
}

void SettingsEdit::set(Value value, int number)
{
    requireOwn(value);
    const Range limits = range(value);
    if (value == Value::MaskLeak) {
        if (maskType() == 0)
            move(value, number);
        return;
    }
    move(value, number >= limits.highest ? number : number / limits.step * limits.step);
}

void SettingsEdit::step(Value which, int direction)
{
    requireOwn(which);
    const Range limits = range(which);
    if (isEmpty(limits))
        return;
    const int from = std::clamp(value(which), limits.lowest - 1, limits.highest + 1);
    if (which == Value::MaskLeak)
        setMaskType(0);
    move(which, (direction > 0 ? from / limits.step + 1 : (from - 1) / limits.step) * limits.step);
}

void SettingsEdit::move(Value value, int target)
{
    const Range limits = range(value);
    if (isEmpty(limits))
        return;
    target = bounded(target, limits);
    if (value == Value::Frequency && !isBackupOn()) {
        m_lastFrequency = target;
        return;
    }
    if (target == stored(value))
        return;

    store(value, target);
    if (value == Value::Maximum)
        store(Value::Minimum, std::min(stored(Value::Minimum), target));
    else if (value == Value::Minimum)
        store(Value::Maximum, std::max(stored(Value::Maximum), target));
    else if (value == Value::Ipap)
        store(Value::Epap, std::min(stored(Value::Epap), target));
    else if (value == Value::Epap)
        store(Value::Ipap, std::max(stored(Value::Ipap), target));

    if (const Txt cause = rowOf(value).slopeCause; cause != Txt{})
        m_slopeCause = cause;
    if (rowOf(value).block == Pressures)
        settlePressures();
}

void SettingsEdit::settle(Value which)
{
    store(which, bounded(value(which), range(which)));
}

void SettingsEdit::settleBelow(Value value, Value ceiling)
{
    Range limits = range(value);
    limits.highest = std::min(limits.highest, stored(ceiling));
    store(value, bounded(stored(value), limits));
}

void SettingsEdit::settlePressures()
{
    // In this order: each range may depend on the values before it.
    settle(Value::Pressure);
    if (m_record.IsBilevel()) {
        settle(Value::Ipap);
        settleBelow(Value::Epap, Value::Ipap);
        if (isBackupOn())
            m_lastFrequency =
                bounded(stored(Value::Frequency) / frequencies.step * frequencies.step, frequencies);
        store(Value::Frequency, isBackupOn() ? m_lastFrequency : 0);
        const int nearestRatio = (stored(Value::Ratio) + ratios.step / 2) / ratios.step * ratios.step;
        store(Value::Ratio, bounded(nearestRatio, range(Value::Ratio)));
        for (const Value value : {Value::RiseTime, Value::InspiratoryTrigger, Value::ExpiratoryTrigger})
            settle(value);
    } else {
        settle(Value::Maximum);
        settleBelow(Value::Minimum, Value::Maximum);
    }
    settle(Value::RampStart);
    m_pressuresSettled = true;
}

SettingsEdit::Mode SettingsEdit::mode() const
{
    if (m_record.IsModeBilevel())
        return Mode::Bpap;
    return m_record.IsNuvoAuto() && m_record.GetModeAutoCPAP() != 0 ? Mode::Automatic : Mode::Cpap;
}

void SettingsEdit::setMode(Mode wanted)
{
    if (wanted == mode())
        return;
    if (mode() == Mode::Automatic)
        m_automaticWord = m_record.GetModeAutoCPAP();
    if (m_record.IsBilevel() && wanted == Mode::Bpap)
        m_record.SetPairoModeBilevel();
    else if (m_record.IsBilevel() && wanted == Mode::Cpap)
        m_record.SetPairoModeCPAP();
    else if (m_record.IsNuvoAuto() && wanted != Mode::Bpap)
        m_record.SetModeAutoCPAP(wanted == Mode::Cpap ? 0 : m_automaticWord, false);
    if (wanted == mode()) // not so without any detector
        settlePressures();
}

bool SettingsEdit::isBackupOn() const
{
    return m_record.IsBilevelST() && m_record.GetBackupFrequency() != 0;
}

void SettingsEdit::setBackup(bool on)
{
    if (!m_record.IsBilevelST() || on == isBackupOn())
        return;
    if (!on)
        m_lastFrequency = stored(Value::Frequency);
    store(Value::Frequency, on ? m_lastFrequency : 0);
    m_slopeCause = rowOf(Value::Frequency).slopeCause;
    settlePressures();
}

Txt SettingsEdit::slopeHint() const
{
    const bool counts =
        mode() == Mode::Bpap && isBackupOn() && m_pressuresSettled && programs(Settings::Pressures);
    return counts && !m_record.CheckSlope() ? m_slopeCause : Txt{};
}

int profileStep(int absent)
{
    const int step = appProfile().number("Settings", "Increment", absent);
    return step == 5 || step == 10 ? step : absent;
}

bool storeProfileStep(int step)
{
    return appProfile().setNumber("Settings", "Increment", step);
}
