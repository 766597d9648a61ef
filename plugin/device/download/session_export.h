#pragma once

#include <QString>

/// An index with its unit and count, "--" for a negative count.
QString GetIndexString(bool perHour, bool withCount, int count, float value);
