#pragma once

#include <QString>

#include <array>
#include <cstdint>
#include <vector>

class DeviceSession;
enum class CPAP_PRESSURE_UNIT : std::int32_t;

/// Some lines about a session under a title, which may be empty.
struct FigureGroup {
    QString title;
    std::vector<QString> lines;
    bool countsEvents = false; ///< these stand out in blue
};
using FigureColumn = std::vector<FigureGroup>;

/// The three columns of text on the page of a session. The language decides the order of day and month; no
/// session knows the unit in which its device shows pressures.
std::array<FigureColumn, 3> sessionFigures(const DeviceSession &session, quint16 language,
                                           CPAP_PRESSURE_UNIT unit);
