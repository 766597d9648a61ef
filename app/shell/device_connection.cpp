#include "app/shell/device_connection.h"

#include "app/shell/shell_requests.h"
#include "common/controls/dialogs/waiting_box.h"
#include "common/foundation/files/profile_settings.h"
#include "wirelink/bluetooth_device_dialog.h"
#include "wirelink/link_worker.h"

#include <QEventLoop>

#include <optional>

using namespace std::chrono_literals;

namespace
{

constexpr int firstLook = 10, nextLook = 500; // ms
// A device that answers at once needs no box.
constexpr int callsBeforeBox = 5, looksBeforeBox = 2;

/// Those that wait. False when the program has been told to end.
bool handleEvents()
{
    constexpr int handled = 1;
    QEventLoop loop;
    QTimer::singleShot(0, &loop, [&loop] { loop.exit(handled); });
    return loop.exec() == handled;
}

/// A box with Cancel and no end of its own.
std::unique_ptr<CWaitingDlg> waitingBox(QWidget *window, Txt message)
{
    auto box = std::make_unique<CWaitingDlg>(window);
    box->setMessage(text(message));
    box->setWaitingTimeSec(0);
    box->setWindowModality(Qt::ApplicationModal);
    return box;
}

} // namespace

DeviceConnection::DeviceConnection(QWidget *window) : m_window(window)
{
    m_timer.setSingleShot(true);
    connect(&m_timer, &QTimer::timeout, this, &DeviceConnection::look);
    connectionTypeChanged();
}

DeviceConnection::~DeviceConnection() = default;

void DeviceConnection::connectionTypeChanged()
{
    if (CIniMgr().GetConnectionType() == "BT")
        m_finder.FindingBtDevices();
}

bool DeviceConnection::open()
{
    m_state = State::Opening;
    m_worker = std::make_unique<ProtocolRSThread>();
    m_box = waitingBox(m_window, Txt::ConnectingToTheDevice);
    openLink([this] { return chooseDevice(); });
    if (const auto device = m_worker->forgetfulDevice())
        openLink([&] { return prepare(*device, true); });
    if (!m_worker->IsBegin()) {
        const Txt message = m_worker->messageId();
        close();
        emit failed(message);
        return false;
    }
    m_state = State::Searching;
    m_looks = 0;
    m_worker->SetType(ProtocolRSThread::FindTheDevice);
    m_worker->RunThread();
    m_timer.start(firstLook);
    return true;
}

void DeviceConnection::openLink(const std::function<BluetoothDevice()> &choose)
{
    int calls = 0;
    const auto keepWaiting = [&] {
        if (++calls < callsBeforeBox)
            return true;
        if (calls == callsBeforeBox)
            m_box->showBeside();
        return handleEvents() && m_box->isVisible();
    };
    m_worker->CreateDeviceThread(choose, keepWaiting);
    // Of one that is hidden as soon as it was shown, some desktops leave an empty window.
    m_box = waitingBox(m_window, Txt::ConnectingToTheDevice);
}

BluetoothDevice DeviceConnection::chooseDevice()
{
    if (!CBTFindThread::hasRadio())
        throw CSerialLinkException(LinkError::NoRadio);
    CDevConList list(m_finder, m_window);
    const bool isChosen = list.exec() == QDialog::Accepted;
    const std::optional<BluetoothDevice> device = list.getSelectedDev();
    if (!isChosen || !device)
        throw CSerialLinkException(LinkError::NoDeviceChosen);
    return prepare(*device);
}

BluetoothDevice DeviceConnection::prepare(const BluetoothDevice &device, bool hasForgotten)
{
    const auto box = waitingBox(m_window, Txt::ConnectingToTheDevice);
    std::optional<BluetoothDevice> ready;
    int error = LinkError::NoDeviceChosen;
    connect(&m_finder, &CBTFindThread::pairingBegun, box.get(),
            [&] { box->setMessage(text(Txt::PairingWithTheDevice)); });
    connect(&m_finder, &CBTFindThread::prepared, box.get(), [&](const BluetoothDevice &prepared) {
        ready = prepared;
        box->accept();
    });
    connect(&m_finder, &CBTFindThread::preparingFailed, box.get(), [&](int linkError) {
        error = linkError;
        box->reject();
    });
    QTimer begin;
    connect(&begin, &QTimer::timeout, box.get(), [&] {
        if (isEnding())
            return;
        begin.stop();
        m_finder.prepare(device, hasForgotten);
    });
    begin.start(firstLook);
    box->exec();
    m_finder.cancelPreparing();
    if (!ready)
        throw CSerialLinkException(error);
    return *ready;
}

/// A link that was broken off can still be open, and takes the pairing with its device along when it goes.
bool DeviceConnection::isEnding() const
{
    return m_ending.valid() && m_ending.wait_for(0s) != std::future_status::ready;
}

/// Whether the search has ended. What it found waits until no box is open.
void DeviceConnection::look()
{
    if (m_state != State::Searching)
        return;
    const bool isEnded = m_worker->GetType() == ProtocolRSThread::Idle;
    if (!isEnded || isBoxOpen()) {
        m_timer.start(nextLook);
        // Over a message it would take the place of what is to be read and answered.
        if (!isEnded && !isBoxOpen() && m_looks++ == looksBeforeBox)
            showSearching();
        return;
    }
    m_box.reset();
    const Txt message = m_worker->messageId();
    if (message == Txt{} && m_worker->isFound()) {
        m_state = State::InUse;
        m_worker->Stop();
        emit found(m_worker->GetDeviceTypeHW());
        return;
    }
    close();
    // A cable that is pulled has no message of its own.
    const bool isNamed = message != Txt{} && message != Txt::ProtocolUnknownError;
    emit failed(isNamed ? message : Txt::NoConnectionPleaseVerifyTheCableConnection);
}

/// The rest of the window stays usable: every way to another page ends the search, too.
void DeviceConnection::showSearching()
{
    m_box->setWindowModality(Qt::NonModal);
    connect(m_box.get(), &QDialog::rejected, this, &DeviceConnection::cancelled);
    m_box->show();
}

void DeviceConnection::close()
{
    m_timer.stop();
    if (m_box)
        m_box->hide();
    m_state = State::None;
    if (!m_worker)
        return;
    // A search waits for its last answer first, which can take seconds; whoever connects again tries until
    // the port is free.
    if (m_worker->GetType() == ProtocolRSThread::Idle)
        m_worker.reset();
    else
        m_ending =
            std::async(std::launch::async, [worker = std::move(m_worker)]() mutable { worker.reset(); });
}
