#pragma once

#include "gearbase/main_pane.h"

#include <QString>

#include <memory>

class CKVOMainDoc;
class CPUIDIdentity;

/// What a request to leave the present view came to; Ended: a running connection was ended.
enum class Answer { Refused, Done, Ended };

/// Where the patient manager was; outlives it.
struct PageMemory {
    Page current = Page::Start;
    Page previous = Page::Start;
};

/// The main window as the application's own windows see it. Operations marked (q) run after the caller has
/// returned.
class AppShell : public Shell
{
public:
    /// Until the program ends; whoever calls has stored it in the profile.
    virtual void setPatientRoot(const QString &folder) = 0;
    virtual CKVOMainDoc &document() = 0; ///< patient, data sets, settings and card in hand
    virtual MainPaneView &activeView() = 0;
    virtual PageMemory &pages() = 0;
    virtual void showIdentityBand(bool shown, bool buttons) = 0;
    virtual void showIdentity(const CPUIDIdentity &, std::shared_ptr<CSLDataPatient>) = 0;
    virtual void clearIdentity() = 0;
    virtual void openSelectedDownload() = 0; ///< (q)
    /// (q) Null: tells the user that there is nothing to analyse.
    virtual void analyse(std::shared_ptr<CKestoBaseData> merged) = 0;
    virtual void importMemoryCard() = 0; ///< (q)
    virtual void setLanguage(quint16 id, bool store) = 0;
    virtual void connectionTypeChanged() = 0; ///< another picture on the connection button
    virtual Back goBack() = 0;
    virtual Answer showConfiguration() = 0;
    virtual Answer showPatientManager(Page) = 0;
    virtual Answer showCardUtilities() = 0;
    virtual Answer toggleConnection() = 0;
    virtual void editNotes() = 0;
    virtual void showAbout() = 0;
};
