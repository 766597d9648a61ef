#pragma once

#include "common/foundation/patient/patient_record.h"
#include "gearbase/analysis/recording/recording_analysis.h"
#include "plugin/device/download/download_data.h"
#include "plugin/reports/recording/recording_calculator.h"
#include "tests/support/drawn_recording.h"
#include "tests/support/filed_recordings.h"

/// A patient on disk with the recordings of some nights, and one opening of them.
struct RecordedPatient {
    /// Lets a test put events and breaths in.
    struct Data : CKestoAutoData {
        using CKestoAutoData::addEvents;
        using CKestoAutoData::m_events;
        using CKestoAutoData::m_flowCycles;
        using CKestoAutoData::operator=;
        using CKestoAutoData::setDetection;
    };

    RecordedPatient(DeviceType type, const std::vector<RecorderCard> &nights) : type(type)
    {
        CKestoAutoOxyReportSrcCalculator::install();
        if (CSLDataPatient("P1", filed.folder.path()).Save(false) != 0 ||
            !std::ranges::all_of(nights, [&](const RecorderCard &night) { return filed.file(night); }))
            throw std::runtime_error("the patient could not be made");
        restart();
    }

    /// As after a new start of the program: nothing is loaded.
    void restart()
    {
        patient = std::make_shared<CSLDataPatient>("P1", filed.folder.path());
        patient->Load();
        data = std::make_shared<Data>();
        data->SetDeviceType(type);
        data->SetSerialNumber(RecorderCard().serialNumber);
        data->SetSourcePath(filed.patient);
        *data->CreateOxyIndex() = filed.index;
        analysis = std::make_shared<RecordingAnalysis>(data, patient);
    }
    const CKestoAutoOxyReportSrcCalculator &figures() const
    {
        return dynamic_cast<const CKestoAutoOxyReportSrcCalculator &>(analysis->figures());
    }

    const DeviceType type;
    FiledRecordings filed;
    std::shared_ptr<CSLDataPatient> patient;
    std::shared_ptr<Data> data;
    std::shared_ptr<RecordingAnalysis> analysis;
};
