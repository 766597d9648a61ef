#include "plugin/device/settings/settings_record.h"

#include <algorithm>
#include <numeric>
#include <span>

// The byte blocks in which devices, memory cards and the data server exchange settings. Each order stands in
// one table, which is read for both directions.

// A setting that stands in no order would be edited, and never sent.
#pragma GCC diagnostic error "-Wunused-const-variable"

namespace
{

using Settings = CKestoAutoSettings;
using Block = stPAIRO_SETTINGS;

/// One byte of a block and the setting it carries.
struct Field {
    std::int64_t (*get)(const Settings &);
    void (*set)(Settings &, std::uint8_t);
};

constexpr Field unused{[](const Settings &) -> std::int64_t { return 0; }, [](Settings &, std::uint8_t) {}};

#define SETTING(name, accessor)                                                                              \
    constexpr Field name{[](const Settings &s) -> std::int64_t { return s.Get##accessor(); },                \
                         [](Settings &s, std::uint8_t byte) { s.Set##accessor(byte); }};

// Algorithm parameters, named as in the record.
#define ALGORITHM_PARAMETER(name, initial) SETTING(name, name)
#include "plugin/device/settings/algorithm_parameters.inc"
#undef ALGORITHM_PARAMETER
SETTING(PourcentDimAmpPause, PourcentDimAmpPause)

// Prescription
SETTING(setPressure, ConsPressure)
SETTING(minPressure, MinPressure)
SETTING(maxPressure, MaxPressure)
SETTING(lowerLimit, LimMiniPressure)
SETTING(upperLimit, LimMaxiPressure)
SETTING(rampStart, ComfortPressure)
SETTING(rampTime, RampTime)
SETTING(maxRampTime, MaxRampTime)
SETTING(flags, EnableDisableFlag)
SETTING(calibration, CalibrationFlag)
SETTING(maskLeak, TheoreticalMaskLeak)

// Comfort and accessories
SETTING(humidifierLevel, HumidifierLevel)
SETTING(heatedTubeLevel, HeatedTubeLevel)
SETTING(brightness, LCDContrast)
SETTING(autoStart, AutoOn)
#undef SETTING

// The two mode words, as the record holds them and in the device's order.
constexpr Field modeAsHeld{[](const Settings &s) -> std::int64_t { return s.GetModeAutoCPAP(); },
                           [](Settings &s, std::uint8_t byte) { s.SetModeAutoCPAP(byte, false); }};
constexpr Field memoryAsHeld{[](const Settings &s) -> std::int64_t { return s.GetAutoCPAPMemory(); },
                             [](Settings &s, std::uint8_t byte) { s.SetAutoCPAPMemory(byte, false); }};
constexpr Field mode{[](const Settings &s) -> std::int64_t { return modeBitsToDevice(s.GetModeAutoCPAP()); },
                     [](Settings &s, std::uint8_t byte) { s.SetModeAutoCPAP(byte, true); }};
constexpr Field memory{
    [](const Settings &s) -> std::int64_t { return modeBitsToDevice(s.GetAutoCPAPMemory()); },
    [](Settings &s, std::uint8_t byte) { s.SetAutoCPAPMemory(byte, true); }};

/// The mode word shares its byte with three states of the device, one of which is never written.
constexpr Field modeAndStates{[](const Settings &s) -> std::int64_t {
                                  return mode.get(s) | (s.IsOnline() ? 0x01 : 0) |
                                         (s.IsRampActivated() ? 0x40 : 0);
                              },
                              [](Settings &s, std::uint8_t byte) {
                                  mode.set(s, byte);
                                  s.SetOnline(byte & 0x01);
                                  s.SetComplianceActivated(byte & 0x02);
                                  s.SetRampActivated(byte & 0x40);
                              }};

/// Programmed sets are read in the device's order, but written as the record holds them: whoever programs one
/// has already put the words into the device's order.
constexpr Field programmedMode{modeAsHeld.get, mode.set};
constexpr Field programmedMemory{memoryAsHeld.get, memory.set};

/// On a memory card the mode word stands in the record's order, everywhere else in the device's.
constexpr Field cardMode = modeAsHeld;

constexpr Field bluetooth{[](const Settings &s) -> std::int64_t { return s.GetBluetooth(); },
                          [](Settings &s, std::uint8_t byte) { s.SetBluetooth(byte == 1); }};
constexpr Field modem{[](const Settings &s) -> std::int64_t { return s.IsModemON(); },
                      [](Settings &s, std::uint8_t byte) { byte != 0 ? s.setModem() : s.clearModem(); }};
/// Signed: quarters of an hour.
constexpr Field timeShift{
    [](const Settings &s) -> std::int64_t { return static_cast<std::uint8_t>(s.GetTimeShift()); },
    [](Settings &s, std::uint8_t byte) { s.SetTimeShift(static_cast<std::int8_t>(byte)); }};
/// All bits set for hPa.
constexpr Field pressureUnit{[](const Settings &s) -> std::int64_t {
                                 return s.GetPressureUnit() == CPAP_PRESSURE_UNIT::CmH2O ? 0 : 0xFF;
                             },
                             [](Settings &s, std::uint8_t byte) {
                                 s.SetPressureUnit(byte == 0xFF ? CPAP_PRESSURE_UNIT::HPa
                                                                : CPAP_PRESSURE_UNIT::CmH2O);
                             }};

/// "@!" and "@#"; the latter ends before the memory word.
constexpr std::array configurationOrder{setPressure, maskLeak,    minPressure,   maxPressure,
                                        rampStart,   rampTime,    maxRampTime,   PresMaxCmdPause,
                                        flags,       calibration, modeAndStates, memory};
constexpr std::size_t writtenConfiguration = 11;
constexpr std::size_t beforeMode = 10;

/// Programmed sets, "@]A" with the first 28 fields and "@]B" with the others. The first 12 are also an entry
/// of the settings stack and the echo in a session's header.
// clang-format off
constexpr std::array programmedOrder{
    setPressure,           maskLeak,              rampStart,             rampTime,
    maxRampTime,           flags,                 maxPressure,           minPressure,
    programmedMode,        programmedMemory,      PresMaxCmdPause,       calibration,
    NormalLimit,           FlowLimit,             ExpertLimit,           SurfaceLimit,
    unused,                unused,                unused,                IncremFl,
    unused,                IncremRonflHyp,        PressionHauteMaxi,     TempsMiniRonfHaut,
    IncreRonfl,            TpsAttenteRonfl,       DureePressionHaute,    PourcentDimAmplHypop,
    TpsMiniHypop,          IncremHypop,           IncrePause,            DeltaTpsAug,
    TpsPause,              unused,                DecremConsigne,        DeltaTpsDim,
    SeuilDetPauseCentrale, DecremConsSlow,        Coefficient_A_fuite,   Coefficient_B_fuite,
    RunRefractoryPeriode,  CmdSurXiemeRun,        CmdSurNiemeCycleEnRun, NbreCycleMaxRunBas,
    DeltaTmpEvent,         MaskPressureLimit,     MaxCmdOnSnoring,       SensibiliteInspi,
    SensibiliteExpi,       unused};
// clang-format on
constexpr std::size_t stackEntrySize = 12;
constexpr std::size_t keptProgrammedSet = 49; ///< the last field is none
constexpr std::size_t firstProgrammedCommand = 28;

/// "@t", behind its two echo bytes.
// clang-format off
constexpr std::array defaultsOrder{
    setPressure,           maskLeak,              minPressure,           maxPressure,
    rampTime,              maxRampTime,           flags,                 humidifierLevel,
    NormalLimit,           FlowLimit,             ExpertLimit,           SurfaceLimit,
    PondFl,                PondInt,               PondNml,               IncremFl,
    TempsMaxRonflHaut,     DureePressionHaute,    IncremRonflHyp,        PressionHauteMaxi,
    TempsMiniRonfHaut,     TpsAttenteRonfl,       IncreRonfl,            TpsPause,
    IncrePause,            DeltaTpsAug,           PourcentDimAmplHypop,  TpsMiniHypop,
    IncremHypop,           DeltaTpsDim,           DecremConsigne,        lowerLimit,
    upperLimit,            memory,                mode,                  SeuilDetPauseCentrale,
    DecremConsSlow,        PresMaxCmdPause,       Coefficient_A_fuite,   Coefficient_B_fuite,
    RunRefractoryPeriode,  CmdSurXiemeRun,        CmdSurNiemeCycleEnRun, NbreCycleMaxRunBas,
    DeltaTmpEvent,         MaskPressureLimit,     MaxCmdOnSnoring,       SensibiliteInspi,
    SensibiliteExpi,       rampStart,             calibration,           autoStart,
    heatedTubeLevel,       bluetooth,             brightness};
// clang-format on

/// "@d" and "@c".
constexpr std::array userOrder{pressureUnit, humidifierLevel, heatedTubeLevel, brightness, autoStart};

/// "@O" and "@P", "@r" and "@s", "@u" and "@v".
constexpr std::array advancedOrder{DureePressionHaute,   IncrePause,        IncreRonfl,        TpsPause,
                                   DecremConsigne,       TpsAttenteRonfl,   DeltaTpsDim,       DeltaTpsAug,
                                   IncremRonflHyp,       PressionHauteMaxi, TempsMiniRonfHaut, IncremHypop,
                                   PourcentDimAmplHypop, TpsMiniHypop};
constexpr std::array flowLimitationOrder{NormalLimit, FlowLimit, ExpertLimit, SurfaceLimit, PondFl,
                                         PondInt,     PondNml,   IncremFl,    DecremFl};
constexpr std::array titrationOrder{SeuilDetPauseCentrale, DecremConsSlow,        unused,
                                    Coefficient_A_fuite,   Coefficient_B_fuite,   RunRefractoryPeriode,
                                    CmdSurXiemeRun,        CmdSurNiemeCycleEnRun, NbreCycleMaxRunBas,
                                    DeltaTmpEvent,         MaskPressureLimit,     MaxCmdOnSnoring,
                                    SensibiliteInspi,      SensibiliteExpi,       unused};

// Bilevel devices have one order for their prescription, that of the block. It is followed by the advanced
// parameters in programmed sets and in the defaults, whose last six lie in the block, too.
constexpr std::array bilevelProgrammedOrder{
    NormalLimit,          FlowLimit,    ExpertLimit, SurfaceLimit,        TempsMiniRonfHaut,
    PourcentDimAmplHypop, TpsMiniHypop, TpsPause,    PourcentDimAmpPause, SeuilDetPauseCentrale};
constexpr std::array bilevelAdvancedOrder{
    unused, unused, SeuilDetPauseCentrale, TpsPause, PourcentDimAmpPause,  unused,      unused, unused,
    unused, unused, TempsMiniRonfHaut,     unused,   PourcentDimAmplHypop, TpsMiniHypop};
constexpr std::array bilevelFlowLimitationOrder{NormalLimit, FlowLimit, ExpertLimit, SurfaceLimit, unused,
                                                unused,      unused,    unused,      unused};
constexpr std::array bilevelPauseOrder{SeuilDetPauseCentrale, TpsPause,
                                       PourcentDimAmpPause,   TempsMiniRonfHaut,
                                       PourcentDimAmplHypop,  TpsMiniHypop};

/// Kept in the records, but known to no device.
[[maybe_unused]] constexpr std::array neverSent{ButeeInfPeriodeRonfl, ButeeSupPeriodeRonfl};

static_assert(configurationOrder.size() == 12 && programmedOrder.size() == 50 && defaultsOrder.size() == 55);
static_assert(advancedOrder.size() == 14 && flowLimitationOrder.size() == 9 && titrationOrder.size() == 15);
static_assert(bilevelAdvancedOrder.size() == 14 && bilevelFlowLimitationOrder.size() == 9);

using Order = std::span<const Field>;

// Settings that are taken together when one of them was changed: put together from two sources, pressures may
// be a prescription that nobody has seen.
constexpr std::array pressureGroup{setPressure,     minPressure, maxPressure, rampStart,
                                   PresMaxCmdPause, mode,        memory};
constexpr std::size_t pressuresOfGroup = 5;
constexpr std::array rampGroup{rampTime, maxRampTime, flags};
constexpr std::array bilevelPressureGroup{Block::SetPressure,
                                          Block::RampStartPressure,
                                          Block::Mode,
                                          Block::Epap,
                                          Block::Ipap,
                                          Block::BackupFrequency,
                                          Block::IeRatio,
                                          Block::InspiratoryTrigger,
                                          Block::ExpiratoryTrigger,
                                          Block::RiseTime};
constexpr std::array bilevelRampGroup{Block::RampTime, Block::MaxRampTime};
constexpr std::array takenAlone{maskLeak, calibration};        ///< in both families
constexpr qsizetype prescriptionSize = Block::PrescriptionEnd; ///< of bilevel devices

// What stands in none of them would stay as the device holds it, whatever the user chose.
static_assert(pressureGroup.size() + rampGroup.size() + takenAlone.size() == configurationOrder.size());
static_assert(bilevelPressureGroup.size() + bilevelRampGroup.size() + takenAlone.size() == prescriptionSize);

bool decode(Order order, QByteArrayView bytes, Settings &settings)
{
    if (bytes.size() < std::ssize(order))
        return false;
    for (std::size_t i = 0; i < order.size(); ++i)
        order[i].set(settings, static_cast<std::uint8_t>(bytes[static_cast<qsizetype>(i)]));
    return true;
}

bool encode(Order order, const Settings &settings, QByteArray &out)
{
    QByteArray bytes;
    for (const Field &field : order) {
        const std::int64_t value = field.get(settings);
        if (value < 0 || value > 0xFF)
            return false;
        bytes.append(static_cast<char>(value));
    }
    out += bytes;
    return true;
}

QByteArray blockBytes(const Block &block)
{
    return {reinterpret_cast<const char *>(block.bytes.data()), prescriptionSize};
}

/// 8 bits of the sum of the low bytes.
std::uint8_t sumOf(Order order, const Settings &settings)
{
    return std::accumulate(order.begin(), order.end(), std::uint8_t{0},
                           [&](std::uint8_t sum, const Field &field) {
                               return static_cast<std::uint8_t>(sum + field.get(settings));
                           });
}

bool isSame(Order group, const Settings &before, const Settings &after)
{
    return std::ranges::all_of(group,
                               [&](const Field &field) { return field.get(before) == field.get(after); });
}

bool takeIfChanged(Order group, const Settings &before, const Settings &after, Settings &held)
{
    QByteArray changed;
    return isSame(group, before, after) || (encode(group, after, changed) && decode(group, changed, held));
}

/// Who only switches detectors of the automatic mode may not have seen the pressures: those held stay, and a
/// fixed one has no use for detectors.
bool takePressures(const Settings &before, const Settings &after, Settings &held)
{
    const Order group(pressureGroup);
    const bool isDetectorSwitched = before.GetModeAutoCPAP() != 0 && after.GetModeAutoCPAP() != 0 &&
                                    isSame(group.first(pressuresOfGroup), before, after);
    if (!isDetectorSwitched)
        return takeIfChanged(group, before, after, held);
    return held.GetModeAutoCPAP() == 0 || takeIfChanged(group.subspan(pressuresOfGroup), before, after, held);
}

/// Each by itself.
bool takeChangedOnes(Order fields, const Settings &before, const Settings &after, Settings &held)
{
    return std::ranges::all_of(fields, [&](const Field &field) {
        return takeIfChanged({&field, 1}, before, after, held);
    });
}

char toBcd(int value)
{
    return static_cast<char>(value / 10 * 16 + value % 10);
}

QByteArray bcdDate(const CMyOleDateTime &date)
{
    const auto [year, month, day, hour, minute, second] = date.fields();
    return QByteArray() + toBcd(day) + toBcd(month) + toBcd(year % 100) + toBcd(hour) + toBcd(minute);
}

} // namespace

bool CKestoAutoSettings::SetSettings(QByteArrayView block)
{
    if (IsCPAP())
        return decode(configurationOrder, block, *this);
    if (!IsBilevel() || block.size() < prescriptionSize)
        return false;
    std::copy_n(block.begin(), prescriptionSize, m_block.bytes.begin());
    mirrorBlock();
    return true;
}

bool CKestoAutoSettings::SetCurrentConfiguration(QByteArrayView payload)
{
    // Behind the block: two bytes session count, the accessories and 16 characters.
    const qsizetype companions = IsBilevel() ? qsizetype{Block::SessionCount} : configurationOrder.size();
    const qsizetype end = companions + 3 + 16;
    if (payload.size() < end || !SetSettings(payload))
        return false;
    m_seenMode = lastAutomaticMode();
    if (IsBilevel()) {
        std::copy(payload.begin() + Block::Status, payload.begin() + end,
                  m_block.bytes.begin() + Block::Status);
        const int status = m_block[Block::Status];
        SetOnline(status & 0x01);
        SetComplianceActivated(status & 0x02);
        SetRampActivated(status & 0x04);
    }
    const auto byte = [&](qsizetype at) { return static_cast<std::uint8_t>(payload[companions + at]); };
    SetSessionCount(static_cast<std::uint32_t>(byte(0) | byte(1) << 8));
    SetAccessoryState(byte(2));
    m_lcd = QString::fromLatin1(payload.sliced(companions + 3, 16));
    return true;
}

bool CKestoAutoSettings::SetDefaultValues(QByteArrayView answer)
{
    constexpr qsizetype echo = 2;
    if (IsCPAP())
        return answer.size() > echo && decode(defaultsOrder, answer.sliced(echo), *this);
    constexpr qsizetype limits = 4;
    constexpr qsizetype defaults = echo + prescriptionSize + limits;
    constexpr qsizetype end = defaults + Block::Size - Block::Defaults;
    if (answer.size() < end || !Set_FromPreprogBilevelConfig(answer, echo))
        return false;
    std::copy(answer.begin() + defaults, answer.begin() + end, m_block.bytes.begin() + Block::Defaults);
    m_values.heatedTubeLevel = m_block[Block::HeatedTube];
    return true;
}

bool CKestoAutoSettings::SetUserSettings(QByteArrayView payload)
{
    return decode(userOrder, payload, *this);
}

bool CKestoAutoSettings::SetAdvancedSettings(QByteArrayView parameters)
{
    if (IsBilevel())
        return SetPairoAdvancedSettings(parameters);
    constexpr qsizetype flowLimitation = advancedOrder.size();
    constexpr qsizetype titration = flowLimitation + flowLimitationOrder.size();
    return parameters.size() >= titration + std::ssize(titrationOrder) &&
           decode(advancedOrder, parameters, *this) &&
           decode(flowLimitationOrder, parameters.sliced(flowLimitation), *this) &&
           decode(titrationOrder, parameters.sliced(titration), *this);
}

bool CKestoAutoSettings::SetPairoAdvancedSettings(QByteArrayView parameters)
{
    constexpr qsizetype flowLimitation = bilevelAdvancedOrder.size();
    return parameters.size() >= flowLimitation + std::ssize(bilevelFlowLimitationOrder) &&
           decode(bilevelAdvancedOrder, parameters, *this) &&
           decode(bilevelFlowLimitationOrder, parameters.sliced(flowLimitation), *this);
}

bool CKestoAutoSettings::SetStackEntry(QByteArrayView entry)
{
    if (!(IsBilevel() ? SetSettings(entry)
                      : decode(Order(programmedOrder).first(stackEntrySize), entry, *this)))
        return false;
    // The device's memory records the prescription only; it tells these over the link alone.
    m_factoryGroups = PressureUnitGroup | Humidifier | HeatedTubeGroup | Brightness | AutoStart;
    if (IsBilevel())
        return true;
    if (m_values.flags & 0x01)
        SetHumidifierPCBDetected(true);
    if (m_values.flags & 0x02)
        SetHeatedTubePlugged(true);
    return true;
}

bool CKestoAutoSettings::SetSessionEcho(QByteArrayView header)
{
    // Each setting is the low byte of a word.
    const qsizetype first = IsBilevel() ? 69 : 57;
    const qsizetype count = IsBilevel() ? prescriptionSize : stackEntrySize;
    QByteArray entry;
    for (qsizetype at = first; at < header.size() && entry.size() < count; at += 2)
        entry.append(header[at]);
    return SetStackEntry(entry);
}

bool CKestoAutoSettings::SetProgrammedSet(QByteArrayView settings)
{
    return IsBilevel() ? Set_FromPreprogBilevelConfig(settings, 0)
                       : decode(Order(programmedOrder).first(keptProgrammedSet), settings, *this);
}

bool CKestoAutoSettings::Set_FromPreprogBilevelConfig(QByteArrayView bytes, qsizetype start)
{
    constexpr qsizetype size = prescriptionSize + bilevelProgrammedOrder.size();
    if (start < 0 || bytes.size() - start < size || !SetSettings(bytes.sliced(start)))
        return false;
    return decode(bilevelProgrammedOrder, bytes.sliced(start + prescriptionSize), *this);
}

bool CKestoAutoSettings::takeChanges(const CKestoAutoSettings &before, const CKestoAutoSettings &after)
{
    CKestoAutoSettings held = *this;
    const auto takeOnes = [&](Order fields) { return takeChangedOnes(fields, before, after, held); };
    bool fits = true;
    if (IsBilevel()) {
        const auto takeBytes = [&](std::span<const Block::Position> group) {
            if (std::ranges::any_of(group, [&](auto at) { return before.m_block[at] != after.m_block[at]; }))
                for (const Block::Position at : group)
                    held.m_block[at] = after.m_block[at];
        };
        takeBytes(bilevelPressureGroup);
        takeBytes(bilevelRampGroup);
        held.mirrorBlock();
        fits = takeOnes(bilevelAdvancedOrder) && takeOnes(bilevelFlowLimitationOrder);
    } else {
        fits = takePressures(before, after, held) && takeIfChanged(rampGroup, before, after, held) &&
               takeOnes(advancedOrder) && takeOnes(flowLimitationOrder) && takeOnes(titrationOrder);
    }
    if (!fits || !takeOnes(takenAlone) || !takeOnes(userOrder))
        return false;
    *this = held;
    return true;
}

bool CKestoAutoSettings::Get(QByteArray &out)
{
    if (IsCPAP())
        return encode(Order(configurationOrder).first(writtenConfiguration), *this, out);
    QByteArray words;
    if (!IsBilevel() || !encode(std::array{maskLeak, calibration}, *this, words))
        return false;
    m_block[Block::MaskLeak] = static_cast<std::uint8_t>(words[0]);
    m_block[Block::Calibration] = static_cast<std::uint8_t>(words[1]);
    const int status =
        (m_block[Block::Status] & ~0x41) | (IsOnline() ? 0x01 : 0) | (IsRampActivated() ? 0x40 : 0);
    out += blockBytes(m_block) + static_cast<char>(status);
    return true;
}

bool CKestoAutoSettings::GetUserSettings(QByteArray &out) const
{
    return encode(userOrder, *this, out);
}

bool CKestoAutoSettings::GetAdvancedSettings(QByteArray &advanced, QByteArray &flowLimitation,
                                             QByteArray &titration) const
{
    QByteArray first, second, third;
    const bool fits =
        IsBilevel()
            ? encode(bilevelAdvancedOrder, *this, first) && encode(bilevelFlowLimitationOrder, *this, second)
            : encode(advancedOrder, *this, first) && encode(flowLimitationOrder, *this, second) &&
                  encode(titrationOrder, *this, third);
    if (!fits)
        return false;
    advanced += first;
    flowLimitation += second;
    titration += third;
    return true;
}

bool CKestoAutoSettings::GetPairoAdvancedSettings(QByteArray &out) const
{
    return encode(bilevelPauseOrder, *this, out);
}

bool CKestoAutoSettings::GetProgrammedSet(int number, QByteArray &first, QByteArray &second) const
{
    if (number < 0 || number > 99 || !m_configDate.isSet())
        return false;
    QByteArray settings;
    if (IsBilevel()) {
        if (!Get_PreprogBilevelConfig(settings))
            return false;
        first += static_cast<char>(number) + settings + static_cast<char>(Get_ChecksumBilevel());
        second += static_cast<char>(number) + bcdDate(m_configDate);
        return true;
    }
    if (!encode(programmedOrder, *this, settings))
        return false;
    // In the second command the number is decimal.
    first += static_cast<char>(number) + settings.first(firstProgrammedCommand);
    second += toBcd(number) + settings.sliced(firstProgrammedCommand) +
              static_cast<char>(Get_ChecksumAuto()) + bcdDate(m_configDate);
    return true;
}

bool CKestoAutoSettings::Get_PreprogBilevelConfig(QByteArray &out) const
{
    out.clear();
    QByteArray parameters;
    if (!encode(bilevelProgrammedOrder, *this, parameters))
        return false;
    out = blockBytes(m_block) + parameters;
    return true;
}

std::uint8_t CKestoAutoSettings::Get_ChecksumAuto() const
{
    return sumOf(programmedOrder, *this);
}

std::uint8_t CKestoAutoSettings::Get_ChecksumBilevel() const
{
    return std::accumulate(m_block.bytes.begin(), m_block.bytes.begin() + prescriptionSize,
                           sumOf(bilevelProgrammedOrder, *this));
}

bool CKestoAutoSettings::GetCardSettings(std::uint32_t groups, QByteArray &out)
{
    QByteArray settings;
    if (!Get(settings))
        return false;
    settings.chop(1); // the states of the device
    const std::array companions{
        pressureUnit,    brightness, autoStart, groups & Humidifier ? humidifierLevel : brightness,
        heatedTubeLevel, bluetooth,  modem,     timeShift};
    if ((IsCPAP() && !encode(std::array{cardMode}, *this, settings)) || !encode(companions, *this, settings))
        return false;
    out += settings;
    return true;
}

QByteArray CKestoAutoSettings::GetSettingsStringFromProtocole() const
{
    QByteArray bytes;
    if (IsBilevel())
        bytes = blockBytes(m_block);
    else if (!encode(Order(configurationOrder).first(beforeMode), *this, bytes) ||
             !encode(std::array{mode, memoryAsHeld}, *this, bytes))
        return {};
    const int accessories = (m_values.heatedTubePlugged ? 0x20 : 0) | (IsHumidifierPCB() ? 0x10 : 0);
    bytes += QByteArray(2, 0) + static_cast<char>(accessories) + QByteArray(20, ' ');
    return bytes.toHex().toUpper();
}

QByteArray CKestoAutoSettings::GetUserParams() const
{
    constexpr Field unitNumber{
        [](const Settings &s) { return static_cast<std::int64_t>(s.GetPressureUnit()); }, nullptr};
    QByteArray bytes;
    if (!encode(std::array{unitNumber, humidifierLevel, heatedTubeLevel, brightness, autoStart}, *this,
                bytes))
        return {};
    return bytes.toHex().toUpper();
}
