#include "plugin/device/download/download_data.h"
#include "tests/support/filed_recordings.h"
#include "tests/support/simulation/sample_recordings.h"
#include "tests/support/simulation/sample_therapy.h"
#include "tests/support/small_week.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

namespace
{

/// How many of `these` have no counterpart of their kind among `those`.
int unmatched(const std::vector<Event> &these, const std::vector<Event> &those, bool bySubClass)
{
    return static_cast<int>(std::ranges::count_if(these, [&](const Event &event) {
        return std::ranges::none_of(those, [&](const Event &other) {
            return (!bySubClass || other.subClass == event.subClass) && other.OverLap(event);
        });
    }));
}

std::vector<Event> only(std::vector<Event> events, EventClass eventClass, bool (Event::*origin)() const)
{
    std::erase_if(events,
                  [&](const Event &event) { return event.eventClass != eventClass || !(event.*origin)(); });
    return events;
}

} // namespace

TEST(ScoredNight, AnalysisAndDeviceFindWhatHappenedAndNothingElse)
{
    const TestHome home;
    for (const DeviceType type : {DeviceType::Auto2700, DeviceType::Bilevel2720}) {
        DeviceDescription device = sampleTherapy(type, {2024, 6, 30});
        device.serialNumber = RecorderCard().serialNumber.toLatin1();
        const SampleRecording night = sampleRecording(device, Sensors::Polygraph);
        FiledRecordings filed;
        CKestoAutoData data;
        data.SetDeviceType(type);
        ASSERT_TRUE(filed.file(night.card) && filed.open(data));
        ASSERT_TRUE(data.ProcessHDData({}) && data.DoAutoAnalysis({}));

        for (const EventClass kind : {EventClass::Apnoea, EventClass::Hypopnoea, EventClass::Desaturation}) {
            SCOPED_TRACE(testing::Message()
                         << static_cast<int>(type) << ", class " << static_cast<int>(kind));
            const std::vector<Event> made = only(night.events, kind, &Event::IsManualOrAlgo);
            const std::vector<Event> found = only(data.GetAllEvents(), kind, &Event::IsAlgo);
            EXPECT_GT(made.size(), 15U);
            EXPECT_EQ(unmatched(made, found, true), 0) << "missed, or of the wrong kind";
            EXPECT_EQ(found.size(), made.size());
            if (kind != EventClass::Desaturation) { // a bilevel device calls all of them obstructive
                const std::vector<Event> marked = only(data.GetAllEvents(), kind, &Event::IsDevOrPC);
                EXPECT_EQ(unmatched(made, marked, !isBilevel(type)), 0);
                EXPECT_EQ(marked.size(), made.size());
            }
        }
    }
}

TEST(SampleTherapy, KeepsItsNightsWhileOthersFollow)
{
    const TestHome home;
    const QDate last(2024, 6, 30);
    for (const DeviceType type : {DeviceType::Auto2700, DeviceType::Bilevel2720}) {
        const auto whole = downloadOf(sampleTherapy(type, last.addDays(29), 120, 29));
        for (const int added : {-1, 0, 1}) {
            const auto early = downloadOf(sampleTherapy(type, last.addDays(added), 120, added));
            const auto &sessions = early->sessions().elements();
            EXPECT_EQ(sessions.size() + 29 - added, whole->sessions().elements().size());
            EXPECT_TRUE(std::ranges::equal(
                sessions, whole->sessions().elements() | std::views::take(sessions.size()),
                [](const auto &a, const auto &b) { return *a == *b && a->GetData() == b->GetData(); }));
        }
    }
}
