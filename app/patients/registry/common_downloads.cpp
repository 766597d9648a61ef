#include "app/patients/registry/common_downloads.h"

#include "app/patients/registry/patient_folder.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/patient_record.h"

#include <QFile>

#include <algorithm>
#include <map>
#include <optional>

namespace
{

/// A file begins with the device and the time of its reading. The memory that follows can be large. Nothing
/// when one of the two cannot be read.
std::optional<bool> areSameReading(const QString &one, const QString &other)
{
    constexpr qint64 beginning = 64 * 1024;
    QFile first(one), second(other);
    if (!openPresent(first) || !openPresent(second))
        return isMissing(one) || isMissing(other) ? std::optional(false) : std::nullopt;
    if (first.size() != second.size())
        return false;
    const qint64 size = std::min(beginning, first.size());
    const QByteArray bytes = first.read(size), others = second.read(size);
    return bytes.size() == size && others.size() == size ? std::optional(bytes == others) : std::nullopt;
}

/// Paths, by what follows the identifier in their names: a copy keeps that. Nothing when the folder cannot be
/// read.
std::optional<std::map<QString, QString>> dataFilesOf(const CSLDataPatient &patient)
{
    const QString folder = patient.folder(), puid = patient.GetPUID();
    const auto entries = putNamesRight(folder);
    if (!entries)
        return std::nullopt;
    std::map<QString, QString> files;
    for (const FolderEntry &entry : *entries)
        if (!entry.isFolder && entry.name.startsWith(puid + '_', Qt::CaseInsensitive) &&
            entry.name.endsWith(g_ExtDeviceDataFile, Qt::CaseInsensitive))
            files[entry.name.sliced(puid.size()).toCaseFolded()] = folder + '/' + entry.name;
    return files;
}

} // namespace

CommonDownloads commonDownloads(const CSLDataPatient &one, const CSLDataPatient &other)
{
    using enum CommonDownloads;
    const auto files = dataFilesOf(one), others = dataFilesOf(other);
    if (!files || !others)
        return Unknown;
    if (files->empty() || others->empty())
        return files->empty() && others->empty() ? BothAreEmpty : OneIsEmpty;
    CommonDownloads result = None;
    for (const auto &[name, path] : *files) {
        const auto namesake = others->find(name);
        if (namesake == others->end())
            continue;
        const std::optional<bool> isSame = areSameReading(path, namesake->second);
        if (isSame == true)
            return Some;
        if (!isSame)
            result = Unknown;
    }
    return result;
}
