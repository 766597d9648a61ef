#include "plugin/reports/figures/report_texts.h"

#include "common/foundation/files/shared_names.h"
#include "common/foundation/texts/interface_language.h"
#include "gearbase/data/download/device_settings.h"
#include "gearbase/data/download/leak_tools.h"

#include <cmath>

namespace
{

/// The formatters of the device layer answer nothing for what a device cannot have measured.
QString orNoValue(const QString &written)
{
    return written.isEmpty() ? QString(g_NoValueText) : written;
}

} // namespace

bool isJapaneseInterface()
{
    return InterfaceLanguage::current() == InterfaceLanguage::Japanese;
}

int wholeMinutes(const CMyOleDateTimeSpan &span)
{
    return wholeNumber(span.GetTotalMinutes());
}

QString hoursText(std::optional<int> minutes)
{
    if (!minutes)
        return g_NoValueText;
    return formatText(QStringLiteral("%d h %02d"), *minutes / 60, *minutes % 60);
}

QString dateText(const CMyOleDateTime &date)
{
    return date.Format(text(Txt::DatePattern));
}

QString numberText(Figure value, int decimals, const QString &unit)
{
    if (!value || !std::isfinite(*value))
        return g_NoValueText;
    const double scale = std::pow(10, decimals);
    return QString::number(CDM::Round(*value * scale) / scale, 'f', decimals) + unit;
}

QString pressureText(const CKestoBaseSettings &settings, Figure raw)
{
    return orNoValue(raw ? settings.FormatPressure(*raw, true) : QString());
}

QString leakText(Figure raw)
{
    return orNoValue(raw ? CDeviceDataManipulation::FormatLeakinMin(*raw, true) : QString());
}

QString volumeText(Figure raw)
{
    return raw ? CDM::VolumIncl_ToString_ml(*raw, true) : QString(g_NoValueText);
}

QString rateText(Figure breathsPerMinute)
{
    return numberText(breathsPerMinute, 0, ' ' + text(Txt::Bpm));
}

QString percentText(Figure percent)
{
    return numberText(percent, 0, ' ' + text(Txt::PercentSign));
}

QString GetEvtsPerHourString(Figure index)
{
    return numberText(index, 1, ' ' + text(Txt::EvtsH));
}

QString indexPartsText(bool isBilevel, bool withoutCentralApnoeas, bool withoutCentralHypopnoeas)
{
    const auto sum = [](Txt first, Txt second) { return text(first) + " + " + text(second); };
    if (isBilevel)
        return sum(Txt::AI, Txt::HI);
    if (withoutCentralApnoeas)
        return withoutCentralHypopnoeas ? text(Txt::OBSAHI) : sum(Txt::OBSAHI, Txt::CNTHI);
    return sum(Txt::OBSAHI, withoutCentralHypopnoeas ? Txt::CNTAI : Txt::CNTAHI);
}

QString exclusionsNote(bool excludeRamp, bool excludeOverLimitLeak)
{
    if (excludeRamp)
        return text(excludeOverLimitLeak ? Txt::ExcludingRampAndOverLimitLeak : Txt::ExcludingRamp_2793);
    return excludeOverLimitLeak ? text(Txt::ExcludingOverLimitLeak) : QString();
}

ReportRows pressureRows(const CKestoBaseSettings &settings, unsigned percent, const Spread &pressure)
{
    return {{formatText(Txt::PressurePercent, percent), pressureText(settings, pressure.percentile)},
            {text(Txt::Aver), pressureText(settings, pressure.mean)},
            {text(Txt::Min_2509), pressureText(settings, pressure.lowest)},
            {text(Txt::Max), pressureText(settings, pressure.highest)}};
}

ReportRows leakRows(unsigned percent, const Spread &leak)
{
    return {{formatText(Txt::LeakPercent, percent), leakText(leak.percentile)},
            {text(Txt::Aver), leakText(leak.mean)},
            {text(Txt::Min_2509), leakText(leak.lowest)},
            {text(Txt::Max), leakText(leak.highest)}};
}

ReportRows rateRows(const Spread &rate)
{
    return {{text(Txt::AverageRespiratoryRate), rateText(rate.mean)},
            {text(Txt::MinRespiratoryRate), rateText(rate.lowest)},
            {text(Txt::MaxRespiratoryRate), rateText(rate.highest)}};
}

ReportRows spontaneousRows(const Spread &share)
{
    return {{text(Txt::AvgPercentageSpontaneousCycles), percentText(share.mean)},
            {text(Txt::MinPercentageSpontaneousCycles), percentText(share.lowest)},
            {text(Txt::MaxPercentageSpontaneousCycles), percentText(share.highest)}};
}

ReportRows volumeRows(const Spread &volume)
{
    return {{text(Txt::AvgTidalVolume), volumeText(volume.mean)},
            {text(Txt::MinTidalVolume), volumeText(volume.lowest)},
            {text(Txt::MaxTidalVolume), volumeText(volume.highest)}};
}
