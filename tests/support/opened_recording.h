#pragma once

#include "plugin/reports/recording/oximetry_page.h"
#include "tests/support/recorded_patient.h"
#include "tests/support/simulation/sample_recordings.h"
#include "tests/support/simulation/sample_therapy.h"

/// So many minutes of a sample patient's first night, which is rich in events.
inline RecorderCard roughNight(DeviceType type, Sensors sensors, std::size_t minutes)
{
    DeviceDescription device = sampleTherapy(type, {2024, 3, 12}, 8);
    device.serialNumber = RecorderCard().serialNumber.toLatin1();
    TherapySession session = device.sessions.front();
    const std::vector<TherapyMinute> slept = session.minutes;
    while (session.minutes.size() < minutes)
        session.minutes.insert(session.minutes.end(), slept.begin() + 30, slept.end());
    session.minutes.resize(minutes);
    return sampleRecording(device, session, sensors).card;
}

/// A patient on disk, and the page of his latest recording.
struct OpenedRecording : RecordedPatient {
    OpenedRecording(DeviceType type, const std::vector<RecorderCard> &nights) : RecordedPatient(type, nights)
    {
        reopen();
    }

    /// As after a new start of the program.
    void reopen()
    {
        page.reset();
        restart();
        if (analysis->load())
            throw std::runtime_error("the recording could not be loaded");
        page = std::make_unique<CKestoAutoOxyReport>(*analysis);
        page->resize(1340, 700);
        page->UpdateReport();
    }

    std::unique_ptr<CKestoAutoOxyReport> page;
};
