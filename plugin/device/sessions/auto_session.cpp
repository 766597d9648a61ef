#include "plugin/device/sessions/auto_session.h"

#include "common/foundation/values/device_values.h"
#include "gearbase/data/download/leak_tools.h"

#include <algorithm>
#include <numeric>

namespace
{

constexpr SessionLayout autoLayout{.header = 84,
                                   .runningHeader = 104,
                                   .minute = 6,
                                   .meanLeak = 23,
                                   .events = 24,
                                   .settingsChanges = 41,
                                   .previousSession = 36,
                                   .maskOff = 42,
                                   .timeInRamp = 44,
                                   .minuteCount = 46,
                                   .eventSeconds = 48,
                                   .settings = 57,
                                   .cycles = 84,
                                   .pressureSum = 92,
                                   .pressureSamples = 96,
                                   .leakSum = 100,
                                   .leakSamples = 98};

enum Curve : std::size_t { PressureCurve = 0, LeakCurve = 1, RunCurve = 3, LimitLeakCurve = 6 };

/// Header bytes that hold a value; the others are fillers.
bool holdsValue(int at)
{
    return at % 2 == 1 || (at >= 24 && at < 56 && at != 40);
}

} // namespace

/// A minute with valid data.
struct CKestoAutoSession::Minute {
    int pressure, leak, limitLeak;
    bool inRamp;
    EventCounts events;
};

CKestoAutoSession::CKestoAutoSession() : DeviceSession(autoLayout) {}

CKestoAutoSession::CKestoAutoSession(int number, QByteArrayView record, int headerWords, DeviceType type,
                                     const QString &softwareVersion, COMPLIANCE_ORIGIN origin,
                                     std::uint32_t currentSessionSize)
    : DeviceSession(autoLayout, number, record, type, softwareVersion, origin, currentSessionSize != 0)
{
    if (m_header.isEmpty() || number == 0)
        return;
    readRunningMeans();
    const int duration = 60 * GetDurationHour() + GetDurationMin();
    const auto minutes = minutesOf(record, static_cast<int>(Get1mnBlocNumber()) <= duration);
    if (!minutes)
        return;
    readMinutes(*minutes);
    checkSum(record, headerWords, *minutes);
    ProcessPercentage();
}

/// A session in progress has sums in place of its means.
void CKestoAutoSession::readRunningMeans()
{
    if (const unsigned count = GetComptEchToutePressSansInfo1())
        setByte(meanPressureAt, wholeNumber(GetSommeAllPressure() / count));
    if (const unsigned count = GetLeakSampleCounterSnc())
        setByte(autoLayout.meanLeak, CDM::Round(static_cast<double>(GetLeakSampleSumSnc()) / count));
}

void CKestoAutoSession::readMinutes(QByteArrayView minutes)
{
    CDeviceDataManipulation leaks;
    leaks.KCoefficientCalculation(static_cast<std::uint8_t>(m_settings.GetTheoreticalMaskLeakValue()));
    const auto residual = [&leaks](int leak, int pressure) {
        return leaks.ResidualLeakCalculation(static_cast<std::uint8_t>(std::clamp(leak, 0, 255)),
                                             static_cast<std::uint8_t>(pressure));
    };
    setByte(autoLayout.meanLeak, residual(GetFuitemoyenneSeance(), GetPressionmoyenneSeance()));
    const int a = m_settings.GetCoefficient_A_fuite(), b = m_settings.GetCoefficient_B_fuite();

    for (qsizetype at = 0; at < minutes.size(); at += autoLayout.minute) {
        std::array<std::uint8_t, NB_CURVES_1MIN> values{};
        std::copy_n(minutes.begin() + at, autoLayout.minute, values.begin());
        const int pressure = values[PressureCurve];
        const bool valid = values[LeakCurve] != noLeakValue;
        if (valid)
            values[LeakCurve] = residual(values[LeakCurve], pressure);
        values[LimitLeakCurve] = residual(CDM::Round((pressure * a + 100 * b) / 60.0), pressure);
        addToCurves(values);
        if (valid)
            FillCounters({pressure, values[LeakCurve], values[LimitLeakCurve], IsInRamp(values[4]),
                          CEventsTable::ParseEvents(values[2], values[RunCurve], values[4])});
        if (SettingsChange(values[RunCurve]))
            noteSettingsChange(at / autoLayout.minute);
    }
    if (!minutes.isEmpty()) {
        setByte(meanPressureAt, CDM::Round(meanOf(m_counters[AllMinutes].PressureHistogram)));
        setByte(autoLayout.meanLeak, CDM::Round(meanOf(m_counters[AllMinutes].LeakHistogram)));
    }
}

void CKestoAutoSession::FillCounters(const Minute &minute)
{
    const bool overLimit = IsOverLimitLeak(minute.leak, minute.limitLeak);
    const auto hour = static_cast<std::size_t>(m_counters[AllMinutes].ZoneMinutes) / 60;
    if (hour < m_hourlyPressure.size()) {
        m_hourlyPressure[hour] += minute.pressure;
        m_hourlyLeak[hour] += minute.leak;
    }
    m_events.DispatchEvents(minute.events, minute.inRamp, overLimit);

    const std::size_t level = Get_Pressure_Table_Index(minute.pressure);
    for (int filter = AllMinutes; filter < DurationFilterCount; ++filter) {
        if (!keepsMinute(static_cast<DURATION_FILTER>(filter), minute.inRamp, overLimit))
            continue;
        COUNTERS &counters = m_counters[static_cast<std::size_t>(filter)];
        counters.addMinute(minute.leak, minute.limitLeak);
        ++counters.PressureHistogram[static_cast<std::size_t>(minute.pressure)];
        counters.PressureMin = std::min(counters.PressureMin, minute.pressure);
        counters.PressureMax = std::max(counters.PressureMax, minute.pressure);
        ++counters.PressureShare[level];
        counters.LeakByPressure[level] += minute.leak;
        counters.LimitLeakByPressure[level] += minute.limitLeak;
        for (std::size_t type = 0; type < minute.events.size(); ++type)
            counters.EventsByPressure[type][level] += minute.events[type];
    }
}

/// From sums to means, from minutes to percent.
void CKestoAutoSession::ProcessPercentage()
{
    const auto all = static_cast<double>(Get1mnBlocNumber());
    for (COUNTERS &counters : m_counters)
        for (std::size_t level = 0; level < COUNTERS::levels; ++level) {
            double &share = counters.PressureShare[level];
            if (share == 0)
                continue;
            counters.LeakByPressure[level] = CDM::Round(counters.LeakByPressure[level] / share);
            counters.LimitLeakByPressure[level] = CDM::Round(counters.LimitLeakByPressure[level] / share);
            share = share * 100 / all;
        }
}

std::unique_ptr<TimeStampedElement> CKestoAutoSession::clone() const
{
    return std::make_unique<CKestoAutoSession>(*this);
}

bool CKestoAutoSession::operator==(const CKestoAutoSession &other) const
{
    if (!CKestoBaseSession::operator==(other) || !m_settings.IsContentEqual(other.m_settings))
        return false;
    for (int at = 1; at < autoLayout.header - 2; ++at)
        if (holdsValue(at) && byte(at) != other.byte(at))
            return false;
    return true;
}

bool CKestoAutoSession::operator==(const CKestoBaseSession &other) const
{
    const auto *session = dynamic_cast<const CKestoAutoSession *>(&other);
    return session && *this == *session;
}

std::uint32_t CKestoAutoSession::ExtractPreviousPointer(QByteArrayView record)
{
    return CBitConverter::ToAddress(record, autoLayout.previousSession);
}

double CKestoAutoSession::perHour(unsigned count) const
{
    const double hours = GetUsageDuration().days() * 24;
    return hours > 0 ? count / hours : 0;
}

void CKestoAutoSession::Update_Events_Counters(bool excludeRamp, bool excludeOverLeak,
                                               bool withoutCentralApnoeas, bool withoutCentralHypopnoeas)
{
    m_events.Get_EventCounters(excludeRamp, excludeOverLeak);
    m_events.TakeOffCentralEvts(withoutCentralApnoeas, withoutCentralHypopnoeas);
    m_events.ProcessIndex(Get_Analysis_Zone_Duration(excludeRamp, excludeOverLeak));
}

std::size_t CKestoAutoSession::Get_Pressure_Table_Index(int pressure)
{
    if (pressure < 40)
        return 0;
    if (pressure > 200)
        return COUNTERS::levels - 1;
    return static_cast<std::size_t>(CDM::Round(pressure / 10.0) - 3);
}

std::vector<QString> CKestoAutoSession::Get_All_Pressure_Table_Index_Strings()
{
    std::vector<QString> labels{"<3"};
    for (int pressure = 4; pressure <= 20; ++pressure)
        labels.push_back(QString::number(pressure));
    labels.push_back("20<");
    return labels;
}

double CKestoAutoSession::Get_PcTmpsSncParPress(unsigned level) const
{
    return entryAt(m_counters[m_filter].PressureShare, level);
}

int CKestoAutoSession::Get_AvLeakPressParPress(unsigned level) const
{
    return entryAt(m_counters[m_filter].LeakByPressure, level);
}

int CKestoAutoSession::Get_AvLimitLeakPressParPress(unsigned level) const
{
    return entryAt(m_counters[m_filter].LimitLeakByPressure, level);
}

unsigned CKestoAutoSession::GetIndexByPressLevel(DURATION_FILTER filter, unsigned type, unsigned level) const
{
    return entryAt(entryAt(entryAt(m_counters, filter).EventsByPressure, type), level);
}

int CKestoAutoSession::Get_MinutesByPressure(DURATION_FILTER filter, unsigned pressure) const
{
    return entryAt(entryAt(m_counters, filter).PressureHistogram, pressure);
}

double CKestoAutoSession::Get_Pressure_PctOfTime(unsigned percent, DURATION_FILTER filter) const
{
    const COUNTERS &counters = entryAt(m_counters, filter);
    return CDeviceDataManipulation::ComputePercentile(
        counters.PressureHistogram, static_cast<std::uint32_t>(counters.ZoneMinutes), percent);
}

double CKestoAutoSession::Get_Leak_PctOfTime(unsigned percent, DURATION_FILTER filter) const
{
    return entryAt(m_counters, filter).leakPercentile(percent);
}

double CKestoAutoSession::Get_PressionMoyenneSeance(DURATION_FILTER filter) const
{
    return meanOf(entryAt(m_counters, filter).PressureHistogram);
}

int CKestoAutoSession::hourlyMean(const std::array<int, 24> &sums, unsigned hour, int scale) const
{
    if (hour >= sums.size())
        return -1;
    const auto minutes = static_cast<unsigned>(m_counters[AllMinutes].ZoneMinutes);
    if (hour > minutes / 60)
        return 0;
    const unsigned counted = hour < minutes / 60 ? 60 : std::max(minutes % 60, 1U);
    return CDM::Round(sums[hour] / (static_cast<double>(counted) * scale));
}

int CKestoAutoSession::Get_PressionMoyHparH(unsigned hour) const
{
    return hourlyMean(m_hourlyPressure, hour, 10);
}

int CKestoAutoSession::Get_LeaksMoyHparH(unsigned hour) const
{
    return hourlyMean(m_hourlyLeak, hour, 1);
}

void CKestoAutoSession::Get_P90_PrMin_Prmax_strings(std::vector<QString> &out, unsigned percent,
                                                    DURATION_FILTER filter) const
{
    const COUNTERS &counters = entryAt(m_counters, filter);
    for (const double pressure : {Get_Pressure_PctOfTime(percent, filter), double(counters.PressureMin),
                                  double(counters.PressureMax)})
        out.push_back(m_settings.FormatPressure(pressure, false));
}

void CKestoAutoSession::Get_L90_Lkmin_Lkmax_strings(std::vector<QString> &out, unsigned percent,
                                                    DURATION_FILTER filter) const
{
    const COUNTERS &counters = entryAt(m_counters, filter);
    for (const double leak :
         {counters.leakPercentile(percent), double(counters.LeakMin), double(counters.LeakMax)})
        out.push_back(CDeviceDataManipulation::FormatLeakinMin(leak, false));
}

double CKestoAutoSession::GetAveragePressure(const CMyOleDateTime &from, const CMyOleDateTime &to) const
{
    if (liesWithin(from, to))
        return GetPressionmoyenneSeance();
    const auto pressures = curveBetween(PressureCurve, from, to);
    return pressures.empty() ? 0
                             : std::accumulate(pressures.begin(), pressures.end(), 0.0) /
                                   static_cast<double>(pressures.size());
}
