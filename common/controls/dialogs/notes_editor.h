#pragma once

#include "common/controls/dialogs/dialog_base.h"

#include <vector>

class QPlainTextEdit;
class QTabWidget;

/// The notes about a patient, one tab for each kind.
class CDlgComments : public CQDVDialog
{
    Q_OBJECT
public:
    struct Notes {
        QString free, technical;
        QString oximetry; ///< HD notes, conclusion and analyst's notes, joined by "$*$"

        bool operator==(const Notes &) const = default;
    };

    /// The tab of technical notes is there only when there are some.
    CDlgComments(const Notes &notes, bool showHdNotes, QWidget *parent = nullptr, bool areStored = true);

    /// With the line ends of stored notes. What nobody changed is given back as it was.
    Notes GetNotes() const;

    /// Asks before it gives up what is not stored.
    void reject() override;

private:
    QPlainTextEdit *addPage(const QString &title, const QString &name, const QString &text);
    QPlainTextEdit *newEdit(const QString &name, const QString &text);
    void addPolygraphyPage(const QString &conclusion, const QString &analyst);
    void insertDate();

    Notes m_notes;
    const bool m_areStored;
    QTabWidget *m_pages;
    QPlainTextEdit *m_free, *m_technical, *m_hd, *m_conclusion, *m_analyst;
};
