#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "common/controls/dialogs/mask_list.h"

class QLineEdit;
class CMyCListCtrl;
class QTreeWidgetItem;

/// Lets the user find the patient's mask and answers its leak.
class CDlgMask : public CQDVDialog
{
    Q_OBJECT
public:
    explicit CDlgMask(QWidget *parent = nullptr);

    /// l/min; 0 until a mask has been chosen.
    int GetLeak() const { return m_leak; }

protected:
    bool takeBack() override;

private:
    void fill();
    void enableOk();
    /// The selected mask, or the only one that is left by the filter.
    const QTreeWidgetItem *chosen() const;

    MaskList m_masks;
    QLineEdit *m_filter;
    CMyCListCtrl *m_list;
    int m_leak = 0;
};
