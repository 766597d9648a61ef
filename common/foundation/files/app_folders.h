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
/// Where there is no profile yet, the oldmain.ini of an earlier version becomes it: that of home(), else that
/// beside the program, whose folder is home() from then on. False when there is none.
bool takeOverOldProfile();
/// A file delivered with the program.
QString besideProgram(const QString &name);

} // namespace AppFolders
