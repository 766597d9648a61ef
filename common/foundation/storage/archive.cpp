#include "common/foundation/storage/archive.h"

#include "common/foundation/values/date_time.h"

#include <bit>

static_assert(std::endian::native == std::endian::little, "stored forms are little-endian");

namespace
{

constexpr std::uint8_t longLength = 0xFF;
constexpr std::uint16_t wideMarker = 0xFFFE;
constexpr std::uint16_t veryLongLength = 0xFFFF;

const char *describe(ArchiveError::Cause cause)
{
    switch (cause) {
    case ArchiveError::Cause::ReadOnly:
        return "read-only archive";
    case ArchiveError::Cause::EndOfFile:
        return "unexpected end of the data";
    case ArchiveError::Cause::WriteOnly:
        return "write-only archive";
    case ArchiveError::Cause::BadSchema:
        return "unknown version or damaged data";
    }
    return "archive error";
}

} // namespace

ArchiveError::ArchiveError(Cause cause, QString fileName)
    : std::runtime_error(fileName.toStdString() + ": " + describe(cause)), cause(cause),
      fileName(std::move(fileName))
{
}

Archive::Archive(bool loading, QByteArray bytes, QString fileName)
    : m_loading(loading), m_bytes(std::move(bytes)), m_fileName(std::move(fileName))
{
}

Archive Archive::reading(QByteArray bytes, QString fileName)
{
    return Archive(true, std::move(bytes), std::move(fileName));
}

Archive Archive::writing(QString fileName)
{
    return Archive(false, {}, std::move(fileName));
}

std::int32_t Archive::version(std::int32_t expected)
{
    std::int32_t value = expected;
    *this &value;
    if (value != expected)
        throw ArchiveError(ArchiveError::Cause::BadSchema, m_fileName);
    return value;
}

std::uint32_t Archive::count(std::size_t size, std::size_t leastBytesEach)
{
    auto value = static_cast<std::uint32_t>(size);
    *this &value;
    if (m_loading && value > static_cast<std::size_t>(bytesLeft()) / leastBytesEach)
        throw ArchiveError(ArchiveError::Cause::EndOfFile, m_fileName);
    return value;
}

std::uint32_t Archive::shortCount(std::size_t size, std::size_t leastBytesEach)
{
    constexpr std::uint16_t longForm = 0xFFFF;
    auto value = size < longForm ? static_cast<std::uint16_t>(size) : longForm;
    *this &value;
    if (value == longForm)
        return count(size, leastBytesEach);
    if (m_loading && value > static_cast<std::size_t>(bytesLeft()) / leastBytesEach)
        throw ArchiveError(ArchiveError::Cause::EndOfFile, m_fileName);
    return value;
}

void Archive::raw(void *data, std::size_t size)
{
    const auto length = static_cast<qsizetype>(size);
    if (!m_loading) {
        m_bytes.append(static_cast<const char *>(data), length);
        return;
    }
    if (length > bytesLeft())
        throw ArchiveError(ArchiveError::Cause::EndOfFile, m_fileName);
    std::memcpy(data, m_bytes.constData() + m_position, size);
    m_position += length;
}

void Archive::raw(QByteArray &bytes, std::size_t sizeWhenLoading)
{
    if (!m_loading) {
        m_bytes.append(bytes);
        return;
    }
    if (sizeWhenLoading > static_cast<std::size_t>(bytesLeft()))
        throw ArchiveError(ArchiveError::Cause::EndOfFile, m_fileName);
    bytes = m_bytes.mid(m_position, static_cast<qsizetype>(sizeWhenLoading));
    m_position += bytes.size();
}

Archive &Archive::operator&(QString &text)
{
    std::uint8_t first = longLength;
    std::uint16_t marker = wideMarker;
    *this &first &marker;
    if (first != longLength || marker != wideMarker)
        throw ArchiveError(ArchiveError::Cause::BadSchema, m_fileName);

    auto length = static_cast<std::uint32_t>(text.size());
    std::uint8_t shortForm = length < longLength ? static_cast<std::uint8_t>(length) : longLength;
    *this &shortForm;
    if (shortForm == longLength) {
        std::uint16_t middleForm = length < wideMarker ? static_cast<std::uint16_t>(length) : veryLongLength;
        *this &middleForm;
        if (middleForm == veryLongLength)
            *this &length;
        else
            length = middleForm;
    } else {
        length = shortForm;
    }

    if (!m_loading) {
        raw(text.data(), text.size() * sizeof(QChar));
        return *this;
    }
    if (length > static_cast<std::size_t>(bytesLeft()) / sizeof(QChar))
        throw ArchiveError(ArchiveError::Cause::EndOfFile, m_fileName);
    text.resize(static_cast<qsizetype>(length));
    raw(text.data(), length * sizeof(QChar));
    return *this;
}

Archive &Archive::operator&(QByteArray &bytes)
{
    raw(bytes, shortCount(static_cast<std::size_t>(bytes.size())));
    return *this;
}

Archive &Archive::operator&(CMyOleDateTime &date)
{
    auto status = static_cast<std::int32_t>(date.GetStatus());
    double value = date.value();
    *this &status &value;
    date = CMyOleDateTime(value);
    date.SetStatus(static_cast<DateStatus>(status));
    return *this;
}

Archive &Archive::operator&(CMyOleDateTimeSpan &span)
{
    auto status = static_cast<std::int32_t>(span.GetStatus());
    double days = span.days();
    *this &status &days;
    span = CMyOleDateTimeSpan(days);
    span.SetStatus(static_cast<DateStatus>(status));
    return *this;
}
