#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/stored_file.h"
#include "plugin/live/view/device_view.h"
#include "tests/benchmarks/memory_in_use.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/modal_box.h"
#include "tests/support/recording_shell.h"
#include "tests/support/simulation/simulated_device.h"
#include "wirelink/link_worker.h"

#include <QAbstractButton>
#include <QDir>
#include <QElapsedTimer>
#include <benchmark/benchmark.h>

using namespace std::chrono_literals;

// A stream from the line to the screen and into the files of a recording. "CPU" counts the window's thread.

namespace
{

constexpr int framesPerSecond = 25, patience = 20000;

/// The live window, recording the stream of a device whose time stands still.
class RecordedStream
{
public:
    explicit RecordedStream(const DeviceDescription &description) : device(description)
    {
        QDir(AppFolders::inHome("DATA")).removeRecursively();
        appProfile().setText("CONNECTION", "Type", "EXT");
        appProfile().setText("CONNECTION", "EXTPort", device.port());
        device.holdTime();
        m_lent.CreateDeviceThread();
        m_lent.FindDevice();
        view.setLinkWorker(&m_lent);
        view.resize(1600, 900);
        view.show();
        onNextBox([](QDialog &box) {
            box.findChild<QAbstractButton *>("streaming")->setChecked(true);
            box.accept();
        });
        view.findChild<QAbstractButton *>("sampling")->click();
        if (QTest::qWaitFor([this] { return device.isStreaming(); }, patience))
            QTest::qWait(300); // the first frame comes at once
        onNextBox([](QDialog &box) { box.accept(); });
        view.findChild<QAbstractButton *>("startRecording")->click();
    }

    /// Lets the next second pass and waits until its frames are on disk and on the screen.
    bool passSecond()
    {
        device.advance(1s);
        m_frames += framesPerSecond;
        for (const QDeadlineTimer deadline(patience); QFileInfo(pressureFile).size() < m_frames;) {
            if (deadline.hasExpired())
                return false;
            QElapsedTimer turn;
            turn.start();
            QCoreApplication::processEvents();
            longestTurn = std::max(longestTurn, turn.elapsed());
            std::this_thread::sleep_for(1ms);
        }
        return true;
    }

private:
    ProtocolRSThread m_lent;
    RecordingShell m_shell;
    qint64 m_frames = 0;

public:
    SimulatedDevice device;
    CKestoAutoDevice view{m_shell, nullptr};
    const QString pressureFile = AppFolders::inHome("DATA") + "/REF00007.PR";
    qint64 longestTurn = 0; ///< ms
};

DeviceDescription sleeping(benchmark::State &state)
{
    DeviceDescription description;
    description.type = static_cast<DeviceType>(state.range(0));
    putToSleep(description);
    return description;
}

/// Every frame must be in the file, memory must not grow after the first minute, and no turn of the event
/// loop may take 100 ms.
void streamTenMinutes(benchmark::State &state)
{
    RecordedStream stream(sleeping(state));
    double afterFirstMinute = 0;
    for (auto _ : state)
        for (int second = 1; second <= 600 && stream.passSecond(); ++second)
            if (second == 60)
                afterFirstMinute = megabytesInUse();
    state.counters["grownKB"] = 1000 * (megabytesInUse() - afterFirstMinute);
    state.counters["longestTurnMs"] = static_cast<double>(stream.longestTurn);

    const Sleeper sleeper = stream.device.sleeper();
    QByteArray sent;
    for (int frame = 1; frame <= 600 * framesPerSecond; ++frame) {
        const int pressure = sleeper.at(frame * 40ms).pressure;
        sent += static_cast<char>(isBilevel(sleeper.type) ? pressure & ~1 : pressure);
    }
    if (readWholeFile(stream.pressureFile) != sent)
        state.SkipWithError("frames were dropped");
}
BENCHMARK(streamTenMinutes)
    ->Arg(2700)
    ->Arg(2720)
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

/// With plots that are nearly full: well below the 40 ms between two frames.
void paintStream(benchmark::State &state)
{
    RecordedStream stream(sleeping(state));
    for (int second = 0; second < 50; ++second)
        stream.passSecond();
    for (auto _ : state)
        benchmark::DoNotOptimize(stream.view.grab());
}
BENCHMARK(paintStream)->Arg(2700)->Arg(2720)->Iterations(50)->Unit(benchmark::kMillisecond);

} // namespace
