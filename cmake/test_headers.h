// Precompiled for the tests.
#pragma once

#include "cmake/widget_headers.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

#include <random>

/// Failures show a text as a text, not as its bytes.
inline void PrintTo(const QString &text, std::ostream *out)
{
    *out << '"' << text.toStdString() << '"';
}
