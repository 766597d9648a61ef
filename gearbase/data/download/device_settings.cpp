#include "gearbase/data/download/device_settings.h"

#include "common/foundation/values/device_values.h"

#include <QStringList>

#include <array>
#include <cstdlib>

namespace
{

constexpr std::array languages{Txt::French,    Txt::EnglishUS,  Txt::English,  Txt::German, Txt::Italian,
                               Txt::Spanish,   Txt::Portuguese, Txt::Dutch,    Txt::Danish, Txt::Finnish,
                               Txt::Norwegian, Txt::Swedish,    Txt::Polish,   Txt::Czech,  Txt::Hungarian,
                               Txt::Turkish,   Txt::Greek,      Txt::Japanese, Txt::Russian};

/// Stored as 32-bit flags.
void archiveFlag(Archive &archive, bool &flag)
{
    std::int32_t value = flag ? 1 : 0;
    archive &value;
    flag = value != 0;
}

} // namespace

CKestoBaseSettings::CKestoBaseSettings(const CKestoBaseSettings &other)
{
    CKestoBaseSettings::operator=(other);
}

CKestoBaseSettings &CKestoBaseSettings::operator=(const CKestoBaseSettings &other)
{
    if (this == &other)
        return *this;
    m_deviceType = other.m_deviceType;
    m_softwareVersion = other.m_softwareVersion;
    m_serialNumber = other.m_serialNumber;
    m_date = other.m_date;
    m_night = other.m_night;
    m_values = other.m_values;
    m_values.permanentHumidifier = true;
    return *this;
}

void CKestoBaseSettings::Assign(const CPPCSettings &other)
{
    *this = dynamic_cast<const CKestoBaseSettings &>(other);
}

void CKestoBaseSettings::Serialize(Archive &archive)
{
    archive.version();
    archive &m_deviceType &m_values.patientReference &m_serialNumber &m_date &m_night;
    archive &m_values.pressureUnit &m_values.language &m_values.humidifierError;
    archive &m_values.humidifierSetting &m_values.humidifierLevel;
    archiveFlag(archive, m_values.permanentHumidifier);
    archiveFlag(archive, m_values.validatedHumidifier);
    archive &m_values.lcdContrast &m_values.lowestPressure &m_values.highestPressure;
    archive &m_values.comfortPressure &m_values.rampTime &m_values.maxRampTime;
    archiveFlag(archive, m_values.online);
    archiveFlag(archive, m_values.rampActivated);
    archiveFlag(archive, m_values.complianceActivated);
    archive &m_values.sessionCount &m_values.timeShift;
    archiveFlag(archive, m_values.feedbackButton);
    archiveFlag(archive, m_values.settingsButton);
    archiveFlag(archive, m_values.rampButton);
    archiveFlag(archive, m_values.onOffButton);
    archive &m_values.humidifierBoard &m_values.reliableTimeStamp;
    archiveFlag(archive, m_values.autoOn);
}

bool CKestoBaseSettings::IsContentEqual(const TimeStampedElement &other) const
{
    const auto *settings = dynamic_cast<const CKestoBaseSettings *>(&other);
    return settings && *this == *settings;
}

void CKestoBaseSettings::InitMembers()
{
    m_date = m_night = CMyOleDateTime();
    m_values = {};
}

bool CKestoBaseSettings::operator==(const CKestoBaseSettings &other) const
{
    return m_deviceType == other.m_deviceType && m_softwareVersion == other.m_softwareVersion &&
           m_serialNumber == other.m_serialNumber && m_values == other.m_values;
}

QString CKestoBaseSettings::getHumidifierString() const
{
    return m_values.humidifierLevel == 0 ? text(Txt::OFF) : QString::number(m_values.humidifierLevel);
}

void CKestoBaseSettings::SetDate(const CMyOleDateTime &date)
{
    m_date = date;
    m_night = date.GetNCDate();
}

QString CKestoBaseSettings::GetPressureUnitString() const
{
    return text(m_values.pressureUnit == CPAP_PRESSURE_UNIT::CmH2O ? Txt::PressureUnitCmH2O
                                                                   : Txt::PressureUnitHPa);
}

float CKestoBaseSettings::GetPressureUnitCoeff() const
{
    return m_values.pressureUnit == CPAP_PRESSURE_UNIT::HPa ? 0.098F : 0.1F;
}

QString CKestoBaseSettings::FormatPressure(double raw, bool withUnit) const
{
    if (!(raw >= 0 && raw < 256))
        return {};
    const QString value = formatText(QStringLiteral("%.1f"), CDM::Round(raw * GetPressureUnitCoeff(), 1));
    return withUnit ? value + ' ' + GetPressureUnitString() : value;
}

QString CKestoBaseSettings::FormatPEff(double raw) const
{
    constexpr double lowest = 40, highest = 200;
    if (raw <= 0)
        return {};
    if (raw < lowest)
        return "< " + FormatPressure(lowest, true);
    if (raw > highest)
        return "> " + FormatPressure(highest, true);
    return FormatPressure(raw, true);
}

QString CKestoBaseSettings::GetLanguageStr() const
{
    const auto number = static_cast<std::uint32_t>(m_values.language);
    if (number < languages.size())
        return text(languages[number]);
    return number <= static_cast<std::uint32_t>(CPAP_LANGUAGE::Last) ? QString::number(number + 1)
                                                                     : QString();
}

void CKestoBaseSettings::SetHumidifierSetting(std::uint8_t flags, std::uint8_t mode)
{
    constexpr std::uint8_t notPermanent = 0x10, validated = 0x20;
    m_values.humidifierSetting = flags;
    if (mode == 0)
        m_values.humidifierSetting |= notPermanent;
    else if (mode == 1)
        m_values.humidifierSetting |= notPermanent | validated;
    else if (mode == 2)
        m_values.humidifierSetting |= validated;
    m_values.humidifierLevel = flags & 0x0F;
    m_values.validatedHumidifier = (m_values.humidifierSetting & validated) != 0;
    if ((m_values.humidifierSetting & (notPermanent | validated)) == 0)
        m_values.humidifierSetting = m_values.humidifierLevel | notPermanent;
    m_values.permanentHumidifier = true;
}

std::uint8_t CKestoBaseSettings::GetHumidifierSetting() const
{
    return static_cast<std::uint8_t>((m_values.validatedHumidifier ? 0x20 : 0) |
                                     (m_values.permanentHumidifier ? 0 : 0x10) | m_values.humidifierLevel);
}

QString CKestoBaseSettings::GetTimeShiftString() const
{
    if (m_values.timeShift == 0)
        return QStringLiteral(" + 0:00");
    const int quarters = std::abs(m_values.timeShift);
    return formatText(m_values.timeShift > 0 ? QStringLiteral(" + %.2d:%.2d")
                                             : QStringLiteral(" - %.2d:%.2d"),
                      quarters / 4, quarters % 4 * 15);
}

int CKestoBaseSettings::GetMainSettingsString(QString &out, std::uint32_t groups) const
{
    std::vector<QString> lines;
    const int result = GetMainSettings(lines, groups);
    if (!lines.empty())
        out = QStringList(lines.begin(), lines.end()).join("\r\n");
    return result;
}

int CKestoBaseSettings::GetStrSettings(std::vector<QString> &lines, std::uint32_t groups) const
{
    const QString separator = QStringLiteral(" : ");
    if (groups & NewPatient)
        lines.push_back(text(Txt::NewPatientAndCompleteReconfigurationOfThe));
    GetMainSettings(lines, groups);
    if (groups & TimeShiftGroup)
        lines.push_back(text(Txt::TimeShift) + separator + GetTimeShiftString());
    if (groups & PatientInformation)
        lines.push_back(text(Txt::ModificationOfPatientInformation) + separator + text(Txt::Yes_2072));
    if (groups & BluetoothGroup)
        lines.push_back(text(m_values.bluetooth ? Txt::BluetoothEnabled : Txt::BluetoothDisabled));
    if (groups & ModemGroup)
        lines.push_back(text(m_values.modem ? Txt::ModemON : Txt::ModemOFF));
    return 0;
}
