#include "plugin/settings/editor/settings_dialog.h"

#include "common/controls/screen_reader/screen_reader.h"
#include "plugin/settings/editor/advanced_dialogs.h"
#include "tests/plugin/settings/worked_editor.h"
#include "tests/support/keys_and_clicks.h"

#include <QAbstractSpinBox>
#include <QAccessible>
#include <QComboBox>
#include <QGroupBox>
#include <QTabWidget>
#include <gtest/gtest.h>

namespace
{

class SettingsDialog : public testing::Test
{
protected:
    SettingsDialog() { useStep(5); }

    static void showPage(QWidget &dialog, int page)
    {
        part<QTabWidget>(dialog, "pages").setCurrentIndex(page);
    }

    static void unlockExpertSettings(QWidget &dialog, const QString &code)
    {
        giveCode(code);
        QTest::keyClick(&dialog, Qt::Key_F8, Qt::ControlModifier | Qt::AltModifier);
        activate(dialog);
    }

    /// Every control gets the focus and loses it; the wheel passes over all, with and without it.
    static void passOverEverything(QWidget &dialog)
    {
        const auto turnWheel = [](QWidget *control) {
            QWheelEvent wheel({5, 5}, {5, 5}, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
            if (control->isVisible() && !control->inherits("QTabBar"))
                QApplication::sendEvent(control, &wheel);
        };
        for (int i = 0; i < 25; ++i) {
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Tab);
            turnWheel(dialog.focusWidget());
        }
        part(dialog, "ok").setFocus();
        for (QWidget *control : dialog.findChildren<QWidget *>())
            turnWheel(control);
    }

    /// As prescribed, off every step and list, out of every range.
    static std::vector<Settings> recordsOf(DeviceType type)
    {
        std::vector<Settings> records(4, prescribed(type));
        const auto fill = [](Settings &record, std::initializer_list<int> bytes) {
            QByteArray block;
            for (const int byte : bytes)
                block += char(byte);
            EXPECT_TRUE(record.SetSettings(block));
        };
        if (isBilevel(type)) {
            fill(records[1], {103, 33, 47, 13, 23, 0x08, 73, 141, 127, 121, 3, 4, 2, 0x04});
            fill(records[2], {250, 5, 255, 90, 60, 0x18, 255, 10, 255, 200, 0, 11, 9, 0xFF});
            fill(records[3], {0, 63, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
        } else {
            fill(records[1], {103, 33, 73, 145, 47, 15, 45, 101, 0x04, 0x18, 0x3C, 0x1C});
            fill(records[2], {250, 5, 230, 10, 255, 90, 63, 0, 0xF8, 0xFF, 0x80, 0});
            fill(records[3], {0, 63, 0, 0, 0, 13, 0, 255, 0, 0x18, 0, 0});
        }
        records[1].SetNormalLimit(99);
        records[2].SetLCDContrast(0);
        records[2].SetHumidifierLevel(15);
        records[3].SetHeatedTubePlugged(false);
        records[3].SetHeatedTubeLevel(9);
        records[3].SetTpsPause(255);
        return records;
    }
};

TEST_F(SettingsDialog, UntouchedItGivesBackWhatItWasGiven)
{
    for (const int step : {5, 10})
        for (const DeviceType type : allTypes)
            for (const Settings &record : recordsOf(type)) {
                SCOPED_TRACE(bytesOf(record).toStdString());
                useStep(step);
                CKestoDlgSet dialog(record, Settings(type), nullptr);
                activate(dialog);
                unlockExpertSettings(dialog, "pebble");
                for (int page = 0; page < 3; ++page) {
                    showPage(dialog, page);
                    passOverEverything(dialog);
                }
                press(dialog, "ok");
                EXPECT_EQ(dialog.result(), QDialog::Accepted);
                EXPECT_TRUE(isSame(dialog.GetNewSettings(), record));

                CDlgAdvancedSettings advanced(record, Settings(type));
                activate(advanced);
                passOverEverything(advanced);
                press(advanced, "ok");
                EXPECT_EQ(advanced.result(), QDialog::Accepted);
                EXPECT_TRUE(isSame(advanced.GetNewSettings(), record));
            }
}

TEST_F(SettingsDialog, EachControlOfTheAutoFamilyEditsItsOwnValue)
{
    Settings record = prescribed(DeviceType::Auto2700);
    CKestoDlgSet dialog(record, Settings(), nullptr);
    activate(dialog);
    unlockExpertSettings(dialog, "stone");
    EXPECT_FALSE(part(dialog, "expertGroup").isVisible());
    unlockExpertSettings(dialog, "PEBBLE");
    EXPECT_TRUE(part(dialog, "apnoeaLimit").isVisible());

    // clang-format off
    pressKey(dialog, "minimum", Qt::Key_Right);        record.SetMinPressure(75);
    pressKey(dialog, "maximum", Qt::Key_Left, 7);      record.SetMaxPressure(105);
    pressKey(dialog, "rampStart", Qt::Key_Home);       record.SetComfortPressure(40);
    pressKey(dialog, "rampLimit", Qt::Key_Down);       record.SetMaxRampTime(35);
    pressKey(dialog, "rampTime", Qt::Key_Up, 2);       record.SetRampTime(25);
    pressKey(dialog, "comfort", Qt::Key_Up, 2);
    pressKey(dialog, "comfortOn", Qt::Key_Up);         record.SetHCPlusConfig(1, false, 2);
    press(dialog, "pressoStartOn");                    record.SetAutoOn(true);
    press(dialog, "fast");                             record.SetEnableDisableFlag(0);
    pressKey(dialog, "apnoeaLimit", Qt::Key_End);      record.SetPresMaxCmdPause(200);
    press(dialog, "cpap");                             record.SetModeAutoCPAP(0, false);
    pressKey(dialog, "pressure", Qt::Key_Right);       record.SetConsPressure(95);
    press(dialog, "hPa");                              record.SetPressureUnit(CPAP_PRESSURE_UNIT::HPa);
    pressKey(dialog, "brightness", Qt::Key_Down);      record.SetLCDContrast(8);
    press(dialog, "editable");                         record.setLockON(true);
    press(dialog, "tube22mm");                         record.SetCalibTube15mm(false);
    pressKey(dialog, "maskType", Qt::Key_Down);        record.SetTheoreticalMaskLeak(3, 42);
    pressKey(dialog, "humidifier", Qt::Key_Left, 3);   record.SetHumidifierLevel(1);
    pressKey(dialog, "heatedTube", Qt::Key_End);       record.SetHeatedTubeLevel(6);
    // clang-format on
    EXPECT_EQ(shownValue(dialog, "maximum"), "10.3 hPA");
    EXPECT_FALSE(part(dialog, "apnoeaLimit").isVisible());
    EXPECT_EQ(bytesOf(dialog.GetNewSettings()).toStdString(), bytesOf(record).toStdString());
}

TEST_F(SettingsDialog, AThumbThatWentTooFarAndCameBackHasChangedNothing)
{
    const auto dragThereAndBack = [](QWidget &dialog, const char *bar, int way) {
        activate(dialog);
        auto &track = part<QAbstractSlider>(part(dialog, bar), "track");
        const int ends = 27, span = track.width() - 2 * ends;
        const QPoint thumb(
            ends + QStyle::sliderPositionFromValue(track.minimum(), track.maximum(), track.value(), span),
            track.height() / 2);
        const std::string before = shownValue(dialog, bar);
        QTest::mousePress(&track, Qt::LeftButton, {}, thumb);
        QTest::mouseMove(&track, thumb + QPoint(way, 0));
        EXPECT_NE(shownValue(dialog, bar), before) << bar;
        QTest::mouseMove(&track, thumb);
        QTest::mouseRelease(&track, Qt::LeftButton);
    };
    const struct {
        DeviceType type;
        const char *bar;
        int tooFar; ///< pixels
    } cases[] = {{DeviceType::Auto2700, "minimum", 900},
                 {DeviceType::Auto2700, "maximum", -900},
                 {DeviceType::Bilevel2720, "epap", 900},
                 {DeviceType::Bilevel2720, "ipap", -900}};
    for (const auto &[type, bar, tooFar] : cases) {
        Settings record = prescribed(type); // off the step, and above today's limit
        record.SetMinPressure(73);
        record.SetMaxPressure(210);
        record.SetEPAP(73);
        record.SetIPAP(142);
        CKestoDlgSet dialog(record, Settings(type), nullptr);
        dragThereAndBack(dialog, bar, tooFar);
        EXPECT_TRUE(isSame(dialog.GetNewSettings(), record)) << bar;
    }

    Settings record = prescribed(DeviceType::Auto2700);
    record.SetNormalLimit(82);
    CDlgAdvancedSettings advanced(record, Settings());
    dragThereAndBack(advanced, "NormalLimit", -900);
    EXPECT_TRUE(isSame(advanced.GetNewSettings(), record));
}

TEST_F(SettingsDialog, AHeldArrowIsLetGoWhenABoxOpens)
{
    CKestoDlgSet dialog(prescribed(DeviceType::Bilevel2720), Settings(DeviceType::Bilevel2720), nullptr);
    activate(dialog);
    auto &track = part<QAbstractSlider>(part(dialog, "epap"), "track");
    const QPoint arrow = track.mapTo(&dialog, QPoint(track.width() - 5, track.height() / 2));
    QTest::mousePress(dialog.windowHandle(), Qt::LeftButton, {}, arrow);
    QDialog box(&dialog);
    box.open();
    activate(box);
    QTest::mouseRelease(dialog.windowHandle(), Qt::LeftButton, {}, arrow); // which the box keeps from the bar
    const Settings before = dialog.GetNewSettings();
    QTest::qWait(800);
    EXPECT_TRUE(isSame(dialog.GetNewSettings(), before)) << "it went on raising the pressure";
}

TEST_F(SettingsDialog, ARiseThatOutlastsTheInspirationBlocksOkAndReturn)
{
    Settings record = prescribed(DeviceType::Bilevel2720);
    CKestoDlgSet dialog(record, Settings(DeviceType::Bilevel2720), nullptr);
    activate(dialog);
    pressKey(dialog, "ipap", Qt::Key_End);
    pressKey(dialog, "frequency", Qt::Key_End);
    pressKey(dialog, "ratio", Qt::Key_Left); // the bar runs backwards
    EXPECT_EQ(part<QLabel>(dialog, "slopeHint").text(), "New I/E ratio too low");
    EXPECT_TRUE(part(dialog, "slopeHint").isVisible());
    pressKey(dialog, "ratio", Qt::Key_Return);
    press(dialog, "ok");
    EXPECT_TRUE(dialog.isVisible());

    pressKey(dialog, "riseTime", Qt::Key_Left);
    pressKey(dialog, "epap", Qt::Key_Right);
    pressKey(dialog, "inspiratoryTrigger", Qt::Key_Right);
    pressKey(dialog, "expiratoryTrigger", Qt::Key_Left);
    pressKey(dialog, "ratio", Qt::Key_Return);
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
    EXPECT_TRUE(record.SetSettings(QByteArray::fromHex("5A A4 32 14 1E 18 4B FA FA 7D 06 04 02 00")));
    EXPECT_TRUE(dialog.GetNewSettings().IsSameBilevelSettings(record));
}

TEST_F(SettingsDialog, ATypedLeakIsBoundedWhenReturnEndsTheDialog)
{
    for (const auto &[type, typed, word] : {std::tuple(0, "75", 60),
                                            {0, "33,5", 34},
                                            {0, " 3 ", 20},
                                            {0, "", 25},
                                            {0, "l33", 25},
                                            {2, "40", 164}}) {
        Settings record = prescribed(DeviceType::Auto2730);
        record.SetTheoreticalMaskLeak(type, 25);
        CKestoDlgSet dialog(record, record, nullptr);
        activate(dialog);
        showPage(dialog, 2);
        part(dialog, "leak").setFocus();
        part<QAbstractSpinBox>(dialog, "leak").selectAll();
        pressKey(dialog, "leak", Qt::Key_Delete);
        QTest::keyClicks(&part(dialog, "leak"), typed);
        pressKey(dialog, "leak", Qt::Key_Return);
        EXPECT_EQ(dialog.result(), QDialog::Accepted);
        EXPECT_EQ(dialog.GetNewSettings().GetTheoreticalMaskLeak(), word) << typed;
    }
}

TEST_F(SettingsDialog, TheTicksStartFromTheCardAndOnlyOkWritesThem)
{
    constexpr int otherItems = 0x1C03, before = otherItems | Settings::Pressures | Settings::AdvancedAuto;
    constexpr auto maintenance = SDCARD_CARD_TYPE::Maintenance, patient = SDCARD_CARD_TYPE::Patient;
    for (const auto &[kind, type, button, mask] :
         {std::tuple(maintenance, DeviceType::Auto2700, "cancel", before),
          {maintenance, DeviceType::Auto2700, "ok",
           otherItems | Settings::Humidifier | Settings::AdvancedAuto},
          {maintenance, DeviceType::Bilevel2710, "ok", otherItems | Settings::Humidifier},
          {patient, DeviceType::Bilevel2720, "ok", otherItems | Settings::Humidifier}}) {
        CKestoAutoSDCard card(kind, true);
        card.SetMask(before);
        const Settings record(type);
        CKestoDlgSet dialog(record, record, &card);
        activate(dialog);
        EXPECT_EQ(part<QLabel>(dialog, "cardLabel").text(),
                  kind == patient ? "Patient card" : "Maintenance card");
        EXPECT_TRUE(part(dialog, "rampLimit").isEnabled());
        pressKey(dialog, "pressureGroup", Qt::Key_Space);
        EXPECT_FALSE(part(dialog, "rampStart").isEnabled() || part(dialog, "humidifier").isEnabled());
        pressKey(dialog, "humidifierGroup", Qt::Key_Space);
        EXPECT_TRUE(part(dialog, "humidifier").isEnabled());
        press(dialog, button);
        EXPECT_EQ(card.GetMask(), mask);
    }
}

TEST_F(SettingsDialog, EveryGroupLeftOnACardStandsInItsConfirmation)
{
    for (const auto &[type, mode] : {std::pair(DeviceType::Auto2700, "apap"),
                                     {DeviceType::Auto2700, "cpap"},
                                     {DeviceType::Bilevel2720, "bpap"}}) {
        CKestoAutoSDCard card(SDCARD_CARD_TYPE::Maintenance, true);
        card.SetMask(0xFFFF);
        const Settings record(type); // that of a bilevel device is locked
        CKestoDlgSet dialog(record, record, &card);
        activate(dialog);
        press(dialog, mode);
        pressKey(dialog, "pressureGroup", Qt::Key_Space);
        press(dialog, "ok");
        EXPECT_EQ(bool(card.GetMask() & Settings::AdvancedAuto), mode == QString("apap")) << mode;
        for (unsigned group = 1; group <= 0x8000; group <<= 1) {
            std::vector<QString> lines;
            dialog.GetNewSettings().GetStrSettings(lines, card.GetMask() & group);
            EXPECT_EQ(!lines.empty() && !lines[0].trimmed().isEmpty(), bool(card.GetMask() & group))
                << mode << ' ' << group;
        }
    }
}

TEST_F(SettingsDialog, TheAdvancedDialogWritesMovedRowsAndKeepsADetector)
{
    useStep(0);
    Settings record = prescribed(DeviceType::Auto2700);
    record.SetModeAutoCPAP(0x94, false);
    record.SetNormalLimit(50);
    record.SetMaskPressureLimit(200);
    record.SetPressureUnit(CPAP_PRESSURE_UNIT::HPa);
    CKestoDlgSet dialog(record, Settings(), nullptr);
    dialog.ActivateHiddenOptions(true);
    onNextBox([&](QDialog &box) {
        EXPECT_EQ(shownValue(box, "NormalLimit"), "71");
        pressKey(box, "NormalLimit", Qt::Key_Right);
        pressKey(box, "MaskPressureLimit", Qt::Key_Left);
        EXPECT_EQ(shownValue(box, "MaskPressureLimit"), "19");
        emit part<ValueBar>(box, "TpsMiniHypop").dragged(137);
        press(box, "apnoea");
        EXPECT_FALSE(part(box, "oscillations").isEnabled());
        press(box, "hypopnoea");
        EXPECT_FALSE(part(box, "ok").isEnabled());
        press(box, "snoring");
        press(box, "ok");
    });
    press(dialog, "advanced");
    const std::vector<QString> changes = changedParameters(record, dialog.GetNewSettings(), Settings());
    EXPECT_EQ(changes.size(), 7u);
    EXPECT_EQ(changes.front(), text(Txt::AdvancedApnoea) + " : disabled");
    EXPECT_EQ(std::ranges::count(changes, "Mask Pres. Limit(cmH2O): : 19"), 1);
    record.SetNormalLimit(52);
    record.SetMaskPressureLimit(190);
    record.SetTpsMiniHypop(130);
    record.SetModeAutoCPAP(0x08, false);
    record.SetAutoCPAPMemory(0x08, false);
    EXPECT_TRUE(isSame(dialog.GetNewSettings(), record));

    Settings defaults;
    defaults.SetNormalLimit(99);
    CDlgAdvancedSettings advanced(record, defaults);
    press(advanced, "default");
    record.SetNormalLimit(99);
    record.SetMaskPressureLimit(0);
    record.SetTpsMiniHypop(100);
    record.SetModeAutoCPAP(0x1C, false);
    EXPECT_TRUE(isSame(advanced.GetNewSettings(), record));
}

TEST(ValueBar, ReportsStepsAndDragsAndNeverMovesByItself)
{
    ValueBar bar("Pressure");
    bar.showValue(120, 40, 200, 5, "12.0");
    bar.resize(500, 30);
    activate(bar);
    std::vector<int> steps, drags;
    QObject::connect(&bar, &ValueBar::stepped, [&](int direction) { steps.push_back(direction); });
    QObject::connect(&bar, &ValueBar::dragged, [&](int value) { drags.push_back(value); });
    auto &track = part<QAbstractSlider>(bar, "track");
    const QPoint thumb = track.rect().center();
    for (const QPoint &point : {thumb, thumb + QPoint(60, 0), QPoint(5, thumb.y())})
        QTest::mouseClick(&track, Qt::LeftButton, {}, point);
    QTest::mousePress(&track, Qt::LeftButton, {}, thumb);
    for (const int moved : {1, -1, 5, -5, 0, 12, -12, 0, 900, -900})
        QTest::mouseMove(&track, thumb + QPoint(moved, 0));
    QTest::mouseRelease(&track, Qt::LeftButton);
    EXPECT_EQ(steps, (std::vector{1, -1}));
    EXPECT_EQ(drags, (std::vector{125, 115, 200, 40}));
    EXPECT_EQ(track.value(), 120);

    for (const bool backwards : {false, true}) {
        drags.clear();
        bar.setBackwards(backwards);
        QTest::keyClick(&track, Qt::Key_Home);
        QTest::keyClick(&track, Qt::Key_End);
        EXPECT_EQ(drags, backwards ? (std::vector{200, 40}) : (std::vector{40, 200}));
    }
    bar.showValue(120, 200, 40, 5, "12.0");
    EXPECT_FALSE(track.isEnabled());
}

TEST(ValueBar, SaysItsValueAsItIsShown)
{
    setUpScreenReader();
    ValueBar bar("Pressure");
    bar.showValue(70, 40, 200, 5, "7.0 cmH2O");
    int dragged = 0;
    QObject::connect(&bar, &ValueBar::dragged, [&](int value) { dragged = value; });
    QAccessibleInterface &heard =
        *QAccessible::queryAccessibleInterface(&part<QAbstractSlider>(bar, "track"));
    EXPECT_EQ(heard.text(QAccessible::Name), "Pressure");
    EXPECT_EQ(heard.textInterface()->text(0, heard.textInterface()->characterCount()), "7.0 cmH2O");
    EXPECT_DOUBLE_EQ(heard.valueInterface()->currentValue().toDouble(), 7.0);
    EXPECT_DOUBLE_EQ(heard.valueInterface()->maximumValue().toDouble(), 20.0);
    heard.valueInterface()->setCurrentValue(8.5);
    EXPECT_EQ(dragged, 85);
}

TEST(WrapLabelText, BreaksOnlyLongTexts)
{
    const QString start(44, 'a');
    for (auto [given, wrapped] : {std::pair<QString, QString>(start + " bcdef", start + " bcdef"),
                                  {start + " bcdef ghijklmno", start + "\nbcdef ghijklmno"},
                                  {start + start, '\n' + start + start}}) {
        WrapLabelText(given);
        EXPECT_EQ(given, wrapped);
    }
}

} // namespace
