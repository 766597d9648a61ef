#include "gearbase/data/recording/channel.h"

#include "common/foundation/texts/texts.h"

#include <algorithm>
#include <array>

namespace
{

struct Definition {
    QLatin1StringView code;
    Txt name;
    Txt unit;
    QRgb color;
};

constexpr std::array definitions{
    Definition{ChannelSpec::GetSPOCH_Name(), Txt::SpO2_2978, Txt::PercentSign, 0xFFFF0000},
    Definition{ChannelSpec::GetHeartCH_Name(), Txt::HeartRate, Txt::Bpm, 0xFF408080},
    Definition{ChannelSpec::GetPulseCH_Name(), Txt::PulseWave, Txt{}, 0xFF408080},
    Definition{ChannelSpec::GetArteFactSPOCH_Name(), Txt::SpO2Artefacts, Txt{}, ChannelSpec::noFixedColor},
    Definition{ChannelSpec::GetPressureCH_Name(), Txt::Pressure, Txt::CmH2O, 0xFF0000FF},
    Definition{ChannelSpec::GetFlowCH_Name(), Txt::Flow, Txt::LMin, 0xFF800000},
    Definition{ChannelSpec::GetLeakCH_Name(), Txt::UnintentionalLeak, Txt::LMin, 0xFFC80D86},
    Definition{ChannelSpec::GetSNGCH_Name(), Txt::Snorings, Txt{}, 0xFFFF00FF},
    Definition{ChannelSpec::GetVTICH_Name(), Txt::TidalVolume, Txt{}, 0xFF008000},
    Definition{ChannelSpec::GetR_RCH_Name(), Txt::RespiratoryRate, Txt::Bpm, 0xFF0000FF},
    Definition{ChannelSpec::GetTHOCH_Name(), Txt::Thorax, Txt{}, ChannelSpec::noFixedColor},
    Definition{ChannelSpec::GetABDCH_Name(), Txt::Abdomen, Txt{}, ChannelSpec::noFixedColor},
    Definition{ChannelSpec::GetPositionCH_Name(), Txt::Position, Txt{}, ChannelSpec::noFixedColor},
    Definition{ChannelSpec::GetDevEvtCH_Name(), Txt::Events_3144, Txt{}, ChannelSpec::noFixedColor},
};

/// Channels made of the bits of "Y17", lowest bit first.
constexpr std::array indicatorNames{ChannelSpec::GetRQPCH_Name(), ChannelSpec::GetMSKDiscCH_Name(),
                                    ChannelSpec::GetHFreqCH_Name(), ChannelSpec::GetRMPCH_Name(),
                                    ChannelSpec::GetSPontCycCH_Name()};

} // namespace

void ChannelSpec::LoadChannelString(const QString &code)
{
    m_code = code;
    m_displayName = code;
    m_unit.clear();
    m_color = 0xFF000000;
    m_isPercent = code == GetSPOCH_Name();
    const auto found = std::ranges::find(definitions, code, &Definition::code);
    if (found == definitions.end())
        return;
    m_displayName = text(found->name);
    if (code == GetDevEvtCH_Name())
        m_displayName = m_displayName.left(1).toUpper() + m_displayName.mid(1) + ' ' + text(Txt::Nuvo);
    m_unit = code == GetVTICH_Name() ? QString(g_UnitMl) : text(found->unit);
    m_color = found->color;
}

void ChannelSpec::SetBilevelY17DisplayName(unsigned bit)
{
    m_code = m_displayName = bit < indicatorNames.size() ? indicatorNames[bit] : "UKN"_L1;
    if (m_code != GetSPontCycCH_Name())
        return;
    m_displayName = text(Txt::SpontaneousCycles);
    m_unit = text(Txt::PercentSign);
    m_color = 0xFFFF8000;
    type = ShareType;
    minimum = 0;
    maximum = 100;
}

const std::map<int, ChannelSpec> &ChannelSpec::DefaultChannelMap()
{
    static const std::map<int, ChannelSpec> map = [] {
        std::map<int, ChannelSpec> channels;
        const auto add = [&](QLatin1StringView code, int minimum, int maximum, int rate, int bits, int type) {
            const int key = static_cast<int>(channels.size());
            channels.emplace(key, ChannelSpec(code, minimum, maximum, rate, bits, key, type));
        };
        add(GetFlowCH_Name(), -180, 280, 25, 8, FlowType);
        add(GetPressureCH_Name(), 0, 255, 5, 8, PressureType);
        add(GetLeakCH_Name(), 0, 153, 1, 8, LeakType);
        add(GetDETCh_Name(), 0, 255, 25, 8, MarkerType);
        add(GetSPOCH_Name(), 0, 100, 1, 8, SaturationType);
        add(GetHeartCH_Name(), 25, 280, 1, 8, HeartRateType);
        add(GetPulseCH_Name(), 0, 65535, 75, 16, WaveType);
        add(GetArteFactSPOCH_Name(), 0, 255, 5, 8, WaveType);
        add(GetTHOCH_Name(), 0, 255, 10, 8, EffortType);
        add(GetABDCH_Name(), 0, 255, 10, 8, EffortType);
        add(GetPositionCH_Name(), 0, 255, 1, 8, PositionType);
        add(GetCommandCH_Name(), 0, 255, 25, 8, MarkerType);
        add(GetNSDCH_Name(), 0, 255, 25, 8, WaveType);
        add(GetVTICH_Name(), 0, 255, 5, 8, VolumeType);
        return channels;
    }();
    return map;
}

int ChannelSpec::GetChanneldefaultProps(const QString &code)
{
    for (const auto &[key, channel] : DefaultChannelMap())
        if (channel.m_code.compare(code, Qt::CaseInsensitive) == 0)
            return key;
    return -1;
}
