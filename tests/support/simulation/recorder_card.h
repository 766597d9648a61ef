#pragma once

#include "common/foundation/values/date_time.h"

#include <QString>

#include <functional>
#include <set>
#include <vector>

/// A stretch of a recording, in seconds from its start.
struct Stretch {
    int start = 0, duration = 0;
};

/// How a channel file differs from what a recorder should write.
enum class Damage { None, NoHeader, OtherSerialNumber, FirstVersion, UnknownVersion, BlocksBackwards };

/// One channel of a set, in blocks of ten seconds counted from the start of the recording.
struct RecordedChannel {
    QString code;
    int firstBlock = 0;
    int blocks = -1; ///< -1: to the end
    std::set<int> missingBlocks{};
    std::set<int> badBlocks{}; ///< with a wrong checksum
    Damage damage = Damage::None;
};

/// A recorder's data set on a memory card, made from a short description: fifteen breaths a minute, a
/// saturation of 96 %, lying on the back, and the events that are listed.
struct RecorderCard {
    QString serialNumber = "K2700-0042";
    CMyOleDateTime start{2024, 3, 5, 22, 30, 0};
    int blocks = 6;
    QString folder = "DATA0001";
    std::vector<RecordedChannel> channels{{"FLW"}, {"PRE"}, {"DET"}, {"SPO"}, {"POS"}};
    std::vector<Stretch> apnoeas{};
    std::vector<Stretch> desaturations{}; ///< down to 85 %
    /// A channel's sample by the second.
    using Signal = std::function<int(double)>;
    /// When set, it gives the signal of each code in place of that short description.
    std::function<Signal(const QString &)> source{};

    QString date() const { return start.Format("%y%m%d"); }
    QString time() const { return start.Format("%H%M%S"); }
    /// Writes the set's folder below `card`.
    void write(const QString &card) const;
    /// The sample that channel `code` holds `second` seconds after the start.
    int sample(const QString &code, double second) const;

private:
    QByteArray channelFile(const RecordedChannel &channel) const;
    QByteArray block(const QString &code, int number) const;
};
