#pragma once

#include "common/foundation/patient/device_data_bases.h"

#include <QString>

#include <cstdint>
#include <span>

/// Errors that a device reports of its humidifier; the values travel in settings records, too.
enum class _Kesto_CPAP_HH_ERROR : std::int32_t { None = 0 };

/// One entry of a device's information or error stacks: a code, and when it happened.
class CKestoStackData : public TimeStampedElement
{
public:
    static constexpr int _STACKDATA_SIZE = 5;    ///< entries of each stack of a device
    static constexpr std::size_t entryBytes = 6; ///< code, day, month, year since 2000, hour, minute

    CKestoStackData() = default;
    explicit CKestoStackData(std::span<const std::uint8_t, entryBytes> entry);

    CMyOleDateTime GetDateTime() const override;
    CMyOleDateTime GetNCDate() const override { return GetDateTime().GetNCDate(); }
    CMyOleDateTimeSpan GetGlobalDuration() const override { return CMyOleDateTimeSpan(0.0); }
    CMyOleDateTimeSpan GetRealGlobalDuration() const override { return CMyOleDateTimeSpan(0.0); }
    bool IsContentEqual(const TimeStampedElement &other) const override;
    bool operator==(const CKestoStackData &other) const;

    int GetNumber() const { return m_code; }
    /// What the entry means, in the user's language.
    virtual QString GetLabel() const = 0;
    QString GetDescription(bool withDate, bool withCode) const;
    /// Twelve digits, 13 for codes from 100 on: the data server reads them so.
    QByteArray GetRawData() const;

protected:
    virtual const char *kind() const { return "Er"; }

private:
    std::int32_t m_code = 0;
    std::uint8_t m_day = 0, m_month = 0, m_year = 0, m_hour = 0, m_minute = 0;
};

/// What a device notes for information.
class CKestoDeviceInfo : public CKestoStackData
{
public:
    using CKestoStackData::CKestoStackData;
    QString GetLabel() const override;
    std::unique_ptr<TimeStampedElement> clone() const override;

protected:
    const char *kind() const override { return "In"; }
};

/// Errors of the device itself.
class CKestoDeviceError : public CKestoStackData
{
public:
    using CKestoStackData::CKestoStackData;
    QString GetLabel() const override;
    std::unique_ptr<TimeStampedElement> clone() const override;
};

/// Errors of the humidifier.
class CKestoDeviceHHError : public CKestoStackData
{
public:
    using CKestoStackData::CKestoStackData;
    QString GetLabel() const override;
    std::unique_ptr<TimeStampedElement> clone() const override;
};

/// Errors of the memory card and other accessories.
class CDeviceAccessoriesError : public CKestoStackData
{
public:
    using CKestoStackData::CKestoStackData;
    QString GetLabel() const override;
    std::unique_ptr<TimeStampedElement> clone() const override;
};
