#include "common/foundation/storage/encoded_file.h"

#include "common/foundation/files/stored_file.h"

namespace
{
constexpr char scramblingByte = '\xA7';
}

QByteArray CEncodedFile::scramble(QByteArray bytes)
{
    for (char &byte : bytes)
        byte = static_cast<char>(byte ^ scramblingByte);
    return bytes;
}

QByteArray CEncodedFile::readAll() const
{
    return scramble(readWholeFile(m_path));
}

void CEncodedFile::writeAll(QByteArray bytes) const
{
    writeWholeFile(m_path, scramble(std::move(bytes)));
}
