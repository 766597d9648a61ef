#pragma once

#include "app/patients/pages/patient_page.h"
#include "app/patients/registry/list_order.h"

#include <memory>
#include <span>

class AppShell;
class CNavigationCtrl;
class CSLDataPatient;
class CSLDataPhysician;
class CSearchPanelCtrl;
class CSmartGfxButtonCtrl;
class CSmartList2Ctrl;
class CSmartList2SortCtrl;
class CSmartText;
class PatientMgrView;

/// All patients, or those that a letter, a search or a practitioner leaves. The selected one is the current
/// patient; a double click opens his history.
class ListPage : public PatientPage
{
public:
    ListPage(AppShell &shell, PatientMgrView &manager, QWidget *parent);

    QString title() const override { return text(Txt::ListOfPatients); }

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    QWidget *buildList();
    QWidget *buildLinks();
    QWidget *buildRootChooser();
    void connectList();

    bool choose(const QString &puid);
    void readPatients();
    void readPatientsIfChanged();
    void readWithBox(int (CPUIDFinder::*read)(const Progress &));
    /// An empty title stands for the whole list.
    void show(std::span<const std::size_t> positions, const QString &title);
    void followCurrentPatient(bool isFiltered);
    bool hasCurrentPatientGone() const;
    void applyFilter(const PatientFilter &filter);
    void showAll();
    void sort(PatientColumn column);
    void showLetter(int letter);
    void search(const QString &typed);
    void completeSearch(const QString &typed);
    void searchPractitioner(const CSLDataPhysician &practitioner);
    void printList();
    void startNewPatient();
    void chooseRoot();

    AppShell &m_shell;
    PatientMgrView &m_manager;
    CPUIDFinder m_registry;
    PatientFilter m_filter;
    std::shared_ptr<CSLDataPatient> m_leftOut; ///< was the current one until a search
    CSearchPanelCtrl *m_search;
    CSmartText *m_listTitle;
    CSmartGfxButtonCtrl *m_displayAll;
    CSmartList2Ctrl *m_list;
    CSmartList2SortCtrl *m_letters;
};
