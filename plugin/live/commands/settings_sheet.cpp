#include "plugin/live/commands/settings_sheet.h"

#include "common/foundation/values/clock.h"
#include "common/pdf_report/document/plain_sheet.h"
#include "plugin/live/commands/command_context.h"
#include "plugin/reports/figures/settings_rows.h"

namespace
{

using Rows = std::vector<std::pair<QString, QString>>;

Rows identityRows(const CKestoAutoData &data)
{
    const CKestoAutoSettings &settings = data.currentSettings();
    const CMyOleDateTime date = settings.GetDateTime().isSet() ? settings.GetDateTime() : Clock::now();
    return {{text(Txt::DateTime), date.Format(text(Txt::DateHourPattern))},
            {text(Txt::Device_2485), settings.GetDeviceTypeLabel() + " (" + data.GetSoftwareVersion() + ')'},
            {text(Txt::SerialNumber), data.GetSerialNumber()},
            {text(Txt::PatientReference), settings.GetPatientReference()},
            {text(Txt::InventoryNumber), settings.GetClientNumber()}};
}

Rows pressureRows(const CKestoAutoSettings &settings)
{
    if (settings.GetModeAutoCPAP() == 0)
        return {{text(Txt::Mode), text(Txt::CPAP)},
                {text(Txt::PrescribedPressure), settings.FormatPressure(settings.GetConsPressure(), true)}};
    return {{text(Txt::Mode), settings.GetPilotModeString()},
            {text(Txt::MinPressure), settings.FormatPressure(settings.GetMinPressure(), true)},
            {text(Txt::MaxPressure), settings.GetMaxPressureWithPMaxCmdOnAPnea()},
            {text(Txt::PressureDecrease),
             text(settings.GetEnableDisableFlag() & settings.slowDecrease ? Txt::Slow : Txt::Fast)}};
}

Rows comfortRows(const CKestoAutoSettings &settings)
{
    const QString humidifier = text(Txt::Level) + ' ' + QString::number(settings.GetHumidifierLevel());
    return {{text(Txt::Ramp), rampWithItsTimes(settings)},
            {text(Txt::RampPressure), settings.FormatPressure(settings.GetComfortPressure(), true)},
            {text(Txt::PatientCircuit), settings.GetCalibString()},
            {text(Txt::HalcyComfort), settings.GetHCPlusString()},
            {text(Txt::TheoriticalMaskLeak), settings.GetTheoreticalMaskLeakStringLPM()},
            {text(Txt::Humidifier), settings.IsHumidifierPCB() ? humidifier : text(Txt::Missing)},
            {text(Txt::HeatedTube), text(settings.GetHeatedTubePlugged() ? Txt::Present : Txt::Missing)}};
}

void drawRows(CPDFDocument &document, const Rows &rows, double spacing, double &y)
{
    constexpr double labelLeft = 40, valueLeft = 240;
    const CDoubleRect page = document.GetPageSize().printable();
    const CTextBox labels = sheetStyle(document, 7, TXT_FONT_STYLE::BoldItalic, BASIC_COLOR::DarkGrey);
    const CTextBox values = sheetStyle(document, 7, TXT_FONT_STYLE::Bold, BASIC_COLOR::Black);
    for (const auto &[label, value] : rows) {
        document.canvas().text(value, {valueLeft, y, page.right, page.bottom}, values, Fit::Overflow);
        y += spacing *
             document.canvas().text(label, {labelLeft, y, page.right, page.bottom}, labels, Fit::Overflow);
    }
}

} // namespace

double DrawSettingsSheet(CPDFDocument &document, const CKestoAutoData &data)
{
    const CKestoAutoSettings &settings = data.currentSettings();
    double y = document.GetPageSize().top;
    drawSheetTitle(document, text(Txt::SettingChange), y);
    drawRows(document, identityRows(data), 2, y);
    if (settings.IsBilevel()) {
        drawRows(document, settings.GetBilevelSettingsStrings(), 1.5, y);
    } else {
        drawRows(document, pressureRows(settings), 2, y);
        drawRows(document, comfortRows(settings), 2, y);
    }
    return y;
}

bool WriteSettingsPDF(const CKestoAutoData &data, const QString &path, quint16 language)
{
    CPDFDocument document(language);
    document.SetHeaderString({}, data.GetDeviceTypeLabel(), ' ' + data.GetSerialNumber());
    return writeSheet(document, path, [&] { DrawSettingsSheet(document, data); });
}

void OnPrintSettings(CommandContext &context)
{
    showTemporarySheet(
        [&](const QString &path) { return WriteSettingsPDF(context.data, path, context.shell.language()); });
}
