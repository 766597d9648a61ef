#pragma once

#include "common/foundation/storage/archive.h"
#include "gearbase/data/recording/channel_set.h"

#include <QString>

#include <array>
#include <cstdint>
#include <map>

/// How the channels of a recording are shown in one signal view: 32 slots and a few settings of the view.
class CDisplayConfig
{
public:
    static constexpr std::uint8_t byteNBMAX_CHANNEL = 32;
    static constexpr std::int32_t noBound = 2147483647;

    struct Slot {
        bool shown = false;
        std::int32_t order = 0;
        std::int32_t colour = 8; ///< in the palette of the charts; 8 leaves the channel its own
        float gain = 1;
        float offset = 0;        ///< percent
        std::uint8_t height = 1; ///< 1 to 3
        std::int32_t displayMaximum = noBound;
        std::int32_t displayMinimum = noBound;
    };

    CDisplayConfig();

    std::int32_t viewValue1 = 7, viewValue2 = 1;
    std::int32_t pageDuration = 300;    ///< seconds
    std::int32_t backgroundColour = 19; ///< in the palette of the charts
    bool viewFlag1 = false, viewFlag2 = true;
    std::array<Slot, byteNBMAX_CHANNEL> settings; ///< by slot

    void Serialize(Archive &archive);

    /// Presets of the auto-CPAP and of the bilevel models.
    void SetDefaultAutoInfo();
    void SetDefaultPairoPairoST();
    void ShowCDXExtraChannel() { showExtra(true); }
    void HideCDXExtraChannel() { showExtra(false); }
    void ShowDEVEvts() { settings[4].shown = true; }
    void HideDEVEvts() { settings[4].shown = false; }

private:
    void showExtra(bool shown);
};

enum class HD_display_devrange : std::int32_t { Unset = -1, Cpap = 0, Bilevel = 1 };

/// The layout of the signal views for one range of devices and one kind of recording, kept in a file of its
/// own. Set the range, assign the slots, then load.
class CDisplayPresentation
{
public:
    struct ViewSwitch {
        std::int32_t value = 0;
        bool on = true;
    };

    CDisplayConfig first;  ///< of the signal view
    CDisplayConfig second; ///< kept in step for the shown slots
    std::array<std::int32_t, 5> viewSettings{7, 19, 7, 7,
                                             0}; ///< the second and third: colours of the profile
    std::array<ViewSwitch, 12> viewSwitches;
    std::array<bool, CDisplayConfig::byteNBMAX_CHANNEL> inProfile{}; ///< shown in the view of the whole night

    CDisplayPresentation();

    void SetDeviceRange(HD_display_devrange range);
    bool IsBilevel() const { return m_range == HD_display_devrange::Bilevel; }
    /// Gives every channel its slot. False, with nothing changed, when there are more channels than slots.
    bool SortAndFillChannels(const CChannelSpecManager::Channels &channels);

    /// The layout for device signals alone, with oximetry, with the polygraphy accessory, with both.
    /// Without a file the preset, which is then saved.
    void LoadDisplayPresentationHD() { load(Mode::Device); }
    void LoadDisplayPresentationSPO2() { load(Mode::Oximetry); }
    void LoadDisplayPresentationCDX() { load(Mode::Polygraphy); }
    void LoadDisplayPresentationSPO2_CDX() { load(Mode::Both); }
    void SavePresentationCFG();
    bool IsLoaded() const { return m_loaded; }
    void Serialize(Archive &archive);

    void ShowChannel(int slot) { show(slot, true); }
    void HideChannel(int slot) { show(slot, false); }
    /// Position of the slot's channel in the recording, -1 when it has none; std::invalid_argument for no
    /// slot.
    int GetChannelIndex(int slot) const;
    /// Slot to channel and channel to slot; -1 for none.
    const std::array<int, CDisplayConfig::byteNBMAX_CHANNEL> &Get_CHDisplayList() const
    {
        return m_channelOfSlot;
    }
    const std::array<int, CDisplayConfig::byteNBMAX_CHANNEL> &Get_CHDisplayListrev() const
    {
        return m_slotOfChannel;
    }
    /// The fixed slot of a code, 32 when it has none.
    int GetCHDisplayIndex(const QString &code) const;

    void WriteDisplayIFLStatus(bool status) { m_iflStatus = status; }
    bool ReadDisplayIFLStatus() const { return m_iflStatus; }
    void SetWithdrawn(bool withdrawn) { m_withdrawn = withdrawn; }
    bool GetWithdrawn() const { return m_withdrawn; }
    void setDispRamp(bool shown) { m_rampShown = shown; }
    bool getDispRamp() const { return m_rampShown; }
    void setbDisplayValueOnSignal(bool shown, int slot);
    bool getbDisplayValueOnSignal(int slot) const;

private:
    enum class Mode : std::int32_t { Unset = -1, Device = 0, Oximetry = 1, Polygraphy = 2, Both = 3 };

    void load(Mode mode);
    bool LoadPresentationCFG();
    void applyPreset();
    void show(int slot, bool shown);
    QString GetPresentationPathFilename();

    std::array<std::array<char, 8>, 3> m_rawValues{};
    Mode m_mode = Mode::Unset;
    HD_display_devrange m_range = HD_display_devrange::Unset;
    bool m_loaded = false;
    bool m_iflStatus = false, m_withdrawn = true, m_rampShown = true;
    std::array<bool, CDisplayConfig::byteNBMAX_CHANNEL> m_valueOnSignal{};
    std::map<QString, int> m_slotOfCode;
    std::array<int, CDisplayConfig::byteNBMAX_CHANNEL> m_channelOfSlot, m_slotOfChannel;
};
