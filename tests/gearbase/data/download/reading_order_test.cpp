#include "gearbase/data/download/reading_order.h"
#include "tests/support/plain_device.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

namespace
{

/// One of a device in March 2024.
struct Reading {
    int hours;     ///< of its hour meter
    int lastNight; ///< 0: it holds none
    int readOn;
    bool card = false;

    std::shared_ptr<CKestoBaseData> data() const
    {
        auto data = std::make_shared<PlainDeviceData>();
        data->SetHourMeter({0, hours, 0, 0});
        data->SetDateTimeDownload({2024, 3, readOn, 12, 0, 0});
        data->SetComplianceOrigin(card ? COMPLIANCE_ORIGIN::SdCard : COMPLIANCE_ORIGIN::DirectLink);
        if (lastNight != 0)
            data->AddSession(
                std::make_unique<PlainSession>(CMyOleDateTime(2024, 3, lastNight, 22, 0, 0), 400));
        return data;
    }
};

} // namespace

TEST(ReadingOrder, OfWhatWasErasedOrServicedMeanwhile)
{
    const TestHome home;
    const struct {
        const char *name;
        std::vector<Reading> filed;
        std::vector<std::size_t> order;
    } cases[] = {
        {"erased and read again, then a card from before",
         {{100, 5, 6}, {100, 0, 7}, {90, 4, 9, true}},
         {2, 0, 1}},
        {"the same, the card written at the last night",
         {{100, 5, 6}, {100, 0, 7}, {100, 5, 9, true}},
         {2, 0, 1}},
        {"erased, its next nights read by card", {{100, 0, 7}, {108, 7, 9, true}}, {0, 1}},
        {"the same, the card first", {{108, 7, 9, true}, {100, 0, 7}}, {1, 0}},
        {"erased by a service, which puts the hour meter back", {{100, 5, 6}, {0, 0, 8}}, {0, 1}},
        {"new, without a night", {{0, 0, 5, true}, {0, 0, 5}, {1, 0, 6}}, {0, 1, 2}},
    };
    for (const auto &[name, filed, expected] : cases) {
        std::vector<std::shared_ptr<CKestoBaseData>> readings;
        for (const Reading &reading : filed)
            readings.push_back(reading.data());
        std::vector<std::size_t> order;
        for (const auto &reading : inReadingOrder(readings))
            order.push_back(
                static_cast<std::size_t>(std::ranges::find(readings, reading) - readings.begin()));
        EXPECT_EQ(order, expected) << name;
    }
}
