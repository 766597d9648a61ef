#include "gearbase/data/recording/channel.h"

#include "common/foundation/texts/notifier.h"
#include "common/foundation/texts/texts.h"

#include <algorithm>

ChannelSpec::ChannelSpec(const QString &code, int minimum, int maximum, int rate, int bits, int order,
                         int type, float gain, float offset)
    : minimum(minimum), maximum(code == GetSPOCH_Name() ? 100 : maximum), bits(bits), order(order),
      type(type), gain(gain), offset(offset), m_rate(std::max(rate, 1)), m_code(code)
{
}

void ChannelSpec::CopyChannelVisuBuffer(const ChannelSpec &other)
{
    if (other.m_signal.size() == m_signal.size())
        m_signal = other.m_signal;
}

void ChannelSpec::Clear()
{
    m_signal = {};
    m_results = {};
    m_condensed = {};
    m_mve = m_mvo = m_heartArtefacts = {};
}

QString ChannelSpec::GetDisplayNameAndUnit() const
{
    return m_unit.isEmpty() ? m_displayName : m_displayName + " (" + m_unit + ')';
}

void ChannelSpec::UpdateColor(QRgb color)
{
    if (color != noFixedColor)
        m_color = color;
}

void ChannelSpec::ParsePOSITION_BATT()
{
    if (type != PositionType || !IsCH_POS() || m_signal.empty())
        return;
    constexpr int invalid = 255;
    BuildResultBuffer();
    for (std::size_t i = 0; i < m_signal.size(); ++i) {
        const int sample = m_signal[i];
        const bool isInvalid = (sample & 0x80) != 0;
        m_results[0][i] = isInvalid ? invalid : (sample >> 3) & 0x0F;
        m_signal[i] = isInvalid ? invalid : (sample & 0x07) * 32;
    }
}

namespace
{

/// Stretches of `marker` between zeros; the sample `endShift` behind the last marked one ends them.
/// One still open at the end counts unless it is the first.
ChannelSpec::MarkerTable markedStretches(const std::vector<int> &marks, int rate, int marker, int endShift)
{
    const auto seconds = [&](std::size_t sample) {
        return static_cast<float>(sample) / static_cast<float>(std::max(rate, 1));
    };
    ChannelSpec::MarkerTable table;
    float start = 0;
    const auto close = [&](float end) {
        table.starts.push_back(start);
        table.durations.push_back(end - start);
        start = 0;
    };
    for (std::size_t i = 0; i + 1 < marks.size(); ++i) {
        if (marks[i] == 0 && marks[i + 1] == marker)
            start = seconds(i);
        else if (marks[i] == marker && marks[i + 1] == 0)
            close(seconds(i + static_cast<std::size_t>(endShift)));
    }
    if (!table.starts.empty() && start > 0)
        close(seconds(marks.size() - 1));
    return table;
}

} // namespace

bool ChannelSpec::mayMark(QLatin1StringView code) const
{
    if (m_code == code)
        return true;
    Notifier::current().tell(formatText(Txt::OnlyForChannel, QString(code)));
    return false;
}

void ChannelSpec::SetMVEDefault(const std::vector<int> &marks, int rate)
{
    if (mayMark("PTT"_L1))
        m_mve = markedStretches(marks, rate, 128, 1);
}

void ChannelSpec::SetMVODefault(const std::vector<int> &marks, int rate)
{
    if (mayMark("PTT"_L1))
        m_mvo = markedStretches(marks, rate, 128, 1);
}

void ChannelSpec::SetHRTArtefact(const std::vector<int> &marks, int rate)
{
    if (mayMark(GetHeartCH_Name()))
        m_heartArtefacts = markedStretches(marks, rate, 32, 0);
}
