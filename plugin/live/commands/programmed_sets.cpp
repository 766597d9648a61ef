#include "plugin/live/commands/programmed_sets.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/foundation/values/clock.h"
#include "plugin/live/commands/command_context.h"
#include "plugin/live/link/device_identity.h"
#include "plugin/settings/sets/set_dialogs.h"

#include <algorithm>

namespace
{

constexpr int mostPlaces = 5;
constexpr std::uint32_t dateBytes = 5, longestEntry = 255;

/// What a device holds. Its first entry is the base set, which is never written.
struct SetTable {
    ProgrammedSettings layout;
    QByteArray bytes;
    CKestoAutoSettings current, defaults; ///< `current` is dated with the device's clock

    bool isReadable() const
    {
        return layout.count <= mostPlaces && (layout.count == 0 || (layout.entryWords > dateBytes + 1 &&
                                                                    layout.entryWords <= longestEntry));
    }
};

SetTable readTable(CommandContext &context)
{
    SetTable table{{}, {}, context.data.currentSettings(), context.data.defaultSettings()};
    context.read([&](CKestoAutoProtocol &protocol) {
        table.layout = protocol.ReadConfigReglageProgrammee();
        if (!table.isReadable())
            return;
        const std::uint32_t words = table.layout.entryWords * static_cast<std::uint32_t>(table.layout.count);
        table.bytes = readDataBytes(protocol, {words, table.layout.address});
        protocol.ReadDeviceCurrentConfiguration(table.current);
        protocol.ReadDefaultParameters(table.defaults);
        protocol.ReadAdvancedSettings(table.current);
        const CMyOleDateTime clock = readClock(protocol).time;
        table.current.SetConfigDateTime(clock.isSet() ? clock : Clock::now());
    });
    return table;
}

/// Day, month, year, hour and minute in decimal digits; not set when that is no date.
CMyOleDateTime dateOf(QByteArrayView entry)
{
    int fields[dateBytes];
    for (std::uint32_t i = 0; i < dateBytes; ++i) {
        bool isDecimal = false;
        fields[i] = entry.sliced(i, 1).toByteArray().toHex().toInt(&isDecimal);
        if (!isDecimal)
            return {};
    }
    const auto [day, month, year, hour, minute] = fields;
    return {year + (year <= 95 ? 2000 : 1900), month, day, hour, minute, 0};
}

std::vector<ConfigSet> setsOf(const SetTable &table)
{
    std::vector<ConfigSet> sets;
    for (int number = 0; number < table.layout.count; ++number) {
        const qsizetype size = table.layout.entryWords;
        const QByteArrayView entry = QByteArrayView(table.bytes).sliced(number * size, size);
        ConfigSet set{number, table.current};
        const bool standsForCurrent = number == 0 && entry[dateBytes] == 0 && entry[dateBytes + 1] == 0;
        if (!standsForCurrent) {
            const CMyOleDateTime date = number == 0 ? CMyOleDateTime(1970, 2, 1, 0, 0, 0) : dateOf(entry);
            if (!date.isSet() || !set.settings.SetProgrammedSet(entry.sliced(dateBytes)))
                continue;
            set.settings.SetConfigDateTime(date);
        }
        sets.push_back(set);
    }
    return sets;
}

CKestoAutoSettings inDeviceOrder(CKestoAutoSettings settings)
{
    if (settings.IsBilevel())
        return settings;
    const bool hasModes = settings.GetDeviceType() == DeviceType::Auto2700;
    settings.SetModeAutoCPAP(hasModes ? modeBitsToDevice(settings.GetModeAutoCPAP()) : 0, false);
    settings.SetAutoCPAPMemory(hasModes ? modeBitsToDevice(settings.GetAutoCPAPMemory()) : 0, false);
    return settings;
}

/// False, after the user has been told, when the device may hold only a part of the sets. `isErased`: it has
/// been so since an earlier attempt.
bool writeSets(CommandContext &context, const std::vector<ConfigSet> &sets, bool &isErased)
{
    std::vector<CKestoAutoSettings> changes;
    for (std::size_t i = 1; i < sets.size(); ++i) {
        changes.push_back(inDeviceOrder(sets[i].settings));
        QByteArray first, second;
        if (!changes.back().GetProgrammedSet(static_cast<int>(i), first, second))
            throw ProtocolException(ProtocolError::CommandFormat); // before anything is erased
    }
    try {
        context.change([&](CKestoAutoProtocol &protocol) {
            isErased = true; // perhaps, from here on
            protocol.EraseSettingsConfig();
            int number = 0;
            for (const CKestoAutoSettings &change : changes)
                protocol.WriteConfigReglage(++number, change);
        });
    } catch (const ProtocolException &error) {
        if (!isErased)
            throw;
        context.tell(errorText(error.message()) + '\n' + text(Txt::ProgrammedSettingsIncomplete));
        return false;
    }
    return true;
}

/// Opens on the list that could not be written. False: the user gives it up.
bool editAgain(CommandContext &context, const SetTable &table, std::vector<ConfigSet> &sets)
{
    ConfigSettingsDlg dialog(table.current, table.defaults, sets, table.layout.count, context.dialogParent());
    // The worker rests: it would end a silent link, and with it the edited list.
    const bool isAccepted = dialog.exec() == QDialog::Accepted;
    context.requireWindow();
    if (isAccepted) {
        sets = dialog.sets();
        return true;
    }
    const BoxResult answer = MsgDlg(context.dialogParent())
                                 .DoModal(Txt::Warning, Txt::ProgrammedSettingsIncomplete, Buttons::OkCancel);
    context.requireWindow();
    return answer == BoxResult::Ok;
}

} // namespace

void OnProgrammedSettings(CommandContext &context)
{
    const SetTable table = readTable(context);
    context.hold.resume();
    if (!table.isReadable())
        return context.tell(text(Txt::OperationFailed));
    std::vector<ConfigSet> sets = setsOf(table);
    if (sets.empty()) {
        context.tell(text(Txt::ProblemWithConfigSettingsMemoryAreaYou));
        return context.change([](CKestoAutoProtocol &protocol) { protocol.EraseSettingsConfig(); });
    }

    // The device counts its places; the dialog counts the sets that could be read.
    const auto inForce = std::ranges::find(sets, table.layout.current, &ConfigSet::number);
    const int highlighted = inForce == sets.end() ? 0 : static_cast<int>(inForce - sets.begin());
    ConfigSetVisuDlg dialog(table.current, table.defaults, sets, table.layout.count, highlighted,
                            context.dialogParent());
    if (!context.accepts(dialog))
        return;
    sets = dialog.sets();
    bool isErased = false;
    while (!writeSets(context, sets, isErased))
        if (!editAgain(context, table, sets))
            return;
    context.ShowOperationDone(Txt::ProgrammingChangeOfSettingsDone);
}
