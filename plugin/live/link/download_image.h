#pragma once

#include <QByteArray>

#include <cstdint>

class CKestoAutoProtocol;

/// The memory of a device, read block by block behind a header that tells where everything lies in it.
/// Addresses and sizes count 16-bit words.
class DownloadImage
{
public:
    /// Reads the header.
    static DownloadImage begin(CKestoAutoProtocol &protocol);
    /// Reads the next block; after an error the same one is the next again.
    void readBlock(CKestoAutoProtocol &protocol);

    /// Every word that the device announced has been read.
    bool isComplete() const { return m_wordsRead == m_words; }
    /// Of the progress that is shown.
    int steps() const { return static_cast<int>(m_words / m_blockWords) + 1; }
    int stepsDone() const { return isComplete() ? steps() : static_cast<int>(m_wordsRead / m_blockWords); }

    const QByteArray &bytes() const { return m_bytes; }
    /// Where the device was going to write when the reading began.
    std::uint32_t writePosition() const { return m_writePosition; }

private:
    QByteArray m_bytes;
    std::uint32_t m_address = 0, m_words = 0, m_wordsRead = 0, m_blockWords = 1;
    std::uint32_t m_writePosition = 0;
};
