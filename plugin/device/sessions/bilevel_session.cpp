#include "plugin/device/sessions/bilevel_session.h"

#include "common/foundation/texts/texts.h"
#include "common/foundation/values/device_values.h"
#include "gearbase/data/download/leak_tools.h"

#include <algorithm>

using Nuvo_bilevel::COUNTERS_BIL;

namespace
{

constexpr SessionLayout bilevelLayout{.header = 100,
                                      .runningHeader = 132,
                                      .minute = 8,
                                      .meanLeak = 31,
                                      .events = 32,
                                      .settingsChanges = 45,
                                      .previousSession = 48,
                                      .maskOff = 52,
                                      .timeInRamp = 54,
                                      .minuteCount = 56,
                                      .eventSeconds = 60,
                                      .settings = 69,
                                      .cycles = 100,
                                      .pressureSum = 112,
                                      .pressureSamples = 108,
                                      .leakSum = 116,
                                      .leakSamples = 110};
constexpr int meanRateAt = 23, inspiratoryShareAt = 25, spontaneousAt = 27;

enum Curve : std::size_t {
    RateCurve = 0,
    SpontaneousCurve = 1,
    LeakCurve = 2,
    EventCurve = 3,
    RunCurve = 4,
    SnoreCurve = 5,
    VolumeCurve = 7,
    LimitLeakCurve = 8
};
constexpr int runBits = 0x1F;
constexpr int highestRate = 31; ///< of the statistics

int roundedMean(double sum, int count)
{
    return count == 0 ? 0 : CDM::Round(sum / count);
}

} // namespace

/// A minute with valid data.
struct CBrivoBilevelSession::Minute {
    int rate, spontaneous, leak, limitLeak, volume;
    bool inRamp;
};

CBrivoBilevelSession::CBrivoBilevelSession() : DeviceSession(bilevelLayout) {}

CBrivoBilevelSession::CBrivoBilevelSession(int number, QByteArrayView record, int headerWords,
                                           DeviceType type, const QString &softwareVersion,
                                           COMPLIANCE_ORIGIN origin, std::uint32_t currentSessionSize)
    : DeviceSession(bilevelLayout, number, record, type, softwareVersion, origin, currentSessionSize != 0)
{
    if (m_header.isEmpty() || number == 0)
        return;
    readRunningMeans();
    const int duration = 60 * GetDurationHour() + GetDurationMin();
    const auto minutes = minutesOf(record, static_cast<int>(Get1mnBlocNumber()) == duration);
    if (!minutes)
        return;
    readMinutes(*minutes);
    checkSum(record, headerWords, *minutes);
    ProcessPercentage();
}

/// A session in progress has sums in place of its means.
void CBrivoBilevelSession::readRunningMeans()
{
    if (const unsigned count = GetComptEchToutePressSansInfo1())
        setByte(meanPressureAt, CDM::Round(static_cast<double>(GetSommeAllPressure()) / count));
    if (const unsigned count = GetLeakSampleCounterSnc())
        setByte(bilevelLayout.meanLeak, CDM::Round(static_cast<double>(GetLeakSampleSumSnc()) / count));
    const double cycles = GetNombreTotalceCycles();
    if (!m_inProgress || cycles == 0)
        return;
    setByte(meanRateAt, CDM::Round(GetSommeFrequenceSnc() / cycles));
    setByte(inspiratoryShareAt, CDM::Round(GetSommeRatioIsurESnc() / cycles));
    setByte(spontaneousAt, CDM::Round(GetCompteurCycleSpontaneTotal() * 100 / cycles));
}

void CBrivoBilevelSession::readMinutes(QByteArrayView minutes)
{
    // The device stores one pressure for the whole session.
    const int pressure =
        m_settings.IsBilevel() ? GetPressionmoyenneSeance() : m_settings.GetPairoConsPressure();
    CDeviceDataManipulation leaks;
    leaks.KCoefficientCalculation(static_cast<std::uint8_t>(m_settings.GetTheoreticalMaskLeakValue()));
    const auto residual = [&](int leak) {
        return leaks.ResidualLeakCalculation(static_cast<std::uint8_t>(std::clamp(leak, 0, 255)),
                                             static_cast<std::uint8_t>(pressure));
    };
    setByte(bilevelLayout.meanLeak, residual(GetFuitemoyenneSeance()));
    const std::uint8_t limitLeak = residual(CDM::Round(
        (pressure * m_settings.GetCoefficient_A_fuite() + 100 * m_settings.GetCoefficient_B_fuite()) / 60.0));

    for (qsizetype at = 0; at < minutes.size(); at += bilevelLayout.minute) {
        std::array<std::uint8_t, BIL_NB_CURVES_1MIN + 1> values{};
        std::copy_n(minutes.begin() + at, bilevelLayout.minute, values.begin());
        const bool valid = values[LeakCurve] != noLeakValue;
        if (valid)
            values[LeakCurve] = residual(values[LeakCurve]);
        values[LimitLeakCurve] = limitLeak;
        addToCurves(values);
        if (valid) {
            const bool inRamp = IsInRamp(values[SnoreCurve]);
            m_events.DispatchEvents(
                CEventsTable::ParseEvents(values[EventCurve], values[RunCurve] & runBits, values[SnoreCurve]),
                inRamp, IsOverLimitLeak(values[LeakCurve], limitLeak));
            FillCounters({values[RateCurve], values[SpontaneousCurve], values[LeakCurve], limitLeak,
                          values[VolumeCurve], inRamp});
        }
        if (SettingsChange(values[RunCurve]))
            noteSettingsChange(at / bilevelLayout.minute);
    }
    if (!minutes.isEmpty())
        setByte(bilevelLayout.meanLeak, CDM::Round(Get_FuiteMoyenneSeance(AllMinutes)));
}

void CBrivoBilevelSession::FillCounters(const Minute &minute)
{
    const bool overLimit = IsOverLimitLeak(minute.leak, minute.limitLeak);
    if (overLimit)
        m_spontaneousOverLimit += minute.spontaneous;
    for (int filter = AllMinutes; filter < DurationFilterCount; ++filter)
        if (keepsMinute(static_cast<DURATION_FILTER>(filter), minute.inRamp, overLimit))
            addMinute(m_counters[static_cast<std::size_t>(filter)], minute);
}

void CBrivoBilevelSession::addMinute(COUNTERS_BIL &counters, const Minute &minute)
{
    const auto [rate, spontaneous, leak, limitLeak, volume, inRamp] = minute;
    const auto hour = static_cast<std::size_t>(counters.ZoneMinutes) / 60;
    if (hour < counters.Hours.size()) {
        COUNTERS_BIL::Hour &sums = counters.Hours[hour];
        ++sums.minutes;
        sums.rate += rate;
        sums.squaredRate += rate * rate;
        sums.leak += leak;
        sums.spontaneous += spontaneous;
    }
    counters.ZoneFigures::addMinute(leak, limitLeak);

    const std::size_t level = Get_Frequency_Table_Index(rate);
    ++counters.RateShare[level];
    counters.VolumeByRate[level] += volume;
    counters.LeakByRate[level] += leak;
    counters.LimitLeakByRate[level] += limitLeak;

    counters.SpontaneousAvg += spontaneous;
    counters.SpontaneousMin = std::min(counters.SpontaneousMin, spontaneous);
    counters.SpontaneousMax = std::max(counters.SpontaneousMax, spontaneous);
    counters.VolumeAvg += volume;
    counters.VolumeMin = std::min(counters.VolumeMin, volume);
    counters.VolumeMax = std::max(counters.VolumeMax, volume);
    counters.RateAvg += rate * rate;
    counters.RateSum += rate;
    counters.RateMin = std::min({counters.RateMin, rate, highestRate});
    counters.RateMax = std::max(counters.RateMax, std::min(rate, highestRate));
}

/// From sums to means, from minutes to percent.
void CBrivoBilevelSession::ProcessPercentage()
{
    for (COUNTERS_BIL &counters : m_counters) {
        if (counters.ZoneMinutes == 0)
            continue;
        for (std::size_t level = 0; level < Nuvo_bilevel::rateLevels; ++level) {
            double &share = counters.RateShare[level];
            if (share == 0)
                continue;
            for (auto *sums : {&counters.VolumeByRate, &counters.LeakByRate, &counters.LimitLeakByRate})
                (*sums)[level] = CDM::Round((*sums)[level] / share);
            share = share * 100 / counters.ZoneMinutes;
        }
        counters.RateAvg /= std::max(counters.RateSum, 1);
        counters.VolumeAvg /= counters.ZoneMinutes;
        counters.SpontaneousAvg /= counters.ZoneMinutes;
    }
}

std::unique_ptr<TimeStampedElement> CBrivoBilevelSession::clone() const
{
    return std::make_unique<CBrivoBilevelSession>(*this);
}

bool CBrivoBilevelSession::operator==(const CBrivoBilevelSession &other) const
{
    return CKestoBaseSession::operator==(other) && m_settings.IsContentEqual(other.m_settings);
}

bool CBrivoBilevelSession::operator==(const CKestoBaseSession &other) const
{
    const auto *session = dynamic_cast<const CBrivoBilevelSession *>(&other);
    return session && *this == *session;
}

std::uint32_t CBrivoBilevelSession::ExtractPreviousPointer(QByteArrayView record)
{
    return CBitConverter::ToAddress(record, bilevelLayout.previousSession);
}

int CBrivoBilevelSession::sampleEvents(unsigned minute, SESSION_EVT_TYPE type) const
{
    return static_cast<int>(CEventsTable::ParseEvents(GetCurveData(EventCurve, minute), 0, 0)[type]);
}

std::size_t CBrivoBilevelSession::Get_Frequency_Table_Index(int rate)
{
    return static_cast<std::size_t>(std::clamp(rate - 4, 0, static_cast<int>(Nuvo_bilevel::rateLevels) - 1));
}

int CBrivoBilevelSession::Get_FreqCounterHparH(DURATION_FILTER filter, unsigned hour) const
{
    const COUNTERS_BIL::Hour &sums = entryAt(entryAt(m_counters, filter).Hours, hour);
    return roundedMean(sums.squaredRate, sums.rate);
}

int CBrivoBilevelSession::Get_LeaksMoyHparH(unsigned hour) const
{
    const COUNTERS_BIL::Hour &sums = entryAt(m_counters[AllMinutes].Hours, hour);
    return roundedMean(sums.leak, sums.minutes);
}

int CBrivoBilevelSession::Get_SpontCycHparH(unsigned hour) const
{
    const COUNTERS_BIL::Hour &sums = entryAt(m_counters[AllMinutes].Hours, hour);
    return roundedMean(sums.spontaneous, sums.minutes);
}

int CBrivoBilevelSession::GetSessionLeak90() const
{
    return CDM::Round(m_counters[AllMinutes].leakPercentile(90));
}

double CBrivoBilevelSession::Get_SessionPourcentageCyclesOverLimitLeak() const
{
    const int minutes = m_counters[AllMinutes].LeakOverflowMinutes;
    return minutes == 0 ? 0 : m_spontaneousOverLimit / minutes;
}

double CBrivoBilevelSession::GetAverageRespRate(const CMyOleDateTime &from, const CMyOleDateTime &to) const
{
    if (liesWithin(from, to))
        return GetFrequenceMoyenne();
    double sum = 0, squares = 0;
    for (const int rate : curveBetween(RateCurve, from, to)) {
        sum += rate;
        squares += rate * rate;
    }
    return sum == 0 ? 0 : squares / sum;
}

QString CBrivoBilevelSession::Get_PressionmoyenneSeanceString() const
{
    return m_settings.FormatPressure(GetPressionmoyenneSeance(), true);
}

QString CBrivoBilevelSession::Get_FrequencemoyenneSeanceString(bool withUnit) const
{
    const QString rate = QString::number(GetFrequenceMoyenne());
    return withUnit ? rate + ' ' + text(Txt::Bpm) : rate;
}

QString CBrivoBilevelSession::Get_CycleSpontMoyenString() const
{
    return QString::number(GetPourcentCycleSponSeance()) + " %";
}

QString CBrivoBilevelSession::Get_RatioIEMoyenSeanceString() const
{
    // The least share of the breath for each of the ratios that can be prescribed, from code 105 on.
    constexpr std::array leastShares{59, 46, 37, 31, 27, 24, 22, 19};
    const int percent = GetISurERatioMoyenSeance();
    const auto found = std::ranges::find_if(leastShares, [=](int least) { return percent >= least; });
    const int code = 105 + 5 * static_cast<int>(found - leastShares.begin());
    const QString ratio = percent >= 75 || found == leastShares.end()
                              ? QStringLiteral("---")
                              : CKestoAutoSettings::GetIERatioString(code).section(' ', 0, 0);
    return QString("%1 (%2%)").arg(ratio).arg(percent);
}

QString CBrivoBilevelSession::Get_FuiteMoyenneSeanceLSString() const
{
    return QString::number(GetFuitemoyenneSeance() / 100.0, 'f', 2) + ' ' + text(Txt::LS);
}

QString CBrivoBilevelSession::Get_FuiteMoyenneSeanceLMString() const
{
    return QString::number(CDM::Convert100e_LSEC_LMIN(GetFuitemoyenneSeance()), 'f', 0) + ' ' +
           text(Txt::LMin);
}

QString CBrivoBilevelSession::Get_PilotModeString() const
{
    return m_settings.IsBilevel() ? m_settings.GetPilotModeString() : text(Txt::CPAP);
}

std::vector<std::pair<QString, QString>> CBrivoBilevelSession::Get_SettingsStrings() const
{
    return m_settings.recordedBilevelSettingsStrings();
}
