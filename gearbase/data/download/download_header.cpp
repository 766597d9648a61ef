#include "gearbase/data/download/download_header.h"

#include "common/foundation/values/device_values.h"

#include <algorithm>

namespace
{

/// One order of fields for reading and writing: `field` gets the value, its offset, its width and its byte
/// order.
template <typename Header, typename Field>
void visitFields(Header &header, Field field)
{
    field(header.origin, 0, 1, false);
    field(header.imageAddress, 1, 3, false);
    field(header.memorySize, 4, 3, false);
    field(header.ringAddress, 7, 3, false);
    field(header.ringSize, 10, 3, false);
    field(header.newestSession, 13, 3, false);
    field(header.writePosition, 16, 3, false);
    field(header.sessionRecordWords, 19, 1, false);
    field(header.firstBlockField, 20, 2, true);
    for (std::size_t i = 0; i < header.blocks.size(); ++i) {
        const int offset = 22 + 5 * static_cast<int>(i);
        field(header.blocks[i].size, offset, 2, true);
        field(header.blocks[i].address, offset + 2, 3, true);
    }
    field(header.settingsStackAddress, 52, 3, true);
    field(header.settingsStackCount, 55, 1, true);
    field(header.settingsEntryWords, 56, 1, true);
    field(header.newestSettingsEntry, 57, 1, true);
}

constexpr qsizetype flowOffset = 58;

} // namespace

QByteArray DownloadHeader::toBytes() const
{
    std::array<char, size> bytes{};
    auto *data = reinterpret_cast<unsigned char *>(bytes.data());
    visitFields(*this, [data](const auto &value, int offset, int width, bool bigEndian) {
        CDM::itoB(static_cast<std::uint32_t>(value), data, offset, width, bigEndian);
    });
    auto place = bytes.begin() + flowOffset;
    for (const auto &digits : flowArea)
        place = std::ranges::copy(digits, place).out;
    return QByteArray(bytes.data(), size);
}

std::optional<DownloadHeader> DownloadHeader::fromBytes(const QByteArray &download)
{
    if (download.size() < size)
        return std::nullopt;
    DownloadHeader header;
    const auto *data = reinterpret_cast<const unsigned char *>(download.constData());
    visitFields(header, [data](auto &value, int offset, int width, bool bigEndian) {
        value =
            static_cast<std::remove_reference_t<decltype(value)>>(CDM::Btoi(data, offset, width, bigEndian));
    });
    const QByteArray digits = download.mid(flowOffset, size - flowOffset);
    for (std::size_t i = 0; i < header.flowArea.size(); ++i)
        for (std::size_t k = 0; k < header.flowArea[i].size(); ++k)
            header.flowArea[i][k] = digits.at(static_cast<qsizetype>(6 * i + k));
    return header;
}

std::uint32_t DownloadHeader::flowField(std::size_t index) const
{
    return static_cast<std::uint32_t>(
        CDM::htoi(reinterpret_cast<const unsigned char *>(flowArea[index].data()),
                  static_cast<int>(flowArea[index].size())));
}
