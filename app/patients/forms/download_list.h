#pragma once

#include "app/patients/forms/titled_panel.h"

class CKVOMainDoc;
class CSLDataObservance;
class CSmartList2Ctrl;
class CSmartList2Row;

/// The downloads of the current patient, one a row: where each came from and what it holds.
class CNewTreatmentHistoryForm : public TitledPanel
{
    Q_OBJECT
public:
    explicit CNewTreatmentHistoryForm(QWidget *parent = nullptr);

    /// Replaces the rows by the downloads that the document has read last, and selects its download.
    void FillHistoryList(const CKVOMainDoc &document);

signals:
    /// A row was double-clicked: the label of its download.
    void downloadActivated(const QString &label);
    void reloadRequested();

private:
    CSmartList2Ctrl *m_list;
};
