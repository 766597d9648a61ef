#pragma once

#include <QByteArray>
#include <QString>

#include <functional>
#include <vector>

/// A mounted volume, as the search for the memory card sees it.
struct Volume {
    QString root;
    QString label;
};

/// The entry of that name in the folder, whatever its case; empty when there is none.
/// Names written by cards and other systems are looked up this way.
QString findFileNoCase(const QString &folder, const QString &name);
/// The path itself, unless only a file whose name differs in case is there.
QString pathIgnoringCase(const QString &path);

/// File operations that several parts of the system need.
class CToolsFiles
{
public:
    /// These two tell the user what went wrong and answer false.
    static bool saveByteArray(const QString &path, const QByteArray &bytes);
    static bool readByteArray(const QString &path, QByteArray &bytes);
    /// Silent.
    static bool LoadRawIniFile(const QString &path, QByteArray &bytes);

    /// The root of the device's memory card among the mounted volumes; false when there is none.
    static bool SearchingCorvaneMediaPath(QString &path);
    /// Replaces the list of mounted volumes; an empty function restores the system's.
    static void setVolumes(std::function<std::vector<Volume>()> volumes);

    static bool SaveDebugdata(const QString &folder, const QString &suffix,
                              const std::vector<QString> &lines);
    /// Removes everything in a folder and keeps the folder. Links are removed, not followed; an empty path is
    /// refused.
    static bool EmptyDirectory(const QString &folder);
    static bool DoesThisFileExist(const QString &path);
    /// extension: without its dot.
    static QString Replace_Extension(const QString &path, const QString &extension);
    static void Display_PDFFile(const QString &path);
};
