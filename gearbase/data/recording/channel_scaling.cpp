#include "gearbase/data/recording/channel.h"

#include "common/foundation/texts/texts.h"
#include "common/foundation/values/device_values.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <initializer_list>
#include <limits>

namespace
{

constexpr int condensedWidth = 3600, condensedHeight = 2048;
constexpr int positionStep = 32; ///< a position is stored as its code x 32
constexpr int unknownPosition = 7;

bool isOneOf(int value, std::initializer_list<int> values)
{
    return std::ranges::find(values, value) != values.end();
}

double fullScaleOfBits(int bits, double otherwise)
{
    return bits == 12 ? 4095 : bits == 16 ? 65535 : otherwise;
}

QString positionName(int code)
{
    constexpr std::array names{Txt::Error,   Txt::Back, Txt::Right, Txt::Left,
                               Txt::Stomach, Txt::Up,   Txt::Down,  Txt::Unknown_3142};
    return text(names[static_cast<std::size_t>(code < 0 || code > unknownPosition ? unknownPosition : code)]);
}

} // namespace

double ChannelSpec::fullScale() const
{
    return m_isPercent ? 100 : fullScaleOfBits(bits, 255);
}

/// Physical bounds of a view in raw units; the whole raw range for a channel without a range of its own.
std::pair<double, double> ChannelSpec::rawBounds(int low, int high, double scale) const
{
    if (maximum == minimum)
        return {0, scale};
    const double k = scale / (static_cast<double>(maximum) - minimum);
    return {(static_cast<double>(low) - minimum) * k, (static_cast<double>(high) - minimum) * k};
}

bool ChannelSpec::mapsBounds() const
{
    return isOneOf(type, {SaturationType, PressureType, RateType, ShareType, OffsetType});
}

void ChannelSpec::SetDisplayCoeff(const Area &area, int start, int length, int low, int high)
{
    if (m_signal.empty())
        return;
    m_area = {area.left + 1, area.top + 1, area.right - 1, area.bottom - 1};
    if (IsCH_FLOW())
        m_area.bottom -= 2 * GetPaddingB();

    const std::int64_t from = static_cast<std::int64_t>(start) * m_rate;
    const std::int64_t to = from + std::max<std::int64_t>(static_cast<std::int64_t>(length) * m_rate, 1);
    double scale = fullScaleOfBits(bits, m_isPercent ? 100 : 255);
    if (type == OffsetType && (m_code == "PTT"_L1 || m_code == "PT1"_L1 || m_code == "PT2"_L1))
        scale = 250;
    const auto [lowest, highest] = mapsBounds() ? rawBounds(low, high, scale) : std::pair{0.0, scale};
    if (m_isPercent)
        m_area.top += (m_area.bottom - m_area.top) / 11;

    m_xScale = (m_area.right - m_area.left) / static_cast<double>(to - from);
    m_xOffset = m_area.left - m_xScale * static_cast<double>(from);
    scaleHeight(lowest, highest);
    if (m_autoGain && !isOneOf(type, {SaturationType, PressureType, 3, PositionType, DetectionType}) &&
        m_code != GetLeakCH_Name() && m_code != GetHeartCH_Name())
        scaleToWindow(from, to);
}

/// `lowest` at the bottom, `highest` at the top; a range without height lies in the middle.
void ChannelSpec::scaleHeight(double lowest, double highest)
{
    if (lowest == highest) {
        m_yScale = 0;
        m_yOffset = (m_area.top + m_area.bottom) / 2.0;
        return;
    }
    m_yScale = (m_area.top - m_area.bottom) / (highest - lowest);
    m_yOffset = m_area.bottom - m_yScale * lowest;
}

void ChannelSpec::scaleToWindow(std::int64_t from, std::int64_t to)
{
    const auto count = static_cast<std::int64_t>(m_signal.size());
    int lowest = std::numeric_limits<int>::max(), highest = -1;
    for (std::int64_t i = std::clamp<std::int64_t>(from, 0, count); i < std::min(to, count); ++i) {
        const int sample = m_signal[static_cast<std::size_t>(i)];
        if (sample == -1)
            continue;
        lowest = std::min(lowest, sample);
        highest = std::max(highest, sample);
    }
    if (lowest <= highest)
        scaleHeight(lowest, highest);
}

QPoint ChannelSpec::GetCurrentPoint(int value, std::size_t index) const
{
    if (m_signal.empty())
        return {};
    double height = 0;
    if (index < m_signal.size()) {
        const int raw = IsCH_R_R() ? m_signal[index] : value;
        height = gain * (raw + offset / 100.0 * (std::exp2(bits - 1) - 1));
        if (m_isPercent && height > 100)
            height = 105;
    }
    const int x = CDM::Round(static_cast<double>(index) * m_xScale + m_xOffset);
    const int y = CDM::Round(height * m_yScale + m_yOffset);
    return {std::min(x, m_area.right), std::max(std::min(y, m_area.bottom), m_area.top)};
}

QPoint ChannelSpec::ConvertScreentoData(const QPoint &point) const
{
    if (m_signal.empty() || m_xScale == 0)
        return point;
    const int index = CDM::Round((point.x() - m_xOffset) / m_xScale);
    const bool isInside = index >= 0 && static_cast<std::size_t>(index) < m_signal.size();
    return {index, isInside ? m_signal[static_cast<std::size_t>(index)] : 0};
}

void ChannelSpec::SetCondensedCurveData(int seconds, int low, int high)
{
    if (m_signal.empty())
        return;
    const std::int64_t windowSamples = static_cast<std::int64_t>(m_rate) * seconds;
    const auto [lowest, highest] = rawBounds(low, high, fullScale());
    const double xStep = windowSamples > 1 ? condensedWidth / static_cast<double>(windowSamples - 1) : 0;
    const double yStep = highest != lowest ? condensedHeight / (highest - lowest) : 0;
    const double top = highest;
    const auto x = [&](std::size_t sample) { return CDM::Round(static_cast<double>(sample) * xStep); };
    const auto y = [&](int value) {
        return yStep != 0 ? CDM::Round((top - value) * yStep) : condensedHeight / 2;
    };

    // One point for a column with one sample, else its lowest and its highest place.
    m_condensed.clear();
    m_condensed.reserve(2 * condensedWidth + 4);
    const std::size_t count =
        std::min(m_signal.size(), static_cast<std::size_t>(std::max<std::int64_t>(windowSamples, 1)));
    for (std::size_t i = 0; i < count;) {
        const int column = x(i);
        int smallest = m_signal[i], largest = m_signal[i];
        for (++i; i < count && x(i) == column; ++i) {
            smallest = std::min(smallest, m_signal[i]);
            largest = std::max(largest, m_signal[i]);
        }
        m_condensed.emplace_back(column, y(smallest));
        if (largest != smallest)
            m_condensed.emplace_back(column, y(largest));
    }
    // A recording shorter than the window ends in a line at the upper edge.
    if (static_cast<std::int64_t>(count) < windowSamples) {
        m_condensed.emplace_back(x(count), 0);
        m_condensed.emplace_back(condensedWidth, 0);
    }
}

bool ChannelSpec::DisplayMinMax() const
{
    return isOneOf(type, {4, VolumeType, PressureType, FlowType, SaturationType, HeartRateType, OffsetType,
                          RateType, ShareType, LeakType});
}

float ChannelSpec::GetRealValue(int raw) const
{
    if (type == OffsetType)
        return static_cast<float>(minimum + raw);
    return static_cast<float>(minimum + raw * (static_cast<double>(maximum) - minimum) / fullScale());
}

QString ChannelSpec::GetFmtValue(int value) const
{
    if (type == PressureType)
        return QString::number(value / 10.0, 'f', 1);
    if (type == PositionType)
        return positionName(value / positionStep);
    if (is(GetVTICH_Name()))
        return CDM::VolumIncl_ToString_ml(value, false);
    return QString::number(value);
}

QString ChannelSpec::ConvertPointValueToString(const QPoint &point) const
{
    if (m_signal.empty())
        return {};
    const auto last = static_cast<std::int64_t>(m_signal.size()) - 1;
    const int raw = m_signal[static_cast<std::size_t>(std::clamp<std::int64_t>(point.x(), 0, last))];
    if (raw < 0)
        return {};
    const float value = GetRealValue(raw);
    if (m_isPercent && value > 100)
        return '>' + GetFmtValueAndUnit(100);
    if (IsCH_DET())
        return formatText("%02X(H)", CDM::Round(value));
    return GetFmtValueAndUnit(CDM::Round(value));
}

std::pair<std::int64_t, std::int64_t> ChannelSpec::ConvertStartEndPage(int start, int offset) const
{
    const std::int64_t first = (std::int64_t{start} + offset) * m_rate;
    return {first, first + m_rate};
}

std::int64_t ChannelSpec::indexAt(float time) const
{
    constexpr float beyondAnySignal = 1e15F; // the times of a damaged file can be anything
    const float index = static_cast<float>(m_rate) * time;
    return std::isnan(index)
               ? -1
               : static_cast<std::int64_t>(std::clamp(index, -beyondAnySignal, beyondAnySignal));
}

/// Empty for the last sample and beyond.
std::optional<int> ChannelSpec::sampleAt(float time) const
{
    const std::int64_t index = indexAt(time);
    if (index < 0 || index + 1 >= static_cast<std::int64_t>(m_signal.size()))
        return std::nullopt;
    return m_signal[static_cast<std::size_t>(index)];
}

int ChannelSpec::GetValueAtTime(float time) const
{
    return sampleAt(time).value_or(0);
}

int ChannelSpec::GetPosition(float time) const
{
    const int sample = GetValueAtTime(time);
    return sample >= 256 ? unknownPosition : sample / positionStep;
}

int ChannelSpec::GetPressureValueAt(float time) const
{
    const int sample = m_code == "CPA"_L1 ? sampleAt(time).value_or(-1) : -1;
    return sample >= 18 && sample <= 252 ? CDM::Round(sample / 9.0) : -1;
}

int ChannelSpec::GetMinValue(float time, float duration) const
{
    const std::int64_t start = indexAt(time), end = start + indexAt(duration);
    const auto count = static_cast<std::int64_t>(m_signal.size());
    if (start < 0 || end > count || std::min(end, count - 1) <= start)
        return 0;
    return *std::min_element(m_signal.begin() + start, m_signal.begin() + std::min(end, count - 1));
}

ChannelSpec::Sum ChannelSpec::GetSigma(float time, float duration) const
{
    const std::int64_t start = indexAt(time);
    const std::int64_t end =
        std::min(start + indexAt(duration), static_cast<std::int64_t>(m_signal.size()) - 1);
    Sum result;
    if (start < 0)
        return result;
    for (std::int64_t i = start; i < end; ++i, ++result.count)
        result.sum += m_signal[static_cast<std::size_t>(i)];
    return result;
}

QString ChannelSpec::GetBatteryString(int level)
{
    constexpr std::array percents{"0",  "6",  "13", "19", "26", "33", "39",  "46", "53",
                                  "59", "66", "73", "79", "86", "93", "100", "?"};
    if (level < 0 || static_cast<std::size_t>(level) >= percents.size())
        return " Batt.: err";
    return QString(" Batt.: ") + percents[static_cast<std::size_t>(level)] + '%';
}
