#include "wirelink/bluetooth_finder.h"

#include "common/foundation/files/profile_file.h"
#include "wirelink/protocol_error.h"

#include <QBluetoothLocalDevice>
#include <QBluetoothServiceDiscoveryAgent>
#include <QTimer>

#include <algorithm>

using namespace std::chrono_literals;

namespace
{

constexpr int searchUnitMs = 1280;
constexpr auto longestPreparation = 110s; // the user answers on both sides

bool isReady(const QBluetoothLocalDevice &radio)
{
    return radio.isValid() && radio.hostMode() != QBluetoothLocalDevice::HostPoweredOff;
}

} // namespace

/// One attempt to pair with a device and to find its channel. Says nothing any more once it has ended.
class DevicePreparation : public QObject
{
public:
    DevicePreparation(CBTFindThread &finder, const BluetoothDevice &device)
        : QObject(&finder), m_finder(finder), m_device(device), m_address(device.address)
    {
        connect(&m_radio, &QBluetoothLocalDevice::pairingFinished, this,
                [this](const QBluetoothAddress &address, QBluetoothLocalDevice::Pairing pairing) {
                    if (address == m_address)
                        pairingChanged(pairing);
                });
        connect(&m_radio, &QBluetoothLocalDevice::errorOccurred, this,
                [this] { fail(LinkError::PairingFailed); });
        QTimer::singleShot(longestPreparation, this, [this] { fail(LinkError::PairingFailed); });
    }

    void start()
    {
        if (!isReady(m_radio))
            return fail(LinkError::NoRadio);
        m_wasPaired = m_radio.pairingStatus(m_address) != QBluetoothLocalDevice::Unpaired;
        if (m_wasPaired)
            findChannel();
        else
            m_radio.requestPairing(m_address, QBluetoothLocalDevice::Paired);
    }

    void end()
    {
        m_ended = true;
        deleteLater();
    }

private:
    void pairingChanged(QBluetoothLocalDevice::Pairing pairing)
    {
        if (m_ended)
            return;
        if (pairing == QBluetoothLocalDevice::Unpaired)
            m_radio.requestPairing(m_address, QBluetoothLocalDevice::Paired);
        else
            findChannel();
    }

    void findChannel()
    {
        auto *services = new QBluetoothServiceDiscoveryAgent(m_radio.address(), this);
        services->setRemoteAddress(m_address);
        services->setUuidFilter(QBluetoothUuid(QBluetoothUuid::ServiceClassUuid::SerialPort));
        const auto end = [=, this] {
            services->disconnect(this); // an error comes with an end of its own
            const auto found = services->discoveredServices();
            const auto hasChannel = [](const auto &service) { return service.serverChannel() > 0; };
            const auto service = std::ranges::find_if(found, hasChannel);
            channelSearched(service == found.end() ? 0 : service->serverChannel());
        };
        connect(services, &QBluetoothServiceDiscoveryAgent::finished, this, end);
        connect(services, &QBluetoothServiceDiscoveryAgent::errorOccurred, this, end);
        services->start(QBluetoothServiceDiscoveryAgent::FullDiscovery);
    }

    void channelSearched(int channel)
    {
        if (m_ended)
            return;
        if (channel > 0) {
            m_device.channel = static_cast<std::uint8_t>(channel);
            end();
            emit m_finder.prepared(m_device);
        } else if (m_wasPaired) {
            // The device may have forgotten this computer: pair anew, once.
            m_wasPaired = false;
            m_radio.requestPairing(m_address, QBluetoothLocalDevice::Unpaired);
        } else {
            fail(LinkError::ConnectingFailed);
        }
    }

    void fail(int linkError)
    {
        if (m_ended)
            return;
        end();
        emit m_finder.preparingFailed(linkError);
    }

    CBTFindThread &m_finder;
    BluetoothDevice m_device;
    const QBluetoothAddress m_address;
    QBluetoothLocalDevice m_radio;
    bool m_wasPaired = false;
    bool m_ended = false;
};

CBTFindThread::CBTFindThread(int multiplier, QObject *parent) : QObject(parent), m_multiplier(multiplier) {}

CBTFindThread::~CBTFindThread() = default;

void CBTFindThread::FindingBtDevices(int extra)
{
    if (m_searching)
        return;
    m_searching = true;
    m_devices.clear();
    if (!hasRadio()) {
        QTimer::singleShot(0, this, [this] { endSearch(-1); });
        return;
    }
    m_search = new QBluetoothDeviceDiscoveryAgent(this);
    const auto end = [this] { endSearch(static_cast<int>(m_devices.size())); };
    connect(m_search, &QBluetoothDeviceDiscoveryAgent::deviceDiscovered, this, &CBTFindThread::keep);
    connect(m_search, &QBluetoothDeviceDiscoveryAgent::finished, this, end);
    connect(m_search, &QBluetoothDeviceDiscoveryAgent::canceled, this, end);
    connect(m_search, &QBluetoothDeviceDiscoveryAgent::errorOccurred, this, [this] { endSearch(-1); });
    m_search->setLowEnergyDiscoveryTimeout((m_multiplier + extra) * searchUnitMs); // holds for all kinds
    m_search->start(QBluetoothDeviceDiscoveryAgent::ClassicMethod);
}

void CBTFindThread::keep(const QBluetoothDeviceInfo &info)
{
    const BluetoothDevice device{info.address().toUInt64(), info.name().trimmed()};
    if (isKnownName(device.name) &&
        std::ranges::find(m_devices, device.address, &BluetoothDevice::address) == m_devices.end())
        m_devices.push_back(device);
}

void CBTFindThread::endSearch(int found)
{
    if (!m_searching)
        return;
    m_searching = false;
    if (m_search) {
        m_search->deleteLater();
        m_search = nullptr;
    }
    emit searchEnded(found);
}

void CBTFindThread::prepare(const BluetoothDevice &device)
{
    cancelPreparing();
    m_preparation = new DevicePreparation(*this, device);
    m_preparation->start();
}

void CBTFindThread::cancelPreparing()
{
    if (m_preparation)
        m_preparation->end();
}

bool CBTFindThread::hasRadio()
{
    return isReady(QBluetoothLocalDevice());
}

bool CBTFindThread::isKnownName(const QString &name)
{
    const QString beginning = appProfile().text("CONNECTION", "DeviceName", "corvane");
    return name.startsWith(beginning, Qt::CaseInsensitive);
}

void CBTFindThread::removePairing(std::uint64_t address)
{
    QBluetoothLocalDevice radio;
    if (isReady(radio))
        radio.requestPairing(QBluetoothAddress(address), QBluetoothLocalDevice::Unpaired);
}
