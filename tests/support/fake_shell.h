#pragma once

#include "app/patients/app_shell.h"
#include "app/patients/filing/patient_document.h"
#include "app/patients/registry/patient_registry.h"

#include <QStringList>

#include <memory>
#include <stdexcept>

/// A main window without a window: a document of its own, and a record of what the views have asked for.
/// For tests of the rooms of the application.
class FakeShell : public AppShell
{
public:
    explicit FakeShell(QString patientRoot) : root(std::move(patientRoot)) {}

    QString root;
    CKVOMainDoc mainDocument{[this] { return root; }};
    MainPaneView *view = nullptr; ///< set by the test
    PageMemory pageMemory;
    quint16 languageId = 2057;

    bool bandShown = false, bandButtons = false;
    CPUIDIdentity identity; ///< shown in the identity band
    std::shared_ptr<CSLDataPatient> identityRecord;
    std::shared_ptr<CKestoBaseData> analysed;
    QStringList asked; ///< the names of all other requests, in order

    QString patientRoot() const override { return root; }
    void setPatientRoot(const QString &folder) override { root = folder; }
    CKVOMainDoc &document() override { return mainDocument; }
    MainPaneView &activeView() override
    {
        return view ? *view : throw std::logic_error("The test has set no view");
    }
    PageMemory &pages() override { return pageMemory; }
    void showIdentityBand(bool shown, bool buttons) override
    {
        bandShown = shown;
        bandButtons = buttons;
    }
    void showIdentity(const CPUIDIdentity &shown, std::shared_ptr<CSLDataPatient> record) override
    {
        identity = shown;
        identityRecord = std::move(record);
    }
    void clearIdentity() override { showIdentity({}, nullptr); }
    void analyse(std::shared_ptr<CKestoBaseData> merged) override
    {
        asked += "analyse";
        analysed = std::move(merged);
    }
    void setLanguage(quint16 id, bool) override
    {
        asked += "setLanguage";
        languageId = id;
    }
    quint16 language() const override { return languageId; }

    void openSelectedDownload() override { asked += "openSelectedDownload"; }
    void importMemoryCard() override { asked += "importMemoryCard"; }
    void connectionTypeChanged() override { asked += "connectionTypeChanged"; }
    Back goBack() override { return activeView().goBack(); }
    Answer showConfiguration() override { return showPatientManager(Page::Configuration); }
    Answer showPatientManager(Page page) override
    {
        return activeView().showPage(page) ? Answer::Done : Answer::Refused;
    }
    Answer showCardUtilities() override { return showPatientManager(Page::CardUtilities); }
    Answer toggleConnection() override
    {
        asked += "toggleConnection";
        return Answer::Done;
    }
    void editNotes() override { asked += "editNotes"; }
    void showAbout() override { asked += "showAbout"; }

    void fileDownload(Download) override { asked += "fileDownload"; }
    void endDeviceSession() override { asked += "endDeviceSession"; }
    bool loadSelectedDownload(std::shared_ptr<CKestoBaseData>) override
    {
        asked += "loadSelectedDownload";
        return false;
    }
    bool loadPresentSettings(CPPCSettings &) override { return false; }
    std::shared_ptr<CKestoBaseData> joinReadings(const CKestoBaseData &) override { return nullptr; }
    void cardReadingEnded(Request) override { asked += "cardReadingEnded"; }
    void editCardSettings() override { asked += "editCardSettings"; }
    void settingsEditorClosed() override { asked += "settingsEditorClosed"; }
    void showReports(std::optional<ReportCommand>) override { asked += "showReports"; }
    void hideReports() override { asked += "hideReports"; }
    void showReportTools(ReportCommand) override { asked += "showReportTools"; }
    void restoreReportSelection() override { asked += "restoreReportSelection"; }
    void setOximetryReports(bool) override { asked += "setOximetryReports"; }
};
