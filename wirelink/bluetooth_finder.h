#pragma once

#include "wirelink/bluetooth_device.h"

#include <QBluetoothDeviceDiscoveryAgent>
#include <QPointer>

#include <vector>

class DevicePreparation;

/// Looks for the system's devices in range and makes the chosen one ready to connect.
/// Lives on the user-interface thread and reports by signals; nothing here waits.
class CBTFindThread : public QObject
{
    Q_OBJECT

public:
    /// A search lasts `multiplier` times 1.28 s, longer while a device found has not told its name.
    explicit CBTFindThread(int multiplier = 5, QObject *parent = nullptr);
    ~CBTFindThread() override;

    /// Starts a search, `extra` units longer than usual; nothing happens while one runs.
    void FindingBtDevices(int extra = 0);
    bool InProgress() const { return m_searching; }
    /// Those of the last search, in the order in which they were found.
    virtual const std::vector<BluetoothDevice> &devices() const { return m_devices; }

    /// Pairs with the device if need be, where the user confirms the number on both sides, and finds its
    /// channel. Ends with prepared() or preparingFailed(), within two minutes; a new call ends the one before
    /// silently. `hasForgotten`: the device refuses the pairing that there is; it is made anew.
    void prepare(const BluetoothDevice &device, bool hasForgotten = false);
    /// Here as after a failure a pairing under way is called off, and one that was made goes with the attempt
    /// unless the profile keeps it.
    void cancelPreparing();

    /// Whether this computer has a radio that is switched on.
    static bool hasRadio();
    /// Whether a device of this name is one of the system's.
    static bool isKnownName(const QString &name);

signals:
    /// The number of devices, -1 without a radio.
    void searchEnded(int found);
    /// The user has to confirm it.
    void pairingBegun();
    /// The device with its channel.
    void prepared(const BluetoothDevice &device);
    /// The link error: no radio, pairing failed or connecting failed.
    void preparingFailed(int linkError);

private:
    void keep(const QBluetoothDeviceInfo &device);
    void updateNames();
    void endSearchWhenAllAreNamed();
    void endSearch(bool hasRadio);

    const int m_multiplier;
    QBluetoothDeviceDiscoveryAgent *m_search = nullptr; ///< a new one each time: a radio can come and go
    bool m_searching = false;
    std::vector<BluetoothDevice> m_inRange; ///< whatever the present search has found
    std::vector<BluetoothDevice> m_devices;
    QPointer<DevicePreparation> m_preparation;
};
