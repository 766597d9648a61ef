#pragma once

#include <QString>

#include <vector>

/// The lines of an accessory's answer, whose ";" have become line feeds. The name and the key of a network
/// may hold ";" themselves, and the answer does not tell which of them does: all but the first piece counts
/// as the key, so that no part of it is ever taken for something that may be shown.
std::vector<QString> accessoryLines(const QString &answer);

/// The same lines for a person, with asterisks in place of the key.
QString accessoryLinesWithoutKey(const QString &answer);
