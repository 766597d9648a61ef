#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "gearbase/data/download/after_download.h"

/// What the program offers and erases after a download.
struct GeneralValues {
    bool proposesPrinting = false; ///< of changed device settings
    AfterDownload deviceSessions = AfterDownload::Keep;
    bool asksToEraseCard = true; ///< otherwise the card keeps its data

    bool operator==(const GeneralValues &) const = default;
};

/// Edits the general options. Read the values when it was accepted.
class CSetGeneralValuesPSh : public CQDVPropSheet
{
    Q_OBJECT
public:
    explicit CSetGeneralValuesPSh(const GeneralValues &values, QWidget *parent = nullptr);

    const GeneralValues &values() const { return m_values; }

private:
    GeneralValues m_values;
};

/// The first page of that sheet as a dialog of its own: the choice for cards stays as it is.
class CSetGeneralValuesDlg : public CQDVDialog
{
    Q_OBJECT
public:
    explicit CSetGeneralValuesDlg(const GeneralValues &values, QWidget *parent = nullptr);

    const GeneralValues &values() const { return m_values; }

protected:
    bool takeBack() override { return m_page->takeBack(); }

private:
    GeneralValues m_values;
    CQDVPropPage *m_page;
};
