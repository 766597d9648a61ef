#pragma once

#include "common/foundation/therapy/device_type.h"
#include "wirelink/bluetooth_device.h"
#include "wirelink/bluetooth_finder.h"

#include <QTimer>

#include <functional>
#include <future>
#include <memory>

class CWaitingDlg;
class ProtocolRSThread;

/// The connection to a device: opens the link that the profile asks for, looks for the device at its end and
/// keeps the link until it is ended.
class DeviceConnection : public QObject
{
    Q_OBJECT
public:
    enum class State { None, Opening, Searching, InUse };

    /// Its boxes open over that window.
    explicit DeviceConnection(QWidget *window);
    ~DeviceConnection() override;

    State state() const { return m_state; }
    /// Lent to the view that uses the device; null without a connection.
    ProtocolRSThread *worker() const { return m_worker.get(); }

    /// Returns when the link is open or has failed; meanwhile the user can wait or cancel in a box. True:
    /// found(), failed() or cancelled() follows. False: failed() has come.
    bool open();
    void close();
    /// Bluetooth devices are looked for in advance.
    void connectionTypeChanged();

signals:
    /// From now on the connection is in use; it does not end by itself.
    void found(DEVICE_TYPE_HARDWARE type);
    /// The connection has ended. Txt{}: the user wanted it so.
    void failed(Txt message);
    /// The user does not want to wait any longer: to be closed.
    void cancelled();

private:
    void openLink(const std::function<BluetoothDevice()> &choose);
    BluetoothDevice chooseDevice();
    BluetoothDevice prepare(const BluetoothDevice &device, bool hasForgotten = false);
    bool isEnding() const;
    void look();
    void showSearching();

    QWidget *m_window;
    CBTFindThread m_finder;
    std::unique_ptr<ProtocolRSThread> m_worker;
    std::unique_ptr<CWaitingDlg> m_box; ///< of the present attempt
    State m_state = State::None;
    std::future<void> m_ending; ///< of a search that was broken off
    QTimer m_timer;
    int m_looks = 0;
};
