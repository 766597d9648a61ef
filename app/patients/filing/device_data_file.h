#pragma once

#include "common/foundation/therapy/device_type.h"

#include <QString>

#include <optional>
#include <vector>

class CKestoBaseData;

// The files in which a patient's folder keeps his downloads, one each: "<identifier>_<date and time>.kv2".

struct DataFileHeader {
    DeviceType deviceType = DeviceType::None;
    QString name; ///< the patient's identifier when the file was written
};

/// Only the beginning counts: the data behind it may still be damaged. Nothing for another file; when access
/// is denied, the user is told unless `silent`.
std::optional<DataFileHeader> ReadDataFileHeader(const QString &path, bool silent = false);

enum class DataFileState { Readable, WithoutSessions, Damaged, Denied };
/// Fills an empty data set and cuts it into sessions; of no use then unless the file is readable. Says
/// nothing.
DataFileState readDataFile(CKestoBaseData &data, const QString &path);
/// readDataFile() with a plain answer: true when the file is readable. When access is denied, the user is
/// told.
bool LoadDataFile(CKestoBaseData &data, const QString &path);
/// Never replaces a file: a name that is taken ends in false. Throws FileError.
bool SaveDataFile(CKestoBaseData &data, const QString &name, const QString &path);

/// The names of a patient's data files in ascending order, so by download time; nothing when his folder
/// cannot be read. `records` gets those of the patient files there.
std::optional<std::vector<QString>> ListDataFiles(const QString &folder, const QString &puid,
                                                  std::vector<QString> &records);
