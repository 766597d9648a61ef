#pragma once

#include "common/foundation/threads/pausable_worker.h"
#include "plugin/device/protocol/device_protocol.h"
#include "plugin/live/link/worker_jobs.h"

#include <QDeadlineTimer>
#include <QObject>

#include <atomic>
#include <functional>
#include <mutex>
#include <optional>
#include <vector>

/// Owns the command channel of one connection and the thread that uses it, in one mode at a time. It never
/// waits for the window and shows nothing: results lie here until they are taken. Other exchanges with the
/// device go through LinkHold.
class LiveWorker : public QObject
{
    Q_OBJECT
public:
    using Exchanges = std::function<void(CKestoAutoProtocol &)>;

    LiveWorker();
    ~LiveWorker() override;

    /// The worker begins, or goes on in this mode as soon as nobody holds the link. Results of the mode
    /// before are dropped.
    void setMode(WORKER_MODE mode);
    std::vector<WorkerResult> takeResults();
    /// Holds a key of the device's front down for a moment. Dropped while another one waits, and when a
    /// command comes between.
    void pressKey(int mask);
    /// Ends thread and exchange for good, within the time that a command may take. From any thread.
    void stop();
    /// Stopped, or the link has failed: no exchange takes place any more.
    bool hasEnded() const;

    // For LinkHold. Claims are counted; the worker goes on when the last one has ended.
    void claim();
    void endClaim();
    /// Until the next exchange.
    void goOnWithinClaim();
    /// Pauses the worker, then runs `exchanges` here, on the caller's thread; throws what they throw. Pauses
    /// between two attempts of a command end when `isCancelled` says so.
    void exchange(const Exchanges &exchanges, const std::function<bool()> &isCancelled);

signals:
    /// Results wait to be taken.
    void resultsReady();

private:
    void goOn();
    void pass(PausableWorker &worker);
    bool isModeOver() const;
    void run(KeepAlive &);
    void run(MemoryRead &reading);
    void run(CurrentSession &job);
    void run(RecordedSession &job);
    void run(RealCurves &);
    void run(DevicePanel &panel);
    void readPanel(CKestoAutoSettings &settings, PanelReadings &readings);
    void holdKey(int mask);
    void releaseKey();
    void tryToReleaseKey();
    bool isKeyWaiting() const;
    void run(RealTimeBuffer &);
    void run(SamplePolling &);
    void run(Streaming &streaming);
    void endStream();
    void tryToEndStream();
    void post(WorkerResult result);
    void fail(Txt message);

    // Of the window's thread
    int m_claims = 0;
    bool m_hasMode = false;

    // Of whoever uses the link: the worker, or an exchange while it is paused
    CKestoAutoProtocol m_protocol;
    WORKER_MODE m_mode;
    int m_modeNumber = 0;
    bool m_owesRelease = false;      ///< a key is down until the device has answered to its release
    std::optional<int> m_streamRate; ///< of a stream whose end is owed
    QDeadlineTimer m_nextQuestion;   ///< whose device it is

    mutable std::mutex m_mutex; ///< guards the next ones
    std::optional<WORKER_MODE> m_nextMode;
    int m_nextModeNumber = 0;
    std::optional<int> m_waitingKey;
    std::vector<WorkerResult> m_results;
    std::optional<Txt> m_failure;

    std::atomic_bool m_ended = false;
    std::mutex m_exchanging;
    PausableWorker m_worker; ///< last: its thread uses all the others
};
