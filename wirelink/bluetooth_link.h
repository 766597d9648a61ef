#pragma once

#include "wirelink/bluetooth_device.h"
#include "wirelink/serial_link.h"

#include <chrono>
#include <functional>

/// The connection to a paired device. With the link goes the pairing, unless the device is a favourite.
class CBTLink : public CSerialLink
{
public:
    using RemovePairing = std::function<void(std::uint64_t address)>;

    CBTLink(const BluetoothDevice &device, RemovePairing removePairing);
    ~CBTLink() override;

    /// Tries for a minute. "Pairing failed": a device that was paired before refuses the pairing.
    void Open() override;
    /// Always 1: there is no speed to find.
    std::uint32_t DetectSpeed() override { return 1; }
    /// Both connect again, once, when the connection was lost or a failure has closed it.
    void Write(QByteArrayView bytes) override;
    void SendFrame(QByteArrayView command, int ms) override;
    bool SetParameter(const QString &name, const QString &value) override;
    bool GetParameter(const QString &name, QString &value) override;

protected:
    using Time = std::chrono::steady_clock::time_point;
    /// A connected socket that does not block, or -1 with errno set.
    virtual int connectOnce(Time deadline);
    virtual Time now() const { return std::chrono::steady_clock::now(); }

private:
    void transferFailed() override { Close(); }
    void reconnectIfLost();
    void dropOldAnswers();

    const BluetoothDevice m_device;
    const RemovePairing m_removePairing;
    QString m_favourites; ///< the address texts of the devices that stay paired
};
