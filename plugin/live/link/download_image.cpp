#include "plugin/live/link/download_image.h"

#include "common/foundation/values/device_values.h"
#include "gearbase/data/download/download_header.h"
#include "plugin/device/protocol/device_protocol.h"

#include <algorithm>

namespace
{

/// The record of the running session begins with a pointer to the session before it: its low word first, each
/// word high byte first. 0 when the record is too short for it.
std::uint32_t readPreviousSession(CKestoAutoProtocol &protocol)
{
    const int offset = isBilevel(protocol.GetDeviceType()) ? 48 : 36;
    const DeviceArea record = protocol.ReadSizeAdrCurrentSession();
    const auto words = static_cast<std::uint32_t>(offset / 2 + 2);
    if (record.words < words)
        return 0;
    QByteArray bytes;
    protocol.ReadRAMdata(0, record.address, words, bytes);
    const auto word = [&](int at) {
        return CDM::Btoi(reinterpret_cast<const unsigned char *>(bytes.constData()), at, 2, true);
    };
    return static_cast<std::uint32_t>(word(offset + 2) << 16 | word(offset)) & 0xFFFFFF;
}

} // namespace

DownloadImage DownloadImage::begin(CKestoAutoProtocol &protocol)
{
    const SessionMemory memory = protocol.ReadSRAMSizeAdr();
    if (memory.words == 0)
        throw ProtocolException(ProtocolError::CommandFormat);

    DownloadHeader header;
    header.origin = COMPLIANCE_ORIGIN::DirectLink;
    header.imageAddress = memory.imageAddress;
    header.memorySize = memory.words;
    header.ringAddress = memory.ringAddress;
    header.ringSize = memory.ringWords;
    header.writePosition = memory.writePosition;
    header.sessionRecordWords = static_cast<std::uint8_t>(protocol.ReadSessionSize());
    header.newestSession = readPreviousSession(protocol);

    DownloadImage image;
    constexpr qsizetype ownFields = 20; // the others stand in it as the device sends them
    image.m_bytes = header.toBytes().first(ownFields);
    protocol.ReadAllDataAddress(image.m_bytes);
    protocol.ReadRAMFlashDateBufferInfo(image.m_bytes);
    protocol.ReadSettingsStackInfoBuffer(image.m_bytes);
    protocol.ReadFlowBufferInfo(image.m_bytes);

    image.m_address = memory.imageAddress;
    image.m_words = memory.words;
    image.m_blockWords = protocol.GetPortType() == CSerialLink::BT ? 4096 : 16384;
    image.m_writePosition = memory.writePosition;
    return image;
}

void DownloadImage::readBlock(CKestoAutoProtocol &protocol)
{
    const std::uint32_t words = std::min(m_blockWords, m_words - m_wordsRead);
    if (words == 0)
        return;
    protocol.ReadRAMdata(0, m_address + m_wordsRead, words, m_bytes);
    m_wordsRead += words;
}
