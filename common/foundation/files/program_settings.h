#pragma once

#include "common/foundation/files/profile_file.h"

#include <type_traits>

/// A setting of the program: its place in the application's profile, its type (a number or a text), and what
/// counts when it is absent.
template <typename Value>
struct ProgramSetting {
    static constexpr bool isText = std::is_same_v<Value, const char *>;

    const char *section, *key;
    Value standard;

    auto stored() const
    {
        if constexpr (isText)
            return appProfile().text(section, key, standard);
        else
            return static_cast<Value>(appProfile().number(section, key, standard));
    }
    /// False when the profile could not be written.
    bool store(Value value) const
    {
        if constexpr (isText)
            return appProfile().setText(section, key, value);
        else
            return appProfile().setNumber(section, key, value);
    }
};

/// Those that more than one file uses.
namespace setting
{

inline constexpr ProgramSetting<quint16> language{"UI", "Lang", 0}; ///< 0: the user is asked
inline constexpr ProgramSetting<const char *> pressureUnit{"UI", "PresUnits", "CMH2O"}; ///< or "HPA"
inline constexpr ProgramSetting<int> offersPrinting{"General", "PrintOption", 0};
/// The number of an AfterDownload.
inline constexpr ProgramSetting<int> afterDeviceDownload{"General", "ActionAfterDeviceDownload", 2};
/// 1: asks whether to erase the card.
inline constexpr ProgramSetting<int> afterCardReading{"GeneralDovozeraro", "ActionAfterSDCardDownload", 1};

} // namespace setting
