#pragma once

#include <QString>

#include <chrono>
#include <cstdint>

/// Tells without opening it whether a file or folder is still the one seen before. Empty for a missing one.
struct FileStamp {
    std::uint64_t inode = 0;
    std::int64_t size = 0;
    /// Of its last change of status: unlike the time of writing, no copy or backup brings an old one along.
    std::chrono::nanoseconds changed{};
    bool isFile = false;

    static FileStamp of(const QString &path);

    bool operator==(const FileStamp &) const = default;
};
