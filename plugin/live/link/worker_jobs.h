#pragma once

#include "common/foundation/texts/texts.h"
#include "common/foundation/values/date_time.h"
#include "plugin/device/settings/settings_record.h"
#include "plugin/live/link/download_image.h"
#include "plugin/live/link/session_browsing.h"

#include <QByteArray>

#include <optional>
#include <variant>

// What the worker of the live window can do with the link, and what each of it results in.
// A job that needs the settings calls its copy `settings`: the view renews that one after each command.

/// Only keeps the device awake.
struct KeepAlive {
};

/// Copies the memory of the device, then keeps it awake.
struct MemoryRead {
    DownloadImage image;
    QString serialNumber; ///< of the device that the header was read from
};
struct MemoryProgress {
    int stepsDone = 0;
    QByteArray download; ///< empty until everything has been read
};

/// Reads the session in progress, again and again.
struct CurrentSession {
    CKestoAutoSettings settings;
    DeviceArea header;
    int headerWords = 0;
};
/// Reads one stored session, then only the configuration.
struct RecordedSession {
    CKestoAutoSettings settings;
    SessionPlace place;
    int headerWords = 0;
    bool isRead = false;
};
struct SessionReading {
    CKestoAutoSettings settings;
    std::optional<QByteArray> record;
};

/// Reads what the running curves of a bilevel device show, about 25 times a second.
struct RealCurves {
    CKestoAutoSettings settings;
};
struct RealCurveRecord {
    QByteArray bytes;
};

/// Presses the keys that the user clicked and reads what the panel shows. The settings record is a copy of
/// the window's: these reads fill only part of it.
struct DevicePanel {
    CKestoAutoSettings settings;
};
struct PanelReadings {
    CKestoAutoSettings settings;
    QByteArray accessory;                ///< the raw answer; empty when there was none
    std::optional<CMyOleDateTime> clock; ///< none: not read; not set: the device has lost it
    bool isLinkGood = true;
};

/// Reads the last ten seconds of the polygraph's signals, again and again.
struct RealTimeBuffer {
    CKestoAutoSettings settings;
};
struct RealTimeBlock {
    QByteArray bytes;
};

/// Asks for one sample after the other.
struct SamplePolling {
};
struct PolledSample {
    QByteArray bytes;
};

/// Has the device send frames unasked. The worker ends the stream before anything else uses the link.
struct Streaming {
    int framesPerSecond = 0;
};
struct StreamedFrame {
    QByteArray bytes;
};

/// Ends every mode: the worker does nothing any more.
struct LinkFailure {
    Txt message{}; ///< Txt{}: nothing to be told
};

using WORKER_MODE = std::variant<KeepAlive, MemoryRead, CurrentSession, RecordedSession, RealCurves,
                                 DevicePanel, RealTimeBuffer, SamplePolling, Streaming>;
using WorkerResult = std::variant<MemoryProgress, SessionReading, RealCurveRecord, PanelReadings,
                                  RealTimeBlock, PolledSample, StreamedFrame, LinkFailure>;
