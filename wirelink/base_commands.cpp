#include "wirelink/protocol.h"

#include "common/foundation/values/clock.h"
#include "common/foundation/values/date_time.h"
#include "common/foundation/values/device_values.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

using namespace std::chrono_literals;

// Fields of commands and answers

QByteArray NewProtocol::answerBytes(int position, int count)
{
    if (m_received < position + count)
        ThrowProtocolException(ProtocolError::CommandFormat);
    return m_answer.mid(position, count);
}

int NewProtocol::answerByte(int position)
{
    return static_cast<unsigned char>(answerBytes(position, 1).front());
}

int NewProtocol::answerWord(int position)
{
    return answerByte(position) * 256 + answerByte(position + 1);
}

int NewProtocol::answerHex(int position, int digits)
{
    return CDM::htoi(QString::fromLatin1(answerBytes(position, digits)));
}

QByteArray NewProtocol::hex(std::uint32_t value, int digits)
{
    const QByteArray text = QByteArray::number(value, 16).toUpper().rightJustified(digits, '0');
    if (text.size() > digits)
        refuse();
    return text;
}

QByteArray NewProtocol::hex(const QByteArray &bytes)
{
    return bytes.toHex().toUpper();
}

QByteArray NewProtocol::textField(const QString &text, int width)
{
    const QString field = text.left(width);
    for (const QChar character : field)
        if (character.unicode() > 0xFF || character.category() == QChar::Other_Control)
            refuse();
    return field.toLatin1().leftJustified(width, ' ');
}

// Presence and identity

void NewProtocol::Echo()
{
    SendCommand("@Z");
}

DEVICE_TYPE_HARDWARE NewProtocol::FindDevice()
{
    if (!m_link)
        Build();
    return findSpeed() ? ReadDeviceType() : DEVICE_TYPE_HARDWARE::None;
}

DEVICE_TYPE_HARDWARE NewProtocol::ReadDeviceType()
{
    SendCommand("@g");
    return static_cast<DEVICE_TYPE_HARDWARE>(answerByte(2));
}

QString NewProtocol::ReadEmbeddedSoftwareVersion()
{
    SendCommand("@i");
    return QString::fromLatin1(answerBytes(2, 12));
}

QString NewProtocol::ReadSerialNumber()
{
    SendCommand("@&");
    QByteArray number = GetDataReceived().mid(2, 20);
    number.truncate(qstrnlen(number.constData(), static_cast<size_t>(number.size())));
    // A device without a number gives one blank.
    while (number.size() > 1 && QByteArrayView(" \t\r\n").contains(number.back()))
        number.chop(1);
    return QString::fromLatin1(number);
}

QString NewProtocol::WriteSerialNumber(const QString &number)
{
    const QByteArray field = textField(number, 20);
    SendCommand("@*" + field);
    return QString::fromLatin1(field);
}

QString NewProtocol::ReadPatientReference()
{
    SendCommand("@%");
    return QString::fromLatin1(answerBytes(2, 8));
}

QString NewProtocol::WritePatientReference(const QString &reference)
{
    const QByteArray field = textField(reference, 8);
    SetSpecificTimeOut(60000); // the device clears what belongs to the patient before
    SendCommand("@S" + field);
    return QString::fromLatin1(field);
}

void NewProtocol::ReadInventoryNumber()
{
    SendCommand("@Q");
}

// Clock and hour meter

void NewProtocol::ReadDeviceDateTime(CMyOleDateTime &date)
{
    SendCommand("@b");
    int fields[6]; // day, month, year, hour, minute, second, each two digits and a separator
    int position = 5;
    for (int &field : fields) {
        const QByteArray digits = answerBytes(position, 2);
        const auto isDigit = [](char byte) { return byte >= '0' && byte <= '9'; };
        if (!isDigit(digits[0]) || !isDigit(digits[1]))
            ThrowProtocolException(ProtocolError::DeviceClock);
        field = digits.toInt();
        position += 3;
    }
    const auto [day, month, year, hour, minute, second] = fields;
    const CMyOleDateTime read(2000 + year, month, day, hour, minute, second);
    if (!read.isValid())
        ThrowProtocolException(ProtocolError::DeviceClock);
    date = read;
}

void NewProtocol::ReadDeviceDateTime(CMyOleDateTime &date, bool &clock12Hours)
{
    ReadDeviceDateTime(date);
    clock12Hours = answerByte(2) != '0';
}

void NewProtocol::WriteDeviceDateTime(const CMyOleDateTime &date, bool clock12Hours)
{
    const CMyOleDateTime::Fields fields = date.fields();
    if (fields.year < 2000 || fields.year > 2099)
        refuse();
    const int weekday = (date.GetDayOfWeek() + 5) % 7 + 1; // Monday is 1
    QByteArray command = QByteArray("@a") + (clock12Hours ? '1' : '0') + QByteArray::number(weekday);
    for (const int field :
         {fields.day, fields.month, fields.year % 100, fields.hour, fields.minute, fields.second})
        command += ';' + QByteArray::number(field).rightJustified(2, '0');
    SendCommand(command);
}

void NewProtocol::ReadHourMeter(int &hours, int &minutes)
{
    hours = 0;
    minutes = 0;
    SendCommand("@+");
    const int readMinutes = answerByte(4);
    hours = answerWord(2);
    minutes = readMinutes;
}

void NewProtocol::ReadHourMeter(CMyOleDateTimeSpan &span)
{
    int hours, minutes;
    ReadHourMeter(hours, minutes);
    span = CMyOleDateTimeSpan(hours / 24.0 + minutes / 1440.0);
}

void NewProtocol::WriteHourMeter(int hours, int minutes)
{
    SendCommand("@-" + hex(static_cast<std::uint32_t>(hours), 4) +
                hex(static_cast<std::uint32_t>(minutes), 2));
}

void NewProtocol::WriteHourMeter(const CMyOleDateTimeSpan &span)
{
    const double seconds = std::round(span.days() * 86400);
    if (!span.isValid() || seconds < 0 || seconds >= 0x10000 * 3600.0)
        refuse();
    const int minutes = static_cast<int>(seconds) / 60;
    WriteHourMeter(minutes / 60, minutes % 60);
}

// Memory

void NewProtocol::ReadRAMdata(unsigned bank, std::uint32_t address, std::uint32_t count, QByteArray &out)
{
    if (bank != 0)
        refuse();
    SendCommand("@U0" + hex(address, 6) + hex(count, 4));
    out += answerBytes(2, static_cast<int>(2 * count));
}

void NewProtocol::ReadFlowBufferSizeAdress(std::uint32_t &address, std::uint32_t &size, std::uint32_t &third)
{
    SendCommand("@J");
    answerBytes(2, 18);
    address = static_cast<std::uint32_t>(answerHex(2, 6));
    size = static_cast<std::uint32_t>(answerHex(8, 6));
    third = static_cast<std::uint32_t>(answerHex(14, 6));
}

void NewProtocol::GetFlowBuffer(QByteArray &out)
{
    constexpr std::uint32_t blockSize = 0x7000;
    std::uint32_t address, size, third;
    ReadFlowBufferSizeAdress(address, size, third);
    for (std::uint32_t done = 0; done < size; done += blockSize)
        ReadRAMdata(0, address + done, std::min(blockSize, size - done), out);
}

// Settings and parameter blocks

void NewProtocol::readBlock(QByteArrayView command, int count, QByteArray &block)
{
    SendCommand(command);
    block += answerBytes(2, count);
}

void NewProtocol::writeBlock(QByteArrayView command, const QByteArray &block)
{
    if (block.isEmpty())
        refuse();
    SendCommand(command.toByteArray() + hex(block));
}

void NewProtocol::ReadDeviceConfiguration()
{
    SendCommand("@!");
}

void NewProtocol::ReadDefaultSettings()
{
    SendCommand("@t");
}

void NewProtocol::ReadSensorGainAndOffset()
{
    SendCommand("@}");
}

void NewProtocol::WriteSettings(const QByteArray &block)
{
    writeBlock("@#", block);
}

void NewProtocol::ReadAdvancedParameters(QByteArray &block)
{
    readBlock("@O", 14, block);
}

void NewProtocol::WriteAdvancedParameters(const QByteArray &block)
{
    writeBlock("@P", block);
}

void NewProtocol::ReadIFLAdvancedParameters(QByteArray &block)
{
    readBlock("@r", 9, block);
}

void NewProtocol::WriteIFLAdvancedParameters(const QByteArray &block)
{
    writeBlock("@s", block);
}

void NewProtocol::ReadTitrationAdvancedParameters(QByteArray &block)
{
    readBlock("@u", 15, block);
    block += '\r';
}

void NewProtocol::WriteTitrationAdvancedParameters(const QByteArray &block)
{
    writeBlock("@v", block);
}

// Sensors and samples

void NewProtocol::ReadHumidifierErrorStack(QByteArray &out)
{
    SendCommand("@e");
    QByteArray stack = answerBytes(2, 60);
    for (qsizetype i = 0; i < stack.size(); ++i)
        if (i % 6 != 0)
            stack[i] = static_cast<char>(CDM::ConvertBCDbytetoHexa(static_cast<unsigned char>(stack[i])));
    out += stack;
}

void NewProtocol::RecomputeSensorsOffsets()
{
    SendCommand("@A");
}

void NewProtocol::ReadADCSamples(QByteArray &out)
{
    SendCommand("@F");
    out = answerBytes(2, 8);
}

void NewProtocol::ReadRealCurves(QByteArray &out)
{
    SendCommand("@k");
    out = answerBytes(2, 20);
}

void NewProtocol::StartStreaming(int rate)
{
    if (rate < 0)
        refuse();
    SendCommand(rate == 0 ? QByteArray("@:") : "@:" + QByteArray::number(rate));
}

void NewProtocol::StopStreaming()
{
    onLink([](CSerialLink &link) { link.Write("@"); });
    Clock::sleep(100ms);
    onLink([](CSerialLink &link) { link.FlushRXBuffer(); });
    SendAtOnce("@Z");
}

void NewProtocol::GetStreamingSamples(int count, QByteArray &samples, int &row)
{
    const qsizetype start = qsizetype(count) * row;
    if (count <= 0 || row < 0 || start + count > samples.size())
        throw std::invalid_argument("no room for the samples of this row");

    for (int attempt = 1;; ++attempt) {
        try {
            readFrame(count + 3, 1000);
            break;
        } catch (const ProtocolException &) {
            if (attempt == 3)
                throw;
        }
    }
    samples.replace(start, count, answerBytes(2, count));
    ++row;
}

/// A frame that the device sent unasked. After a damaged one the next beginning is looked for.
void NewProtocol::readFrame(int length, int ms)
{
    forgetAnswer();
    readBytes(2, ms);
    if (m_answer != "@:") {
        QByteArray skipped;
        onLink([&](CSerialLink &link) { link.ReadUntil(skipped, ':', ms); });
        if (!skipped.endsWith("@:"))
            ThrowProtocolException(reportedError(m_answer + skipped).value_or(ProtocolError::UnknownAnswer));
        m_answer = "@:";
    }
    readBytes(length - 2, ms);
    expectEnd(ProtocolError::Link);
    takeAnswer(readSum(ms));
}
