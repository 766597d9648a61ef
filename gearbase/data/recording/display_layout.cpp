#include "gearbase/data/recording/display_layout.h"

#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/texts/notifier.h"
#include "common/foundation/texts/texts.h"

#include <QStringList>

#include <algorithm>
#include <span>
#include <stdexcept>

namespace
{

constexpr int slotCount = CDisplayConfig::byteNBMAX_CHANNEL;
constexpr std::size_t heartRateSlot = 10;

/// A flag that takes four bytes in the file.
void serializeWide(Archive &archive, bool &flag)
{
    std::int32_t number = flag ? 1 : 0;
    archive &number;
    flag = number != 0;
}

void giveHeartRateRange(CDisplayConfig::Slot &slot)
{
    const ChannelSpec &heartRate = ChannelSpec::DefaultChannelMap().at(
        ChannelSpec::GetChanneldefaultProps(ChannelSpec::GetHeartCH_Name()));
    slot.displayMinimum = heartRate.minimum;
    slot.displayMaximum = heartRate.maximum;
}

// The codes by their slots; other channels follow behind them.
constexpr std::array cpapSlots{"SPO", "PLS", "SNG", "FLW", "W00", "PRE",
                               "LK",  "THO", "ABD", "POS", "HRT", "STS"};
constexpr std::array bilevelSlots{"SPO", "W00", "FLW", "PRE", "THO", "ABD", "LK",
                                  "R_R", "VTI", "POS", "HRT", "STS", "PLS"};

/// What a user sees who has not chosen anything yet.
struct Preset {
    const char *shown, *hidden, *profile;
};
constexpr std::array<Preset, 4> cpapPresets{{
    {"W00 SNG FLW PRE LK", "", "FLW PRE LK"},
    {"SPO PLS SNG FLW W00 PRE LK HRT STS", "", "SPO HRT FLW PRE LK"},
    {"SNG FLW PRE LK THO ABD POS", "W00", "FLW PRE POS"},
    {"SPO PLS SNG FLW PRE LK HRT THO ABD POS", "W00", "SPO FLW PRE LK POS"},
}};
constexpr std::array<Preset, 4> bilevelPresets{{
    {"W00 FLW PRE LK R_R VTI", "", "FLW LK R_R"},
    {"SPO W00 FLW PRE LK R_R S_F VTI STS", "", "SPO FLW R_R LK STS"},
    {"SPO W00 FLW PRE THO ABD LK R_R S_F VTI POS STS", "", "FLW R_R LK POS"},
    {"SPO W00 FLW PRE THO ABD LK R_R S_F VTI POS STS", "", "SPO R_R LK S_F POS"},
}};

std::size_t checkedSlot(int slot)
{
    if (slot < 0 || slot >= slotCount)
        throw std::invalid_argument("a layout has 32 slots");
    return static_cast<std::size_t>(slot);
}

} // namespace

CDisplayConfig::CDisplayConfig()
{
    for (std::size_t i = 0; i < settings.size(); ++i)
        settings[i].order = static_cast<std::int32_t>(i);
}

void CDisplayConfig::Serialize(Archive &archive)
{
    archive.version();
    archive &viewValue1 &viewValue2 &pageDuration &backgroundColour &viewFlag1 &viewFlag2;
    for (Slot &slot : settings) {
        serializeWide(archive, slot.shown);
        archive &slot.order &slot.colour &slot.gain &slot.offset &slot.height;
        archive &slot.displayMaximum &slot.displayMinimum;
        slot.height = std::clamp<std::uint8_t>(slot.height, 1, 3);
    }
    if (archive.isLoading())
        giveHeartRateRange(settings[heartRateSlot]);
}

void CDisplayConfig::SetDefaultAutoInfo()
{
    for (std::size_t slot = 0; slot <= 10; ++slot)
        settings[slot].shown = true;
    settings[16].displayMinimum = 0;
    settings[16].displayMaximum = 100;
    giveHeartRateRange(settings[heartRateSlot]);
}

void CDisplayConfig::SetDefaultPairoPairoST()
{
    for (const std::size_t slot : {0, 1, 2, 3, 4, 5, 6, 7, 9, 10, 13})
        settings[slot].shown = true;
    settings[16].displayMinimum = 0;
    settings[16].displayMaximum = 100;
    settings[23].displayMinimum = 0;
    settings[23].displayMaximum = 45;
}

void CDisplayConfig::showExtra(bool shown)
{
    settings[7].shown = settings[8].shown = settings[9].shown = shown;
}

CDisplayPresentation::CDisplayPresentation()
{
    constexpr std::array values{14, 14, 12, 5, 6, 11, 12, 13, 14, 15, 0, 0};
    for (std::size_t i = 0; i < values.size(); ++i)
        viewSwitches[i].value = values[i];
    m_channelOfSlot.fill(-1);
    m_slotOfChannel.fill(-1);
}

void CDisplayPresentation::Serialize(Archive &archive)
{
    constexpr std::int32_t current = 11, withoutValueFlags = 10;
    first.Serialize(archive);
    second.Serialize(archive);
    std::int32_t version = current;
    archive &version;
    if (version != current && version != withoutValueFlags)
        throw ArchiveError(ArchiveError::Cause::BadSchema, archive.fileName());
    for (auto &value : m_rawValues)
        archive.raw(value.data(), value.size());
    for (std::int32_t &value : viewSettings)
        archive &value;
    for (ViewSwitch &viewSwitch : viewSwitches) {
        archive &viewSwitch.value;
        serializeWide(archive, viewSwitch.on);
    }
    for (std::size_t slot = 0; slot < inProfile.size(); ++slot) {
        serializeWide(archive, inProfile[slot]);
        if (version == current)
            serializeWide(archive, m_valueOnSignal[slot]);
    }
    archive &m_iflStatus &m_withdrawn;
    if (version == current)
        archive &m_rampShown;
}

void CDisplayPresentation::SetDeviceRange(HD_display_devrange range)
{
    m_range = range;
    m_loaded = false;
}

bool CDisplayPresentation::SortAndFillChannels(const CChannelSpecManager::Channels &channels)
{
    const std::span<const char *const> codes =
        m_range == HD_display_devrange::Cpap ? std::span<const char *const>(cpapSlots) : bilevelSlots;
    std::map<QString, int> slotOfCode;
    for (const char *code : codes)
        slotOfCode.emplace(code, static_cast<int>(slotOfCode.size()));

    auto next = static_cast<int>(codes.size());
    std::array<int, slotCount> channelOfSlot, slotOfChannel;
    channelOfSlot.fill(-1);
    slotOfChannel.fill(-1);
    for (std::size_t i = 0; i < channels.size(); ++i) {
        const auto fixed = slotOfCode.find(channels[i].GetName());
        const int slot = fixed != slotOfCode.end() ? fixed->second : next++;
        if (slot >= slotCount || i >= slotOfChannel.size())
            return false;
        channelOfSlot[static_cast<std::size_t>(slot)] = static_cast<int>(i);
        slotOfChannel[i] = slot;
    }
    m_slotOfCode = std::move(slotOfCode);
    m_channelOfSlot = channelOfSlot;
    m_slotOfChannel = slotOfChannel;
    return true;
}

int CDisplayPresentation::GetCHDisplayIndex(const QString &code) const
{
    const auto found = m_slotOfCode.find(code);
    return found == m_slotOfCode.end() ? slotCount : found->second;
}

int CDisplayPresentation::GetChannelIndex(int slot) const
{
    return m_channelOfSlot[checkedSlot(slot)];
}

void CDisplayPresentation::show(int slot, bool shown)
{
    first.settings[checkedSlot(slot)].shown = shown;
    second.settings[checkedSlot(slot)].shown = shown;
}

void CDisplayPresentation::setbDisplayValueOnSignal(bool shown, int slot)
{
    m_valueOnSignal[checkedSlot(slot)] = shown;
}

bool CDisplayPresentation::getbDisplayValueOnSignal(int slot) const
{
    return m_valueOnSignal[checkedSlot(slot)];
}

/// A range or mode that was never set counts as the first one.
QString CDisplayPresentation::GetPresentationPathFilename()
{
    if (m_range != HD_display_devrange::Bilevel)
        m_range = HD_display_devrange::Cpap;
    if (m_mode == Mode::Unset)
        m_mode = Mode::Device;
    return AppFolders::inHome(
        formatText("display%d%d.cfg", static_cast<int>(m_range), static_cast<int>(m_mode)));
}

void CDisplayPresentation::load(Mode mode)
{
    m_mode = mode;
    m_loaded = LoadPresentationCFG();
    if (m_loaded)
        return;
    applyPreset();
    SavePresentationCFG();
    m_loaded = true;
}

/// Takes over a complete file only.
bool CDisplayPresentation::LoadPresentationCFG()
{
    const QString path = GetPresentationPathFilename();
    CDisplayPresentation stored = *this;
    try {
        Archive archive = Archive::reading(readWholeFile(path), path);
        stored.Serialize(archive);
    } catch (const FileError &) {
        return false;
    } catch (const ArchiveError &error) {
        Notifier::current().tell(formatText(Txt::LayoutFileIsIncorrect, error.what()));
        return false;
    }
    *this = std::move(stored);
    return true;
}

void CDisplayPresentation::applyPreset()
{
    const Preset &preset = (IsBilevel() ? bilevelPresets : cpapPresets)[static_cast<std::size_t>(m_mode)];
    const auto forEachSlot = [&](const char *codes, auto change) {
        for (const QString &code : QString(codes).split(' '))
            if (const int slot = GetCHDisplayIndex(code); slot < slotCount)
                change(slot);
    };
    forEachSlot(preset.shown, [&](int slot) { ShowChannel(slot); });
    forEachSlot(preset.hidden, [&](int slot) { HideChannel(slot); });
    forEachSlot(preset.profile, [&](int slot) { inProfile[static_cast<std::size_t>(slot)] = true; });
}

void CDisplayPresentation::SavePresentationCFG()
{
    static bool told = false;
    const QString path = GetPresentationPathFilename();
    Archive archive = Archive::writing(path);
    Serialize(archive);
    try {
        writeWholeFile(path, archive.bytes());
    } catch (const FileError &) {
        if (!std::exchange(told, true))
            Notifier::current().tell(formatText(Txt::AccessToFileIsDenied, path));
    }
}
