#include "tests/support/simulation/session_record.h"

#include "tests/support/simulation/memory_image.h"

#include <functional>

namespace
{

using Minute = TherapyMinute;

int maskOn(const Minute &minute)
{
    return minute.maskOn;
}

void writeByteAt(QByteArray &bytes, qsizetype at, int value)
{
    bytes[at] = static_cast<char>(value);
}

} // namespace

char toBcd(int value)
{
    return static_cast<char>(value / 10 * 16 + value % 10);
}

void writeWordAt(QByteArray &bytes, qsizetype at, int value)
{
    writeByteAt(bytes, at, value >> 8);
    writeByteAt(bytes, at + 1, value);
}

void writeDoubleWordAt(QByteArray &bytes, qsizetype at, std::uint32_t value)
{
    writeWordAt(bytes, at, static_cast<int>(value & 0xFFFF));
    writeWordAt(bytes, at + 2, static_cast<int>(value >> 16));
}

SessionRecord::SessionRecord(const TherapySession &session, const DeviceSettings &settings, bool bilevel)
    : m_session(session), m_settings(session.settings.value_or(settings)), m_bilevel(bilevel)
{
}

template <typename Value>
int SessionRecord::sum(Value value) const
{
    int total = 0;
    for (const Minute &minute : m_session.minutes)
        total += std::invoke(value, minute);
    return total;
}

template <typename Value>
int SessionRecord::mean(Value value) const
{
    const int count = sum(maskOn);
    const int total =
        sum([&](const Minute &minute) { return minute.maskOn ? std::invoke(value, minute) : 0; });
    return count == 0 ? 0 : (2 * total + count) / (2 * count);
}

void SessionRecord::writeTimes(QByteArray &header) const
{
    const Moment &start = m_session.start;
    const int duration = static_cast<int>(m_session.minutes.size());
    const int usage = sum(maskOn);
    qsizetype at = 1;
    for (const int value :
         {start.day, start.month, start.year % 100, start.hour, start.minute, start.second}) {
        header[at] = toBcd(value);
        at += 2;
    }
    for (const int value : {duration / 60, duration % 60, usage / 60, usage % 60}) {
        writeByteAt(header, at, value);
        at += 2;
    }
}

void SessionRecord::writeEventSeconds(QByteArray &header, qsizetype at) const
{
    for (const bool inRamp : {false, true})
        for (const auto seconds : {&Minute::apnoeaSeconds, &Minute::hypopnoeaSeconds}) {
            writeWordAt(header, at,
                        sum([=](const Minute &m) { return m.inRamp == inRamp ? m.*seconds : 0; }));
            at += 2;
        }
}

QByteArray SessionRecord::autoHeader(std::uint32_t previous) const
{
    QByteArray header(headerSize(false), '\0');
    writeTimes(header);
    writeByteAt(header, 21, mean(&Minute::pressure));
    writeByteAt(header, 23, mean(&Minute::leak));
    writeWordAt(header, 24, sum(&Minute::obstructiveApnoeas));
    writeWordAt(header, 26, sum(&Minute::centralApnoeas));
    writeWordAt(header, 28, sum(&Minute::obstructiveHypopnoeas));
    writeWordAt(header, 30, sum(&Minute::centralHypopnoeas));
    writeWordAt(header, 32, sum(&Minute::snores));
    writeWordAt(header, 34, sum(&Minute::runs));
    writeDoubleWordAt(header, previousAt(false), previous);
    writeByteAt(header, 41, sum(&Minute::settingsChanged));
    writeWordAt(header, 42, static_cast<int>(m_session.minutes.size()) - sum(maskOn));
    writeWordAt(header, 44, sum(&Minute::inRamp));
    writeWordAt(header, 46, static_cast<int>(m_session.minutes.size()));
    writeEventSeconds(header, 48);
    qsizetype at = 57;
    for (const char value : storedBlock(m_settings, false)) {
        header[at] = value;
        at += 2;
    }
    writeByteAt(header, 81, m_session.missingSeconds);
    return header;
}

QByteArray SessionRecord::bilevelHeader(std::uint32_t previous) const
{
    const int breaths = sum(&Minute::breaths);
    const auto weighted = [&](auto value) {
        const int total = sum([&](const Minute &m) { return m.breaths * std::invoke(value, m); });
        return breaths == 0 ? 0 : (2 * total + breaths) / (2 * breaths);
    };
    QByteArray header(headerSize(true), '\0');
    writeTimes(header);
    writeByteAt(header, 21, mean(&Minute::pressure));
    writeByteAt(header, 23, weighted(&Minute::breaths));
    writeByteAt(header, 25, m_session.inspiratoryShare);
    writeByteAt(header, 27, weighted(&Minute::spontaneous));
    writeWordAt(header, 28, breaths);
    writeByteAt(header, 31, mean(&Minute::leak));
    writeWordAt(header, 32, sum(&Minute::obstructiveApnoeas));
    writeWordAt(header, 34, sum(&Minute::centralApnoeas));
    writeWordAt(header, 36, sum(&Minute::obstructiveHypopnoeas));
    writeWordAt(header, 38, sum(&Minute::centralHypopnoeas));
    writeWordAt(header, 40, sum(&Minute::snores));
    writeWordAt(header, 42, sum(&Minute::runs));
    writeByteAt(header, 45, sum(&Minute::settingsChanged));
    writeDoubleWordAt(header, previousAt(true), previous);
    writeWordAt(header, 52, static_cast<int>(m_session.minutes.size()) - sum(maskOn));
    writeWordAt(header, 54, sum(&Minute::inRamp));
    writeWordAt(header, 56, static_cast<int>(m_session.minutes.size()));
    writeEventSeconds(header, 60);
    qsizetype at = 69;
    for (const char value : storedBlock(m_settings, true)) {
        header[at] = value;
        at += 2;
    }
    writeByteAt(header, 97, m_session.missingSeconds);
    return header;
}

QByteArray SessionRecord::header(std::uint32_t previous) const
{
    QByteArray header = m_bilevel ? bilevelHeader(previous) : autoHeader(previous);
    // The sum runs over the words of the header, so its even bytes fall out, and over every byte of the
    // minutes.
    int total = m_session.damaged ? 1 : 0;
    for (qsizetype at = 1; at < header.size() - 2; at += 2)
        total += header.at(at);
    for (const char byte : minutes())
        total += byte;
    header.back() = static_cast<char>(total);
    return header;
}

QByteArray SessionRecord::runningHeader(std::uint32_t previous) const
{
    QByteArray header = this->header(previous);
    const qsizetype at = header.size();
    header.append(runningHeaderSize(m_bilevel) - at, '\0');
    const int samples = sum(maskOn);
    const auto pressures =
        static_cast<std::uint32_t>(sum([](const Minute &m) { return m.maskOn * m.pressure; }));
    const auto leaks = static_cast<std::uint32_t>(sum([](const Minute &m) { return m.maskOn * m.leak; }));
    if (!m_bilevel) {
        writeDoubleWordAt(header, 92, pressures);
        writeWordAt(header, 96, samples);
        writeWordAt(header, 98, samples);
        writeDoubleWordAt(header, 100, leaks);
        return header;
    }
    const int breaths = sum(&Minute::breaths);
    writeWordAt(header, 102, breaths);
    writeWordAt(header, 108, samples);
    writeWordAt(header, 110, samples);
    writeDoubleWordAt(header, 112, pressures);
    writeDoubleWordAt(header, 116, leaks);
    writeDoubleWordAt(header, 120,
                      static_cast<std::uint32_t>(sum([](const Minute &m) { return m.breaths * m.breaths; })));
    writeDoubleWordAt(header, 124, static_cast<std::uint32_t>(breaths * m_session.inspiratoryShare));
    writeWordAt(header, 128, sum([](const Minute &m) { return m.breaths * m.spontaneous; }) / 100);
    return header;
}

QByteArray SessionRecord::minutes() const
{
    QByteArray bytes;
    const auto add = [&](auto... values) { (bytes.append(static_cast<char>(values)), ...); };
    for (const Minute &m : m_session.minutes) {
        const int leak = m.maskOn ? m.leak : 255;
        const int events = m.obstructiveApnoeas | m.centralApnoeas << 2 | m.obstructiveHypopnoeas << 4 |
                           m.centralHypopnoeas << 6;
        const int changed = m.settingsChanged ? 0x80 : 0;
        const int snores = m.snores | (m.inRamp ? 0x80 : 0);
        if (m_bilevel)
            add(m.breaths, m.spontaneous, leak, events, changed | (m.maskOn ? 0 : 0x20) | m.runs, snores, 0,
                m.volume);
        else
            add(m.pressure, leak, events, changed | m.runs, snores, 0);
    }
    return bytes;
}

QByteArray SessionRecord::stored(std::uint32_t previous) const
{
    return "\xFE\xA1" + header(previous) + "\x03\x92" + minutes();
}
