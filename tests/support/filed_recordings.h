#pragma once

#include "common/foundation/patient/oximetry_index.h"
#include "common/foundation/patient/patient_analysis.h"
#include "gearbase/data/card/recorder_set.h"
#include "gearbase/data/download/device_data.h"
#include "gearbase/data/recording/channel_set.h"
#include "tests/support/simulation/recorder_card.h"

#include <QTemporaryDir>

/// A patient's folder into which recordings have been filed from a memory card.
struct FiledRecordings {
    QTemporaryDir folder;
    const QString patient = folder.filePath("P1_KV");
    CSLDataOxyIndex index;
    std::vector<CSLDataPatientAnalysisPeriod> periods;

    bool file(const RecorderCard &recorded)
    {
        const QString card = folder.filePath("card"), archive = folder.filePath("archive");
        recorded.write(card);
        periods.push_back({recorded.date(), recorded.time(), true});
        COxySet set(recorded.serialNumber, recorded.date(), recorded.time(), recorded.folder);
        return set.CopySet(card, archive, {}) && set.CheckChanFiles(archive, {}) &&
               set.Move(archive, patient + "/P1_SDCard Data/" + recorded.serialNumber) &&
               set.AddToIndex(index);
    }
    /// Loads the channels of the selected periods.
    bool open(CKestoBaseData &recording) const
    {
        *recording.CreateOxyIndex() = index;
        recording.SetSourcePath(patient);
        recording.SetSerialNumber(RecorderCard().serialNumber);
        return recording.GetChannelMgr().CreateChannels(recording.GetSerialNumber(), index, patient, "P1",
                                                        periods, {}, {});
    }
};
