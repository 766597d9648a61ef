#pragma once

#include <QString>

/// Where the program keeps what belongs to its user.
namespace AppFolders
{

/// The folder named by KVO_HOME, else the program's folder when a kvomain.ini lies there,
/// else one in the user's data folder, which he alone may read. Never the build folder. Made when it is
/// missing.
QString home();
/// A file or folder of that name in home().
QString inHome(const QString &name);
/// kvomain.ini
QString profile();
/// A file delivered with the program.
QString besideProgram(const QString &name);

} // namespace AppFolders
