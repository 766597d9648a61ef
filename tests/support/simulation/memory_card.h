#pragma once

#include "tests/support/simulation/device_description.h"
#include "tests/support/simulation/recorder_card.h"

#include <deque>

/// What can be wrong with the image of its memory that a device writes to its card.
enum class DumpDamage {
    None,
    Empty,
    MarkedTruncated,
    WrongChecksum,
    ShortHeader,
    UnknownHardware,
    WrongSize,
    BlockOutside,
    NoFirstUse,
    NoSerialNumber,
    UnsafeSerialNumber
};

/// The file in which a device leaves the image of its memory.
QByteArray dumpFile(const DeviceDescription &device, DumpDamage damage = DumpDamage::None);

/// A whole memory card: the dump of a device, the one before as a backup, and the recordings beside them.
struct MemoryCard {
    DeviceDescription device;
    DumpDamage damage = DumpDamage::None;
    bool withBackup = true;
    std::deque<RecorderCard> recordings{};

    /// Another recording of the device, in a folder with the next number. The caller may go on describing it.
    RecorderCard &addRecording(const CMyOleDateTime &start);
    /// Fills the card and answers the path of the dump.
    QString write(const QString &card) const;
};
