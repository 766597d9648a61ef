#include "gearbase/data/download/stack_record.h"

#include <algorithm>
#include <array>

namespace
{

struct Meaning {
    int number;
    Txt label;
};

constexpr std::array informations{Meaning{0, Txt::NoMessage}, Meaning{1, Txt::MaskDisconnected},
                                  Meaning{2, Txt::MaxRateProtection}};

constexpr std::array deviceErrors{
    Meaning{0, Txt::NoMessage},
    Meaning{1, Txt::BadPatientSettings},
    Meaning{2, Txt::BlowerTemperatureIsTooHigh},
    Meaning{3, Txt::DeviceErrorStackOverflow},
    Meaning{4, Txt::PressureIsTooHigh},
    Meaning{5, Txt::SoftwareResetBecauseOfWatchdog},
    Meaning{6, Txt::ChecksumError_2367},
    Meaning{7, Txt::BlowerFailure},
    Meaning{8, Txt::VoltageLevelProblem},
    Meaning{9, Txt::LanguageChecksumError},
    Meaning{10, Txt::BadDeviceSettings},
    Meaning{11, Txt::CurrentOverconsumption},
    Meaning{12, Txt::DeviceErrorBlankMemory},
    Meaning{13, Txt::ICBusError},
    Meaning{14, Txt::SPIBusError},
    Meaning{15, Txt::BadPressureSensorType},
    Meaning{82, Txt::OffsetMeasureCurrentPhaseB},
    Meaning{83, Txt::OffsetMeasureCurrentPhaseA},
    Meaning{84, Txt::InsufficientVoltageForBlower},
    Meaning{85, Txt::InsufficientBlowerSpeed},
    Meaning{86, Txt::BlowerCurrentOverconsumption},
    Meaning{87, Txt::Voltage33VControlFailed},
    Meaning{88, Txt::Voltage5VControlFailed},
    Meaning{89, Txt::RS232LinkOverflow},
    Meaning{90, Txt::LCDTimeout},
    Meaning{91, Txt::ICErrorBufferTimeout},
    Meaning{92, Txt::ICErrorWriteOperationFailed},
    Meaning{93, Txt::ICErrorReadOperationFailed},
    Meaning{94, Txt::ICErrorBadLowAdressFor},
    Meaning{95, Txt::ICErrorBadHighAdressFor},
    Meaning{96, Txt::ICErrorBadAdress},
    Meaning{97, Txt::ICErrorBadAdressForUSER},
    Meaning{98, Txt::ICErrorBadAdressForRTC},
    Meaning{99, Txt::ICErrorReset},
};

constexpr std::array humidifierErrors{
    Meaning{0, Txt::NoMessage},
    Meaning{100, Txt::HeatedHumidifierSensorValueTooHigh},
    Meaning{101, Txt::HeatedHumidifierSensorValueTooLow},
    Meaning{102, Txt::HeatedHumidifierCurrentIsTooHigh},
    Meaning{103, Txt::HeatedHumidifierCurrentIsTooLow},
    Meaning{104, Txt::HeatedHumidifierNoCommunication},
    Meaning{105, Txt::HeatedHumidifierSignalCorrupted},
};

constexpr std::array accessoryErrors{
    Meaning{150, Txt::SDCardWriteProtected},
    Meaning{151, Txt::SDCardInsufficientFreeSpace},
    Meaning{152, Txt::SDCardNoFileSystem},
    Meaning{153, Txt::SDCardDriveNotReady},
};

template <typename Table>
QString labelIn(const Table &table, int number, Txt unknown)
{
    const auto found = std::ranges::find(table, number, &Meaning::number);
    return text(found == table.end() ? unknown : found->label);
}

} // namespace

CKestoStackData::CKestoStackData(std::span<const std::uint8_t, entryBytes> entry)
    : m_code(entry[0]), m_day(entry[1]), m_month(entry[2]), m_year(entry[3]), m_hour(entry[4]),
      m_minute(entry[5])
{
}

CMyOleDateTime CKestoStackData::GetDateTime() const
{
    return CMyOleDateTime(m_year + 2000, m_month, m_day, m_hour, m_minute, 0);
}

bool CKestoStackData::IsContentEqual(const TimeStampedElement &other) const
{
    const auto *entry = dynamic_cast<const CKestoStackData *>(&other);
    return entry && *this == *entry;
}

bool CKestoStackData::operator==(const CKestoStackData &other) const
{
    return m_code == other.m_code && m_day == other.m_day && m_month == other.m_month &&
           m_year == other.m_year && m_hour == other.m_hour && m_minute == other.m_minute;
}

QString CKestoStackData::GetDescription(bool withDate, bool withCode) const
{
    QString description = GetLabel();
    if (withDate)
        description =
            CMyOleDateTime::FormatDateTime(m_day, m_month, m_year, m_hour, m_minute) + " : " + description;
    if (withCode)
        description += formatText(QStringLiteral(" (%s %02d)"), kind(), m_code);
    return description;
}

QByteArray CKestoStackData::GetRawData() const
{
    return formatText(QStringLiteral("%02d%02d%02d%02d%02d%02d"), m_code, m_day, m_month, m_year, m_hour,
                      m_minute)
        .toLatin1();
}

QString CKestoDeviceInfo::GetLabel() const
{
    return labelIn(informations, GetNumber(), Txt::UnknownErrorCode);
}

QString CKestoDeviceError::GetLabel() const
{
    return labelIn(deviceErrors, GetNumber(), Txt::UnknownErrorCode);
}

QString CKestoDeviceHHError::GetLabel() const
{
    return labelIn(humidifierErrors, GetNumber(), Txt::UnknownErrorCode);
}

QString CDeviceAccessoriesError::GetLabel() const
{
    return labelIn(accessoryErrors, GetNumber(), Txt::UnknownAccessoryError);
}

std::unique_ptr<TimeStampedElement> CKestoDeviceInfo::clone() const
{
    return std::make_unique<CKestoDeviceInfo>(*this);
}

std::unique_ptr<TimeStampedElement> CKestoDeviceError::clone() const
{
    return std::make_unique<CKestoDeviceError>(*this);
}

std::unique_ptr<TimeStampedElement> CKestoDeviceHHError::clone() const
{
    return std::make_unique<CKestoDeviceHHError>(*this);
}

std::unique_ptr<TimeStampedElement> CDeviceAccessoriesError::clone() const
{
    return std::make_unique<CDeviceAccessoriesError>(*this);
}
