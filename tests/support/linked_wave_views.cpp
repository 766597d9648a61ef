#include "tests/support/linked_wave_views.h"

#include <QVBoxLayout>

#include <array>
#include <numbers>
#include <random>

namespace
{

using enum CHANNEL_TYPE;
using Values = std::vector<std::uint32_t>;

enum Series {
    Ramp,
    MaskOff,
    Leak,
    Limit,
    Lowest,
    Highest,
    Pressure,
    ObsApnoeas,
    ObsHypopnoeas,
    CntApnoeas,
    CntHypopnoeas,
    Snoring,
    Limitations,
    Airway,
    Settings,
    Session,
    Events,
    Flow,
    SeriesCount
};

using Minute = std::array<std::uint32_t, SeriesCount>;

const CMyOleDateTime firstEvening(2024, 3, 5, 22, 40, 0);

WaveChannelSpec marks(Txt name, CColor color, CHANNEL_TYPE type = CHANNEL_EVENT)
{
    return {1, text(name), type, color, "", "%d", true, 0, 0, 1, 0, 1, true};
}

WaveChannelSpec specOf(Series series, int importance, double step)
{
    const QString lMin = text(Txt::LMin);
    switch (series) {
    case Ramp:
        return marks(Txt::Ramp, {240, 240, 160}, CHANNEL_ZONE);
    case MaskOff:
        return marks(Txt{}, {192, 192, 192}, CHANNEL_ZONE);
    case Leak:
        return {importance,
                text(Txt::UnintentionalLeak),
                CHANNEL_CURVE,
                {200, 13, 134},
                lMin,
                "%d",
                true,
                0,
                155,
                step,
                0,
                0.6,
                false};
    case Limit:
        return {1,    text(Txt::LimitLeak), CHANNEL_TWIN, {255, 0, 0}, lMin, "%d", true, 0, 155, step, 0, 0.6,
                false};
    case Lowest:
    case Highest:
        return {1, "", CHANNEL_TWIN, {0, 100, 50}, "", "%.01f", false, 0, 21, step, 0, 0.1, true};
    case Pressure:
        return {importance,
                text(Txt::Pressure),
                CHANNEL_CURVE,
                {0, 0, 255},
                text(Txt::CmH2O),
                "%.01f",
                false,
                0,
                21,
                step,
                0,
                0.1,
                true};
    case ObsApnoeas:
        return marks(Txt::OBSApnoeas, {79, 129, 189});
    case ObsHypopnoeas:
        return marks(Txt::OBSHypopnoeas, {149, 179, 215});
    case CntApnoeas:
        return marks(Txt::CNTApnoeas, {240, 108, 10});
    case CntHypopnoeas:
        return marks(Txt::CNTHypopnoeas, {250, 192, 144});
    case Snoring:
        return marks(Txt::SNG, {255, 0, 255});
    case Limitations:
        return marks(Txt::FLRuns, {0, 230, 0});
    case Airway:
        return {2,
                text(Txt::UAStatus),
                CHANNEL_EVENT,
                {0, 255, 0},
                "",
                "",
                true,
                0,
                255,
                1,
                0,
                1,
                true,
                {"airway-status-low", "airway-status-high"}};
    case Settings:
        return marks(Txt::Settings, {128, 128, 128}, CHANNEL_CHANGE);
    case Session:
        return marks(Txt::Session, {128, 0, 0}, CHANNEL_CHANGE);
    case Flow:
        return {importance,    text(Txt::Flow),
                CHANNEL_CURVE, {128, 0, 0},
                lMin,          "%d",
                true,          -180,
                249,           step,
                -180,          1.8,
                true};
    default:
        return marks(Txt::Events_2739, {0, 0, 175});
    }
}

/// Events come in waves of an hour and a half, the pressure follows them, and once the mask leaks.
std::vector<Minute> session(int length, std::uint32_t code, std::mt19937 &random)
{
    const auto chance = [&random](double share) { return std::uint32_t{random() % 1000 < share * 1000}; };
    std::vector<Minute> minutes(length);
    double pressure = 40;
    for (int i = 0; i < length; ++i) {
        Minute &m = minutes[i];
        const double unrest = i < 20 ? 0 : std::pow(std::sin(i * std::numbers::pi / 90), 4);
        m[ObsApnoeas] = chance(0.12 * unrest) * (1 + chance(0.3));
        m[ObsHypopnoeas] = chance(0.16 * unrest);
        m[CntApnoeas] = chance(0.01);
        m[CntHypopnoeas] = chance(0.008);
        m[Snoring] = chance(0.2 * unrest);
        m[Limitations] = chance(0.25 * unrest);
        m[Events] =
            m[ObsApnoeas] + m[ObsHypopnoeas] + m[CntApnoeas] + m[CntHypopnoeas] + m[Snoring] + m[Limitations];
        pressure = i < 20 ? 40 + i : std::clamp(pressure + 3.2 * m[Events] - 0.9, 60.0, 140.0);
        m[Pressure] = pressure;
        m[Ramp] = i < 20 ? insideZoneBit : 0;
        m[MaskOff] = i >= 131 && i < 135 ? insideZoneBit : 0;
        m[Limit] = 70 + pressure / 2;
        m[Leak] = m[MaskOff]
                      ? 255
                      : 6 + random() % 6 + pressure / 12 + 135 * std::exp(-std::pow((i - 205) / 14.0, 2));
        m[Lowest] = 60;
        m[Highest] = 140;
        m[Airway] = 240 - 130 * unrest - random() % 30;
        m[Settings] = i == 0 && (code & changeCodeBits) == 213;
        m[Session] = code;
    }
    return minutes;
}

/// Fifteen breaths a minute; an event takes twenty seconds.
std::uint32_t flowAt(int tenth, const Minute &minute, std::mt19937 &random)
{
    const bool during = tenth % 600 < 200, after = !during && tenth % 600 < 320;
    const bool apnoea = minute[ObsApnoeas] + minute[CntApnoeas] > 0;
    const bool hypopnoea = minute[ObsHypopnoeas] + minute[CntHypopnoeas] > 0;
    const double depth = during && apnoea ? 0.03 : during && hypopnoea ? 0.4 : after && apnoea ? 1.6 : 1;
    const double phase = tenth * 2 * std::numbers::pi / 40;
    const double breath = std::sin(phase) + 0.25 * std::sin(2 * phase);
    return 100 + depth * (24 + 3 * std::sin(tenth / 170.0)) * breath + random() % 100 / 100.0;
}

struct Row {
    Series series;
    int importance = 1;
    double step = 1;
};

void fill(CBarTitledWaveForm &view, const std::vector<Row> &rows, const WaveTimes &times,
          const std::array<Values, SeriesCount> &values)
{
    const auto rowOf = [&rows](Series series) {
        return int(std::ranges::find(rows, series, &Row::series) - rows.begin());
    };
    std::vector<SharedSamples> samples;
    for (const Row &row : rows) {
        view.AddChannel(specOf(row.series, row.importance, row.step));
        samples.push_back(std::make_shared<WaveSamples>(values[row.series]));
    }
    view.AddSecondUnit(rowOf(Leak), text(Txt::LS), "%.02f", 1 / 60.0);
    for (int row = 0; row < view.GetChannelCount(); ++row) {
        const Series series = rows[row].series;
        if (view.GetChannel(row).GetType() == CHANNEL_TWIN)
            view.SetTwinChannel(row, rowOf(series == Limit ? Leak : Pressure));
        if (series != Ramp && series != MaskOff && series != Session)
            continue;
        for (int across = 0; across < view.GetChannelCount(); ++across) {
            if (view.GetChannel(across).hasOwnRow() && (series != Session || rows[across].series != Settings))
                view.AddPropagationZone(row, across);
        }
    }
    view.FillData(times, samples);
}

const std::vector<Row> eventRows{{ObsApnoeas}, {ObsHypopnoeas}, {CntApnoeas}, {CntHypopnoeas},
                                 {Snoring},    {Limitations},   {Airway}};

std::vector<Row> aroundEvents(std::vector<Row> before, const std::vector<Row> &after)
{
    before.insert(before.end(), eventRows.begin(), eventRows.end());
    before.insert(before.end(), after.begin(), after.end());
    return before;
}

} // namespace

LinkedWaveViews::LinkedWaveViews(int condensedHeight, int otherHeight)
    : condensed(new CTabloidBarTitledWaveForm(condensedHeight, otherHeight)),
      larger(new CZoomedBarTitledWaveForm)
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(4);
    column->addWidget(condensed);
    column->addWidget(larger, 1);
    condensed->SetSlaveZoomedGraph(larger);
    connect(condensed, &CTabloidBarTitledWaveForm::resizeClicked, condensed,
            &CTabloidBarTitledWaveForm::switchHeight);
}

void LinkedWaveViews::showMinutes(int nights)
{
    std::mt19937 random(5);
    WaveTimes times;
    std::array<Values, SeriesCount> values;
    std::uint32_t number = 211;
    const auto add = [&](int night, int start, int length) {
        for (const Minute &minute :
             session(length, number++ | (start == 0 ? emphasisedChangeBit : 0), random)) {
            times.append(firstEvening + CMyOleDateTimeSpan(night, 0, ++start, 0), 60000, 1,
                         minute[Leak] < minute[Limit] || minute[MaskOff]);
            for (int series = 0; series < SeriesCount; ++series)
                values[series].push_back(minute[series]);
        }
    };
    for (int night = 0; night < nights; ++night) {
        add(night, 0, night % 2 == 0 ? 290 : 440);
        if (night % 2 == 0)
            add(night, 312, 125);
    }

    fill(*larger,
         aroundEvents({{Ramp}, {MaskOff}, {Leak, 10, 25}, {Limit}, {Lowest}, {Highest}, {Pressure, 10, 2}},
                      {{Settings}, {Session}}),
         times, values);
    fill(*condensed, {{Leak, 4, 35}, {Pressure, 0, 5}, {Events}, {Limit}}, times, values);
    condensed->SetButtonVisibility(false);
    condensed->AddSelectableSignal(text(Txt::UnintentionalLeak), {0});
    condensed->AddSelectableSignal(text(Txt::Pressure), {0, 1});
    larger->SetTitle(text(Txt::LargerView), Txt::DateHourPattern);
    for (const int minutes : {15, 30, 60, 120, 240, 480, 960})
        larger->AddZoomPageSize(formatText("%02dh%02d", minutes / 60, minutes % 60), minutes + 1,
                                minutes == 480);
    larger->SetWaveFormControlType(CZoomedBarTitledWaveForm::Controls::InvalidData);
    larger->showWithdrawButton();
    larger->OnComboPageSizeChange();
}

void LinkedWaveViews::showFlow(int minutes)
{
    std::mt19937 random(5);
    std::array<Values, SeriesCount> values;
    for (const Minute &minute : session(minutes, 211 | emphasisedChangeBit, random)) {
        for (int series = 0; series < Flow; ++series) {
            const bool counts = series >= ObsApnoeas && series <= Limitations;
            values[series].push_back(minute[series]);
            values[series].insert(values[series].end(), 599, counts ? 0 : minute[series]);
        }
        for (int tenth = 0; tenth < 600; ++tenth)
            values[Flow].push_back(minute[MaskOff] ? noSample : flowAt(values[Flow].size(), minute, random));
    }
    WaveTimes times;
    times.append(firstEvening, 100, minutes * 600);

    fill(*larger,
         aroundEvents({{Flow, 8, 25}, {Pressure, 4, 5}, {Leak, 4, 35}, {Limit}}, {{Session}, {Ramp}}), times,
         values);
    fill(*condensed, aroundEvents({{Leak, 5, 35}, {Limit}, {Pressure, 4, 5}}, {}), times, values);
    condensed->SetLegendTitle(text(Txt::Waveforms));
    condensed->AddSelectableSignal(text(Txt::UnintentionalLeak) + '+' + text(Txt::Pressure), {0, 2});
    condensed->AddSelectableSignal(text(Txt::Pressure), {2});
    condensed->AddSelectableSignal(text(Txt::UnintentionalLeak), {0});
    larger->SetAbsGradEachMinute();
    for (const int length : {3, 5, 10, 15, 30, 60})
        larger->AddZoomPageSize(formatText("%d %s", length, text(Txt::Min_2284)), length * 600 + 1,
                                length == 3);
    for (const int offset : {50, 25, 0, -25, -50})
        larger->AddOffsetValue(formatText(offset > 0 ? "+%d %s" : "%d %s", offset, text(Txt::LS)), -offset,
                               offset == 0);
    for (const int factor : {1, 2, 3, 6})
        larger->AddScaleFactor(formatText("x %d", factor), factor, factor == 1);
    larger->OnComboPageSizeChange();
}
