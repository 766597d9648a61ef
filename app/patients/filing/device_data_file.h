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
/// is denied, the user is told.
std::optional<DataFileHeader> ReadDataFileHeader(const QString &path);
/// Fills an empty data set and cuts it into sessions. False when access is denied, which the user is told,
/// when the file is damaged or when it holds no session; the data set is of no use then.
bool LoadDataFile(CKestoBaseData &data, const QString &path);
/// Never replaces a file: a name that is taken ends in false, like every failed write. Says nothing.
bool SaveDataFile(CKestoBaseData &data, const QString &name, const QString &path);

/// The names of a patient's data files in ascending order, so by download time.
std::vector<QString> ListDataFiles(const QString &folder, const QString &puid);
