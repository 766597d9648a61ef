#include "app/patients/filing/device_data_file.h"

#include "app/patients/registry/patient_folder.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/storage/encoded_file.h"
#include "common/foundation/texts/notifier.h"
#include "gearbase/data/download/device_data.h"

#include <QFile>
#include <QFileInfo>

namespace
{

void tellAccessDenied(const QString &path)
{
    Notifier::current().tell(formatText(Txt::AccessToFileIsDenied, path));
}

void serializeHeader(Archive &archive, DataFileHeader &header)
{
    archive.version();
    archive &header.deviceType &header.name;
}

} // namespace

std::optional<DataFileHeader> ReadDataFileHeader(const QString &path, bool silent)
{
    constexpr qint64 longestHeader = 4096;
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) {
        if (!silent)
            tellAccessDenied(path);
        return std::nullopt;
    }
    try {
        Archive archive = Archive::reading(CEncodedFile::scramble(file.read(longestHeader)), path);
        DataFileHeader header;
        serializeHeader(archive, header);
        return header;
    } catch (const ArchiveError &) {
        return std::nullopt;
    }
}

DataFileState readDataFile(CKestoBaseData &data, const QString &path)
{
    try {
        Archive archive = CEncodedFile(path).read();
        DataFileHeader header;
        serializeHeader(archive, header);
        data.Serialize(archive);
    } catch (const FileError &) {
        return DataFileState::Denied;
    } catch (const ArchiveError &) {
        return DataFileState::Damaged;
    }
    const int sessions = data.SortSessionFromDLD();
    if (sessions < 1)
        return sessions < 0 ? DataFileState::Damaged : DataFileState::WithoutSessions;
    data.SetSourcePath(QFileInfo(path).path());
    return DataFileState::Readable;
}

bool LoadDataFile(CKestoBaseData &data, const QString &path)
{
    const DataFileState state = readDataFile(data, path);
    if (state == DataFileState::Denied)
        tellAccessDenied(path);
    return state == DataFileState::Readable;
}

bool SaveDataFile(CKestoBaseData &data, const QString &name, const QString &path)
{
    if (QFileInfo::exists(path))
        return false;
    Archive archive = Archive::writing(path);
    DataFileHeader header{data.GetDeviceType(), name};
    serializeHeader(archive, header);
    data.Serialize(archive);
    CEncodedFile(path).write(archive);
    return true;
}

std::optional<std::vector<QString>> ListDataFiles(const QString &folder, const QString &puid,
                                                  std::vector<QString> &records)
{
    const auto entries = putNamesRight(folder);
    if (!entries)
        return std::nullopt;
    std::vector<QString> names;
    records.clear();
    for (const FolderEntry &entry : *entries) {
        if (entry.isFolder || !entry.name.startsWith(puid, Qt::CaseInsensitive))
            continue;
        if (entry.name.endsWith(g_ExtDeviceDataFile, Qt::CaseInsensitive))
            names.push_back(entry.name);
        else if (entry.name.endsWith(g_ExtPatientFile, Qt::CaseInsensitive))
            records.push_back(entry.name);
    }
    return names;
}
