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
    m_patientReference = other.m_patientReference;
    m_serialNumber = other.m_serialNumber;
    m_date = other.m_date;
    m_night = other.m_night;
    m_pressureUnit = other.m_pressureUnit;
    m_language = other.m_language;
    m_humidifierError = other.m_humidifierError;
    m_humidifierSetting = other.m_humidifierSetting;
    m_humidifierLevel = other.m_humidifierLevel;
    m_permanentHumidifier = true;
    m_validatedHumidifier = other.m_validatedHumidifier;
    m_lcdContrast = other.m_lcdContrast;
    m_lowestPressure = other.m_lowestPressure;
    m_highestPressure = other.m_highestPressure;
    m_comfortPressure = other.m_comfortPressure;
    m_rampTime = other.m_rampTime;
    m_maxRampTime = other.m_maxRampTime;
    m_online = other.m_online;
    m_rampActivated = other.m_rampActivated;
    m_complianceActivated = other.m_complianceActivated;
    m_sessionCount = other.m_sessionCount;
    m_timeShift = other.m_timeShift;
    m_feedbackButton = other.m_feedbackButton;
    m_settingsButton = other.m_settingsButton;
    m_rampButton = other.m_rampButton;
    m_onOffButton = other.m_onOffButton;
    m_humidifierBoard = other.m_humidifierBoard;
    m_reliableTimeStamp = other.m_reliableTimeStamp;
    m_autoOn = other.m_autoOn;
    m_modem = other.m_modem;
    m_bluetooth = other.m_bluetooth;
    return *this;
}

void CKestoBaseSettings::Assign(const CPPCSettings &other)
{
    *this = dynamic_cast<const CKestoBaseSettings &>(other);
}

void CKestoBaseSettings::Serialize(Archive &archive)
{
    archive.version();
    archive &m_deviceType &m_patientReference &m_serialNumber &m_date &m_night &m_pressureUnit &m_language
        &m_humidifierError &m_humidifierSetting &m_humidifierLevel;
    archiveFlag(archive, m_permanentHumidifier);
    archiveFlag(archive, m_validatedHumidifier);
    archive &m_lcdContrast &m_lowestPressure &m_highestPressure &m_comfortPressure &m_rampTime &m_maxRampTime;
    archiveFlag(archive, m_online);
    archiveFlag(archive, m_rampActivated);
    archiveFlag(archive, m_complianceActivated);
    archive &m_sessionCount &m_timeShift;
    archiveFlag(archive, m_feedbackButton);
    archiveFlag(archive, m_settingsButton);
    archiveFlag(archive, m_rampButton);
    archiveFlag(archive, m_onOffButton);
    archive &m_humidifierBoard &m_reliableTimeStamp;
    archiveFlag(archive, m_autoOn);
}

bool CKestoBaseSettings::IsContentEqual(const TimeStampedElement &other) const
{
    const auto *settings = dynamic_cast<const CKestoBaseSettings *>(&other);
    return settings && *this == *settings;
}

void CKestoBaseSettings::InitMembers()
{
    m_patientReference.clear();
    m_date = m_night = CMyOleDateTime();
    m_pressureUnit = CPAP_PRESSURE_UNIT::CmH2O;
    m_language = CPAP_LANGUAGE::English;
    m_humidifierError = _Kesto_CPAP_HH_ERROR::None;
    m_humidifierSetting = 0x12;
    m_humidifierLevel = 2;
    m_permanentHumidifier = true;
    m_validatedHumidifier = false;
    m_lcdContrast = 5;
    m_lowestPressure = 40;
    m_highestPressure = 200;
    m_comfortPressure = 40;
    m_rampTime = 15;
    m_maxRampTime = 45;
    m_online = m_rampActivated = m_complianceActivated = false;
    m_sessionCount = 0;
    m_timeShift = 24;
    m_feedbackButton = m_settingsButton = m_rampButton = m_onOffButton = false;
    m_humidifierBoard = m_reliableTimeStamp = m_modem = false;
    m_autoOn = m_bluetooth = true;
}

bool CKestoBaseSettings::operator==(const CKestoBaseSettings &other) const
{
    return m_patientReference == other.m_patientReference && m_deviceType == other.m_deviceType &&
           m_softwareVersion == other.m_softwareVersion && m_serialNumber == other.m_serialNumber &&
           m_pressureUnit == other.m_pressureUnit && m_language == other.m_language &&
           m_humidifierSetting == other.m_humidifierSetting && m_humidifierLevel == other.m_humidifierLevel &&
           m_humidifierError == other.m_humidifierError && m_lcdContrast == other.m_lcdContrast &&
           m_comfortPressure == other.m_comfortPressure && m_rampTime == other.m_rampTime &&
           m_maxRampTime == other.m_maxRampTime && m_online == other.m_online &&
           m_rampActivated == other.m_rampActivated && m_complianceActivated == other.m_complianceActivated &&
           m_sessionCount == other.m_sessionCount && m_timeShift == other.m_timeShift &&
           m_autoOn == other.m_autoOn && m_feedbackButton == other.m_feedbackButton &&
           m_settingsButton == other.m_settingsButton && m_rampButton == other.m_rampButton &&
           m_onOffButton == other.m_onOffButton && m_humidifierBoard == other.m_humidifierBoard &&
           m_lowestPressure == other.m_lowestPressure && m_highestPressure == other.m_highestPressure &&
           m_permanentHumidifier == other.m_permanentHumidifier &&
           m_validatedHumidifier == other.m_validatedHumidifier &&
           m_reliableTimeStamp == other.m_reliableTimeStamp && m_modem == other.m_modem &&
           m_bluetooth == other.m_bluetooth;
}

QString CKestoBaseSettings::getHumidifierString() const
{
    return m_humidifierLevel == 0 ? text(Txt::OFF) : QString::number(m_humidifierLevel);
}

void CKestoBaseSettings::SetDate(const CMyOleDateTime &date)
{
    m_date = date;
    m_night = date.GetNCDate();
}

QString CKestoBaseSettings::GetPressureUnitString() const
{
    return text(m_pressureUnit == CPAP_PRESSURE_UNIT::CmH2O ? Txt::PressureUnitCmH2O : Txt::PressureUnitHPa);
}

float CKestoBaseSettings::GetPressureUnitCoeff() const
{
    return m_pressureUnit == CPAP_PRESSURE_UNIT::HPa ? 0.098F : 0.1F;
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
    const auto number = static_cast<std::uint32_t>(m_language);
    if (number < languages.size())
        return text(languages[number]);
    return number <= static_cast<std::uint32_t>(CPAP_LANGUAGE::Last) ? QString::number(number + 1)
                                                                     : QString();
}

void CKestoBaseSettings::SetHumidifierSetting(std::uint8_t flags, std::uint8_t mode)
{
    constexpr std::uint8_t notPermanent = 0x10, validated = 0x20;
    m_humidifierSetting = flags;
    if (mode == 0)
        m_humidifierSetting |= notPermanent;
    else if (mode == 1)
        m_humidifierSetting |= notPermanent | validated;
    else if (mode == 2)
        m_humidifierSetting |= validated;
    m_humidifierLevel = flags & 0x0F;
    m_validatedHumidifier = (m_humidifierSetting & validated) != 0;
    if ((m_humidifierSetting & (notPermanent | validated)) == 0)
        m_humidifierSetting = m_humidifierLevel | notPermanent;
    m_permanentHumidifier = true;
}

std::uint8_t CKestoBaseSettings::GetHumidifierSetting() const
{
    return static_cast<std::uint8_t>((m_validatedHumidifier ? 0x20 : 0) | (m_permanentHumidifier ? 0 : 0x10) |
                                     m_humidifierLevel);
}

QString CKestoBaseSettings::GetTimeShiftString() const
{
    if (m_timeShift == 0)
        return QStringLiteral(" + 0:00");
    const int quarters = std::abs(m_timeShift);
    return formatText(m_timeShift > 0 ? QStringLiteral(" + %.2d:%.2d") : QStringLiteral(" - %.2d:%.2d"),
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
    if (groups & 0x2)
        lines.push_back(text(Txt::NewPatientAndCompleteReconfigurationOfThe));
    GetMainSettings(lines, groups);
    if (groups & 0x1000)
        lines.push_back(text(Txt::TimeShift) + separator + GetTimeShiftString());
    if (groups & 0x1)
        lines.push_back(text(Txt::ModificationOfPatientInformation) + separator + text(Txt::Yes_2072));
    if (groups & 0x400)
        lines.push_back(text(m_bluetooth ? Txt::BluetoothEnabled : Txt::BluetoothDisabled));
    if (groups & 0x800)
        lines.push_back(text(m_modem ? Txt::ModemON : Txt::ModemOFF));
    return 0;
}
