// Precompiled for the tests.
#pragma once

#include "cmake/widget_headers.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

#include <random>
