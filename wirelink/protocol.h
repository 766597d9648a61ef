#pragma once

#include "wirelink/bluetooth_device.h"
#include "wirelink/protocol_error.h"

#include "common/foundation/therapy/device_type.h"

#include <QByteArray>
#include <QString>

#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <utility>

class CMyOleDateTime;
class CMyOleDateTimeSpan;

/// The command channel to one device: sends a text such as "@g" as a frame, reads and checks the answer,
/// tries again within limits. Every failure of a command is a ProtocolException.
/// The link may be shared with another channel; only one of them may use it at a time, and the destructor
/// leaves it open.
class NewProtocol
{
public:
    /// Command letter -> length of command and of answer, up to and with the carriage return. An answer
    /// length below 1 means: read up to the carriage return.
    using Dictionary = std::map<QByteArray, std::pair<int, int>>;
    using Wait = CSerialLink::Wait;

    NewProtocol();
    virtual ~NewProtocol();
    NewProtocol(const NewProtocol &) = delete;
    NewProtocol &operator=(const NewProtocol &) = delete;

    // The link

    /// Opens the link that the profile asks for; Bluetooth needs the device. Several attempts.
    void Build(const std::optional<BluetoothDevice> &device = {});
    void Close() noexcept;
    void SetSerialLink(std::shared_ptr<CSerialLink> link);
    std::shared_ptr<CSerialLink> GetSerialLink() const { return m_link; }
    /// Everything but the link itself.
    void CopyPortParam(const NewProtocol &from);
    /// Tells the device first. A speed that the device does not know is refused.
    void SetLinkSpeed(std::uint32_t speed);

    CSerialLink::SerialPortType GetPortType() const { return m_portType; }
    QString GetCom() const { return m_port; }
    std::uint32_t GetSpeed() const { return m_speed; }

    void SetDeviceType(DEVICE_TYPE_HARDWARE type);
    DEVICE_TYPE_HARDWARE GetDeviceTypeHW() const { return m_hardwareType; }
    DeviceType GetDeviceType() const { return m_deviceType; }
    /// Adds; a letter that has an entry keeps it.
    void SetDeviceDictionnary(const Dictionary &dictionary);

    // Exchange

    /// The command ends at its first zero byte. Afterwards GetDataReceived() has the answer, which is empty
    /// when the device had nothing ready. After a failed attempt it first brings the line into step: an
    /// answer does not tell which of several like commands it belongs to.
    void SendCommand(QByteArrayView command);
    /// For what must not wait for that and has an answer without content, such as the release of a key.
    void SendAtOnce(QByteArrayView command);
    /// For the next command only, whether it succeeds, fails or is refused.
    void SetSpecificTimeOut(int ms) { m_nextTimeOut = ms; }
    void SetSpecificTryCount(int count) { m_nextTryCount = count; }
    /// Replaces the pauses between attempts, those of the link too, so that a worker can end them early; an
    /// empty one restores them.
    void setWait(Wait wait);
    /// Runs before a command is sent again, and may send others; what it throws ends the command. An empty
    /// one ends this.
    void setRepeatCheck(std::function<void()> check) { m_repeatCheck = std::move(check); }

    /// The last answer from its "@" on, without carriage return and sum.
    QByteArray GetDataReceived() const { return m_answer.left(m_received); }
    int GetNumberByteRead() const { return static_cast<int>(m_received); }
    /// Counts the commands that do more than ask, whether the device has got them or not.
    int changesSent() const { return m_changesSent; }
    /// The text of the last error; a success does not clear it.
    Txt GetMsgStrID() const { return m_message; }
    /// Command and answer for a person to read.
    QString GetLastCommandSended() const;

    // Bluetooth; without effect on other links

    /// Whether the device stays paired after the connection. False: the profile could not be written.
    bool AddBTFavDevice();
    bool RemoveBTFavDevice();
    bool IsBTFavDevice() const;
    /// On: one attempt for each command, and the errors of a weak connection can be passed over.
    void SetBTNoExceptionMode(bool on);
    bool BTIsIgnoredException(const ProtocolException &error) const;

    // Commands that every device knows. Reads that take an array append to it unless said otherwise.

    void Echo();
    /// None when nobody answers.
    DEVICE_TYPE_HARDWARE FindDevice();
    DEVICE_TYPE_HARDWARE ReadDeviceType();

    QString ReadEmbeddedSoftwareVersion();
    QString ReadSerialNumber();
    /// Texts are cut to their field; the answer is what was sent.
    QString WriteSerialNumber(const QString &number);
    QString ReadPatientReference();
    QString WritePatientReference(const QString &reference);
    void ReadInventoryNumber();

    void ReadDeviceDateTime(CMyOleDateTime &date);
    void ReadDeviceDateTime(CMyOleDateTime &date, bool &clock12Hours);
    void WriteDeviceDateTime(const CMyOleDateTime &date, bool clock12Hours);
    void ReadHourMeter(int &hours, int &minutes);
    void ReadHourMeter(CMyOleDateTimeSpan &span);
    void WriteHourMeter(int hours, int minutes);
    void WriteHourMeter(const CMyOleDateTimeSpan &span);

    /// `count` 16-bit words from a word address, two bytes each. Only bank 0 can be read.
    void ReadRAMdata(unsigned bank, std::uint32_t address, std::uint32_t count, QByteArray &out);
    /// Address and size in words.
    void ReadFlowBufferSizeAdress(std::uint32_t &address, std::uint32_t &size, std::uint32_t &third);
    void GetFlowBuffer(QByteArray &out);

    // The meaning of these answers and blocks belongs to the device's family.
    void ReadDeviceConfiguration();
    void ReadDefaultSettings();
    void ReadSensorGainAndOffset();
    void WriteSettings(const QByteArray &block);
    void ReadAdvancedParameters(QByteArray &block);
    void WriteAdvancedParameters(const QByteArray &block);
    void ReadIFLAdvancedParameters(QByteArray &block);
    void WriteIFLAdvancedParameters(const QByteArray &block);
    /// 16 bytes, the last of them the carriage return.
    void ReadTitrationAdvancedParameters(QByteArray &block);
    void WriteTitrationAdvancedParameters(const QByteArray &block);

    /// Ten entries of six bytes: a code, then five decimal values.
    void ReadHumidifierErrorStack(QByteArray &out);
    void RecomputeSensorsOffsets();
    /// Replaces the content of `out`, as does ReadRealCurves.
    void ReadADCSamples(QByteArray &out);
    void ReadRealCurves(QByteArray &out);

    /// Rate 0: the device's own. Until StopStreaming the device sends frames unasked.
    void StartStreaming(int rate);
    void StopStreaming();
    /// The next frame of `count` bytes goes to `samples` from index count x row, which must exist; then row
    /// is one more.
    void GetStreamingSamples(int count, QByteArray &samples, int &row);

protected:
    // For commands. A field that the last answer is too short for is an error, never a stray value.

    /// Bytes as they came; the position counts from the "@".
    QByteArray answerBytes(int position, int count);
    int answerByte(int position);
    int answerWord(int position); ///< most significant byte first
    int answerHex(int position, int digits);
    /// Upper-case digits; a value that needs more is refused.
    QByteArray hex(std::uint32_t value, int digits);
    QByteArray hex(const QByteArray &bytes);
    /// Latin-1, cut to `width` or filled up with blanks; other characters and control characters are refused.
    QByteArray textField(const QString &text, int width);
    /// Ends a command before anything is sent.
    [[noreturn]] void refuse();
    [[noreturn]] void ThrowProtocolException(ProtocolError error, int linkError = 0);

    // For a command that repeats itself: between two attempts.

    /// False: there is to be no other.
    bool pause(std::chrono::milliseconds time) const;
    /// What setRepeatCheck() asks for.
    void checkBeforeRepeating();

private:
    void GetSettingsFromCfgFile();
    void openLink(const std::optional<BluetoothDevice> &device);
    std::shared_ptr<CSerialLink> makeLink(const std::optional<BluetoothDevice> &device) const;
    bool findSpeed();
    QString deviceAddress() const;
    bool storeFavourites(const QString &favourites);

    /// Turns a link error into the given one.
    template <typename Use>
    auto onLink(Use use, ProtocolError error = ProtocolError::Link)
    {
        if (!m_link)
            ThrowProtocolException(ProtocolError::Link, LinkError::NoConnection);
        try {
            return use(*m_link);
        } catch (const CSerialLinkException &failure) {
            ThrowProtocolException(error, failure.code);
        }
    }

    struct Limits {
        int timeOut, tries;
    };
    Limits takeCommand(QByteArrayView command);
    void sendWithin(const Limits &limits);
    void bringIntoStep();
    void passMarker(CSerialLink &link, std::chrono::steady_clock::time_point deadline);
    bool becomesQuiet(std::chrono::steady_clock::time_point deadline);
    void forgetAnswer();
    void SendToDevice(int ms);
    char readAnswer(int ms);
    void takeAnswer(char sum);
    bool readBeginning(int length, int ms);
    void readMemory(int ms);
    void readLine(int ms);
    void readBytes(qsizetype count, int ms);
    void readFrame(int length, int ms);
    char readSum(int ms);
    void expectEnd(ProtocolError error);
    void readBlock(QByteArrayView command, int count, QByteArray &block);
    void writeBlock(QByteArrayView command, const QByteArray &block);

    std::shared_ptr<CSerialLink> m_link;
    CSerialLink::SerialPortType m_portType = CSerialLink::RS232;
    QString m_port;
    std::uint32_t m_speed = 0;
    QString m_favourites;
    Wait m_wait;
    std::function<void()> m_repeatCheck;

    DEVICE_TYPE_HARDWARE m_hardwareType = DEVICE_TYPE_HARDWARE::None;
    DeviceType m_deviceType = DeviceType::None;
    Dictionary m_dictionary;

    int m_timeOut = 3000; ///< ms
    int m_tryCount = 3;
    std::optional<int> m_nextTimeOut;
    int m_nextTryCount = 0;
    bool m_ignoresWeakBluetooth = false;

    QByteArray m_command;
    QByteArray m_answer;      ///< with its carriage return
    qsizetype m_received = 0; ///< without it
    int m_lastTimeOut = 0;
    int m_changesSent = 0;
    Txt m_message{};
};
