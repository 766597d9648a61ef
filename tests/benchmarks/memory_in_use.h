#pragma once

#include <malloc.h>

/// What the program has taken from the heap and not given back.
inline double megabytesInUse()
{
    const auto heap = mallinfo2();
    return static_cast<double>(heap.uordblks + heap.hblkhd) / 1e6;
}
