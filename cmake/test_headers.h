// Precompiled for the tests.
#pragma once

#include "cmake/widget_headers.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

/// Failures show a text as a text, not as its bytes.
inline void PrintTo(const QString &text, std::ostream *out)
{
    *out << '"' << text.toStdString() << '"';
}
