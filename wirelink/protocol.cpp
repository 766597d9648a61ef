#include "wirelink/protocol.h"

#include "common/foundation/files/profile_settings.h"
#include "common/foundation/values/clock.h"
#include "common/foundation/values/device_values.h"
#include "wirelink/bluetooth_link.h"
#include "wirelink/bluetooth_service.h"
#include "wirelink/rs232_link.h"
#include "wirelink/usb_link.h"

#include <QScopeGuard>

#include <algorithm>
#include <numeric>

using namespace std::chrono_literals;
using std::chrono::milliseconds;
using std::chrono::steady_clock;

namespace
{

constexpr char endOfFrame = '\r';
constexpr QByteArrayView nothingReady = "@p!\r\xD1"; ///< with its sum
constexpr int quietMs = 50;                          ///< no pause within an answer is that long
constexpr milliseconds pauseAfterError = 250ms;
constexpr milliseconds longestTrying = 30s;

char sumOf(QByteArrayView bytes)
{
    return static_cast<char>(std::accumulate(bytes.begin(), bytes.end(), 0));
}

/// A command that every device knows and that changes nothing: its answer marks a place among the answers.
struct Marker {
    QByteArrayView command;
    qsizetype answerSize; ///< with carriage return and sum

    bool isAnsweredBy(QByteArrayView bytes) const
    {
        return bytes.size() == answerSize && bytes.startsWith(command) &&
               bytes[answerSize - 2] == endOfFrame && bytes.back() == sumOf(bytes.chopped(2));
    }
};
constexpr Marker markers[] = {{"@Z", 4}, {"@g", 5}};

constexpr qsizetype errorSize = 5; ///< with carriage return and sum

bool isErrorAnswer(QByteArrayView bytes)
{
    return bytes.size() == errorSize && reportedError(bytes) && bytes[3] == endOfFrame &&
           bytes[4] == sumOf(bytes.first(3));
}

/// A question is a letter alone, but for the place in the memory. So is the command that measures the
/// offsets.
bool isChange(QByteArrayView command)
{
    return command.size() > 2 ? command[1] != 'U' : command[1] == 'A';
}

/// The digit by which a device knows a speed; 0 when it does not know it.
char speedDigit(CSerialLink::SerialPortType port, std::uint32_t speed)
{
    static const std::map<std::uint32_t, char> cable{{1200, '1'},  {2400, '2'},  {4800, '3'}, {9600, '4'},
                                                     {19200, '5'}, {38400, '6'}, {57600, '7'}};
    static const std::map<std::uint32_t, char> usb{{38400, '1'},  {57600, '2'},  {115200, '3'},
                                                   {230400, '4'}, {460800, '5'}, {921600, '6'}};
    const auto &digits = port == CSerialLink::USB ? usb : cable;
    const auto found = digits.find(speed);
    return found == digits.end() ? '\0' : found->second;
}

bool isSpeedSet(CSerialLink::SerialPortType port)
{
    return port == CSerialLink::USB || port == CSerialLink::RS232;
}

} // namespace

NewProtocol::NewProtocol() : m_dictionary{{"Z", {3, 3}}, {"g", {3, 4}}, {"E", {4, 3}}} {}

NewProtocol::~NewProtocol() = default;

// The link

void NewProtocol::GetSettingsFromCfgFile()
{
    static const std::map<QString, CSerialLink::SerialPortType> types{{"USB", CSerialLink::USB},
                                                                      {"BT", CSerialLink::BT},
                                                                      {"EXT", CSerialLink::EXT},
                                                                      {"RS232", CSerialLink::RS232}};
    const CIniMgr::Link settings = CIniMgr().GetLink();
    m_speed = settings.speed;
    m_port = settings.port;
    m_favourites = settings.favourites;
    if (settings.timeoutInSeconds != 0)
        m_timeOut = settings.timeoutInSeconds * 1000;
    if (const auto type = types.find(settings.type); type != types.end())
        m_portType = type->second;
}

void NewProtocol::Build(const std::optional<BluetoothDevice> &device)
{
    GetSettingsFromCfgFile();
    forgetAnswer();
    const int attempts = m_portType == CSerialLink::BT ? 1 : 10;
    for (int attempt = 1;; ++attempt) {
        try {
            return openLink(device);
        } catch (const CSerialLinkException &error) {
            if (attempt < attempts && pause(500ms))
                continue;
            m_link.reset();
            ThrowProtocolException(ProtocolError::Link, error.code);
        }
    }
}

void NewProtocol::openLink(const std::optional<BluetoothDevice> &device)
{
    if (!m_link)
        SetSerialLink(makeLink(device));
    m_link->Open();
    if (m_portType == CSerialLink::USB)
        findSpeed();
}

std::shared_ptr<CSerialLink> NewProtocol::makeLink(const std::optional<BluetoothDevice> &device) const
{
    if (m_portType == CSerialLink::USB)
        return std::make_shared<CUSBLink>();
    if (m_portType != CSerialLink::BT)
        return std::make_shared<CRS232Link>(m_portType, m_port, m_speed);
    if (!device)
        throw CSerialLinkException(LinkError::NoDeviceChosen);
    auto link = std::make_shared<CBTLink>(*device, &BluetoothService::removeDevice);
    link->SetParameter("BTFavDevices", m_favourites);
    return link;
}

void NewProtocol::SetSerialLink(std::shared_ptr<CSerialLink> link)
{
    m_link = std::move(link);
    if (m_link)
        m_link->setWait(m_wait);
}

void NewProtocol::Close() noexcept
{
    if (m_link)
        m_link->Close();
    m_link.reset();
}

void NewProtocol::CopyPortParam(const NewProtocol &from)
{
    m_portType = from.m_portType;
    m_port = from.m_port;
    m_speed = from.m_speed;
    m_favourites = from.m_favourites;
    m_timeOut = from.m_timeOut;
    m_tryCount = from.m_tryCount;
    m_ignoresWeakBluetooth = from.m_ignoresWeakBluetooth;
    m_message = from.m_message;
    forgetAnswer();
}

/// False when nobody answers. Otherwise both sides end at the speed of the profile, if the device knows it.
bool NewProtocol::findSpeed()
{
    const std::uint32_t found = onLink([](CSerialLink &link) { return link.DetectSpeed(); });
    if (found == 0 || !isSpeedSet(m_portType) || found == m_speed)
        return found != 0;
    if (speedDigit(m_portType, m_speed) != '\0')
        SetLinkSpeed(m_speed);
    else
        m_speed = found;
    return true;
}

void NewProtocol::SetLinkSpeed(std::uint32_t speed)
{
    if (isSpeedSet(m_portType)) {
        const char digit = speedDigit(m_portType, speed);
        if (digit == '\0')
            refuse();
        SetSpecificTimeOut(2000);
        SetSpecificTryCount(1);
        SendCommand(QByteArray("@E") + digit);
        Clock::sleep(200ms);
    }
    onLink([=](CSerialLink &link) { link.SetSpeed(speed); }, ProtocolError::Unknown);
    m_speed = speed;
}

void NewProtocol::SetDeviceType(DEVICE_TYPE_HARDWARE type)
{
    m_hardwareType = type;
    m_deviceType = DeviceTypeHWtoSW(type);
}

void NewProtocol::SetDeviceDictionnary(const Dictionary &dictionary)
{
    m_dictionary.insert(dictionary.begin(), dictionary.end());
}

// Exchange

void NewProtocol::SendCommand(QByteArrayView command)
{
    const Limits limits = takeCommand(command);
    if (m_link && m_link->backlog().isOwed)
        bringIntoStep();
    sendWithin(limits);
}

void NewProtocol::SendAtOnce(QByteArrayView command)
{
    sendWithin(takeCommand(command));
}

NewProtocol::Limits NewProtocol::takeCommand(QByteArrayView command)
{
    const int timeOut = std::exchange(m_nextTimeOut, {}).value_or(m_timeOut);
    const int wanted = std::exchange(m_nextTryCount, 0);
    const int tries = wanted >= 1 && wanted <= 9 ? wanted : m_tryCount;

    m_command = QByteArray(command.data(), std::find(command.begin(), command.end(), '\0') - command.begin());
    const auto isControl = [](char byte) { return static_cast<unsigned char>(byte) < ' '; };
    if (m_command.size() < 2 || std::ranges::any_of(m_command, isControl))
        refuse();
    return {timeOut, tries};
}

void NewProtocol::sendWithin(const Limits &limits)
{
    const auto deadline = steady_clock::now() + (m_link ? m_link->patience() : 0ms) +
                          std::min<milliseconds>(limits.timeOut * 1ms * limits.tries, longestTrying);
    for (int attempt = 1;; ++attempt) {
        try {
            return SendToDevice(limits.timeOut);
        } catch (const ProtocolException &) {
            if (m_link) {
                CSerialLink::Backlog &backlog = m_link->backlog();
                backlog.isOwed = true;
                backlog.holdsMarker |= m_command.startsWith(markers[backlog.marker].command);
            }
            if (attempt >= limits.tries || steady_clock::now() > deadline || !pause(pauseAfterError) ||
                !becomesQuiet(deadline))
                throw;
            checkBeforeRepeating();
        }
    }
}

void NewProtocol::checkBeforeRepeating()
{
    if (!m_repeatCheck)
        return;
    const QByteArray command = m_command;
    const std::function<void()> check = std::exchange(m_repeatCheck, {});
    const auto goOn = qScopeGuard([&] {
        m_command = command;
        m_repeatCheck = check;
    });
    check();
}

/// A device answers in the order in which it was asked: behind its answer to a marker it owes nothing.
void NewProtocol::bringIntoStep()
{
    m_lastTimeOut = m_timeOut;
    const auto deadline =
        steady_clock::now() + std::min<milliseconds>(m_timeOut * 1ms * m_tryCount, longestTrying);
    const auto mayGoOn = [&](int attempt) {
        return attempt < m_tryCount && steady_clock::now() < deadline && pause(pauseAfterError);
    };
    for (int attempt = 1; m_link->backlog().isOwed;) {
        try {
            onLink([&](CSerialLink &link) { passMarker(link, deadline); });
        } catch (const ProtocolException &) {
            if (!mayGoOn(attempt++))
                throw;
        }
    }
}

/// Sends the marker and drops everything up to its answer. Memory can hold the same bytes as that answer, but
/// then more follows. When the answer may have been an old one, only answers to this marker can be left, and
/// the other marker finds their end. An error may be an old answer, too: it only names the failure when no
/// other answer comes.
void NewProtocol::passMarker(CSerialLink &link, steady_clock::time_point deadline)
{
    CSerialLink::Backlog &backlog = link.backlog();
    const Marker &marker = markers[backlog.marker];
    const bool isRepeated = std::exchange(backlog.holdsMarker, true);
    forgetAnswer();
    link.SendFrame(marker.command, m_timeOut);
    // Connecting again, or the marker before, may have used up the time: the answer still gets its own.
    deadline = std::max(deadline, steady_clock::now() + m_timeOut * 1ms + link.patience());

    QByteArray passed, last, piece;
    while (true) {
        if (marker.isAnsweredBy(last)) {
            piece = link.ReadAvailable(quietMs);
            if (piece.isEmpty())
                break;
        } else {
            link.Read(piece, 1, m_timeOut);
            piece += link.ReadAvailable(0);
        }
        passed = (passed + piece).right(errorSize);
        last = passed.right(marker.answerSize);
        if (isErrorAnswer(passed))
            m_answer = passed;
        const bool mayBeAnswer = marker.command.startsWith(last.left(marker.command.size()));
        if (steady_clock::now() > deadline || (!mayBeAnswer && !pause(0ms)))
            ThrowProtocolException(ProtocolError::UnknownAnswer);
    }
    backlog = isRepeated ? CSerialLink::Backlog{.isOwed = true, .marker = 1 - backlog.marker}
                         : CSerialLink::Backlog();
}

void NewProtocol::setWait(Wait wait)
{
    m_wait = std::move(wait);
    if (m_link)
        m_link->setWait(m_wait);
}

bool NewProtocol::pause(milliseconds time) const
{
    if (m_wait)
        return m_wait(time);
    Clock::sleep(time);
    return true;
}

/// Lets pass what the device is still saying to an earlier attempt. False when it goes on talking.
bool NewProtocol::becomesQuiet(steady_clock::time_point deadline)
{
    try {
        for (int wait = 0; m_link && steady_clock::now() < deadline; wait = quietMs) {
            if (m_link->ReadAvailable(wait).isEmpty())
                return true;
            if (!pause(0ms))
                break;
        }
    } catch (const CSerialLinkException &) {
        return true; // the next attempt connects again, or names the failure
    }
    return false;
}

void NewProtocol::forgetAnswer()
{
    m_answer.clear();
    m_received = 0;
}

void NewProtocol::SendToDevice(int ms)
{
    m_lastTimeOut = ms;
    forgetAnswer();
    m_changesSent += isChange(m_command);
    // The device may need a minute to answer, but not to hear the command.
    onLink([&](CSerialLink &link) { link.SendFrame(m_command, std::min(ms, m_timeOut)); });

    takeAnswer(readAnswer(ms));
    if (!m_answer.startsWith(m_command.first(2)))
        ThrowProtocolException(reportedError(m_answer).value_or(ProtocolError::UnknownAnswer));
    if (m_answer == nothingReady.chopped(1))
        m_received = 0;
}

void NewProtocol::takeAnswer(char sum)
{
    m_received = m_answer.size() - 1;
    if (sumOf(GetDataReceived()) != sum)
        ThrowProtocolException(ProtocolError::AnswerSum);
}

/// Leaves the answer with its carriage return and gives the sum behind it.
char NewProtocol::readAnswer(int ms)
{
    const char letter = m_command[1];
    const auto entry = m_dictionary.find(QByteArray(1, letter));
    const int length = entry == m_dictionary.end() ? 0 : entry->second.second;
    if (letter == 'U') {
        readMemory(ms);
    } else if (length <= 0) {
        readLine(ms);
    } else if (!readBeginning(length, ms)) {
        // it is an error, and complete
    } else if (letter == 'p' && length > nothingReady.size()) {
        readBytes(nothingReady.size() - m_answer.size(), ms);
        if (m_answer == nothingReady) {
            m_answer.chop(1);
            return nothingReady.back();
        }
        readBytes(length - m_answer.size(), ms);
        expectEnd(ProtocolError::Unknown);
    } else {
        readBytes(length - m_answer.size(), ms);
        expectEnd(ProtocolError::Link);
    }
    return readSum(ms);
}

/// Up to 4 bytes of an answer of known length. False: the device has answered with an error, which is
/// shorter: its code stands where the command's letter should.
bool NewProtocol::readBeginning(int length, int ms)
{
    readBytes(std::min(length, 3), ms);
    if (!reportedError(m_answer) || m_answer[1] == m_command[1])
        return true;
    readBytes(1, ms);
    return !m_answer.endsWith(endOfFrame);
}

/// Memory comes as raw bytes, as many as the command asked for; an error is shorter.
void NewProtocol::readMemory(int ms)
{
    readBytes(2, ms);
    if (m_answer[0] != '@')
        ThrowProtocolException(ProtocolError::Unknown, LinkError::TimeOut);
    const int words = CDM::htoi(QString::fromLatin1(m_command.mid(9, 4)));
    readBytes(m_answer[1] == 'U' ? 2 * words + 1 : 2, ms);
    expectEnd(ProtocolError::Unknown);
}

void NewProtocol::readLine(int ms)
{
    onLink([&](CSerialLink &link) { link.ReadUntil(m_answer, endOfFrame, ms); });
}

/// The time starts anew with each piece: a large block takes longer than a time-out, even at a good speed.
/// The slowest line delivers twice the size of a piece in that time.
void NewProtocol::readBytes(qsizetype count, int ms)
{
    const qsizetype pieceSize = std::max(ms / 20, 1);
    while (count > 0) {
        QByteArray piece;
        onLink([&](CSerialLink &link) {
            const auto keep = qScopeGuard([&] { m_answer += piece; }); // what came may name the error
            link.Read(piece, std::min(count, pieceSize), ms);
        });
        count -= piece.size();
    }
}

char NewProtocol::readSum(int ms)
{
    QByteArray sum;
    onLink([&](CSerialLink &link) { link.Read(sum, 1, ms); });
    return sum.front();
}

void NewProtocol::expectEnd(ProtocolError error)
{
    if (!m_answer.endsWith(endOfFrame))
        ThrowProtocolException(error, LinkError::TimeOut);
}

void NewProtocol::ThrowProtocolException(ProtocolError error, int linkError)
{
    // What the device itself reported says more than the failure that followed from it.
    m_message = protocolMessage(reportedError(m_answer).value_or(error), linkError);
    throw ProtocolException(error, linkError, m_message);
}

void NewProtocol::refuse()
{
    m_nextTimeOut.reset();
    m_nextTryCount = 0;
    forgetAnswer();
    ThrowProtocolException(ProtocolError::CommandFormat);
}

QString NewProtocol::GetLastCommandSended() const
{
    // These two carry the key of a wireless network.
    const bool isSecret = m_command.startsWith("@L") || m_command.startsWith("@M");
    QString lines = QString::fromLatin1(isSecret ? m_command.first(2) : m_command);
    lines += '\n' + formatText(Txt::LastCommandTimeOut, m_lastTimeOut);
    lines += '\n' + formatText(Txt::LastCommandBytes, m_received);
    if (m_received == 0 || isSecret)
        return lines;

    lines += '\n';
    constexpr qsizetype shown = 32;
    for (const char byte : GetDataReceived().left(shown)) {
        const bool isPrintable = byte >= ' ' && byte <= '~';
        lines += formatText(QStringLiteral("\n%02X [ %s ] "), static_cast<unsigned char>(byte),
                            QString(QLatin1Char(isPrintable ? byte : '.')));
    }
    return m_received > shown ? lines + "\n..." : lines;
}

// Bluetooth

QString NewProtocol::deviceAddress() const
{
    QString address;
    if (m_portType == CSerialLink::BT && m_link)
        m_link->GetParameter("BTFmtDeviceAddr", address);
    return address;
}

bool NewProtocol::IsBTFavDevice() const
{
    const QString address = deviceAddress();
    return !address.isEmpty() && m_favourites.contains(address);
}

bool NewProtocol::AddBTFavDevice()
{
    const QString address = deviceAddress();
    return address.isEmpty() || m_favourites.contains(address) || storeFavourites(m_favourites + address);
}

bool NewProtocol::RemoveBTFavDevice()
{
    return !IsBTFavDevice() || storeFavourites(QString(m_favourites).remove(deviceAddress()));
}

bool NewProtocol::storeFavourites(const QString &favourites)
{
    m_favourites = favourites;
    m_link->SetParameter("BTFavDevices", favourites);
    return CIniMgr().StoreBTFavDevices(favourites);
}

void NewProtocol::SetBTNoExceptionMode(bool on)
{
    if (m_portType != CSerialLink::BT)
        return;
    m_ignoresWeakBluetooth = on;
    if (m_link)
        m_link->setPatient(!on);
    m_message = Txt{};
    m_tryCount = on ? 1 : 3;
}

bool NewProtocol::BTIsIgnoredException(const ProtocolException &error) const
{
    return m_ignoresWeakBluetooth && error.message() >= Txt::TheBluetoothConnectionToTheDeviceFailed &&
           error.message() <= Txt::BluetoothReceptionOfTheAnswerOfThe;
}
