#pragma once

#include "wirelink/protocol.h"

#include "common/foundation/threads/pausable_worker.h"

#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>

/// Owns the connection to a device and a thread that opens it, finds the device and keeps it awake.
/// While the worker is paused the link may be used by others; it closes with this object. All calls return,
/// in any order and from any thread; results are copied out under a lock.
class ProtocolRSThread
{
public:
    enum ThreadType { Idle = 0, FindTheDevice = 1, KeepAlive = 2 };
    /// Lets the user choose a Bluetooth device, pairs with it and finds its channel; throws
    /// CSerialLinkException. Runs on the caller's thread before anything is opened.
    using ChooseDevice = std::function<BluetoothDevice()>;
    /// Called every 50 ms on the caller's thread while the link is being opened; false cancels.
    using KeepWaiting = std::function<bool()>;

    ProtocolRSThread();
    ~ProtocolRSThread();
    ProtocolRSThread(const ProtocolRSThread &) = delete;
    ProtocolRSThread &operator=(const ProtocolRSThread &) = delete;

    /// Returns when the link is open or has failed. Then IsBegin() tells which, messageId() why, without a
    /// message after a cancellation.
    void CreateDeviceThread(const ChooseDevice &choose = {}, const KeepWaiting &keepWaiting = {});
    /// Lets the worker begin; until then it only holds the link.
    void RunThread();
    void Start(); ///< after Stop()
    /// Returns when the link is free for the caller. A search under way is taken up again by Start().
    void Stop();
    void Kill();

    bool IsBegin() const;      ///< the link was opened
    bool GetRunState() const;  ///< between RunThread() and Kill()
    bool GetBusyState() const; ///< not paused
    /// False while the link is being opened.
    bool CanStop() const;

    /// The worker returns to Idle when a search has ended; only then are its results complete.
    void SetType(ThreadType type);
    ThreadType GetType() const;
    bool isFound() const;
    DEVICE_TYPE_HARDWARE GetDeviceTypeHW() const;
    void SetDeviceTypeHW(DEVICE_TYPE_HARDWARE type);
    /// What to tell the user of the last failure; Txt{}: nothing.
    Txt messageId() const;
    void clearMessage();
    /// The device that could not be connected because it has forgotten this computer: to be paired anew and
    /// given to CreateDeviceThread() once more.
    std::optional<BluetoothDevice> forgetfulDevice() const;

    /// One search on the caller's thread, while the worker is paused; throws ProtocolException.
    void FindDevice();

    /// To be used while the worker is paused, as the link itself.
    std::shared_ptr<NewProtocol> protocol() const;
    /// Lends the open link, its parameters and the device type to `other`; the worker must be paused.
    void SetThreadProtocol(NewProtocol *other);

private:
    enum class Stage { Closed, Opening, Open };

    void pass(PausableWorker &worker);
    void open(PausableWorker &worker, NewProtocol &protocol);
    void search(PausableWorker &worker, NewProtocol &protocol);
    void keepAlive(PausableWorker &worker, NewProtocol &protocol);
    void takeResult(DEVICE_TYPE_HARDWARE type);

    mutable std::mutex m_mutex; ///< guards all but the worker
    std::condition_variable m_stageChanged;
    Stage m_stage = Stage::Closed;
    bool m_running = false;
    ThreadType m_type = Idle;
    bool m_found = false;
    DEVICE_TYPE_HARDWARE m_hardwareType = DEVICE_TYPE_HARDWARE::None;
    Txt m_message{};
    std::shared_ptr<NewProtocol> m_protocol;
    std::optional<BluetoothDevice> m_device, m_forgetfulDevice;
    PausableWorker m_worker; ///< last: its thread uses all the others
};
