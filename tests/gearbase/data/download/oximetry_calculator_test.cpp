#include "gearbase/data/download/oximetry_calculator.h"
#include "tests/support/drawn_recording.h"
#include "tests/support/filed_recordings.h"

#include <gtest/gtest.h>

namespace
{

class Figures : public CKestoOxyReportSrcCalculator
{
public:
    using CKestoOxyReportSrcCalculator::CKestoOxyReportSrcCalculator;

    void ComputeAll() override
    {
        ComputeDurations();
        SaturationAnalysis();
        LeakAnalysis();
    }
    void ApplyAnalyzeParameters(const AnalyzeParameters &parameters) override
    {
        StoreAnalyzeParameters(parameters);
        EventAnalysisReset();
        EventAnalysis();
    }
    int cordixEvents = 0;

protected:
    void HandleCDXRespEvent(Event &) override { ++cordixEvents; }
    void CountDeviceEvent(Event &) override { ++m_allCount; }
};

} // namespace

TEST(OximetryCalculator, SkipsExcludedAndMissingSamples)
{
    DrawnRecording recording;
    // 60 samples of 80, 10 of 90, one of 100, 109 of 96, the rest missing or excluded
    recording.add(
        "SPO", 1,
        drawn(300, {{0, 60, 80}, {60, 70, 90}, {70, 71, 100}, {180, 239, 0}, {239, 240, 101}, {240, 300, 50}},
              96));
    recording.add("LK", 1, drawn(300, {{0, 100, 10}, {100, 200, 255}, {200, 240, -1}, {240, 300, 200}}, 20));
    recording.SaveZI(-1, 60, 240);
    Figures figures(&recording);
    figures.ComputeAll();
    EXPECT_TRUE(figures.HasSat());
    EXPECT_EQ(figures.GetSat().minimum, 80);
    EXPECT_EQ(figures.GetSat().maximum, 100);
    EXPECT_EQ(figures.GetSat().count, 180);
    EXPECT_EQ(figures.GetAvgSatString(), "90 %"); // 16264 / 180 = 90.4
    EXPECT_EQ(figures.GetMinSatString(), "80 %");
    EXPECT_NEAR(figures.GetDESATTpsInf90(), 33.3, 0.1);
    EXPECT_EQ(figures.GetLeak().count, 100);
    EXPECT_EQ(figures.GetLeak().maximum, 10);
    EXPECT_EQ(figures.GetExcludedZoneCount(), 1);

    DrawnRecording empty;
    empty.add("SPO", 1, drawn(10, {}));
    Figures none(&empty);
    none.ComputeAll();
    EXPECT_EQ(none.GetSat().minimum, -1);
    EXPECT_EQ(none.GetAvgSatString(), "--");
    EXPECT_EQ(none.GetDESATIndexString(true), "--");
}

TEST(OximetryCalculator, HandsOnEventsOutsideExcludedTime)
{
    const auto device = EventOrigin::Device;
    FiledRecordings filed;
    DrawnRecording recording;
    ASSERT_TRUE(filed.file({.blocks = 100, .channels = {{"DET"}}}) && filed.open(recording));
    recording.addEvents({scoredEvent(EventClass::Apnoea, device, 10, 10),
                         scoredEvent(EventClass::Apnoea, device, 95, 10),     // half of it excluded
                         scoredEvent(EventClass::Apnoea, device, 110, 10),    // excluded
                         scoredEvent(EventClass::Hypopnoea, device, 310, 10), // in the ramp
                         scoredEvent(EventClass::Desaturation, EventOrigin::Pc, 400, 40),
                         scoredEvent(EventClass::Desaturation, EventOrigin::Pc, 450, 25),
                         scoredEvent(EventClass::MaskDisconnected, EventOrigin::Pc, 500, 200),
                         scoredEvent(EventClass::Apnoea, device, 510, 10),
                         scoredEvent(EventClass::Desaturation, EventOrigin::Pc, 690, 60),
                         scoredEvent(EventClass::Apnoea, EventOrigin::Manual, 800, 10)});
    recording.m_maskOff = {scoredEvent(EventClass::MaskDisconnected, EventOrigin::Pc, 500, 200)};
    recording.SaveZI(-1, 50, 100);
    recording.addRamp(300, 50, device);
    Figures figures(&recording);
    AnalyzeParameters parameters;
    for (const auto &[ignoresRamp, expected] : {std::pair{0U, 3}, {1U, 2}}) {
        parameters.setExcludeEvtInRamp(ignoresRamp);
        figures.cordixEvents = 0;
        figures.ApplyAnalyzeParameters(parameters);
        EXPECT_TRUE(figures.HasEvents());
        EXPECT_EQ(figures.GetAHTotCpt(), expected);
        EXPECT_EQ(figures.GetNbDesat(), 2);
        EXPECT_EQ(figures.GetLongestDesat().GetTotalSeconds(), 40);
        EXPECT_EQ(figures.cordixEvents, 1);
    }
}

TEST(OximetryCalculator, IndexesCountTheAnalysedTime)
{
    FiledRecordings filed;
    ASSERT_TRUE(
        filed.file({.blocks = 60, .channels = {{"DET"}, {"SPO"}}, .desaturations = {{40, 30}, {200, 30}}}));
    DrawnRecording recording;
    ASSERT_TRUE(filed.open(recording));
    recording.DESatDetector(true, 3);
    recording.SaveZI(-1, 90, 500);
    Figures figures(&recording);
    figures.ComputeAll();
    figures.ApplyAnalyzeParameters(AnalyzeParameters());
    EXPECT_EQ(figures.GetRecordDurationInMin(), 10);
    EXPECT_EQ(figures.GetAnalysisDuration().GetTotalSeconds(), 510);
    EXPECT_EQ(figures.GetAnalysisDurationInMin(), 9);
    EXPECT_FLOAT_EQ(figures.GetDESATndexEvts(), 2 * 60 / 9.F);
    EXPECT_EQ(figures.GetDESATIndexString(true), "13.3 evts/h (2) ");
    EXPECT_EQ(figures.GetIDOstring(), "ODI (3%)");

    recording.add(ChannelSpec::GetNSDCH_Name(), 25, drawn(25 * 600, {{25 * 250, 25 * 425, 1}}));
    recording.ParseIn01();
    figures.ComputeAll();
    EXPECT_EQ(figures.GetAnalysisDuration().GetTotalSeconds(), 510 - 180)
        << "the mask was off for three minutes";

    recording.SaveZI(-1, 29, 440);
    figures.ComputeAll();
    figures.ApplyAnalyzeParameters(AnalyzeParameters());
    EXPECT_EQ(figures.GetAnalysisDurationInMin(), 6) << "a second begins a minute";
    EXPECT_EQ(figures.GetDESATIndexString(false), "20.0 evts/h") << "an SpO2 with the mask off adds no time";
}

TEST(OximetryCalculator, StaysWithItsOwnDataSet)
{
    struct Reported : DrawnRecording {
        using DrawnRecording::m_reportCalculator;
        using DrawnRecording::operator=;
    } recording;
    recording.m_reportCalculator = std::make_shared<Figures>(&recording);
    const Reported copy = recording;
    EXPECT_EQ(copy.reportCalculator(), nullptr);
}
