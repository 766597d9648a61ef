#pragma once

#include "common/foundation/patient/device_data_bases.h"
#include "gearbase/main_pane.h"

#include <vector>

/// A main window that only keeps what the views ask of it.
class RecordingShell : public Shell
{
public:
    std::vector<Download> downloads;
    QString root;
    int sessionsEnded = 0;
    std::vector<Request> readingsEnded;
    /// Answers loadSelectedDownload().
    std::function<bool(std::shared_ptr<CKestoBaseData>)> load;
    std::shared_ptr<CPPCSettings> presentSettings;
    std::shared_ptr<CKestoBaseData> allReadings;

    void fileDownload(Download download) override { downloads.push_back(std::move(download)); }
    void endDeviceSession() override { ++sessionsEnded; }
    bool loadSelectedDownload(std::shared_ptr<CKestoBaseData> empty) override { return load && load(empty); }
    bool loadPresentSettings(CPPCSettings &target) override
    {
        return presentSettings && (target.Assign(*presentSettings), true);
    }
    std::shared_ptr<CKestoBaseData> joinReadings(const CKestoBaseData &) override { return allReadings; }
    void cardReadingEnded(Request heldBack) override { readingsEnded.push_back(heldBack); }
    void editCardSettings() override {}
    void settingsEditorClosed() override {}
    void showReports(std::optional<ReportCommand>) override {}
    void hideReports() override {}
    void showReportTools(ReportCommand) override {}
    void restoreReportSelection() override {}
    void setOximetryReports(bool) override {}
    quint16 language() const override { return 2057; }
    QString patientRoot() const override { return root; }
};
