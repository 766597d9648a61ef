#include "plugin/reports/figures/device_facts.h"

#include "common/foundation/values/device_values.h"
#include "plugin/device/download/download_data.h"

namespace
{

constexpr QLatin1StringView unknown("-");

/// The nights from the configuration of the device to the last one in use.
struct GlobalPeriod {
    CMyOleDateTime first, last;
    int days = 0;
};

/// Not set when it lies behind the nights in use: a wrong clock has dated one or the other.
CMyOleDateTime configurationDate(const CKestoAutoData &data)
{
    const CMyOleDateTime date = data.GetDateTime1stCompliance();
    const auto used = data.nightsInUse();
    return used && date.GetNCDate() > used->last ? CMyOleDateTime() : date;
}

std::optional<GlobalPeriod> globalPeriod(const CKestoAutoData &data)
{
    const auto used = data.nightsInUse();
    if (!used || !configurationDate(data).isSet())
        return {};
    const CMyOleDateTime first = std::min(data.firstNight(), used->last); // it has only been tried on yet
    return GlobalPeriod{first, used->last, (used->last - first).GetDays() + 1};
}

QString spanText(const CMyOleDateTimeSpan &span)
{
    return span.isValid() ? hoursText(wholeMinutes(span)) : unknown;
}

QString perDayText(const CMyOleDateTimeSpan &span, const GlobalPeriod &period)
{
    return hoursText(CDM::Round(static_cast<double>(wholeMinutes(span)) / period.days));
}

QString periodText(const GlobalPeriod &period)
{
    return formatText(QStringLiteral("%d %s ( %s - %s )"), period.days, text(Txt::Days),
                      dateText(period.first), dateText(period.last));
}

QString operationText(const CKestoAutoData &data, const GlobalPeriod &period)
{
    const CMyOleDateTimeSpan before = data.GetHourMeterAt1stCompliance(), now = data.GetHourMeter();
    if (!before.isValid() || !now.isValid() || wholeMinutes(now) < wholeMinutes(before))
        return unknown;
    return formatText(QStringLiteral("%s ( %s = %s )"), perDayText(now - before, period),
                      text(Txt::TotalPeriod), spanText(now - before));
}

QString momentText(const CMyOleDateTime &moment, const QString &withoutOne)
{
    return moment.isSet() ? moment.FormatDateTime(false) : withoutOne;
}

} // namespace

ReportRows deviceFacts(const CKestoAutoData &data)
{
    const auto period = globalPeriod(data);
    const CMyOleDateTimeSpan usage = data.GetComplianceDuration();
    const unsigned sessions = data.GetTotalSessionsCount();
    const auto counter = [](Txt when) { return text(Txt::HourCounter) + " - " + text(when); };
    return {{text(Txt::Device_2485),
             formatText(QStringLiteral("%s (%s)"), data.GetDeviceTypeLabel(), data.GetSoftwareVersion())},
            {text(Txt::SerialNumber), data.GetSerialNumber()},
            {text(Txt::PatientReference), data.currentSettings().GetPatientReference()},
            {},
            {counter(Txt::Configuration_2417), spanText(data.GetHourMeterAt1stCompliance())},
            {counter(Txt::Downloaded), spanText(data.GetHourMeter())},
            {text(Txt::GlobalPeriod), period ? periodText(*period) : unknown},
            {text(Txt::AverageOperationTimeDay), period ? operationText(data, *period) : unknown},
            {},
            {text(Txt::TotalUsageTime), period ? spanText(usage) : unknown},
            {text(Txt::AverageUsageTimeDay),
             period && period->days > 1 && usage.isValid() ? perDayText(usage, *period) : unknown},
            {},
            {text(Txt::ConfigurationDate), momentText(configurationDate(data), unknown)},
            {text(Txt::DownloadDate), momentText(data.GetDownloadDateTime(), text(Txt::InvalidData))},
            {text(Txt::TotalNumberOfSessions), QString::number(sessions)},
            {text(Txt::AverageNumberOfSessionsDay),
             numberText(period ? Figure(static_cast<double>(sessions) / period->days) : std::nullopt, 2)},
            {text(Txt::DownloadedSessions), QString::number(data.GetSessionCount())}};
}
