#pragma once

#include <QStringList>

/// The pieces of a list in which each is followed by the separator: what stands after the last is no piece.
inline QStringList ParseSeparatedString(const QString &list, QChar separator)
{
    QStringList pieces = list.split(separator);
    pieces.removeLast();
    return pieces;
}
