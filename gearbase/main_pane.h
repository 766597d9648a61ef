#pragma once

#include <QString>
#include <QtGlobal>

#include <functional>
#include <memory>
#include <optional>

class CDeviceSDcard;
class CKestoBaseData;
class CKestoBaseSettings;
class CPPCSettings;
class CSLDataPatient;
class ProtocolRSThread;
class QWidget;

// How the views of the main pane and the main window talk to each other: known to application and plug-in.

enum class Page {
    Start = 0,
    PatientList = 1,
    NewPatient = 2,
    EditPatient = 5,
    DeletedPatients = 6,
    History = 21,
    CardUtilities = 31,
    CardProgramming = 35,
    ImportFiles = 38,
    ExportFiles = 39,
    Configuration = 49,
    Language = 52
};
/// What a busy view may hold back.
enum class Request { None, Configuration, PatientManager, ConnectDevice, CardUtilities };
enum class Back { Stayed, Stepped, AtStart, DevicePanel, Analysis };
enum class CardReading { ComplianceOnly, ComplianceAndCurves };
enum class ExpertKey { Maintenance, HiddenOptions, ExpertSettings };
enum class ReportCommand {
    Synthesis,
    Pressure,
    Waveforms,
    Flow,
    Oximetry,
    GlobalInfo,
    Print,
    Upload,
    PatientCard,
    Period,
    AddScreenCopy,
    ViewScreenCopies,
    PrintScreen,
    ReportSettings,
    PrintHdReport
};

/// A finished reading on its way into the patient's record.
struct Download {
    std::shared_ptr<CKestoBaseData> data;
    /// Asks if so configured, then erases; run once, and only when the data are on disk.
    std::function<void()> eraseSource;
};

/// Every view of the main pane.
class MainPaneView
{
public:
    virtual ~MainPaneView() = default;
    virtual QWidget *pane() = 0; ///< the view itself
    /// Lent; nullptr takes it back.
    virtual void setLinkWorker(ProtocolRSThread *) {}
    virtual void setSettings(std::shared_ptr<CKestoBaseSettings>) {}
    virtual void setMemoryCard(std::shared_ptr<CDeviceSDcard>) {}
    virtual void firstShown() {}
    /// True: busy; the request returns through cardReadingEnded().
    virtual bool holdBack(Request) { return false; }
    /// Asks the user if need be; before the connection to a device ends at his wish, too.
    virtual bool mayCloseWindow() { return true; }
    /// The last call before deletion.
    virtual void aboutToBeReplaced() {}
    /// False: the current page refuses to be left.
    virtual bool showPage(Page) { return true; }
    virtual Back goBack() { return Back::Stepped; }
    virtual void showData(std::shared_ptr<CKestoBaseData>, std::shared_ptr<CSLDataPatient>) {}
    virtual void openDataFile() {}
    virtual void readMemoryCard(CardReading) {}
    virtual void notesChanged() {}
    virtual void languageChanged(quint16) {}
    virtual void editPatient() {}
    virtual void deletePatient() {}
    virtual void runReport(ReportCommand) {}
    virtual void runExpertKey(ExpertKey) {}
};

/// The main window as the plug-in's views see it. Operations marked (q) run after the caller has returned.
/// A view never calls the shell from its destructor.
class Shell
{
public:
    virtual ~Shell() = default;
    virtual void fileDownload(Download) = 0; ///< (q)
    /// (q) Also after a failed link: nothing connects again by itself.
    virtual void endDeviceSession() = 0;
    /// True: showData() has been called.
    virtual bool loadSelectedDownload(std::shared_ptr<CKestoBaseData> empty) = 0;
    /// Of the latest reading of the patient's present device; false, with the target unchanged, without any.
    virtual bool loadPresentSettings(CPPCSettings &target) = 0;
    /// Everything that was read of that device for the patient. Null when the user stopped, or has been told
    /// why a part may be missing.
    virtual std::shared_ptr<CKestoBaseData> joinReadings(const CKestoBaseData &ofDevice) = 0;
    virtual void cardReadingEnded(Request heldBack) = 0; ///< (q)
    virtual void editCardSettings() = 0;                 ///< (q)
    virtual void settingsEditorClosed() = 0;             ///< (q)
    virtual void showReports(std::optional<ReportCommand> open) = 0;
    virtual void hideReports() = 0;
    virtual void showReportTools(ReportCommand) = 0;
    virtual void restoreReportSelection() = 0;
    virtual void setOximetryReports(bool available) = 0;
    virtual quint16 language() const = 0;
    virtual QString patientRoot() const = 0;
};

/// The plug-in's view entries answer 0 and hand one of these out: extern "C" int InitDll(CreateView *).
using CreateView = MainPaneView *(*)(Shell &, QWidget *parent);
