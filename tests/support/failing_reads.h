#pragma once

#include <QString>

#include <functional>

/// While it lives, reading one file meets a bad sector, or something happens when its end has been read.
class FailingReads
{
public:
    /// Nothing from that byte on can be read.
    FailingReads(const QString &path, qint64 badByte);
    FailingReads(const QString &path, std::function<void()> afterwards);
    ~FailingReads();
    FailingReads(const FailingReads &) = delete;
    FailingReads &operator=(const FailingReads &) = delete;
};
