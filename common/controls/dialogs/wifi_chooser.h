#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "common/controls/dialogs/wifi_scan.h"

class CMyCListCtrl;

/// Shows the wireless networks around. The selected one counts however the dialog is closed.
class DlgWLANDiscover : public CQDVDialog
{
    Q_OBJECT
public:
    explicit DlgWLANDiscover(const std::vector<WifiNetwork> &networks, QWidget *parent = nullptr);

    /// Both empty when none was selected.
    QString GetSelectedNetwork() const { return selectedText(0); }
    QString GetAuthAlgo() const { return selectedText(1); }

private:
    QString selectedText(int column) const;

    CMyCListCtrl *m_list;
};
