#include "plugin/device/sessions/device_session.h"

#include "common/foundation/values/device_values.h"
#include "gearbase/data/download/leak_tools.h"

#include <algorithm>
#include <functional>

namespace
{

/// The two marks that frame the header in the device's memory.
constexpr char recordStart[] = "\xFE\xA1", recordEnd[] = "\x03\x92";
constexpr qsizetype markSize = 2;

} // namespace

void ZoneFigures::addMinute(int leak, int limitLeak)
{
    ++ZoneMinutes;
    LeakOverflowMinutes += IsOverLimitLeak(leak, limitLeak) ? 1 : 0;
    LeakMin = std::min(LeakMin, leak);
    LeakMax = std::max(LeakMax, leak);
    ++LeakHistogram[static_cast<std::size_t>(leak)];
}

ZoneFigures &ZoneFigures::operator+=(const ZoneFigures &other)
{
    ZoneMinutes += other.ZoneMinutes;
    LeakOverflowMinutes += other.LeakOverflowMinutes;
    LeakMin = std::min(LeakMin, other.LeakMin);
    LeakMax = std::max(LeakMax, other.LeakMax);
    addHistogram(LeakHistogram, other.LeakHistogram);
    return *this;
}

double ZoneFigures::leakPercentile(unsigned percent) const
{
    return CDeviceDataManipulation::ComputePercentile(LeakHistogram, static_cast<std::uint32_t>(ZoneMinutes),
                                                      percent);
}

void addHistogram(Histogram &sum, const Histogram &histogram)
{
    std::transform(sum.begin(), sum.end(), histogram.begin(), sum.begin(), std::plus<>());
}

double meanOf(const Histogram &histogram)
{
    double sum = 0, minutes = 0;
    for (std::size_t value = 0; value < histogram.size(); ++value) {
        sum += static_cast<double>(value) * histogram[value];
        minutes += histogram[value];
    }
    return minutes > 0 ? sum / minutes : 0;
}

DeviceSession::DeviceSession(const SessionLayout &layout, int number, QByteArrayView record, DeviceType type,
                             const QString &softwareVersion, COMPLIANCE_ORIGIN origin, bool inProgress)
    : m_layout(&layout), m_inProgress(inProgress)
{
    SetNumber(static_cast<unsigned>(number));
    SetDataOrigin(origin);
    m_settings = CKestoAutoSettings(type);
    m_settings.SetSoftwareVersion(softwareVersion);

    const qsizetype size = inProgress ? layout.runningHeader : layout.header;
    if (record.size() < size) {
        SetDateTime(CMyOleDateTime::invalid());
        SetState(SESSION_STATE::InvalidData);
        return;
    }
    m_header = record.first(size).toByteArray();
    readTimes();
    m_settings.SetSessionEcho(m_header);
    for (int at = 0; at < layout.header - 2; at += 2)
        m_checksum += word(at);
}

void DeviceSession::readTimes()
{
    const auto decimal = [this](int at) {
        return CDM::ConvertBCDbytetoHexa(static_cast<unsigned char>(byte(at)));
    };
    const int day = decimal(1), month = decimal(3), year = decimal(5);
    const CMyOleDateTime start(year <= 95 ? 2000 + year : 1900 + year, month, day, decimal(7), decimal(9),
                               decimal(11));
    SetDateTime(start);
    if (!start.isValid())
        SetState(SESSION_STATE::InvalidData);

    SetGlobalDuration(CMyOleDateTimeSpan(0, GetDurationHour(), GetDurationMin(), 0));
    SetUsingDuration(CMyOleDateTimeSpan(0, GetDureeUtileHeure(), GetDureeUtileMinute(), 0));
    SetRampDuration(CMyOleDateTimeSpan(0, 0, static_cast<int>(GetTimeInRampe()), 0));
    // A session in progress does not count its last minute yet.
    const int missing = getucDureeSeanceManquanteSeconde();
    m_realDuration =
        CMyOleDateTimeSpan(0, GetDurationHour(), GetDurationMin() + (m_inProgress && missing != 0 ? 1 : 0),
                           missing <= 60 ? -missing : 0);
}

std::uint32_t DeviceSession::GetPreviousSessionPointer() const
{
    return CBitConverter::ToAddress(m_header, m_layout->previousSession);
}

std::int16_t DeviceSession::GetCurveData(unsigned curve, unsigned minute) const
{
    return curve < m_curves.size() && minute < m_curves[curve].size() ? m_curves[curve][minute] : 0;
}

void DeviceSession::setByte(qsizetype at, int value)
{
    m_header[at] = static_cast<char>(std::clamp(value, 0, 255));
}

std::optional<QByteArrayView> DeviceSession::minutesOf(QByteArrayView record, bool countFits)
{
    const qsizetype size = static_cast<qsizetype>(Get1mnBlocNumber()) * m_layout->minute;
    if (!countFits || record.size() - m_header.size() < size) {
        SetState(SESSION_STATE::InvalidData);
        return std::nullopt;
    }
    return record.sliced(m_header.size(), size);
}

void DeviceSession::addToCurves(std::span<const std::uint8_t> minute)
{
    m_curves.resize(minute.size());
    for (std::size_t curve = 0; curve < minute.size(); ++curve)
        m_curves[curve].push_back(minute[curve]);
}

void DeviceSession::noteSettingsChange(qsizetype minute)
{
    m_settingsChanges.push_back(GetDateTime() + CMyOleDateTimeSpan(0, 0, static_cast<int>(minute) + 1, 0));
}

void DeviceSession::checkSum(QByteArrayView record, int headerWords, QByteArrayView minutes)
{
    if (m_inProgress)
        return;
    for (const char byte : minutes)
        m_checksum += static_cast<std::uint8_t>(byte);
    m_checksum &= 0xFF;
    m_sizeInRing = 2 * markSize + m_header.size() + minutes.size();
    m_sumError = static_cast<std::uint8_t>(m_checksum - static_cast<std::uint32_t>(GetSessionChecksum()));
    if (m_sumError != 0) {
        SetState(SESSION_STATE::ChecksumError);
        return;
    }
    if (GetState() != SESSION_STATE::Empty)
        return;
    SetState(SESSION_STATE::Ok);
    const qsizetype headerSize =
        std::clamp<qsizetype>(2 * static_cast<qsizetype>(headerWords), 0, record.size());
    SetData(QByteArray(recordStart, markSize) + record.first(headerSize).toByteArray() +
                QByteArray(recordEnd, markSize) + minutes.toByteArray(),
            GetDataOrigin());
}

bool DeviceSession::liesWithin(const CMyOleDateTime &from, const CMyOleDateTime &to) const
{
    return from <= GetDateTime() && to >= GetDateTime() + GetGlobalDuration();
}

std::span<const std::uint8_t> DeviceSession::curveBetween(std::size_t curve, const CMyOleDateTime &from,
                                                          const CMyOleDateTime &to) const
{
    if (curve >= m_curves.size())
        return {};
    const CMyOleDateTime start = GetDateTime(), end = start + GetGlobalDuration();
    const CMyOleDateTime first = std::max(from, start), last = std::min(to, end);
    const std::span<const std::uint8_t> values = m_curves[curve];
    const auto size = static_cast<double>(values.size());
    const double begin = std::clamp((first - start).GetTotalMinutes(), 0.0, size);
    const double count = std::clamp((last - first).GetTotalMinutes(), 0.0, size - begin);
    return values.subspan(static_cast<std::size_t>(begin), static_cast<std::size_t>(count));
}
