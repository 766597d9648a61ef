#include "tests/support/small_week.h"

#include "tests/support/simulation/memory_image.h"

namespace
{

using Minutes = std::vector<TherapyMinute>;

Minutes steady(std::size_t count, int pressure, int leak, int breaths, int spontaneous, int volume)
{
    return Minutes(count, {.pressure = pressure,
                           .leak = leak,
                           .breaths = breaths,
                           .spontaneous = spontaneous,
                           .volume = volume});
}

/// One event in each of the first minutes.
void addEvents(Minutes &minutes, int TherapyMinute::*kind, std::size_t count, int seconds = 0)
{
    const bool apnoea = kind == &TherapyMinute::obstructiveApnoeas || kind == &TherapyMinute::centralApnoeas;
    for (std::size_t i = 0; i < count; ++i) {
        ++(minutes.at(i).*kind);
        (apnoea ? minutes[i].apnoeaSeconds : minutes[i].hypopnoeaSeconds) += seconds;
    }
}

Minutes firstNight()
{
    Minutes night = steady(20, 40, 10, 12, 50, 40), asleep = steady(270, 80, 30, 15, 80, 50);
    for (TherapyMinute &minute : night)
        minute.inRamp = true;
    addEvents(night, &TherapyMinute::obstructiveApnoeas, 3, 10);
    addEvents(asleep, &TherapyMinute::obstructiveApnoeas, 11, 20);
    addEvents(asleep, &TherapyMinute::obstructiveHypopnoeas, 7, 10);
    addEvents(asleep, &TherapyMinute::centralApnoeas, 5, 12);
    addEvents(asleep, &TherapyMinute::centralHypopnoeas, 2, 25);
    addEvents(asleep, &TherapyMinute::snores, 31);
    addEvents(asleep, &TherapyMinute::runs, 17);
    night.insert(night.end(), asleep.begin(), asleep.end());
    night.insert(night.end(), 10, {.maskOn = false});
    return night;
}

CMyOleDateTimeSpan spanOf(int minutes)
{
    return {0, 0, minutes, 0};
}

} // namespace

std::shared_ptr<CKestoAutoData> downloadOf(const DeviceDescription &device)
{
    auto data = std::make_shared<CKestoAutoData>();
    data->SetDeviceType(device.type);
    data->SetSerialNumber(QString::fromLatin1(device.serialNumber));
    data->SetSoftwareVersion(QString::fromLatin1(device.softwareVersion));
    data->SetTotalSessionsCount(
        static_cast<unsigned>(device.countedSessions.value_or(static_cast<int>(device.sessions.size()))));
    data->SetRawData(MemoryImage(device).download());
    data->SortSessionFromDLD();

    CMyOleDateTimeSpan usage;
    for (const auto &session : data->sessions().elements()) {
        usage += session->GetUsageDuration();
        data->SetDateTimeDownload(session->GetNCDate() + CMyOleDateTimeSpan(1, 10, 15, 0));
    }
    data->currentSettings().SetDate(data->GetDownloadDateTime());
    data->SetComplianceDuration(device.complianceMinutes ? spanOf(*device.complianceMinutes) : usage);
    const Moment &first = device.firstUse;
    data->SetDateTime1stCompliance(
        {first.year, first.month, first.day, first.hour, first.minute, first.second});
    data->SetHourMeterAt1stCompliance(spanOf(device.meterAtFirstUse));
    data->SetHourMeter(spanOf(device.hourMeter));
    return data;
}

DeviceDescription smallWeek(DeviceType type)
{
    Minutes leaking = steady(60, 100, 150, 20, 90, 60), afterMidnight = steady(40, 120, 50, 18, 100, 45);
    Minutes nap = steady(30, 60, 20, 14, 60, 55), lastNight = steady(300, 90, 40, 16, 70, 52);
    addEvents(leaking, &TherapyMinute::obstructiveHypopnoeas, 19, 10);
    addEvents(afterMidnight, &TherapyMinute::centralApnoeas, 4, 12);
    addEvents(lastNight, &TherapyMinute::obstructiveApnoeas, 6, 20);
    addEvents(lastNight, &TherapyMinute::centralHypopnoeas, 12, 25);
    afterMidnight.front().settingsChanged = nap.front().settingsChanged = true;

    DeviceDescription device;
    device.type = type;
    device.formerSettings = {{.pressure = 70}, {.pressure = 85}};
    device.settings.pressure = 95;
    device.sessions = {{{2022, 6, 1, 22, 0, 0}, firstNight(), device.formerSettings[0]},
                       {{2022, 6, 2, 23, 0, 0}, leaking, device.formerSettings[0]},
                       {{2022, 6, 3, 1, 0, 0}, afterMidnight, device.formerSettings[1]},
                       {{2022, 6, 7, 14, 0, 0}, nap},
                       {{2022, 6, 7, 22, 30, 0}, lastNight}};
    device.firstUse = {2022, 5, 29, 10, 0, 0};
    device.meterAtFirstUse = 90;
    device.hourMeter = 1590;
    device.complianceMinutes = 1000;
    device.countedSessions = 8;
    return device;
}
