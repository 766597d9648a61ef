#pragma once

#include "common/foundation/patient/physician.h"

#include <QWidget>

class CBlueEdit;

/// The search box of the patient list. It does not search itself: it tells its owner.
class CSearchPanelCtrl : public QWidget
{
    Q_OBJECT
public:
    explicit CSearchPanelCtrl(QWidget *parent = nullptr);

    void clear();

signals:
    /// While the user types.
    void searchTyped(const QString &text);
    /// Return or the button: the search is complete.
    void searchRequested(const QString &text);
    void practitionerChosen(const CSLDataPhysician &practitioner);
    /// Down in the field: on to what has been found.
    void listWanted();

private:
    void handleKey(int key);
    void choosePractitioner();

    CBlueEdit *m_field;
};
