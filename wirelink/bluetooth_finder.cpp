#include "wirelink/bluetooth_finder.h"

#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/profile_settings.h"
#include "wirelink/bluetooth_service.h"
#include "wirelink/protocol_error.h"

#include <QBluetoothLocalDevice>
#include <QBluetoothServiceDiscoveryAgent>
#include <QDBusPendingCallWatcher>
#include <QTimer>

#include <algorithm>

using namespace std::chrono_literals;

namespace
{

constexpr int searchUnitMs = 1280;
constexpr int longestSearchMs = 15000; ///< some radios ask for names only after the 10 s of their own search
constexpr int nextLookMs = 500;
constexpr auto longestPreparation = 110s; // the user answers on both sides

bool isReady(const QBluetoothLocalDevice &radio)
{
    return radio.isValid() && radio.hostMode() != QBluetoothLocalDevice::HostPoweredOff;
}

/// The system calls a device by its address until it has told its name.
bool isNamed(const BluetoothDevice &device)
{
    const QString address = QBluetoothAddress(device.address).toString().replace(':', '-');
    return !device.name.isEmpty() && device.name != address;
}

} // namespace

/// One attempt to pair with a device and to find its channel. Says nothing any more once it has ended.
class DevicePreparation : public QObject
{
public:
    DevicePreparation(CBTFindThread &finder, const BluetoothDevice &device)
        : QObject(&finder), m_finder(finder), m_device(device), m_address(device.address)
    {
        // Asked only to remove a pairing. One that cannot be removed may be gone already.
        connect(&m_radio, &QBluetoothLocalDevice::pairingFinished, this, &DevicePreparation::pair);
        connect(&m_radio, &QBluetoothLocalDevice::errorOccurred, this, &DevicePreparation::pair);
        QTimer::singleShot(longestPreparation, this, [this] {
            fail(m_ownPairing == OwnPairing::UnderWay ? LinkError::PairingFailed
                                                      : LinkError::ConnectingFailed);
        });
    }

    void start(bool hasForgotten)
    {
        if (!isReady(m_radio))
            return fail(LinkError::NoRadio);
        const bool isPaired = m_radio.pairingStatus(m_address) != QBluetoothLocalDevice::Unpaired;
        m_device.wasPaired = isPaired && !hasForgotten;
        if (m_device.wasPaired)
            return findChannel();
        emit m_finder.pairingBegun();
        if (isPaired)
            m_radio.requestPairing(m_address, QBluetoothLocalDevice::Unpaired);
        else
            pair();
    }

    void cancel()
    {
        if (m_ended)
            return;
        end();
        const bool isUnwanted =
            m_ownPairing == OwnPairing::Made && !CIniMgr().GetBTFavDevices().contains(m_device.addressText());
        if (isUnwanted || m_ownPairing == OwnPairing::UnderWay)
            BluetoothService::removeDevice(m_device.address);
    }

private:
    /// What this attempt has made of a pairing.
    enum class OwnPairing { None, UnderWay, Made };

    void pair()
    {
        if (m_ended)
            return;
        m_ownPairing = OwnPairing::UnderWay;
        const auto pairing = BluetoothService::pair(m_radio.address(), m_device.address);
        if (!pairing)
            return lookForDevice();
        connect(new QDBusPendingCallWatcher(*pairing, this), &QDBusPendingCallWatcher::finished, this,
                [this](const QDBusPendingCallWatcher *answer) { pairingEnded(!answer->isError()); });
    }

    /// The system pairs with a device that it knows, and forgets one whose pairing is removed.
    void lookForDevice()
    {
        connect(&m_search, &QBluetoothDeviceDiscoveryAgent::deviceDiscovered, this,
                [this](const QBluetoothDeviceInfo &found) {
                    if (m_ended || found.address() != m_address)
                        return;
                    m_search.disconnect(this);
                    m_search.stop();
                    pair();
                });
        const auto notFound = [this] { fail(LinkError::ConnectingFailed); };
        connect(&m_search, &QBluetoothDeviceDiscoveryAgent::finished, this, notFound);
        connect(&m_search, &QBluetoothDeviceDiscoveryAgent::errorOccurred, this, notFound);
        m_search.setLowEnergyDiscoveryTimeout(longestSearchMs);
        m_search.start(QBluetoothDeviceDiscoveryAgent::ClassicMethod);
    }

    void pairingEnded(bool isPaired)
    {
        if (m_ended)
            return;
        m_ownPairing = isPaired ? OwnPairing::Made : OwnPairing::None;
        if (isPaired)
            findChannel();
        else
            fail(LinkError::PairingFailed);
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
            m_device.radio = m_radio.address().toUInt64();
            end();
            emit m_finder.prepared(m_device);
        } else {
            fail(LinkError::ConnectingFailed);
        }
    }

    void fail(int linkError)
    {
        if (m_ended)
            return;
        cancel();
        emit m_finder.preparingFailed(linkError);
    }

    void end()
    {
        m_ended = true;
        m_search.stop(); // it would go on without its object
        deleteLater();
    }

    CBTFindThread &m_finder;
    BluetoothDevice m_device;
    const QBluetoothAddress m_address;
    QBluetoothLocalDevice m_radio;
    QBluetoothDeviceDiscoveryAgent m_search;
    OwnPairing m_ownPairing = OwnPairing::None;
    bool m_ended = false;
};

CBTFindThread::CBTFindThread(int multiplier, QObject *parent) : QObject(parent), m_multiplier(multiplier) {}

CBTFindThread::~CBTFindThread() = default;

void CBTFindThread::FindingBtDevices(int extra)
{
    if (m_searching)
        return;
    m_searching = true;
    m_inRange.clear();
    m_devices.clear();
    if (!hasRadio()) {
        QTimer::singleShot(0, this, [this] { endSearch(false); });
        return;
    }
    m_search = new QBluetoothDeviceDiscoveryAgent(this);
    const auto end = [this] { endSearch(true); };
    connect(m_search, &QBluetoothDeviceDiscoveryAgent::deviceDiscovered, this, &CBTFindThread::keep);
    connect(m_search, &QBluetoothDeviceDiscoveryAgent::finished, this, end);
    connect(m_search, &QBluetoothDeviceDiscoveryAgent::canceled, this, end);
    connect(m_search, &QBluetoothDeviceDiscoveryAgent::errorOccurred, this, [this] { endSearch(false); });
    m_search->setLowEnergyDiscoveryTimeout(longestSearchMs); // holds for all kinds
    QTimer::singleShot((m_multiplier + extra) * searchUnitMs, m_search,
                       [this] { endSearchWhenAllAreNamed(); });
    m_search->start(QBluetoothDeviceDiscoveryAgent::ClassicMethod); // can fail at once
}

void CBTFindThread::keep(const QBluetoothDeviceInfo &info)
{
    const BluetoothDevice device{info.address().toUInt64(), info.name().trimmed()};
    if (std::ranges::find(m_inRange, device.address, &BluetoothDevice::address) == m_inRange.end())
        m_inRange.push_back(device);
}

/// Qt tells a name only once, when the device is found.
void CBTFindThread::updateNames()
{
    const auto names = BluetoothService::deviceNames();
    for (BluetoothDevice &device : m_inRange)
        if (const auto name = names.find(device.address); name != names.end())
            device.name = name->second.trimmed();
}

void CBTFindThread::endSearchWhenAllAreNamed()
{
    if (!m_searching)
        return;
    updateNames();
    if (std::ranges::all_of(m_inRange, isNamed))
        m_search->stop();
    else
        QTimer::singleShot(nextLookMs, m_search, [this] { endSearchWhenAllAreNamed(); });
}

void CBTFindThread::endSearch(bool hasRadio)
{
    if (!m_searching)
        return;
    m_searching = false;
    if (m_search) {
        m_search->deleteLater();
        m_search = nullptr;
        updateNames();
    }
    std::ranges::copy_if(m_inRange, std::back_inserter(m_devices), &CBTFindThread::isKnownName,
                         &BluetoothDevice::name);
    emit searchEnded(hasRadio ? static_cast<int>(m_devices.size()) : -1);
}

void CBTFindThread::prepare(const BluetoothDevice &device, bool hasForgotten)
{
    cancelPreparing();
    m_preparation = new DevicePreparation(*this, device);
    m_preparation->start(hasForgotten);
}

void CBTFindThread::cancelPreparing()
{
    if (m_preparation)
        m_preparation->cancel();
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
