#pragma once

#include <QByteArray>
#include <QString>

#include <concepts>
#include <cstdint>
#include <cstring>
#include <stdexcept>
#include <type_traits>
#include <vector>

class CMyOleDateTime;
class CMyOleDateTimeSpan;

/// What was wrong with an archive, and in which file.
class ArchiveError : public std::runtime_error
{
public:
    enum class Cause { ReadOnly = 2, EndOfFile = 3, WriteOnly = 4, BadSchema = 7 };

    ArchiveError(Cause cause, QString fileName);

    const Cause cause;
    const QString fileName;
};

template <typename T>
concept ArchivedNumber = (std::is_arithmetic_v<T> || std::is_enum_v<T>)&&(sizeof(T) <= 4 ||
                                                                          std::same_as<T, double>);

/// Bytes in memory, little-endian, read or written with the same `archive & field`,
/// so that the order of a stored form is written down once.
/// It knows the final name of its file, because companion files derive their own names from it.
class Archive
{
public:
    static constexpr std::int32_t classVersion = 10;

    static Archive reading(QByteArray bytes, QString fileName);
    static Archive writing(QString fileName);

    bool isLoading() const { return m_loading; }
    const QString &fileName() const { return m_fileName; }
    const QByteArray &bytes() const { return m_bytes; }
    qsizetype bytesLeft() const { return m_bytes.size() - m_position; }

    /// Writes `expected`, or reads a version and refuses any other one. Answers the version.
    std::int32_t version(std::int32_t expected = classVersion);

    /// Writes `size`, or reads a count and refuses one that the bytes left cannot hold.
    std::uint32_t count(std::size_t size, std::size_t leastBytesEach = 1);

    /// The shorter count of byte arrays and number lists: 16 bits, from 65535 on FFFF and 32 bits.
    std::uint32_t shortCount(std::size_t size, std::size_t leastBytesEach = 1);

    template <ArchivedNumber T>
    Archive &operator&(T &value)
    {
        if constexpr (std::same_as<T, bool>) {
            std::uint8_t byte = value ? 1 : 0;
            raw(&byte, 1);
            value = byte != 0;
        } else {
            raw(&value, sizeof value);
        }
        return *this;
    }
    Archive &operator&(QString &text);
    Archive &operator&(QByteArray &bytes);
    Archive &operator&(CMyOleDateTime &date);
    Archive &operator&(CMyOleDateTimeSpan &span);

    /// A 32-bit count and the elements; each either an archived value or a class with Serialize(Archive &).
    template <typename T>
    Archive &operator&(std::vector<T> &list)
    {
        const std::uint32_t size = count(list.size());
        if (m_loading) {
            list.clear();
            for (std::uint32_t i = 0; i < size; ++i) {
                T element{};
                item(element);
                list.push_back(std::move(element));
            }
        } else {
            for (T &element : list)
                item(element);
        }
        return *this;
    }

    /// Reads into or writes from `data`; the caller answers for the byte order of what it points to.
    void raw(void *data, std::size_t size);
    void raw(QByteArray &bytes, std::size_t sizeWhenLoading);

private:
    Archive(bool loading, QByteArray bytes, QString fileName);

    template <typename T>
    void item(T &element)
    {
        if constexpr (requires { element.Serialize(*this); })
            element.Serialize(*this);
        else
            *this &element;
    }

    bool m_loading;
    QByteArray m_bytes;
    qsizetype m_position = 0;
    QString m_fileName;
};
