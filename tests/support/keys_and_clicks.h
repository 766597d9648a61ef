#pragma once

// What tests use of QTest: the whole of it takes the compiler three times as long.
#include <QtTest/qtestkeyboard.h>
#include <QtTest/qtestmouse.h>
