#include "gearbase/dialogs/card/settings_table.h"

#include "common/controls/dialogs/message_boxes.h"
#include "gearbase/data/download/device_settings.h"

#include <algorithm>

QString readingNote(const CKestoBaseSettings &settings)
{
    const CMyOleDateTime date = settings.GetDate();
    return date.isSet() ? formatText(Txt::SettingsInForceOn, date.Format(text(Txt::DateHourPattern)))
                        : QString();
}

SettingsTable SettingsTable::of(const CKestoBaseSettings &settings, const CKestoBaseSettings *former,
                                std::uint32_t groups)
{
    SettingsTable table;
    table.unit = settings.GetPressureUnit();
    settings.GetStrSettings(table.lines, groups);
    if (former)
        table.compareWith(*former, groups);
    return table;
}

void SettingsTable::compareWith(const CKestoBaseSettings &former, std::uint32_t groups)
{
    constexpr std::uint32_t unitGroup = 0x0020;
    std::vector<QString> before;
    former.GetStrSettings(before, groups);
    const auto inThisUnit = former.clone(); // a pressure is no other one for being told in another unit
    if (auto *settings = dynamic_cast<CKestoBaseSettings *>(inThisUnit.get())) {
        settings->SetPressureUnit(unit);
        settings->GetStrSettings(before, groups & ~unitGroup);
    }
    const auto same =
        std::stable_partition(lines.begin() + static_cast<std::ptrdiff_t>(changed), lines.end(),
                              [&](const QString &line) { return std::ranges::count(before, line) == 0; });
    changed = static_cast<std::size_t>(same - lines.begin());
}

void SettingsTable::add(const std::vector<QString> &more, bool isChanged)
{
    for (const QString &line : more) {
        if (std::ranges::count(lines, line) != 0)
            continue;
        lines.insert(isChanged ? lines.begin() + static_cast<std::ptrdiff_t>(changed++) : lines.end(), line);
    }
}

bool SettingsTable::isConfirmed(Txt warning, const QString &picture, QWidget *parent) const
{
    CDlgConfirmation question(parent);
    question.setNote(note);
    return question.ShowTableDlg(warning, Txt::DoYouWantToContinue, lines, picture, true, changed) ==
           BoxResult::Ok;
}
