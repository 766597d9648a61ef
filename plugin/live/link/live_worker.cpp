#include "plugin/live/link/live_worker.h"

#include "common/foundation/values/clock.h"
#include "plugin/live/link/device_identity.h"

#include <QScopeGuard>

#include <algorithm>
#include <utility>

using namespace std::chrono_literals;
using std::chrono::milliseconds;

namespace
{

// Keys of the device's front that have to be held longer than the others.
constexpr int slowKey = 0x004, slowPair = 0x048;

milliseconds holdTime(int mask)
{
    return mask == slowKey ? 1500ms : mask == slowPair ? 2500ms : 100ms;
}

QByteArray keyCommand(int mask)
{
    return "@[" + QByteArray::number(mask, 16).toUpper().rightJustified(3, '0');
}

} // namespace

LiveWorker::LiveWorker() : m_worker([this](PausableWorker &worker) { pass(worker); }) {}

LiveWorker::~LiveWorker()
{
    stop();
}

// The window's side

void LiveWorker::setMode(WORKER_MODE mode)
{
    {
        const std::lock_guard lock(m_mutex);
        m_nextMode = std::move(mode);
        ++m_nextModeNumber;
        std::erase_if(m_results, [](const WorkerResult &result) {
            return !std::holds_alternative<LinkFailure>(result);
        });
    }
    m_hasMode = true;
    goOn();
}

void LiveWorker::goOn()
{
    if (m_claims == 0)
        goOnWithinClaim();
}

void LiveWorker::goOnWithinClaim()
{
    if (!m_hasMode || hasEnded())
        return;
    m_worker.start();
    m_worker.resume();
}

std::vector<WorkerResult> LiveWorker::takeResults()
{
    const std::lock_guard lock(m_mutex);
    return std::exchange(m_results, {});
}

void LiveWorker::pressKey(int mask)
{
    const std::lock_guard lock(m_mutex);
    if (!m_waitingKey)
        m_waitingKey = mask;
}

void LiveWorker::stop()
{
    m_ended = true;
    m_worker.stop();
    const std::lock_guard exchanging(m_exchanging);
    tryToEndStream();
    tryToReleaseKey();
}

bool LiveWorker::hasEnded() const
{
    const std::lock_guard lock(m_mutex);
    return m_ended || m_failure;
}

void LiveWorker::claim()
{
    ++m_claims;
    const std::lock_guard lock(m_mutex);
    m_waitingKey.reset(); // pressed after the command it would come as a surprise
}

void LiveWorker::endClaim()
{
    --m_claims;
    goOn();
}

void LiveWorker::exchange(const Exchanges &exchanges, const std::function<bool()> &isCancelled)
{
    const std::lock_guard exchanging(m_exchanging);
    m_worker.pause();
    if (hasEnded())
        return;
    m_protocol.setWait([&](milliseconds time) {
        constexpr milliseconds step = 50ms;
        for (; time > 0ms && !m_ended && !isCancelled(); time -= step)
            Clock::sleep(std::min(time, step));
        return !m_ended && !isCancelled();
    });
    const auto ownPauses = qScopeGuard([this] { m_protocol.setWait({}); });
    endStream();
    releaseKey();
    exchanges(m_protocol);
}

// The worker's thread

/// An error that follows from a request to pause or stop, or for another mode, is none: whoever asked meets
/// a real one himself.
void LiveWorker::pass(PausableWorker &worker)
{
    {
        const std::lock_guard lock(m_mutex);
        if (m_failure)
            return worker.pause();
        if (m_nextMode) {
            m_mode = std::move(*m_nextMode);
            m_nextMode.reset();
            m_modeNumber = m_nextModeNumber;
        }
    }
    m_protocol.setWait([&](milliseconds time) { return worker.wait(time) && !isModeOver(); });
    std::optional<Txt> problem;
    try {
        if (!std::holds_alternative<Streaming>(m_mode))
            endStream();
        std::visit([this](auto &mode) { run(mode); }, m_mode);
    } catch (const ProtocolException &error) {
        problem = error.message();
    } catch (const CSerialLinkException &error) {
        problem = error.message();
    } catch (const std::exception &) {
        problem = Txt::UnknownError;
    }
    m_protocol.setWait({});
    if (problem && !worker.shouldYield() && !isModeOver())
        fail(*problem);
}

bool LiveWorker::isModeOver() const
{
    const std::lock_guard lock(m_mutex);
    return m_modeNumber != m_nextModeNumber;
}

void LiveWorker::run(KeepAlive &)
{
    releaseKey();
    if (m_worker.wait(1000ms))
        m_protocol.Echo();
}

void LiveWorker::run(MemoryRead &reading)
{
    releaseKey();
    if (!m_worker.wait(100ms))
        return;
    reading.image.readBlock(m_protocol);
    const bool isComplete = reading.image.isComplete();
    if (isComplete) // another device may have been plugged in between two blocks
        requireDevice(m_protocol, reading.serialNumber);
    post(MemoryProgress{reading.image.stepsDone(), isComplete ? reading.image.bytes() : QByteArray()});
    if (isComplete)
        m_mode = KeepAlive();
}

/// Over Bluetooth a weak connection only shows on the panel.
void LiveWorker::run(DevicePanel &panel)
{
    PanelReadings readings;
    m_protocol.SetBTNoExceptionMode(true);
    const auto strict = qScopeGuard([this] { m_protocol.SetBTNoExceptionMode(false); });
    try {
        releaseKey();
        std::unique_lock lock(m_mutex);
        const std::optional<int> key = std::exchange(m_waitingKey, {});
        lock.unlock();
        if (key) {
            requireDevice(m_protocol, panel.settings.GetSerialNumber());
            holdKey(*key);
        } else {
            readPanel(panel.settings, readings);
        }
    } catch (const ProtocolException &error) {
        if (!m_protocol.BTIsIgnoredException(error))
            throw;
        readings.isLinkGood = false;
    }
    if (isKeyWaiting())
        return;
    readings.settings = panel.settings;
    post(std::move(readings));
    m_worker.wait(1000ms);
}

void LiveWorker::readPanel(CKestoAutoSettings &settings, PanelReadings &readings)
{
    try {
        readings.accessory = m_protocol.ReadSPO2AndAccessoryProperty();
    } catch (const ProtocolException &) {
        // The former record stays; but whoever asks for a pause does not wait for the other readings, too.
        if (m_worker.shouldYield())
            throw;
    }
    m_protocol.ReadDeviceCurrentConfiguration(settings);
    m_protocol.ReadDeviceUserSettings(settings);
    int hours, minutes;
    m_protocol.ReadHourMeter(hours, minutes);
    settings.SetTimeCounterHour(hours);
    settings.SetTimeCounterMinute(minutes);
    readings.clock = readClock(m_protocol).time;
    settings.SetBluetooth(m_protocol.ReadBluetoothStatus());
    settings.EnableAccessory(m_protocol.ReadModemAccessoryFlag() != 0);
}

bool LiveWorker::isKeyWaiting() const
{
    const std::lock_guard lock(m_mutex);
    return m_waitingKey.has_value();
}

void LiveWorker::holdKey(int mask)
{
    const milliseconds time = holdTime(mask);
    m_owesRelease = true;
    m_protocol.SetSpecificTryCount(1);
    m_protocol.SetSpecificTimeOut(static_cast<int>(std::max(time, 500ms).count()));
    try {
        m_protocol.SendCommand(keyCommand(mask));
        m_worker.wait(time);
    } catch (const ProtocolException &) {
        // The device may have taken it and hold it down already: released, not repeated.
    }
    releaseKey();
}

void LiveWorker::releaseKey()
{
    if (!m_owesRelease)
        return;
    m_protocol.SendAtOnce(keyCommand(0));
    m_owesRelease = false;
}

void LiveWorker::tryToReleaseKey()
{
    try {
        releaseKey();
    } catch (const std::exception &) {
        // The link does not allow it.
    }
}

/// The cable may have been moved since the last result.
void LiveWorker::post(WorkerResult result)
{
    std::visit(
        [this](const auto &job) {
            if constexpr (requires { job.settings; })
                if (m_nextQuestion.hasExpired() && m_protocol.GetPortType() != CSerialLink::BT) {
                    requireDevice(m_protocol, job.settings.GetSerialNumber());
                    m_nextQuestion.setRemainingTime(900);
                }
        },
        m_mode);
    {
        const std::lock_guard lock(m_mutex);
        if (m_modeNumber != m_nextModeNumber)
            return;
        m_results.push_back(std::move(result));
        if (m_results.size() > 1)
            return;
    }
    emit resultsReady();
}

void LiveWorker::fail(Txt message)
{
    tryToEndStream();
    tryToReleaseKey();
    {
        const std::lock_guard lock(m_mutex);
        m_failure = message;
        m_results.emplace_back(LinkFailure{message});
    }
    emit resultsReady();
}
