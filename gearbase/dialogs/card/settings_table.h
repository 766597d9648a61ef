#pragma once

#include "common/foundation/texts/texts.h"

#include <cstdint>
#include <vector>

class CKestoBaseSettings;
class QWidget;
enum class CPAP_PRESSURE_UNIT : std::int32_t;

/// When the settings with which a card begins were in force; empty when they come from no reading.
QString readingNote(const CKestoBaseSettings &settings);

/// What a question lists before settings are programmed: the changed lines first, which stand out.
struct SettingsTable {
    std::vector<QString> lines;
    std::size_t changed = 0;
    CPAP_PRESSURE_UNIT unit{}; ///< in which the lines tell pressures
    QString note{};            ///< stands above them

    /// One line for each value of the groups. Without a `former` record none counts as changed.
    static SettingsTable of(const CKestoBaseSettings &settings, const CKestoBaseSettings *former,
                            std::uint32_t groups);
    /// Lines that read otherwise in `former` count as changed, too.
    void compareWith(const CKestoBaseSettings &former, std::uint32_t groups);
    /// Those that it does not have yet.
    void add(const std::vector<QString> &more, bool isChanged);

    /// Asks whether to continue; true for OK.
    bool isConfirmed(Txt warning, const QString &picture, QWidget *parent) const;
};
