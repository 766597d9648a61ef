#pragma once

#include <QString>

#include <optional>

/// A number as a user types it, in any digits, with a point or a comma: "3.5", "3,5", " 3 ". Nothing for any
/// other text, and for "1.234", which may be meant as a thousand and more.
std::optional<double> readNumber(const QString &typed);

/// A whole number as a user types it; one that is too large becomes the largest. Nothing for any other text.
std::optional<int> readWholeNumber(const QString &typed);
/// A number was meant, but it is no whole one: "3.5", "5 h".
bool isBrokenNumber(const QString &typed);
