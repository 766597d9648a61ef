#include "plugin/live/pages/panel_drawing.h"

#include "common/controls/style/icons.h"
#include "common/controls/style/look.h"
#include "common/foundation/values/device_values.h"
#include "plugin/device/download/download_data.h"

#include <QPainter>

#include <algorithm>
#include <array>
#include <vector>

namespace
{

constexpr QRect display(65, 80, 192, 40);
constexpr int iconSize = 16;

struct Key {
    QRect area;
    int mask;
    int maskWithCtrl; ///< two keys at once
};
constexpr Key key(const QRect &area, int mask)
{
    return {area, mask, mask};
}
constexpr std::array keys{
    key({280, 230, 40, 40}, 0x004), key({280, 180, 40, 40}, 0x008),        key({198, 272, 60, 40}, 0x010),
    key({198, 175, 60, 40}, 0x020), Key{{198, 224, 60, 40}, 0x040, 0x048}, key({130, 224, 60, 40}, 0x080),
    key({130, 272, 60, 40}, 0x100), key({65, 272, 60, 40}, 0x200),         key({65, 224, 60, 40}, 0x400),
    key({65, 175, 60, 40}, 0x800),
};

QString keyCode(int mask)
{
    return formatText(QStringLiteral("%03X"), mask);
}

/// The device's text without its control characters; three of them stand for symbols.
struct DisplayText {
    QString text;
    QString symbol; ///< the name of a picture
};

DisplayText displayText(const QString &raw)
{
    DisplayText shown;
    constexpr char16_t firstSymbol = 4, lastSymbol = 6, overline = 7;
    char16_t symbol = lastSymbol + 1;
    for (const QChar character : raw) {
        const char16_t code = character.unicode();
        if (code >= firstSymbol && code <= lastSymbol)
            symbol = std::min(symbol, code);
        const bool isText = code >= ' ' && code != '*';
        shown.text += code == overline ? QChar(0xAF) : isText ? character : QChar(' ');
    }
    shown.text = shown.text.trimmed();
    if (symbol <= lastSymbol)
        shown.symbol = QStringLiteral("display-symbol-") + QChar(u'a' + symbol - firstSymbol);
    return shown;
}

/// A full line of the device needs smaller letters than a word.
QFont displayFont(const QString &text, int width)
{
    int points = 16;
    while (points > 8 && QFontMetrics(look::font(points, true)).horizontalAdvance(text) > width)
        --points;
    return look::font(points, true);
}

void paintIcon(QPainter &painter, const QString &name, int left, int top)
{
    icon(name).paint(&painter, QRect(left, top, iconSize, iconSize));
}

QString line(Txt label, const QString &value)
{
    return text(label).trimmed() + QStringLiteral(" : ") + value.trimmed();
}

QString present(bool is)
{
    return text(is ? Txt::Present : Txt::Missing);
}

TextItemGroup group(Txt title, const std::vector<QString> &lines)
{
    const QFont font = look::font(look::smallText);
    const int lineHeight = QFontMetrics(font).lineSpacing() + 2;
    TextItemGroup texts;
    texts.SetTextItemGroupTitle({text(title), look::font(look::smallText, true), Qt::AlignLeft, {8, 4}});
    int y = lineHeight + 14;
    for (const QString &text : lines) {
        TextItem item(text, font, Qt::AlignLeft, {8, y});
        item.setColor(QColor(10, 80, 161));
        texts.AddTextItem(item);
        y += lineHeight;
    }
    return texts;
}

std::vector<QString> autoSettings(const CKestoAutoSettings &settings)
{
    const auto pressure = [&](int raw) { return settings.FormatPressure(raw, true); };
    std::vector<QString> lines;
    if (!settings.IsNuvoInfo())
        lines.push_back(line(Txt::Mode, settings.GetPilotModeString()));
    if (settings.GetModeAutoCPAP() == 0) {
        lines.push_back(line(Txt::PrescribedPressure, pressure(settings.GetConsPressure())));
    } else {
        lines.push_back(line(Txt::MaxPressure, pressure(settings.GetMaxPressure())));
        lines.push_back(line(Txt::MinPressure, pressure(settings.GetMinPressure())));
    }
    lines.push_back(settings.GetRampTitleString() + " : " + settings.GetRampeString().trimmed());
    if (settings.IsRampEnabled())
        lines.push_back(line(Txt::RampPressure, pressure(settings.GetComfortPressure())));
    lines.push_back("HC+ : " + settings.GetHCPlusString());
    lines.push_back(line(Txt::PatientCircuit, settings.GetCalibString()));
    lines.push_back(line(Txt::TheoriticalMaskLeak, settings.GetTheoreticalMaskLeakStringLPM()));
    if (settings.IsHumidifierPCB())
        lines.push_back(line(Txt::Humidifier, settings.getHumidifierString()));
    if (settings.GetHeatedTubePlugged())
        lines.push_back(line(Txt::HeatedTube, settings.getHeatedTubeString()));
    return lines;
}

} // namespace

void paintDeviceFront(QPainter &painter, const CKestoAutoSettings &settings, const CMyOleDateTime &clock)
{
    painter.save();
    icon("device-front").paint(&painter, deviceFront);
    painter.setPen(Qt::white);
    painter.setFont(look::font(look::smallText));
    if (clock.isSet())
        painter.drawText(deviceFront.adjusted(15, 6, 0, 0), clock.Format(text(Txt::DatePattern)));

    const DisplayText shown = displayText(settings.GetLCD());
    painter.setFont(
        displayFont(shown.text, display.width() - (shown.symbol.isEmpty() ? look::gap : 3 * iconSize)));
    painter.drawText(display, Qt::AlignCenter, shown.text);

    const int right = display.right() + 1, above = display.top() - iconSize - 2;
    if (settings.IsOnline())
        paintIcon(painter, "display-status", right - 3 * iconSize, above);
    if (settings.IsComplianceActivated())
        paintIcon(painter, "session-recorded", right - iconSize, above);
    if (!shown.symbol.isEmpty())
        paintIcon(painter, shown.symbol, right - iconSize - 4, 102);
    painter.restore();
}

void paintBluetoothLight(QPainter &painter, bool isLinkGood)
{
    icon(isLinkGood ? "connect-bluetooth" : "connect-bluetooth-lost").paint(&painter, QRect(340, 50, 30, 50));
}

int deviceKeyAt(const QPoint &place, Qt::KeyboardModifiers modifiers)
{
    for (const auto &[area, mask, maskWithCtrl] : keys)
        if (area.contains(place))
            return modifiers & Qt::ControlModifier ? maskWithCtrl : mask;
    return 0;
}

void paintDeviceKeyAt(QPainter &painter, const QPoint &place, bool isPressed)
{
    const auto key = std::ranges::find_if(keys, [&](const Key &each) { return each.area.contains(place); });
    if (key == keys.end())
        return;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(look::accent, 1.25));
    painter.setBrush(isPressed ? look::selection : look::hover);
    painter.drawRoundedRect(key->area.adjusted(0, 0, 0, -2), 9, 9); // above its shadow
    painter.restore();
}

QString deviceKeyTip(const QPoint &place)
{
    const int mask = deviceKeyAt(place, {}), pair = deviceKeyAt(place, Qt::ControlModifier);
    if (mask == 0)
        return {};
    const QString tip = formatText(Txt::PressesDeviceKey, keyCode(mask));
    return pair == mask ? tip : tip + '\n' + formatText(Txt::WithCtrlAlsoDeviceKey, keyCode(pair & ~mask));
}

QString accessoryName(const CKestoAutoData &data)
{
    const AccessoryConfig &accessory = data.GetAccessoryCFG();
    if (accessory.type == AccessoryConfig::Type::None || accessory.name.isEmpty())
        return text(Txt::Accessory);
    return accessory.isBox() ? text(Txt::Accessory) + ' ' + accessory.familyName : accessory.name;
}

TextItemGroup deviceTexts(const CKestoAutoData &data, const QString &bluetooth)
{
    const CKestoAutoSettings &settings = data.currentSettings();
    const AccessoryConfig &accessory = data.GetAccessoryCFG();
    const bool hasAccessory = accessory.type != AccessoryConfig::Type::None;
    return group(
        Txt::Device_2485,
        {line(Txt::PatientReference, settings.GetPatientReference()),
         line(Txt::SerialNumber, settings.GetSerialNumber()),
         line(Txt::Version, settings.GetSoftwareVersion()),
         line(Txt::InventoryNumber, settings.GetClientNumber()),
         line(Txt::HourCounter, formatText(QStringLiteral("%d h %02d min"), settings.GetTimeCounterHour(),
                                           settings.GetTimeCounterMinute())),
         line(Txt::Bluetooth, text(settings.GetBluetooth() ? Txt::Active : Txt::Inactive) + ' ' + bluetooth),
         line(Txt::SpO2_2978, macAddress(accessory.oximeterMac)),
         line(Txt::SDCard_3074, present(settings.IsAccessorySDpresent())),
         line(Txt::Humidifier, present(settings.IsHumidifierPCB())),
         line(Txt::HeatedTube, present(settings.GetHeatedTubePlugged())),
         accessoryName(data) + " : " + present(hasAccessory) + " / " +
             text(settings.IsAccessoryEnabled() ? Txt::Enabled : Txt::Disabled),
         "P-start : " + text(settings.GetAutoOn() ? Txt::ON : Txt::OFF),
         line(Txt::PatientCircuit, settings.GetCalibString())});
}

TextItemGroup settingsTexts(const CKestoAutoData &data)
{
    const CKestoAutoSettings &settings = data.currentSettings();
    if (!settings.IsBilevel())
        return group(Txt::Settings, autoSettings(settings));
    std::vector<QString> lines;
    for (const auto &[label, value] : settings.GetBilevelSettingsStrings())
        lines.push_back(value.isEmpty() ? label : label + " : " + value);
    return group(Txt::Settings, lines);
}
