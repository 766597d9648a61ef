#pragma once

#include <QStringList>

/// While it lives, the dates of some files are answered from memory, as a network disk does for some seconds.
class RememberedStatus
{
public:
    explicit RememberedStatus(const QStringList &paths);
    ~RememberedStatus();
    RememberedStatus(const RememberedStatus &) = delete;
};
