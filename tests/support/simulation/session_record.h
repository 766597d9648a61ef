#pragma once

#include "tests/support/simulation/device_description.h"

/// How a device writes down one session: header and minutes.
class SessionRecord
{
public:
    SessionRecord(const TherapySession &session, const DeviceSettings &settings, bool bilevel);

    /// `previous` is the address of the mark of the session before.
    QByteArray header(std::uint32_t previous) const;
    /// The longer header of a session in progress.
    QByteArray runningHeader(std::uint32_t previous) const;
    QByteArray minutes() const;
    /// As it stands in the session ring: header and minutes behind their marks.
    QByteArray stored(std::uint32_t previous) const;

    static constexpr int headerSize(bool bilevel) { return bilevel ? 100 : 84; }
    static constexpr int runningHeaderSize(bool bilevel) { return bilevel ? 132 : 104; }
    static constexpr int previousAt(bool bilevel) { return bilevel ? 48 : 36; }

private:
    QByteArray autoHeader(std::uint32_t previous) const;
    QByteArray bilevelHeader(std::uint32_t previous) const;
    void writeTimes(QByteArray &header) const;
    /// Apnoeas and hypopnoeas outside the ramp, then in it.
    void writeEventSeconds(QByteArray &header, qsizetype at) const;
    template <typename Value>
    int sum(Value value) const;
    /// Mean over the minutes with the mask on, to the nearest whole number.
    template <typename Value>
    int mean(Value value) const;

    const TherapySession &m_session;
    const DeviceSettings m_settings;
    const bool m_bilevel;
};

/// Two decimal digits in one byte.
char toBcd(int value);
void writeWordAt(QByteArray &bytes, qsizetype at, int value);
/// Low word first, each word high byte first.
void writeDoubleWordAt(QByteArray &bytes, qsizetype at, std::uint32_t value);
