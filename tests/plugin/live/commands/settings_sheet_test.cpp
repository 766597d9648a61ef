#include "plugin/live/commands/settings_sheet.h"

#include "tests/support/pdf_reader.h"
#include "tests/support/simulation/memory_image.h"
#include "tests/support/simulation/sample_therapy.h"
#include "tests/support/small_week.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

TEST(SettingsSheet, ListsWhatEachKindOfDeviceIsSetTo)
{
    const struct {
        DeviceType type;
        QStringList present, absent;
    } cases[] = {{DeviceType::Auto2700,
                  {"Serial number SIM2700481", "Min. pressure 7.0 cmH2O", "Max. pressure 14.0 cmH2O",
                   "Pressure decrease slow", "Ramp Timed ramp : 15 min (45 min)", "Heated tube missing"},
                  {"Prescribed pressure"}},
                 {DeviceType::Auto2730, {"Mode CPAP", "Prescribed pressure 10.0 cmH2O"}, {"Min. pressure"}},
                 {DeviceType::Bilevel2720, {"6.5 cmH2O", "16.5 cmH2O"}, {"Halcy Comfort"}}};
    const TestHome home;
    for (const auto &expected : cases) {
        const QString path = home.file("sheet.pdf");
        const DeviceDescription device = sampleTherapy(expected.type, {2024, 3, 9}, 12);
        const auto data = downloadOf(device);
        data->currentSettings().SetStackEntry(storedBlock(device.settings, isBilevel(device.type)));
        ASSERT_TRUE(WriteSettingsPDF(*data, path, 2057));
        const QString printed = PdfReader(path).text().simplified();
        for (const QString &row : expected.present)
            EXPECT_TRUE(printed.contains(row)) << row.toStdString() << " in " << printed.toStdString();
        for (const QString &row : expected.absent)
            EXPECT_FALSE(printed.contains(row)) << row.toStdString();
    }
}
