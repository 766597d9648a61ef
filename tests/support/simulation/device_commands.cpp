#include "tests/support/simulation/device_commands.h"

#include "common/foundation/values/clock.h"
#include "tests/support/simulation/session_record.h"

#include <QtEndian>

#include <QByteArrayList>

#include <algorithm>
#include <numeric>

namespace
{

const QByteArray wrongFormat = "@01";
const QByteArray wrongValue = "@02";
const QByteArray unknownCommand = "@04";
const QByteArray wrongSettingsSum = "@51";

QByteArray digits(std::uint32_t value, int count)
{
    return QByteArray::number(value, 16).toUpper().rightJustified(count, '0', true);
}

std::uint32_t number(const QByteArray &text, qsizetype at, qsizetype count)
{
    return text.mid(at, count).toUInt(nullptr, 16);
}

QByteArray bytes(std::initializer_list<int> values)
{
    QByteArray result;
    for (const int value : values)
        result.append(static_cast<char>(value));
    return result;
}

// The algorithm's parameters as the factory sets them, in the blocks in which they are read and written.
const QByteArray commandRules = bytes({60, 10, 5, 10, 5, 60, 5, 10, 5, 120, 10, 10, 50, 10});
const QByteArray flowRules = bytes({0, 0, 0, 7, 1, 1, 1, 3, 3});
const QByteArray titrationRules = bytes({80, 2, 0, 25, 50, 10, 3, 3, 5, 10, 200, 100, 5, 5, 0});

int sumOf(const QByteArray &text)
{
    return std::accumulate(text.begin(), text.end(), 0) & 0xFF;
}

} // namespace

DeviceCommands::DeviceCommands(const DeviceDescription &device)
    : memory(device), settings(device.settings), m_device(device), m_online(device.running.has_value()),
      m_accessory(device.accessory)
{
    addIdentity(device);
    addClock();
    addSettings();
    addProgrammedSettings();
    addMemory();
    addStacks();
    addErasing();
    addLive();
    addCalibration();
    addAccessories();
}

void DeviceCommands::setMemory(const DeviceDescription &device)
{
    memory = MemoryImage(device);
    m_device = device;
    m_accessory = device.accessory;
    m_online = device.running.has_value();
    m_grownUntil = time.now();
}

QByteArray DeviceCommands::answer(const QByteArray &command)
{
    growSession();
    const auto found = m_answers.find(command.size() < 2 ? '\0' : command.at(1));
    return found == m_answers.end() ? unknownCommand : found->second(command.mid(2));
}

void DeviceCommands::addText(char read, char write, const QByteArray &value)
{
    m_values[read] = value;
    m_answers[read] = [read, this](const QByteArray &) { return QByteArray("@") + read + m_values[read]; };
    m_answers[write] = [read, write, this](const QByteArray &text) {
        if (text.size() != m_values[read].size())
            return wrongFormat;
        m_values[read] = text;
        return QByteArray("@") + write;
    };
}

void DeviceCommands::addBytes(char read, char write, const QByteArray &value)
{
    addText(read, write, value);
    m_answers[write] = [read, write, this](const QByteArray &text) {
        const QByteArray written = QByteArray::fromHex(text);
        if (text.size() != 2 * m_values[read].size() || written.toHex().toUpper() != text)
            return wrongFormat;
        m_values[read] = written;
        return QByteArray("@") + write;
    };
}

void DeviceCommands::addEcho(char letter, qsizetype length)
{
    m_answers[letter] = [=](const QByteArray &parameters) {
        return parameters.size() == length ? QByteArray("@") + letter : wrongFormat;
    };
}

void DeviceCommands::addIdentity(const DeviceDescription &device)
{
    addEcho('Z', 0);
    m_answers['g'] = [type = device.type](const QByteArray &) {
        return QByteArray("@g") + static_cast<char>(DeviceTypeSWtoHW(type));
    };
    m_answers['i'] = [version = device.softwareVersion.leftJustified(12, ' ', true)](const QByteArray &) {
        return "@i" + version + '\0';
    };
    // What is kept in the memory as well changes there too.
    const auto addStored = [this](char read, char write, const QByteArray &value, std::uint32_t address) {
        addText(read, write, value);
        m_answers[write] = [=, this, store = m_answers[write]](const QByteArray &text) {
            const QByteArray result = store(text);
            memory.writeLowBytes(address, m_values[read]);
            return result;
        };
    };
    const std::uint32_t identity = memory.identity.address;
    addStored('&', '*', device.serialNumber.leftJustified(20, ' ', true),
              identity + MemoryImage::serialNumberAt);
    addStored('Q', 'R', device.inventoryNumber.leftJustified(10, ' ', true),
              identity + MemoryImage::inventoryNumberAt);
    addStored('%', 'S', device.patientReference.leftJustified(8, ' ', true), memory.configuration.address);
    m_answers['S'] = [this, store = m_answers['S']](const QByteArray &reference) {
        const QByteArray result = store(reference);
        if (result != wrongFormat) { // a new patient
            eraseSessions();
            memory.eraseCompliance();
            settings = DeviceSettings();
        }
        return result;
    };

    const int meter = device.hourMeter;
    addBytes('+', '-', bytes({meter / 60 >> 8, meter / 60, meter % 60}));
}

void DeviceCommands::addClock()
{
    m_values['b'] = "0"; // the flag in front of the weekday
    m_answers['b'] = [this](const QByteArray &) {
        const CMyOleDateTime now = Clock::now() + CMyOleDateTimeSpan(m_clockOffset);
        const auto fields = now.fields();
        QByteArray text = "@b" + m_values['b'] + QByteArray::number((now.GetDayOfWeek() + 5) % 7 + 1);
        for (const int value :
             {fields.day, fields.month, fields.year % 100, fields.hour, fields.minute, fields.second})
            text += ';' + QByteArray::number(value).rightJustified(2, '0');
        return text;
    };
    m_answers['a'] = [this](const QByteArray &text) {
        const QByteArrayList parts = text.split(';');
        if (parts.size() != 7 || parts.front().size() != 2)
            return wrongFormat;
        const auto part = [&](int at) { return parts.at(at).toInt(); };
        const CMyOleDateTime time(2000 + part(3), part(2), part(1), part(4), part(5), part(6));
        if (!time.isValid())
            return wrongValue;
        m_clockOffset = (time - Clock::now()).days();
        m_values['b'] = text.left(1);
        return QByteArray("@a");
    };
}

void DeviceCommands::addSettings()
{
    m_answers['!'] = [this](const QByteArray &) { return "@!" + configuration(); };
    m_answers['#'] = [this](const QByteArray &parameters) { return writeConfiguration(parameters); };
    m_answers['t'] = [this](const QByteArray &) { return "@t" + defaultSettings(); };
    addBytes('d', 'c', bytes({0, 2, 6, 5, 0})); // unit, humidifier, heated tube, brightness, automatic start
    addBytes('O', 'P', commandRules);
    addBytes('r', 's', flowRules);
    if (!memory.isBilevel())
        addBytes('u', 'v', titrationRules);
}

QByteArray DeviceCommands::configuration() const
{
    const bool recording = m_device.running.has_value();
    // The session in progress has a number too.
    const int sessions = memory.storedSessions + 1;
    const int accessories = 0x11 |
                            (m_accessory.kind == 'A'   ? 0x02
                             : m_accessory.kind == 'B' ? 0x04
                                                       : 0) |
                            (m_accessory.kind == 'C' ? 0x08 : 0);
    QByteArray block = configurationBlock(settings, memory.isBilevel());
    if (memory.isBilevel()) {
        block += bytes({m_online | recording << 1 | m_ramp << 2});
    } else {
        block[10] = static_cast<char>(settings.mode | m_online | recording << 1 | m_ramp << 6);
    }
    block += bytes({sessions, sessions >> 8, accessories});
    return block + QByteArray(m_online ? "THERAPY" : "STANDBY").leftJustified(16, ' ');
}

/// Recording is not switched by this command: its bit is ignored. Stand-by ends a session in progress.
QByteArray DeviceCommands::writeConfiguration(const QByteArray &parameters)
{
    const QByteArray block = QByteArray::fromHex(parameters);
    const qsizetype status = memory.isBilevel() ? 14 : 10;
    if (parameters.size() != 2 * (status + 1) || block.size() != status + 1)
        return wrongFormat;
    settings = fromConfigurationBlock(block, memory.isBilevel(), settings);
    settings.mode &= 0xBC;
    m_online = block.at(status) & 0x01;
    m_ramp = block.at(status) & 0x40;
    if (!m_online)
        storeSession();
    return "@#";
}

/// The factory's values, not those that were written since.
QByteArray DeviceCommands::defaultSettings() const
{
    const DeviceSettings s;
    const auto rules = [](std::initializer_list<int> places) {
        QByteArray values;
        for (const int place : places)
            values.append(commandRules.at(place));
        return values;
    };
    if (memory.isBilevel())
        return configurationBlock(s, true) + flowRules.first(4) + rules({10, 12, 13, 3, 4, 2}) +
               bytes({40, 200, 30, 250, 0, 2, 6, 1, 5});
    return bytes({s.pressure, s.maskLeak, s.minimum, s.maximum, s.ramp, s.longestRamp, s.flags, 2}) +
           flowRules.first(8) + bytes({20}) + rules({0, 8, 9, 10, 5, 2, 3, 1, 7, 12, 13, 11, 6, 4}) +
           bytes({40, 200, s.modeMemory, s.mode}) + titrationRules.first(2) + bytes({s.apnoeaMaximum}) +
           titrationRules.mid(3, 11) + bytes({s.rampStart, s.calibration, 0, 6, 1, 5});
}

void DeviceCommands::addProgrammedSettings()
{
    m_answers['/'] = [this](const QByteArray &) {
        return "@/" + digits(memory.programmedWords, 4) + digits(memory.programmedSettings.address, 6) +
               digits(MemoryImage::programmedCount, 2) + digits(0, 2);
    };
    m_answers[']'] = [this](const QByteArray &parameters) { return writeProgrammedSettings(parameters); };
}

/// A set comes in two commands: "A" with the first settings, "B" with the rest and the date of the change.
QByteArray DeviceCommands::writeProgrammedSettings(const QByteArray &parameters)
{
    const bool first = parameters.startsWith('A');
    const bool bilevel = memory.isBilevel();
    const qsizetype length = bilevel ? (first ? 53 : 13) : 59;
    if (parameters.size() != length || !(first || parameters.startsWith('B')))
        return wrongFormat;
    const int set = static_cast<int>(parameters.mid(1, 2).toUInt(nullptr, first || bilevel ? 16 : 10));
    if (set >= MemoryImage::programmedCount)
        return wrongValue;

    const std::uint32_t address =
        memory.programmedSettings.address + memory.programmedWords * static_cast<std::uint32_t>(set);
    const QByteArray values = QByteArray::fromHex(parameters.mid(3));
    if (first) {
        memory.writeLowBytes(address + 5, values);
    } else {
        memory.writeLowBytes(address + 33, values.chopped(5));
        memory.writeLowBytes(address, values.last(5)); // decimal digits, so the bytes are BCD
    }
    const QByteArray stored = memory.readLowBytes({address + 5, memory.programmedWords - 5});
    const bool complete = first == bilevel;
    if (complete && sumOf(stored.chopped(1)) != static_cast<std::uint8_t>(stored.back()))
        return wrongSettingsSum;
    return "@]";
}

void DeviceCommands::addMemory()
{
    m_answers['U'] = [this](const QByteArray &parameters) { return readMemory(parameters); };
    m_answers['I'] = [this](const QByteArray &parameters) { return writeMemory(parameters); };
    m_answers['T'] = [this](const QByteArray &) {
        return "@T" + bytes({static_cast<int>(memory.sessionWords), 1});
    };
    m_answers['Y'] = [this](const QByteArray &) {
        return "@Y" + digits(memory.words() / 1024, 3) + digits(memory.ring.address, 6) +
               digits(memory.ring.words, 6) + digits(memory.writePosition, 6) + digits(memory.base(), 6);
    };
    m_answers['w'] = [this](const QByteArray &) {
        QByteArray text = "@w0000";
        for (const auto &area : {memory.identity, memory.patient, memory.currentSession, memory.compliance,
                                 memory.configuration, memory.dates})
            text += digits(area.words, 4) + digits(area.address, 6);
        return text;
    };
    m_answers['x'] = [this](const QByteArray &) {
        return "@x" + digits(memory.settingsStack.address, 6) +
               digits(static_cast<std::uint32_t>(memory.settingsCount), 2) + digits(memory.settingsWords, 2) +
               digits(static_cast<std::uint32_t>(memory.newestSettings), 2);
    };
    m_answers['y'] = [this](const QByteArray &) {
        return "@y" + digits(memory.dates.words, 4) + digits(memory.dates.address, 6);
    };
    m_answers['J'] = [this](const QByteArray &) {
        return "@J" + digits(memory.flow.address, 6) + digits(memory.flow.words, 6) +
               digits(memory.flowEnd, 6);
    };
}

QByteArray DeviceCommands::readMemory(const QByteArray &parameters) const
{
    if (parameters.size() != 11)
        return wrongFormat;
    const MemoryImage::Area area{number(parameters, 1, 6), number(parameters, 7, 4)};
    return parameters.startsWith('0') && memory.contains(area) ? "@U" + memory.read(area) : wrongValue;
}

QByteArray DeviceCommands::writeMemory(const QByteArray &parameters)
{
    const MemoryImage::Area area{number(parameters, 3, 6), number(parameters, 1, 2)};
    if (parameters.size() != 9 + 4 * static_cast<qsizetype>(area.words))
        return wrongFormat;
    if (!parameters.startsWith('0') || !memory.contains(area))
        return wrongValue;
    memory.write(area.address, QByteArray::fromHex(parameters.mid(9)));
    return "@I";
}

void DeviceCommands::addStacks()
{
    const auto stacks = [this](char letter, std::uint32_t first, std::uint32_t second) {
        m_answers[letter] = [=, this](const QByteArray &) {
            const std::uint32_t identity = memory.identity.address;
            return QByteArray("@") + letter + memory.readLowBytes({identity + first, 30}) +
                   memory.readLowBytes({identity + second, 30});
        };
    };
    stacks('n', MemoryImage::informationsAt, MemoryImage::errorsAt);
    stacks('e', MemoryImage::humidifierErrorsAt, MemoryImage::accessoryErrorsAt);
    m_answers['m'] = [this](const QByteArray &) { return "@m" + statistics(); };
}

/// Of all stored minutes, for the last days and for the whole time alike.
QByteArray DeviceCommands::statistics() const
{
    int minutes = 0, events = 0, central = 0, pressure = 0, leak = 0, longNights = 0;
    if (memory.storedSessions > 0) {
        for (const TherapySession &session : m_device.sessions) {
            const int before = minutes;
            for (const TherapyMinute &m : session.minutes) {
                if (!m.maskOn)
                    continue;
                ++minutes;
                central += m.centralApnoeas + m.centralHypopnoeas;
                events +=
                    m.obstructiveApnoeas + m.obstructiveHypopnoeas + m.centralApnoeas + m.centralHypopnoeas;
                pressure += m.pressure;
                leak += m.leak;
            }
            longNights += minutes - before > 240 ? 1 : 0;
        }
    }
    const int divisor = std::max(minutes, 1);
    const int index = events * 600 / divisor, centralIndex = central * 600 / divisor;
    const QByteArray rates =
        bytes({index >> 8, index, centralIndex >> 8, centralIndex, pressure / divisor, leak / divisor, 0});
    const int days = memory.storedSessions;
    return bytes({minutes >> 8, minutes}) + rates + bytes({days, days, longNights}) +
           bytes({minutes >> 24, minutes >> 16, minutes >> 8, minutes}) + rates;
}

void DeviceCommands::addErasing()
{
    m_answers['o'] = [this](const QByteArray &parameters) { return erase(parameters); };
}

QByteArray DeviceCommands::erase(const QByteArray &parameters)
{
    if (parameters.size() != 4)
        return wrongFormat;
    const int mask = static_cast<int>(number(parameters, 0, 4));
    erased.push_back(mask);
    if (mask & 0x0001)
        eraseSessions();
    if (mask & 0x0002)
        memory.eraseCompliance();
    if (mask & 0x0004)
        settings = DeviceSettings();
    if (mask & 0x0008)
        memory.eraseStacks();
    if (mask & 0x0020)
        memory.clear(memory.patient);
    if (mask & 0x0080)
        memory.clear(memory.programmedSettings);
    if (mask & 0x0100 && m_accessory.kind == 'C')
        m_accessory.fields = {"0", "", "", "001122334455", m_accessory.fields.at(4), "0"};
    return "@o";
}

void DeviceCommands::addCalibration()
{
    constexpr int pressureOffsetAt = 20, pressureGainAt = 22, flowOffsetAt = 24, flowGainAt = 26;
    constexpr int truePressureOffset = 2000, trueFlowOffset = 3450, faultyOffset = 3000;
    m_answers['A'] = [=, this](const QByteArray &) {
        const bool isFaulty = m_device.hasFaultyPressureSensor;
        writeWordAt(m_values['}'], pressureOffsetAt, isFaulty ? faultyOffset : truePressureOffset);
        writeWordAt(m_values['}'], flowOffsetAt, trueFlowOffset);
        return QByteArray(isFaulty ? "@A10" : "@A00");
    };
    m_answers['B'] = [](const QByteArray &) {
        QByteArray answer("@B\0\0\0", 5);
        for (const int millivolts : {2500, 3300, 5000, 24000, 1500, 5000})
            answer += bytes({millivolts >> 8, millivolts});
        return answer;
    };
    m_answers['?'] = [=, this](const QByteArray &) {
        const SleeperSignals now = sleeper().at(time.now());
        const QByteArray &motor = m_values['}'];
        const auto word = [&](int at) { return int{qFromBigEndian<quint16>(motor.constData() + at)}; };
        // The pressure is reached at once.
        const int pressure =
            (10 * now.setPressure + truePressureOffset - word(pressureOffsetAt)) * word(pressureGainAt) / 513;
        const int shown = memory.isBilevel() ? now.setPressure / 2 : now.setPressure;
        const int speed = now.blowerSpeed;
        const int flow = 300 + (now.flow + (trueFlowOffset - word(flowOffsetAt)) / 10) *
                                   static_cast<std::uint8_t>(motor[flowGainAt]) / 100;
        return "@?" + bytes({shown, 120, speed >> 8, speed, 0, 50, flow >> 8, flow, 35, pressure >> 8,
                             pressure, pressure >> 8, pressure, 30, 50, 40});
    };
    // Motor: bytes 0 to 28 are written as they are read, then follow the supply current and the speed of
    // change.
    QByteArray &motor = m_values['}'];
    motor = bytes({70, 165, 20, 15, 3, 5, 4, 1, 50, 15, 83, 83, 10, 40, 40, 40, 6, 20, 95, 20}) +
            bytes({2000 >> 8, 2000, 513 >> 8, 513, 3450 >> 8, 3450, 100, 30, 30, 375 >> 8, 375, 0, 10});
    m_answers['}'] = [this](const QByteArray &) { return "@}" + m_values['}']; };
    m_answers['{'] = [this](const QByteArray &parameters) {
        const QByteArray written = QByteArray::fromHex(parameters);
        if (parameters.size() != 60 || written.size() != 30)
            return wrongFormat;
        QByteArray &values = m_values['}'];
        values = written.first(29) + values.mid(29, 2) + '\0' + written.last(1);
        return QByteArray("@{");
    };
    m_answers['N'] = [this](const QByteArray &parameters) {
        if (parameters.size() != 4)
            return wrongFormat;
        m_values['}'].replace(29, 2, QByteArray::fromHex(parameters));
        return QByteArray("@N");
    };
}

void DeviceCommands::addAccessories()
{
    addText('K', 'H', "0100"); // Bluetooth, modem or WiFi
    m_answers['M'] = [this](const QByteArray &) {
        if (m_answersUntilConnected >= 0 && m_answersUntilConnected-- == 0)
            m_accessory.fields.back() = "1";
        const std::size_t turn = m_accessoryAnswers++ % (m_accessory.sectionsBefore.size() + 1);
        const Accessory &section =
            turn < m_accessory.sectionsBefore.size() ? m_accessory.sectionsBefore[turn] : m_accessory;
        QByteArray text = "@M" + m_device.randomCode + ";0013431A2B3C;0013431A2B3D;" + section.kind;
        for (const QByteArray &field : section.fields)
            text += ';' + field;
        return text;
    };
    m_answers['L'] = [this](const QByteArray &parameters) { return writeWifi(parameters); };
}

QByteArray DeviceCommands::writeWifi(const QByteArray &parameters)
{
    if (parameters.size() != 192)
        return wrongFormat;
    const auto text = [&](qsizetype at, qsizetype count) {
        return QByteArray::fromHex(parameters.mid(at, count)).split('\0').front();
    };
    const QByteArray security = QByteArray::fromHex(parameters.first(2));
    const QByteArray version = m_accessory.kind == 'C' ? m_accessory.fields.at(4) : wifiModule().fields[4];
    m_accessory.kind = 'C';
    m_accessory.fields = {security, text(2, 64), text(66, 126), "001122334455", version, "0"};
    m_answersUntilConnected = m_accessory.answersUntilConnected;
    return "@L";
}
