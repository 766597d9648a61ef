#pragma once

#include <QString>

#include <vector>

/// What a device's answer says of its accessory, with a line feed for each ";". It can hold a network's key.
QString accessoryText(const QByteArray &answer);

/// The lines of that text. The name and the key of a network may hold ";" themselves, and the answer does not
/// tell which of them does: all but the first piece counts as the key, so that no part of it is ever taken
/// for something that may be shown.
std::vector<QString> accessoryLines(const QString &text);

/// The whole answer for a person, line by line, with asterisks in place of the key.
QString accessoryAnswerWithoutKey(const QByteArray &answer);
