#pragma once

#include <QString>

#include <optional>

/// The path of `name` directly inside `root`. The only way from a text that came from a device, a card,
/// a file or a user to a path: nothing for separators, "..", control characters and an empty name.
std::optional<QString> safeChild(const QString &root, const QString &name);
