#pragma once

#include "app/patients/pages/patient_page.h"
#include "common/foundation/therapy/device_type.h"
#include "gearbase/main_pane.h"

#include <QPointer>
#include <QWidget>

#include <cstdint>

class AppShell;
class CKVOMainDoc;
class CPUIDIdentity;
class CSLDataPatient;
class QLabel;
class QScrollArea;
enum class SDCARD_CARD_TYPE : std::int32_t;

/// The patient manager, the program's first view: one page at a time below a band with its title.
///
/// A page is a PatientPage, made with (AppShell &, PatientMgrView &, QWidget *parent), and has one line in
/// the table of pages in the source. A class that serves several pages finds its own in
/// AppShell::pages().current. Its constructor says whether the identity band is shown
/// (AppShell::showIdentityBand) and builds everything with layouts; the page scrolls when the window is
/// smaller than its layout's minimum. Its focus proxy gets the focus. It may ask for another page at any
/// time: it lives on until its own event has ended. For long work on the user-interface thread there is
/// ProgressBox.
class PatientMgrView : public QWidget, public MainPaneView
{
    Q_OBJECT
public:
    explicit PatientMgrView(AppShell &shell, QWidget *parent = nullptr);

    QWidget *pane() override { return this; }
    void firstShown() override;
    bool mayCloseWindow() override { return mayLeavePage(); }
    void aboutToBeReplaced() override;
    bool showPage(Page page) override;
    Back goBack() override;
    void notesChanged() override;
    void languageChanged(quint16 language) override;
    void editPatient() override;
    void deletePatient() override;

    // For the pages.

    /// Without a question to the present page.
    void goToPage(Page page);
    /// Makes him the current patient and shows him in the identity band.
    void selectPatient(const QString &puid);
    /// Shows the document's current patient in the identity band, or that there is none.
    void UpdateIdentityPanel();
    /// Whether an entry of the list is this patient's. He is looked for only when his entries differ, as
    /// after a correction or when his identifier has passed to another.
    static bool isListed(const CSLDataPatient &patient, const CPUIDIdentity &listed);
    /// No current patient any more, and nothing that was prepared for him.
    void ClearCurrentPatient();
    /// Right of the title in the band, for as long as the page is shown.
    void setBandTool(QWidget *tool);
    /// Lets the user choose a folder of patients; empty when he did not.
    QString ChoosePatientRoot(const QString &start);
    /// Prepares the document for a memory card of that kind. False, and the user is told, for a type of
    /// device that has none.
    bool PrepareCardObjects(DeviceType type, SDCARD_CARD_TYPE card);

private:
    bool mayLeavePage();
    void showWidget(PatientPage *page);
    void leavePage();
    void warnOfFullDisk();

    AppShell &m_shell;
    QWidget *m_band;
    QLabel *m_title;
    QPointer<QWidget> m_bandTool;
    QScrollArea *m_area;
    QPointer<PatientPage> m_page;
};
