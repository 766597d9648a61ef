#include "plugin/device/download/download_data.h"
#include "tests/support/simulation/memory_image.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

#include <QStringList>

#include <algorithm>
#include <iterator>
#include <span>

// What is shown of a device whose clock was wrong for a while, and of settings that its sessions do not tell.

namespace
{

/// A night of March 2024 as the device's clock had it. Pressures in cmH2O.
struct Night {
    int day;
    int pressure = 6;
    int hour = 22, minute = 0;
    int minutes = 400;
    int year = 2024;
    bool changed = false; ///< the settings were changed in its first minute
    bool damaged = false;
    int accessories = 0;
    int mistaken = 0; ///< set before that pressure, and corrected at once
};

DeviceSettings settingsOf(int pressure, int accessories = 0)
{
    DeviceSettings settings;
    settings.pressure = 10 * pressure;
    settings.flags |= accessories;
    return settings;
}

TherapySession sessionOf(const Night &night)
{
    TherapySession session{{night.year, 3, night.day, night.hour, night.minute, 0},
                           std::vector<TherapyMinute>(static_cast<std::size_t>(night.minutes)),
                           settingsOf(night.pressure, night.accessories)};
    session.minutes.front().settingsChanged = night.changed;
    session.damaged = night.damaged;
    return session;
}

/// What the device holds after all these nights when those before `first` have been overwritten.
CKestoAutoData read(DeviceType type, std::span<const Night> nights, std::size_t first = 0, int setSince = 0,
                    COMPLIANCE_ORIGIN origin = COMPLIANCE_ORIGIN::DirectLink)
{
    DeviceDescription device;
    device.type = type;
    std::vector<DeviceSettings> list(4, settingsOf(0)); // entries that have not been used yet
    for (const Night &night : nights) {
        if (night.mistaken != 0)
            list.push_back(settingsOf(night.mistaken));
        if (list.back().pressure != 10 * night.pressure)
            list.push_back(settingsOf(night.pressure, night.accessories));
    }
    if (setSince != 0)
        list.push_back(settingsOf(setSince));
    device.settings = list.back();
    device.formerSettings.assign(list.end() - 4, list.end() - 1);
    const auto holding = [&](std::span<const Night> stored) {
        device.sessions.clear();
        std::ranges::transform(stored, std::back_inserter(device.sessions), sessionOf);
        return MemoryImage(device);
    };
    MemoryImage memory = holding(nights);
    memory.clear({memory.ring.address, holding(nights.first(first)).writePosition - memory.ring.address});
    const std::size_t end = nights.size();
    CKestoAutoData data;
    data.SetDeviceType(type);
    data.SetTotalSessionsCount(static_cast<unsigned>(end));
    data.SetDateTimeDownload({2024, 4, static_cast<int>(end), 12, 0, 0});
    data.SetHourMeter(CMyOleDateTimeSpan(static_cast<double>(end)));
    data.SetRawData(memory.download(static_cast<int>(origin)));
    data.SortSessionFromDLD();
    return data;
}

CKestoAutoData merged(const CKestoAutoData &first, const CKestoAutoData &second)
{
    CKestoAutoData data;
    data.SetDeviceType(first.GetDeviceType());
    EXPECT_EQ(data.ConcatenateWith(first, 0, 2), 0);
    EXPECT_EQ(data.ConcatenateWith(second, 1, 2), 0);
    return data;
}

QString shown(const CKestoBaseData &data)
{
    QStringList days;
    for (const auto &session : data.sessions().elements())
        days << QString::number(session->GetDateTime().GetDay()) +
                    (session->GetDateTime().GetHour() == 22 ? "" : " (nap)");
    return days.join(' ');
}

/// The pressure in force from the first minute of each session that is shown.
QString inForce(const CKestoAutoData &data)
{
    QStringList pressures;
    for (const auto &session : data.sessions().elements()) {
        const auto *settings = dynamic_cast<const CKestoAutoSettings *>(
            data.GetSettings(session->GetDateTime() + CMyOleDateTimeSpan(0, 0, 1, 0), true));
        if (!settings)
            return "none";
        const int pressure =
            settings->IsBilevel() ? settings->GetPairoConsPressure() : settings->GetConsPressure();
        pressures << QString::number(pressure / 10);
    }
    return pressures.join(' ');
}

} // namespace

TEST(WrongClocks, ShowWhatWasRecordedLastWithTheSettingsItRanWith)
{
    const TestHome home;
    const auto nap = [](int day, int minutes) { return Night{.day = day, .hour = 23, .minutes = minutes}; };
    const Night night{.day = 2, .minutes = 470}, again{.day = 3, .hour = 6, .minutes = 30};
    const auto changed = [](int day, int pressure, int mistaken = 0) {
        return Night{.day = day, .pressure = pressure, .minutes = 100, .changed = true, .mistaken = mistaken};
    };
    const auto fourteenSettings = [&](int mistaken) {
        std::vector<Night> nights;
        for (int i = 0; i < 14; ++i)
            nights.insert(nights.end(), {changed(2 * i + 1, 5 + i, mistaken),
                                         {.day = 2 * i + 2, .pressure = 5 + i, .minutes = 100}});
        return nights;
    };
    const char *const fourteen = "5 5 6 6 7 7 8 8 9 9 10 10 11 11 12 12 13 13 14 14 15 15 16 16 17 17 18 18";
    const char *const theirDays =
        "1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 18 19 20 21 22 23 24 25 26 27 28";
    const struct {
        const char *name;
        std::vector<Night> nights;
        const char *shown;
        int setAside, withoutDate;
        const char *inForce;
        int settings;
        int setSince = 0; ///< pressure set after the last night
    } cases[] = {
        {"lost",
         {{1}, {2}, {40}, {.day = 41, .pressure = 8, .changed = true}, {5, 8}},
         "1 2 5",
         0,
         2,
         "6 6 8",
         2},
        {"always at its first date", {{1}, {1}, {1}, {1}}, "1", 3, 0, "6", 1},
        {"four days ahead, then put right",
         {{5}, {6}, {7}, {8}, {5, 7}, {6, 7}, {7, 7}, {8, 7}, {9, 7}},
         "5 6 7 8 9",
         4,
         0,
         "7 7 7 7 7",
         1},
        {"a day ahead, then put right; the next night begins later and is shorter",
         {{5}, {6}, {.day = 5, .hour = 23, .minutes = 300}, {6}},
         "5 (nap) 6",
         2,
         0,
         "6 6",
         1},
        {"put back by an hour, with a nap behind the night",
         {{1}, {2}, nap(2, 20), {3}},
         "1 2 3",
         1,
         0,
         "6 6 6",
         1},
        {"the same with two naps", {{1}, {2}, nap(2, 20), nap(2, 15)}, "1 2", 2, 0, "6 6", 1},
        {"the same with three naps", {{2}, nap(2, 20), nap(2, 15), nap(2, 10)}, "2", 3, 0, "6", 1},
        {"put back by an hour, with a nap behind a night of two sessions",
         {{1}, night, again, {.day = 3, .hour = 5, .minutes = 15}},
         "1 2 3 (nap)",
         1,
         0,
         "6 6 6",
         1},
        {"the same with a nap in each of them, and one over both",
         {night,
          again,
          {.day = 3, .hour = 5, .minutes = 15},
          {.day = 3, .hour = 6, .minute = 10, .minutes = 10},
          {.day = 3, .hour = 5, .minute = 40, .minutes = 25}},
         "2 3 (nap)",
         3,
         0,
         "6 6",
         1},
        {"the same after sleep on both sides of noon",
         {{.day = 2, .hour = 7, .minutes = 295},
          {.day = 2, .hour = 12, .minutes = 40},
          {.day = 2, .hour = 11, .minute = 45, .minutes = 20}},
         "2 (nap) 2 (nap)",
         1,
         0,
         "6 6",
         1},
        {"a day ahead, then put right; a nap before the next night",
         {{2}, {3}, nap(3, 20), {.day = 4, .hour = 0, .minutes = 500}},
         "2 4 (nap)",
         2,
         0,
         "6 6",
         1},
        {"two years behind while the pressure rose",
         {{1, 8},
          {.day = 2, .pressure = 8, .year = 2022},
          {.day = 3, .pressure = 10, .year = 2022, .changed = true},
          {.day = 4, .pressure = 10, .year = 2022},
          {5, 10},
          {6, 10}},
         "2 3 4 1 5 6",
         0,
         0,
         "8 10 10 8 10 10",
         4},
        {"right, the session with the change is damaged",
         {{1, 14}, {2, 14}, {.day = 3, .pressure = 15, .damaged = true}, {4, 15}},
         "1 2 4",
         0,
         1,
         "14 14 15",
         2},
        {"right, the settings changed since the last night", {{1}, {2}}, "1 2", 0, 0, "6 6", 1, 9},
        {"right, the humidifier missing in the last night",
         {{1},
          {.day = 2, .pressure = 8, .changed = true},
          {.day = 3, .changed = true, .accessories = 1},
          {4}},
         "1 2 3 4",
         0,
         0,
         "6 8 6 6",
         3},
        {"right, set each morning",
         {{1, 8}, changed(2, 9), changed(3, 10), changed(4, 11)},
         "1 2 3 4",
         0,
         0,
         "8 9 10 11",
         4,
         12},
        {"right, corrected in one visit",
         {{1, 10}, {2, 10}, {3, 10}, changed(4, 12), {5, 12}, changed(6, 14, 11), {7, 14}},
         "1 2 3 4 5 6 7",
         0,
         0,
         "10 10 10 12 12 14 14",
         3},
        {"right, changed and put back in one visit",
         {{1, 10}, {2, 10}, changed(3, 10, 12), {4, 10}},
         "1 2 3 4",
         0,
         0,
         "10 10 10 10",
         2},
        {"right, fourteen settings", fourteenSettings(0), theirDays, 0, 0, fourteen, 14},
        {"right, fourteen settings, each corrected", fourteenSettings(4), theirDays, 0, 0, fourteen, 14},
    };
    for (const DeviceType type : {DeviceType::Auto2700, DeviceType::Bilevel2720})
        for (const auto &test : cases) {
            const std::size_t half = test.nights.size() / 2;
            const CKestoAutoData first = read(type, std::span(test.nights).first(half));
            const CKestoAutoData whole = read(type, test.nights, 0, test.setSince);
            const CKestoAutoData second = read(type, test.nights, half, test.setSince);
            std::vector<Night> damaged = test.nights;
            damaged[half - 1].damaged = true;
            const struct {
                const char *name;
                CKestoAutoData data;
            } readings[] = {{"read once", whole},
                            {"read from its card", read(type, test.nights, 0, 0, COMPLIANCE_ORIGIN::SdCard)},
                            {"read twice", merged(first, whole)},
                            {"read twice, the second half alone", merged(first, second)},
                            {"read again without the first half", merged(whole, second)},
                            {"read again with a night damaged since",
                             merged(whole, read(type, damaged, 0, test.setSince))}};
            for (const auto &[how, data] : readings) {
                SCOPED_TRACE(testing::Message() << test.name << ", " << how << ' ' << static_cast<int>(type));
                EXPECT_EQ(shown(data), test.shown);
                EXPECT_EQ(data.sessions().GetRejectedCount(), test.setAside);
                EXPECT_EQ(inForce(data), test.inForce);
                EXPECT_EQ(data.GetSettingsCount(), test.settings);
            }
            EXPECT_EQ(whole.GetNotOKSessionCount(), test.withoutDate) << test.name;
        }
}
