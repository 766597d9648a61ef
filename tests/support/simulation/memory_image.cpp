#include "tests/support/simulation/memory_image.h"

#include "tests/support/simulation/session_record.h"

#include <algorithm>
#include <numeric>

namespace
{

constexpr int patientTextLengths[] = {30, 20, 30, 30};

void append(QByteArray &bytes, std::uint32_t value, int count, bool highFirst)
{
    for (int i = 0; i < count; ++i)
        bytes.append(static_cast<char>(value >> 8 * (highFirst ? count - 1 - i : i)));
}

QByteArray toBlock(std::initializer_list<int> values)
{
    QByteArray block;
    for (const int value : values)
        block.append(static_cast<char>(value));
    return block;
}

QByteArray bilevelBlock(const DeviceSettings &s)
{
    return toBlock({s.pressure, s.maskLeak, s.rampStart, s.ramp, s.longestRamp, s.flags, s.expiratory,
                    s.inspiratory, s.backupRate, s.ratio, s.inspiratoryTrigger, s.expiratoryTrigger,
                    s.riseTime, s.calibration});
}

int usageOf(const TherapySession &session)
{
    return static_cast<int>(std::ranges::count(session.minutes, true, &TherapyMinute::maskOn));
}

} // namespace

QByteArray configurationBlock(const DeviceSettings &s, bool bilevel)
{
    return bilevel ? bilevelBlock(s)
                   : toBlock({s.pressure, s.maskLeak, s.minimum, s.maximum, s.rampStart, s.ramp,
                              s.longestRamp, s.apnoeaMaximum, s.flags, s.calibration, s.mode, s.modeMemory});
}

QByteArray storedBlock(const DeviceSettings &s, bool bilevel)
{
    return bilevel ? bilevelBlock(s)
                   : toBlock({s.pressure, s.maskLeak, s.rampStart, s.ramp, s.longestRamp, s.flags, s.maximum,
                              s.minimum, s.mode, s.modeMemory, s.apnoeaMaximum, s.calibration});
}

DeviceSettings fromConfigurationBlock(const QByteArray &block, bool bilevel, const DeviceSettings &before)
{
    DeviceSettings s = before;
    const auto fill = [&](std::initializer_list<int *> fields) {
        qsizetype at = 0;
        for (int *field : fields)
            *field = static_cast<std::uint8_t>(block.at(at++));
    };
    if (bilevel)
        fill({&s.pressure, &s.maskLeak, &s.rampStart, &s.ramp, &s.longestRamp, &s.flags, &s.expiratory,
              &s.inspiratory, &s.backupRate, &s.ratio, &s.inspiratoryTrigger, &s.expiratoryTrigger,
              &s.riseTime, &s.calibration});
    else
        fill({&s.pressure, &s.maskLeak, &s.minimum, &s.maximum, &s.rampStart, &s.ramp, &s.longestRamp,
              &s.apnoeaMaximum, &s.flags, &s.calibration, &s.mode});
    return s;
}

MemoryImage::MemoryImage(const DeviceDescription &device) : m_bilevel(::isBilevel(device.type))
{
    sessionWords = static_cast<std::uint32_t>(SessionRecord::headerSize(m_bilevel) / 2);
    settingsWords = m_bilevel ? 14 : 12;
    settingsCount = static_cast<int>(device.formerSettings.size()) + 1;
    programmedWords = m_bilevel ? 30 : 56;
    const std::uint32_t flowNeeded =
        std::accumulate(device.flow.begin(), device.flow.end(), std::uint32_t{2},
                        [](std::uint32_t words, const FlowRecording &one) {
                            return words + 6 + static_cast<std::uint32_t>(one.samples.size() / 600) * 301;
                        });

    identity = reserve(192);
    patient = reserve(512);
    currentSession = reserve(static_cast<std::uint32_t>(SessionRecord::runningHeaderSize(m_bilevel) / 2));
    compliance = reserve(8);
    configuration = reserve(16);
    dates = reserve(16);
    settingsStack = reserve(settingsWords * static_cast<std::uint32_t>(settingsCount));
    programmedSettings = reserve(programmedWords * programmedCount);
    flow = reserve(std::max(device.flowWords, flowNeeded));
    ring = reserve(device.ringWords);
    m_bytes.append(-m_bytes.size() & 2047, '\0'); // its size is told in units of 1024 words

    writeIdentity(device);
    writePatient(device);
    writeConfiguration(device);
    writeSettings(device);
    writeFlow(device);
    writeSessions(device);
}

/// Leaves some words free behind each area, so that nothing reads well past its end.
MemoryImage::Area MemoryImage::reserve(std::uint32_t size)
{
    const Area area{m_base + words(), size};
    m_bytes.append(2 * (size + 16), '\0');
    return area;
}

bool MemoryImage::contains(const Area &area) const
{
    return area.address >= m_base && area.address - m_base <= words() &&
           area.words <= words() - (area.address - m_base);
}

QByteArray MemoryImage::read(const Area &area) const
{
    return m_bytes.mid(2 * (area.address - m_base), 2 * area.words);
}

void MemoryImage::write(std::uint32_t address, QByteArrayView bytes)
{
    std::ranges::copy(bytes, m_bytes.begin() + 2 * (address - m_base));
}

void MemoryImage::writeWord(std::uint32_t address, int value)
{
    writeWordAt(m_bytes, 2 * (address - m_base), value);
}

int MemoryImage::readWord(std::uint32_t address) const
{
    const QByteArray word = read({address, 1});
    return static_cast<std::uint8_t>(word.at(0)) << 8 | static_cast<std::uint8_t>(word.at(1));
}

QByteArray MemoryImage::readLowBytes(const Area &area) const
{
    QByteArray bytes;
    for (std::uint32_t i = 0; i < area.words; ++i)
        bytes.append(m_bytes.at(2 * (area.address - m_base + i) + 1));
    return bytes;
}

void MemoryImage::writeLowBytes(std::uint32_t address, QByteArrayView bytes)
{
    for (const char byte : bytes)
        writeWord(address++, static_cast<std::uint8_t>(byte));
}

void MemoryImage::clear(const Area &area)
{
    write(area.address, QByteArray(2 * area.words, '\0'));
}

void MemoryImage::writeIdentity(const DeviceDescription &device)
{
    writeLowBytes(identity.address + serialNumberAt, device.serialNumber.leftJustified(20, ' ', true));
    writeLowBytes(identity.address + inventoryNumberAt, device.inventoryNumber.leftJustified(10, ' ', true));
    writeStack(informationsAt, device.informations);
    writeStack(errorsAt, device.errors);
    writeStack(humidifierErrorsAt, device.humidifierErrors);
    writeStack(accessoryErrorsAt, device.accessoryErrors);
    writeWord(identity.address + hourMeterAt, device.hourMeter / 60);
    writeWord(identity.address + hourMeterAt + 1, device.hourMeter % 60);
    QByteArray code = device.randomCode.leftJustified(6, ' ', true);
    std::ranges::reverse(code); // its last character comes first
    writeLowBytes(identity.address + randomCodeAt, code);
}

void MemoryImage::writeStack(std::uint32_t at, const std::vector<StackEntry> &entries)
{
    QByteArray bytes;
    for (const auto &[code, time] : entries) {
        bytes.append(static_cast<char>(code));
        for (const int value : {time.day, time.month, time.year % 100, time.hour, time.minute})
            bytes.append(toBcd(value));
    }
    writeLowBytes(identity.address + at, bytes.left(30));
}

void MemoryImage::writePatient(const DeviceDescription &device)
{
    std::uint32_t address = patient.address;
    const int *length = patientTextLengths;
    for (const QString &text : {device.lastName, device.firstName, device.physician, device.specialist}) {
        QByteArray bytes;
        for (const QChar character : text.left(*length))
            append(bytes, character.unicode(), 2, true);
        writeLowBytes(address, bytes);
        address += 2 * static_cast<std::uint32_t>(*length++);
    }
}

void MemoryImage::writeConfiguration(const DeviceDescription &device)
{
    const int usage = std::accumulate(device.sessions.begin(), device.sessions.end(), 0,
                                      [](int sum, const TherapySession &one) { return sum + usageOf(one); });
    const int minutes = device.complianceMinutes.value_or(usage);
    writeWord(compliance.address, minutes / 60);
    writeWord(compliance.address + 1, minutes % 60);
    writeWord(compliance.address + 2,
              device.countedSessions.value_or(static_cast<int>(device.sessions.size())));

    const Moment &first = device.firstUse;
    writeLowBytes(configuration.address, device.patientReference.leftJustified(8, ' ', true));
    std::uint32_t at = configuration.address + 8;
    for (const int value : {first.day, first.month, first.year % 100, first.hour, first.minute})
        writeWord(at++, toBcd(value));
    writeWord(at++, device.meterAtFirstUse / 60);
    writeWord(at, device.meterAtFirstUse % 60);
}

void MemoryImage::writeSettings(const DeviceDescription &device)
{
    newestSettings = device.settingsStart;
    for (const DeviceSettings &settings : device.formerSettings) {
        writeLowBytes(settingsStack.address + settingsWords * static_cast<std::uint32_t>(newestSettings),
                      storedBlock(settings, m_bilevel));
        newestSettings = (newestSettings + 1) % settingsCount;
    }
    writeLowBytes(settingsStack.address + settingsWords * static_cast<std::uint32_t>(newestSettings),
                  storedBlock(device.settings, m_bilevel));
}

void MemoryImage::writeFlow(const DeviceDescription &device)
{
    const std::uint32_t first = flow.address + 2; // behind the write pointer
    const std::uint32_t size = flow.words - 2;
    std::uint32_t at = device.flowStart % size;
    const auto writeBytes = [&](const QByteArray &bytes) {
        for (qsizetype i = 0; i < bytes.size(); i += 2, at = (at + 1) % size)
            write(first + at, bytes.mid(i, 2));
    };
    for (const auto &[start, samples] : device.flow) {
        const int minutes = static_cast<int>(samples.size() / 600);
        for (int minute = 0; minute < minutes; ++minute) {
            QByteArray block(reinterpret_cast<const char *>(samples.data()) + 600 * minute, 600);
            std::uint32_t sum = 0;
            for (qsizetype i = 0; i < block.size(); ++i)
                sum += static_cast<std::uint32_t>(static_cast<std::uint8_t>(block.at(i)))
                       << (i % 2 == 0 ? 8 : 0);
            append(block, sum, 2, true);
            writeBytes(block);
        }
        QByteArray header("\xFF\0\xFF\0", 4);
        for (const int value :
             {start.day, start.month, start.year % 100, start.hour, start.minute, start.second})
            header.append(toBcd(value));
        header.append(static_cast<char>(minutes / 60)).append(static_cast<char>(minutes % 60));
        writeBytes(header);
    }
    flowEnd = at == 0 && !device.flow.empty() ? flow.address + flow.words : first + at;
    writeDoubleWordAt(m_bytes, 2 * (flow.address - m_base), flowEnd);
}

std::uint32_t MemoryImage::writeToRing(std::uint32_t address, QByteArrayView bytes)
{
    for (qsizetype i = 0; i < bytes.size(); i += 2) {
        write(address, bytes.sliced(i, 2));
        address = ring.address + (address + 1 - ring.address) % ring.words;
    }
    return address;
}

void MemoryImage::writeSessions(const DeviceDescription &device)
{
    writePosition = ring.address + device.ringStart % ring.words;
    for (const TherapySession &session : device.sessions)
        appendSession(session, device.settings);
    if (device.running)
        writeRunning(*device.running, device.settings);
    writeNewestSession();
}

void MemoryImage::appendSession(const TherapySession &session, const DeviceSettings &settings)
{
    const std::uint32_t mark = writePosition;
    writePosition = writeToRing(mark, SessionRecord(session, settings, m_bilevel).stored(newestSession));
    newestSession = mark;
    ++storedSessions;
}

/// The record of the session in progress points to it, also while there is none.
void MemoryImage::writeNewestSession()
{
    writeDoubleWordAt(m_bytes, 2 * (currentSession.address - m_base) + SessionRecord::previousAt(m_bilevel),
                      newestSession);
}

void MemoryImage::writeRunning(const TherapySession &session, const DeviceSettings &settings)
{
    const SessionRecord record(session, settings, m_bilevel);
    writeToRing(writePosition, record.stored(newestSession));
    write(currentSession.address, record.runningHeader(newestSession));
}

void MemoryImage::storeRunning(const TherapySession &session, const DeviceSettings &settings)
{
    appendSession(session, settings);
    clear(currentSession);
    writeNewestSession();
    const int minutes =
        60 * readWord(compliance.address) + readWord(compliance.address + 1) + usageOf(session);
    writeWord(compliance.address, minutes / 60);
    writeWord(compliance.address + 1, minutes % 60);
    writeWord(compliance.address + 2, readWord(compliance.address + 2) + 1);
}

void MemoryImage::eraseSessions()
{
    clear(ring);
    clear(currentSession);
    storedSessions = 0;
    newestSession = 0;
    writePosition = ring.address;
}

void MemoryImage::eraseCompliance()
{
    clear(compliance);
}

void MemoryImage::eraseStacks()
{
    for (const std::uint32_t at : {informationsAt, errorsAt, humidifierErrorsAt, accessoryErrorsAt})
        clear({identity.address + at, 30});
}

QByteArray MemoryImage::download(int origin) const
{
    QByteArray header(1, static_cast<char>(origin));
    for (const std::uint32_t value :
         {m_base, words(), ring.address, ring.words, newestSession, writePosition})
        append(header, value, 3, false);
    append(header, sessionWords, 1, true);
    append(header, 0, 2, true);
    for (const Area &area : {identity, patient, currentSession, compliance, configuration, dates}) {
        append(header, area.words, 2, true);
        append(header, area.address, 3, true);
    }
    append(header, settingsStack.address, 3, true);
    append(header, static_cast<std::uint32_t>(settingsCount), 1, true);
    append(header, settingsWords, 1, true);
    append(header, static_cast<std::uint32_t>(newestSettings), 1, true);
    for (const std::uint32_t value : {flow.address, flow.words, flowEnd})
        header.append(QByteArray::number(value, 16).toUpper().rightJustified(6, '0'));
    return header + m_bytes;
}
