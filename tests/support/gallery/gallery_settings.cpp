#include "plugin/device/settings/card_file.h"
#include "plugin/settings/editor/advanced_dialogs.h"
#include "plugin/settings/editor/settings_dialog.h"
#include "plugin/settings/editor/settings_form_view.h"
#include "plugin/settings/sets/set_dialogs.h"
#include "tests/support/gallery/gallery.h"
#include "tests/support/recording_shell.h"

namespace gallery
{

namespace
{

using Settings = CKestoAutoSettings;

Settings prescription(DeviceType type)
{
    // The abbreviations on the device's own display.
    for (const char *mark : {Settings::sEPAP, Settings::sIPAP, Settings::sRT, Settings::sR_R, Settings::sR_IE,
                             Settings::sSI, Settings::sSE})
        sample(mark);
    Settings record(type);
    record.SetConfigDateTime({2024, 3, 4, 9, 30, 0});
    record.SetHumidifierPCBDetected(true);
    record.SetHeatedTubePlugged(true);
    record.SetMinPressure(65);
    record.SetMaxPressure(140);
    record.SetComfortPressure(50);
    record.SetAutoRampActivated(false);
    record.SetPairoMaxRampTime(30);
    record.SetPairoRampTime(20);
    if (!record.IsBilevel())
        record.SetHCPlusConfig(1, true, 1);
    return record;
}

template <DeviceType type>
void forDevice(QWidget *parent)
{
    CKestoDlgSet dialog(prescription(type), Settings(type), nullptr, parent);
    dialog.ActivateHiddenOptions(true);
    dialog.exec();
}

template <DeviceType type, SDCARD_CARD_TYPE kind>
void forCard(QWidget *parent)
{
    CKestoAutoSDCard card(kind, true);
    card.SetMask(Settings::Pressures | Settings::Humidifier | Settings::Brightness);
    CKestoDlgSet(prescription(type), Settings(type), &card, parent).exec();
}

void withFactoryValues(QWidget *parent)
{
    CKestoAutoSDCard card(SDCARD_CARD_TYPE::Patient, true);
    Settings recorded = prescription(DeviceType::Auto2700);
    recorded.SetStackEntry(QByteArray::fromHex("50a4320f1e038c413c3c8201"));
    CKestoDlgSet(recorded, Settings(), &card, parent).exec();
}

template <DeviceType type>
void advanced(QWidget *parent)
{
    CDlgAdvancedSettings(prescription(type), Settings(type), parent).exec();
}

std::vector<ConfigSet> plannedChanges(const Settings &current)
{
    std::vector<ConfigSet> sets;
    for (int number = 0; number < 3; ++number) {
        Settings settings = current;
        settings.SetConfigDateTime({2024, 3, 1 + 7 * number, 20, 0, 0});
        settings.SetMinPressure(65 + 10 * number);
        settings.SetIPAP(150 + 10 * number);
        sets.push_back({number, settings});
    }
    return sets;
}

void programmedSets(QWidget *parent)
{
    const Settings current = prescription(DeviceType::Auto2700);
    ConfigSetVisuDlg(current, Settings(), plannedChanges(current), 5, 1, parent).exec();
}

void editedSets(QWidget *parent)
{
    const Settings current = prescription(DeviceType::Bilevel2720);
    ConfigSettingsDlg(current, current, plannedChanges(current), 5, parent).exec();
}

QWidget *settingsForm()
{
    static RecordingShell shell;
    auto *form = new CKestoAutoSettingsView(shell);
    form->setSettings(std::make_shared<Settings>(prescription(DeviceType::Auto2700)));
    form->firstShown();
    form->setMinimumSize(form->widget()->sizeHint());
    return form;
}

} // namespace

std::vector<Page> settingsForms()
{
    return {{"settings-form", settingsForm}};
}

std::vector<Box> settingsDialogs()
{
    return {
        {"settings-auto", forDevice<DeviceType::Auto2700>},
        {"settings-cpap", forDevice<DeviceType::Auto2730>},
        {"settings-bilevel", forDevice<DeviceType::Bilevel2720>},
        {"settings-auto-card", forCard<DeviceType::Auto2700, SDCARD_CARD_TYPE::Maintenance>},
        {"settings-factory-values", withFactoryValues},
        {"settings-bilevel-card", forCard<DeviceType::Bilevel2710, SDCARD_CARD_TYPE::Patient>},
        {"advanced-auto", advanced<DeviceType::Auto2700>},
        {"advanced-bilevel", advanced<DeviceType::Bilevel2720>},
        {"programmed-sets", programmedSets},
        {"programmed-sets-edited", editedSets},
    };
}

} // namespace gallery
