#pragma once

#include <QString>

#include <filesystem>
#include <optional>
#include <vector>

struct FolderEntry {
    QString name;
    bool isFolder; ///< also for a link to one
    bool isLink;
    std::filesystem::path misnamed; ///< where the name is no UTF-8, so that no text opens it; else empty

    bool isHidden() const { return name.startsWith('.'); }
};

/// Everything in a folder, hidden entries too, sorted by name; nothing when it cannot be read to its end.
/// QDir can end its list at a name that is no UTF-8, so that a full folder looks empty.
std::optional<std::vector<FolderEntry>> entriesOf(const QString &folder);
