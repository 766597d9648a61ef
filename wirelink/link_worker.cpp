#include "wirelink/link_worker.h"

#include "common/foundation/files/profile_settings.h"

#include <QScopeGuard>

#include <utility>

using namespace std::chrono_literals;

namespace
{

struct Failure {
    Txt message; ///< for the user
    int linkError = 0;
};

/// Runs the exchanges; nothing when they succeed.
template <typename Exchanges>
std::optional<Failure> failureOf(Exchanges exchanges)
{
    try {
        exchanges();
        return {};
    } catch (const CSerialLinkException &error) {
        return Failure{error.message(), error.code};
    } catch (const std::exception &) {
        return Failure{Txt::UnknownError};
    }
}

} // namespace

ProtocolRSThread::ProtocolRSThread() : m_worker([this](PausableWorker &worker) { pass(worker); }) {}

ProtocolRSThread::~ProtocolRSThread()
{
    Kill();
    if (m_protocol)
        m_protocol->Close();
}

// Beginning and ending

void ProtocolRSThread::CreateDeviceThread(const ChooseDevice &choose, const KeepWaiting &keepWaiting)
{
    {
        const std::lock_guard lock(m_mutex);
        if (m_stage != Stage::Closed)
            return;
        m_stage = Stage::Opening;
        m_message = Txt{};
        m_device.reset();
        m_forgetfulDevice.reset();
    }
    const auto problem = failureOf([&] {
        if (!choose || CIniMgr().GetLink().type != "BT")
            return;
        const BluetoothDevice device = choose();
        const std::lock_guard lock(m_mutex);
        m_device = device;
    });
    if (problem) {
        const std::lock_guard lock(m_mutex);
        m_message = problem->message;
        m_stage = Stage::Closed;
        return;
    }

    m_worker.start();
    std::unique_lock lock(m_mutex);
    while (!m_stageChanged.wait_for(lock, 50ms, [this] { return m_stage != Stage::Opening; })) {
        lock.unlock();
        const bool ended = m_worker.state() == PausableWorker::State::Stopped;
        if (ended || (keepWaiting && !keepWaiting()))
            Kill();
        lock.lock();
    }
    const bool isOpen = m_stage == Stage::Open;
    lock.unlock();
    if (isOpen)
        m_worker.pause(); // the pass that has opened the link ends before the caller uses it
}

void ProtocolRSThread::RunThread()
{
    const std::lock_guard lock(m_mutex);
    if (m_stage != Stage::Open)
        return;
    m_running = true;
    m_worker.resume();
}

void ProtocolRSThread::Start()
{
    RunThread();
}

void ProtocolRSThread::Stop()
{
    if (!CanStop())
        Kill();
    else if (IsBegin())
        m_worker.pause();
}

void ProtocolRSThread::Kill()
{
    {
        const std::lock_guard lock(m_mutex);
        m_stage = Stage::Closed;
        m_running = false;
    }
    m_stageChanged.notify_all();
    m_worker.stop();
}

bool ProtocolRSThread::IsBegin() const
{
    const std::lock_guard lock(m_mutex);
    return m_stage == Stage::Open;
}

bool ProtocolRSThread::GetRunState() const
{
    const std::lock_guard lock(m_mutex);
    return m_running;
}

bool ProtocolRSThread::GetBusyState() const
{
    const PausableWorker::State state = m_worker.state();
    return IsBegin() && (state == PausableWorker::State::Running || state == PausableWorker::State::Pausing);
}

bool ProtocolRSThread::CanStop() const
{
    const std::lock_guard lock(m_mutex);
    return m_stage != Stage::Opening;
}

// The worker's thread

void ProtocolRSThread::pass(PausableWorker &worker)
{
    std::unique_lock lock(m_mutex);
    if (m_stage == Stage::Closed)
        return worker.stop(); // ended while it was being started
    if (m_stage == Stage::Opening) {
        if (m_protocol)
            m_protocol->Close(); // the port can be opened once only
        m_protocol = std::make_shared<NewProtocol>();
    }
    const Stage stage = m_stage;
    const ThreadType type = m_type;
    const std::shared_ptr<NewProtocol> protocol = m_protocol;
    lock.unlock();

    protocol->setWait([&worker](std::chrono::milliseconds time) { return worker.wait(time); });
    const auto ownPauses = qScopeGuard([&] { protocol->setWait({}); });
    if (stage == Stage::Opening)
        return open(worker, *protocol);
    if (type == FindTheDevice)
        return search(worker, *protocol);
    if (type == KeepAlive)
        keepAlive(worker, *protocol);
    worker.wait(25ms);
}

void ProtocolRSThread::open(PausableWorker &worker, NewProtocol &protocol)
{
    std::unique_lock lock(m_mutex);
    const std::optional<BluetoothDevice> device = m_device;
    lock.unlock();
    const auto problem = failureOf([&] { protocol.Build(device); });

    worker.pause(); // until the owner lets it begin
    lock.lock();
    if (m_stage == Stage::Opening && !problem) {
        m_stage = Stage::Open;
    } else {
        if (m_stage == Stage::Opening) {
            m_message = problem->message;
            if (problem->linkError == LinkError::PairingFailed)
                m_forgetfulDevice = device;
        }
        m_stage = Stage::Closed;
        m_protocol.reset();
        protocol.Close();
        worker.stop();
    }
    lock.unlock();
    m_stageChanged.notify_all();
}

void ProtocolRSThread::search(PausableWorker &worker, NewProtocol &protocol)
{
    clearMessage();
    auto found = DEVICE_TYPE_HARDWARE::None;
    const auto problem = failureOf([&] { found = protocol.FindDevice(); });
    if (problem && worker.shouldYield())
        return; // cut short, to be taken up again

    if (!problem)
        takeResult(found);
    const std::lock_guard lock(m_mutex);
    if (problem) {
        m_found = false;
        m_message = problem->message;
    }
    m_type = Idle;
}

void ProtocolRSThread::keepAlive(PausableWorker &worker, NewProtocol &protocol)
{
    const auto problem = failureOf([&] { protocol.Echo(); });
    if (!problem || worker.shouldYield())
        return;
    worker.pause();
    const std::lock_guard lock(m_mutex);
    m_message = problem->message;
}

// Requests and results

void ProtocolRSThread::takeResult(DEVICE_TYPE_HARDWARE type)
{
    const std::lock_guard lock(m_mutex);
    m_hardwareType = type;
    m_found = type != DEVICE_TYPE_HARDWARE::None;
}

void ProtocolRSThread::FindDevice()
{
    const auto protocol = this->protocol();
    if (!protocol)
        return;
    clearMessage();
    takeResult(protocol->FindDevice());
}

void ProtocolRSThread::SetType(ThreadType type)
{
    const std::lock_guard lock(m_mutex);
    m_type = type;
}

ProtocolRSThread::ThreadType ProtocolRSThread::GetType() const
{
    const std::lock_guard lock(m_mutex);
    return m_type;
}

bool ProtocolRSThread::isFound() const
{
    const std::lock_guard lock(m_mutex);
    return m_found;
}

DEVICE_TYPE_HARDWARE ProtocolRSThread::GetDeviceTypeHW() const
{
    const std::lock_guard lock(m_mutex);
    return m_hardwareType;
}

void ProtocolRSThread::SetDeviceTypeHW(DEVICE_TYPE_HARDWARE type)
{
    const std::lock_guard lock(m_mutex);
    m_hardwareType = type;
}

Txt ProtocolRSThread::messageId() const
{
    const std::lock_guard lock(m_mutex);
    return m_message;
}

void ProtocolRSThread::clearMessage()
{
    const std::lock_guard lock(m_mutex);
    m_message = Txt{};
}

std::optional<BluetoothDevice> ProtocolRSThread::forgetfulDevice() const
{
    const std::lock_guard lock(m_mutex);
    return m_forgetfulDevice;
}

std::shared_ptr<NewProtocol> ProtocolRSThread::protocol() const
{
    const std::lock_guard lock(m_mutex);
    return m_protocol;
}

void ProtocolRSThread::SetThreadProtocol(NewProtocol *other)
{
    const auto protocol = this->protocol();
    if (!other || !protocol)
        return;
    clearMessage();
    other->SetSerialLink(protocol->GetSerialLink());
    other->CopyPortParam(*protocol);
    other->SetDeviceType(GetDeviceTypeHW());
}
