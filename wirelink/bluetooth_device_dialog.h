#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "wirelink/bluetooth_device.h"

#include <optional>

class CBTFindThread;
class CMyCListCtrl;
class QLabel;
class QPushButton;

/// Lets the user choose one of the Bluetooth devices in range, or search again.
class CDevConList : public CQDVDialog
{
    Q_OBJECT
public:
    /// The finder must outlive the dialog. A search under way fills the list when it ends.
    explicit CDevConList(CBTFindThread &finder, QWidget *parent = nullptr);

    /// Nothing when the user chose none.
    std::optional<BluetoothDevice> getSelectedDev() const;

private:
    QWidget *statusPanel();
    void search();
    void showSearching();
    void showDevices(int found);

    CBTFindThread &m_finder;
    CMyCListCtrl *m_list;
    QLabel *m_status;
    QPushButton *m_search;
    std::uint64_t m_chosenBefore = 0; ///< the address of the device that the user has chosen of several
};
