#include "plugin/device/protocol/device_protocol.h"

#include "common/foundation/values/device_values.h"

#include <algorithm>

// Where a device keeps its data, what it counted, and erasing.

namespace
{

/// Where the answer that lists the areas of the memory names each of them: size, then address.
enum AreaPosition { PatientInformation = 16, CurrentSession = 26, GlobalCompliance = 36, Configuration = 46 };

constexpr std::uint32_t longestRead = 32766; ///< words in one answer

int wordAt(const QByteArray &block, int offset)
{
    return static_cast<int>(
        CDM::Btoi(reinterpret_cast<const unsigned char *>(block.constData()), offset, 2, true));
}

int decimalAt(const QByteArray &block, int offset)
{
    return CDM::ConvertBCDbytetoHexa(static_cast<unsigned char>(block[offset]));
}

} // namespace

int CKestoAutoProtocol::ReadSessionSize()
{
    SendCommand("@T");
    return answerByte(2);
}

int CKestoAutoProtocol::ReadCardType()
{
    SendCommand("@T");
    return answerByte(3);
}

SessionMemory CKestoAutoProtocol::ReadSRAMSizeAdr()
{
    SendCommand("@Y");
    return {.words = unsignedHex(2, 3) * 1024,
            .ringAddress = unsignedHex(5, 6),
            .ringWords = unsignedHex(11, 6),
            .writePosition = unsignedHex(17, 6),
            .imageAddress = unsignedHex(23, 6)};
}

DeviceArea CKestoAutoProtocol::readArea(QByteArrayView command, int position)
{
    SendCommand(command);
    return {.words = unsignedHex(position, 4), .address = unsignedHex(position + 4, 6)};
}

QByteArray CKestoAutoProtocol::readDataBlock(int position, std::uint32_t leastWords)
{
    const DeviceArea area = readArea("@w", position);
    if (area.words < leastWords || area.words > longestRead)
        ThrowProtocolException(ProtocolError::CommandFormat);
    QByteArray block;
    ReadRAMdata(0, area.address, area.words, block);
    return block;
}

DeviceArea CKestoAutoProtocol::ReadSizeAdrInfosPatient()
{
    return readArea("@w", PatientInformation);
}

DeviceArea CKestoAutoProtocol::ReadSizeAdrCurrentSession()
{
    return readArea("@w", CurrentSession);
}

ComplianceCounters CKestoAutoProtocol::ReadGlobalOBS()
{
    const QByteArray block = readDataBlock(GlobalCompliance, 3);
    return {
        .hours = wordAt(block, 0), .minutes = std::min(wordAt(block, 2), 59), .sessions = wordAt(block, 4)};
}

FirstCompliance CKestoAutoProtocol::ReadConfigData()
{
    const QByteArray block = readDataBlock(Configuration, 15);
    return {.date = {2000 + decimalAt(block, 21), decimalAt(block, 19), decimalAt(block, 17),
                     decimalAt(block, 23), decimalAt(block, 25), 0},
            .hours = wordAt(block, 26),
            .minutes = std::min(wordAt(block, 28), 59)};
}

SettingsStack CKestoAutoProtocol::ReadSettingsStackData()
{
    SendCommand("@x");
    return {.address = unsignedHex(2, 6),
            .count = answerHex(8, 2),
            .entryWords = answerHex(10, 2),
            .newest = answerHex(12, 2)};
}

DeviceArea CKestoAutoProtocol::ReadDeviceKestoPtr()
{
    return readArea("@y", 2);
}

void CKestoAutoProtocol::WriteDataInDeviceMemory(unsigned bank, std::uint32_t address,
                                                 const QByteArray &words)
{
    constexpr qsizetype largestFrame = 12;
    std::vector<QByteArray> frames; // all of them before the first is sent: one may not fit
    const qsizetype count = words.size() / 2;
    for (qsizetype done = 0; done < count; done += largestFrame) {
        const qsizetype size = std::min(largestFrame, count - done);
        frames.push_back("@I" + hex(bank, 1) + hex(static_cast<std::uint32_t>(size), 2) +
                         hex(address + static_cast<std::uint32_t>(done), 6) +
                         hex(words.mid(2 * done, 2 * size)));
    }
    for (const QByteArray &frame : frames)
        SendCommand(frame);
}

/// Values that the device sends as two digits each.
void CKestoAutoProtocol::readBytePairs(QByteArrayView command, int count, QByteArray &out)
{
    SendCommand(command);
    answerBytes(2, 2 * count);
    for (int i = 0; i < count; ++i)
        out += static_cast<char>(answerHex(2 + 2 * i, 2));
}

void CKestoAutoProtocol::ReadAllDataAddress(QByteArray &out)
{
    readBytePairs("@w", 27, out);
}

void CKestoAutoProtocol::ReadRAMFlashDateBufferInfo(QByteArray &out)
{
    readBytePairs("@y", 5, out);
}

void CKestoAutoProtocol::ReadSettingsStackInfoBuffer(QByteArray &out)
{
    readBytePairs("@x", 6, out);
}

void CKestoAutoProtocol::ReadFlowBufferInfo(QByteArray &out)
{
    SendCommand("@J");
    out += answerBytes(2, 18);
}

void CKestoAutoProtocol::ReadInfoErrorStack(QByteArray &out)
{
    SendCommand("@n");
    QByteArray stack = answerBytes(2, 60);
    for (int i = 0; i < stack.size(); ++i)
        if (i % 6 != 0)
            stack[i] = static_cast<char>(decimalAt(stack, i));
    out += stack;
}

void CKestoAutoProtocol::ReadComplianceStatistics(QByteArray &out)
{
    SendCommand("@m");
    out += GetDataReceived();
}

void CKestoAutoProtocol::EraseCommand(Erasure what)
{
    SetSpecificTimeOut(60000);
    SendCommand("@o" + hex(static_cast<std::uint32_t>(what), 4));
}
