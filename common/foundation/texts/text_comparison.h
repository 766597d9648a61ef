#pragma once

#include <QString>

inline bool isSameIgnoringCase(const QString &one, const QString &other)
{
    return one.compare(other, Qt::CaseInsensitive) == 0;
}
