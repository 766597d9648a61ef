#pragma once

#include <QString>

/// The letter for the position that a device tells in the three lowest bits of a byte.
inline QString positionLetter(int byte)
{
    return QChar::fromLatin1("EBRLSUD?"[byte & 7]);
}
