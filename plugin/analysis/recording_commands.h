#pragma once

#include "gearbase/analysis/recording/oximetry_base_page.h"

#include <QPointer>

#include <memory>

class CKestoAutoData;
class CSLDataPatient;

/// What the user does with the recordings of a download: the dialogs, and the loading while he waits.
/// It must outlive the page that it makes.
class RecordingCommands
{
public:
    /// Neither may be null. Dialogs open over the window.
    RecordingCommands(std::shared_ptr<CKestoAutoData> data, std::shared_ptr<CSLDataPatient> patient,
                      QWidget *window);

    RecordingAnalysis &recording() const { return *m_recording; }
    std::unique_ptr<CKestoReportChildWnd> makePage();

    /// The chosen recording, unless it is loaded. False after Cancel and after a failure, which the user has
    /// been told: the page then shows what it did before; where that was nothing, he may choose another
    /// night. Throws WindowGone.
    bool load();
    /// Asks which recordings, and loads them. Throws WindowGone.
    void choosePeriods();
    void notesChanged();

private:
    void analyseAutomatically();

    const std::shared_ptr<CKestoAutoData> m_data;
    const std::shared_ptr<RecordingAnalysis> m_recording;
    QWidget *const m_window;
    QPointer<CKestoOxyReport> m_page;
};
