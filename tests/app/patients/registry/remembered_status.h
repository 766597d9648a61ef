#pragma once

#include <QByteArray>
#include <QStringList>

#include <limits>

/// While it lives, the dates of some files are answered from memory, as a network disk does for some seconds.
class RememberedStatus
{
public:
    explicit RememberedStatus(const QStringList &paths);
    ~RememberedStatus();
    RememberedStatus(const RememberedStatus &) = delete;
};

/// While it lives, listings of folders lack one name: they can be a minute old on a network disk. After some
/// of them the disk has looked again.
class RememberedListing
{
public:
    explicit RememberedListing(const QByteArray &without, int listings = std::numeric_limits<int>::max());
    ~RememberedListing();
    RememberedListing(const RememberedListing &) = delete;

private:
    const QByteArray m_without;
};
