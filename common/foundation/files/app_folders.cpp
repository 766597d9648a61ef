#include "common/foundation/files/app_folders.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>

namespace
{

const QString profileName = QStringLiteral("kvomain.ini");

/// Asked for once: the system no longer tells it when an update has replaced the running program.
const QString &programFolder()
{
    static const QString folder = QFileInfo(QStringLiteral("/proc/self/exe")).canonicalPath();
    return folder;
}

} // namespace

QString AppFolders::home()
{
    QString folder = qEnvironmentVariable("KVO_HOME");
    if (folder.isEmpty() && QFileInfo::exists(besideProgram(profileName)))
        folder = programFolder();
    if (!folder.isEmpty()) {
        QDir().mkpath(folder);
        return folder;
    }
    const QString dataFolder = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
    QDir().mkpath(dataFolder);
    folder = dataFolder + "/kvomain";
    // Patients are nobody else's business; who may read a folder that somebody named, he decides.
    QDir().mkdir(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    return folder;
}

QString AppFolders::inHome(const QString &name)
{
    return home() + '/' + name;
}

QString AppFolders::profile()
{
    return inHome(profileName);
}

bool AppFolders::takeOverOldProfile()
{
    const QString oldName = QStringLiteral("oldmain.ini");
    return !QFileInfo::exists(profile()) &&
           (QFile::rename(inHome(oldName), profile()) ||
            (qEnvironmentVariableIsEmpty("KVO_HOME") &&
             QFile::rename(besideProgram(oldName), besideProgram(profileName))));
}

QString AppFolders::besideProgram(const QString &name)
{
    return programFolder() + '/' + name;
}
