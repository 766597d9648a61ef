#include "plugin/reports/recording/recording_groups.h"
#include "tests/plugin/reports/groups/written_report.h"
#include "tests/support/recorded_patient.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

#include <cmath>

namespace
{

constexpr DeviceType automatic = DeviceType::Auto2700, bilevel = DeviceType::Bilevel2720;

/// 17 breaths a minute, all the patient's own, 510 ml each, at 8 cmH2O with a leak of 12 l/min; a hypopnoea
/// every six minutes, lying on the back, with an SpO2 that is a percent lower now and then. From `maskOffAt`
/// on the mask lies beside the pillow; there are one more hypopnoea and a desaturation every three minutes.
struct Sleep {
    int maskOffAt = 1'000'000; ///< seconds
    int saturation = 96;
    double sinceBreath = 0; ///< when the recording starts

    int sample(const QString &code, double second) const
    {
        constexpr double breath = 3.5;
        const bool isOff = second >= maskOffAt;
        const auto isWithin = [&](int every, int from, int to) {
            const double since = std::fmod(second, every);
            return since >= from && since < to;
        };
        if (code == "FLW")
            return 100;
        if (code == "PRE")
            return isOff ? 12 : 80;
        if (code == "LK")
            return isOff ? 190 : 20;
        if (code == "VTI")
            return isOff ? 0 : 51;
        if (code == "DET") { // it marks a hypopnoea once that has lasted ten seconds
            constexpr int hypopnoea = 0x10, inspiration = 0x60;
            return (!isOff && std::fmod(second + sinceBreath, breath) < breath / 2 ? inspiration : 0) |
                   (isWithin(360, 110, 120) && second < maskOffAt + 360 ? hypopnoea : 0);
        }
        if (code == "SPO")
            return saturation - (isOff ? 6 * isWithin(180, 60, 80) : isWithin(600, 60, 120));
        if (code == "NSD")
            return isOff;
        if (code == "Y17")
            return isOff ? 0x02 : 0;
        return code == "POS"; // the belts are still
    }
};

/// 90 minutes from 22:30 on. `channels` come beside or in place of the usual ones; one of 0 blocks is left
/// out.
RecorderCard nightOf(const Sleep &sleep, std::vector<RecordedChannel> channels = {})
{
    const QStringList usual{"FLW", "PRE", "LK", "DET", "NSD", "Y17", "SPO", "VTI"};
    for (const QString &code : usual)
        if (std::ranges::find(channels, code, &RecordedChannel::code) == channels.end())
            channels.push_back({code});
    std::erase_if(channels, [](const RecordedChannel &channel) { return channel.blocks == 0; });
    return {.blocks = 540, .channels = channels, .source = [sleep](const QString &code) {
                return [=](double second) { return sleep.sample(code, second); };
            }};
}

RecorderCard laterBy(int seconds, RecorderCard night)
{
    night.start += CMyOleDateTimeSpan::fromSeconds(seconds);
    return night;
}

/// In all channels.
RecorderCard without(int block, RecorderCard night)
{
    for (RecordedChannel &channel : night.channels)
        channel.missingBlocks = {block};
    return night;
}

struct Row {
    const char *group, *text;
};

struct Case {
    const char *name;
    std::vector<RecorderCard> recordings;
    std::vector<Row> ofAuto, ofBilevel; ///< no rows: not that family
    std::function<void(RecordedPatient &)> edit{};
};

void score(RecordedPatient &night, std::initializer_list<float> starts)
{
    for (const float start : starts)
        night.analysis->addEvent(EventClass::Apnoea, EventSubClass::Obstructive, 0, start, 15);
}

const RecordedChannel belts[] = {{"THO"}, {"ABD"}, {"POS"}};

const Case cases[] = {
    {"the mask is off for the last half hour",
     {nightOf({.maskOffAt = 3600})},
     // 10 hypopnoeas with the mask on; another one without it
     {{"Main Elements", "AHI total|10.0 evts/h\nAnalysis duration|01:00:00 ( 60 min.)"},
      {"Main Elements", "ODI|0.0 evts/h"},
      {"SpO2", "Min.|90 %"},
      {"Pressure", "P.90%|8.0 cmH2O\nAver.|8.0 cmH2O\nMin.|8.0 cmH2O\nMax.|8.0 cmH2O"},
      {"Unintentional leaks", "L.90%|12 l/min\nAver.|12 l/min\nMin.|12 l/min\nMax.|12 l/min"}},
     {{"Main Elements", "01:00:00 / "},
      {"Main Elements", "volume|510 ml\nAverage respiratory rate|17 bpm\nPercent of spontaneous cycles|100%"},
      {"Main Elements", "AHI total|10.0 evts/h"},
      {"Estimated tidal volume", "Aver.|510 ml\nMin.|510 ml\nMax.|510 ml"},
      {"Unintentional leaks", "L.90%|12 l/min\nAver.|12 l/min\nMin.|12 l/min\nMax.|12 l/min"}}},
    {"the same with belts, scored by hand",
     {nightOf({.maskOffAt = 3600}, {std::begin(belts), std::end(belts)})},
     {{"Synthesis", "AHI total|3.0 evts/h (3)|on back AHI|3.0 evts/h (3)"}},
     {{"Synthesis", "AHI total|3.0 evts/h (3)|on back AHI|3.0 evts/h (3)"}},
     [](RecordedPatient &night) {
         score(night, {600, 1200, 1800, 4800});
     }},
    {"an hour is excluded around a damaged block",
     {nightOf({}, {{.code = "FLW", .badBlocks = {60}}})},
     {{"Recording", "Excluded time|01:00:00\nAnalysis duration|00:30:00"}},
     {{"Recording", "Excluded time|01:00:00\nAnalysis duration|00:30:00"}},
     [](RecordedPatient &night) { night.analysis->addZone(0, 3600); }},
    {"a block is lost, and a breath is under way when the recording goes on",
     {without(59, nightOf({}))},
     {},
     {{"Respiratory Rate", "Min. respiratory rate|17 bpm\nMax. respiratory rate|17 bpm"}}},
    {"the recorder stops for a minute",
     {nightOf({}), laterBy(5460, nightOf({.sinceBreath = 1}))},
     {},
     {{"Respiratory Rate", "Min. respiratory rate|17 bpm\nMax. respiratory rate|17 bpm"}}},
    {"the SpO2 is lower after an hour's pause",
     {nightOf({}), laterBy(9000, nightOf({.saturation = 91}))},
     {{"SpO2", "ODI (3%)|0.0 evts/h (0)"}},
     {}},
    {"the files of the mask's state and of the commands end after half the night",
     {nightOf({}, {{.code = "NSD", .blocks = 270}, {.code = "Y17", .blocks = 270}})},
     {{"Main Elements", "AHI total|10.0 evts/h\nAnalysis duration|01:30:00 ( 90 min.)"}},
     {{"Spontaneous cycles", "Aver.|100%"}, {"Main Elements", "01:30:00 / "}}},
    {"there is no file of the commands",
     {nightOf({}, {{.code = "Y17", .blocks = 0}})},
     {},
     {{"Spontaneous cycles", "Aver.|--"}}},
    {"the device's marks end after an hour",
     {nightOf({}, {{.code = "DET", .blocks = 360}})},
     {{"Main Elements", "AHI total|10.0 evts/h\nAnalysis duration|01:30:00 ( 90 min.)"}},
     {{"Main Elements", "AHI total|10.0 evts/h"}}},
    {"there are no marks of the device, and three apnoeas were scored by hand",
     {nightOf({}, {{.code = "DET", .blocks = 0}, {"THO"}, {"ABD"}, {"POS"}})},
     {{"Synthesis", "AHI total|2.0 evts/h (3)"}, {"Synthesis", "Nuvo Data\nAHI|--"}},
     {{"Synthesis", "AHI total|2.0 evts/h (3)"}, {"Synthesis", "Nuvo Data\nAHI|--"}},
     [](RecordedPatient &night) {
         score(night, {600, 1200, 1800});
     }},
    {"the belts are put on for the second recording",
     {nightOf({}), laterBy(9000, nightOf({}, {std::begin(belts), std::end(belts)}))},
     // three hours in all, half of them with a position
     {{"Recording", "Analysis duration|03:00:00"},
      {"Synthesis", "AHI total|1.0 evts/h (3)|on back AHI|1.3 evts/h (2)"}},
     {{"Recording", "Analysis duration|03:00:00"},
      {"Synthesis", "AHI total|1.0 evts/h (3)|on back AHI|1.3 evts/h (2)"}},
     [](RecordedPatient &night) {
         score(night, {600, 9600, 10200});
     }},
    {"nobody has scored it",
     {nightOf({}, {std::begin(belts), std::end(belts)})},
     {{"Synthesis", "AHI total|--|on back AHI|--\nOBS AHI|--|CNT AHI|--\nODI (3%)|--|"},
      {"Respiratory events", "AHI total||--||--|--|--\n|with desat|--||--|--|--"},
      {"Respiratory events versus body position", "Tot AHI|--|--|--|--|--|--"},
      {"Respiratory events index versus Pressure", "OBS APN|||||--\n"}},
     {{"Respiratory events", "AHI total||||--|--\n|with desat|||--|--"},
      {"Asynchrony events", "Asynchrony index|--\nLongest asynchrony|--"}}}};

} // namespace

TEST(DamagedNights, ShowTheFiguresOfWhatWasRecorded)
{
    for (const Case &c : cases)
        for (const DeviceType type : {automatic, bilevel}) {
            const std::vector<Row> &rows = type == automatic ? c.ofAuto : c.ofBilevel;
            if (rows.empty())
                continue;
            SCOPED_TRACE(std::string(c.name) + (type == automatic ? "" : ", bilevel"));
            const TestHome home;
            RecordedPatient night(type, c.recordings);
            if (const std::optional<CError> error = night.analysis->load()) {
                ADD_FAILURE() << error->GetMsg().toStdString();
                continue;
            }
            if (c.edit)
                c.edit(night);
            WrittenReport device, cordix;
            UpdateReportContent(device.writer, cordix.writer, *night.analysis);
            for (const auto &[group, text] : rows) {
                const std::string written = cordix.rows(group) + '\n' + device.rows(group) + '\n';
                EXPECT_NE(written.find(text), std::string::npos) << text << "\n--- is not in\n" << written;
            }
        }
}
