#include "common/foundation/files/folder_entries.h"

#include <QFile>

#include <algorithm>

std::optional<std::vector<FolderEntry>> entriesOf(const QString &folder)
{
    namespace fs = std::filesystem;
    std::error_code error;
    std::vector<FolderEntry> entries;
    fs::directory_iterator entry(QFile::encodeName(folder).toStdString(), error);
    for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
        std::error_code ignored; // an entry that has just gone is no folder
        const QByteArray bytes = entry->path().filename().c_str();
        const QString name = QFile::decodeName(bytes);
        entries.push_back({name, entry->is_directory(ignored), entry->is_symlink(ignored),
                           QFile::encodeName(name) == bytes ? fs::path() : entry->path()});
    }
    if (error)
        return std::nullopt;
    std::ranges::sort(entries, {}, &FolderEntry::name);
    return entries;
}
