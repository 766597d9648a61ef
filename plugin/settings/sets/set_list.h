#pragma once

#include "plugin/device/settings/settings_record.h"

#include <vector>

/// Settings that a device keeps for a later time: they take effect at settings.GetConfigDateTime().
struct ConfigSet {
    int number = 0; ///< its place in the list; 0 is the base set
    CKestoAutoSettings settings;

    /// Also of the date, which the settings themselves do not compare.
    bool operator==(const ConfigSet &other) const;
};

/// The sets while they are edited: the current settings, then the changes by date. Dates count to the minute,
/// as on the device.
class SetList
{
public:
    static constexpr int mostPlaces = 5;

    /// `current` is dated with the device's clock; of `stored` only what lies later is taken.
    SetList(const CKestoAutoSettings &current, const std::vector<ConfigSet> &stored, int places);

    const std::vector<ConfigSet> &sets() const { return m_sets; }
    bool hasPlaceForChanges() const { return m_places > 1; }
    /// Why no change can take effect at that time; Txt{}: it can.
    Txt refusal(const CMyOleDateTime &date) const;
    /// What a new change starts from: the last set that will remain beside it, with the new date.
    CKestoAutoSettings draft(const CMyOleDateTime &date) const;
    /// With all places taken the latest change gives way. A refused date: std::invalid_argument.
    void add(const CKestoAutoSettings &settings);
    /// The set keeps its date.
    void change(int number, const CKestoAutoSettings &settings);
    /// Never the current settings.
    void removeLatest();

private:
    bool isFull() const { return std::ssize(m_sets) >= m_places; }
    void insert(CKestoAutoSettings settings);
    void renumber();

    std::vector<ConfigSet> m_sets;
    int m_places;
};

/// A set in three lines.
struct SetDescription {
    QString mode, pressure, ramp;
};
SetDescription describeSet(const CKestoAutoSettings &settings);
