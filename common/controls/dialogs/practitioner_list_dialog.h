#pragma once

#include "common/controls/dialogs/dialog_base.h"

class CSmartList2Ctrl;

/// Lets the user choose one of the practitioners kept as files in the folder "PRT", or delete one.
/// The owner adds them; the dialog never reads the files.
class CPractitionerListDlg : public CQDVDialog
{
    Q_OBJECT
public:
    /// The folder that holds "PRT".
    explicit CPractitionerListDlg(const QString &folder, QWidget *parent = nullptr);

    void AddPractitioner(const QString &identifier, const QString &name, const QString &speciality,
                         const QString &address);
    /// Empty without a choice. After a failed deletion also the one that is still there.
    const QString &GetSelectedPractitioner() const { return m_selected; }

protected:
    bool takeBack() override;

private:
    void deleteSelected();
    bool confirmDeletion();

    QString m_folder;
    CSmartList2Ctrl *m_list;
    QString m_selected;
};
