#include "common/pdf_report/document/pdf_options.h"

#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/change_lock.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/storage/encoded_file.h"

#include <QFileInfo>

#include <algorithm>

#include <unistd.h>

namespace
{

const QString section = QStringLiteral("Settings"), passwordKey = QStringLiteral("PDF_PWD");
constexpr auto ownerAlone = QFile::ReadOwner | QFile::WriteOwner;

int scale(const ProfileFile &file, const QString &key, int least, int usual)
{
    const int value = file.number(section, key, usual);
    return value < least || value > 10'000 ? usual : value;
}

QString stored(const QString &password)
{
    return QString::fromLatin1(CEncodedFile::scramble(password.toLatin1()).toHex().toUpper());
}

/// Only its owner can close a file: that of another login is replaced by one of our own.
bool makePrivate(const QString &path)
{
    QFile file(path);
    if (!file.exists())
        return file.open(QIODevice::NewOnly, ownerAlone);
    if (file.setPermissions(ownerAlone))
        return true;
    try {
        writeWholeFile(path, readWholeFile(path));
    } catch (const FileError &) {
        return false;
    }
    return file.setPermissions(ownerAlone);
}

/// Every login that shares the program's folder reads its profile, and prints.
void openLikeProfile(const QString &path)
{
    const QFileInfo profile(AppFolders::profile());
    if (!profile.exists())
        return;
    [[maybe_unused]] const int result =
        ::chown(QFile::encodeName(path).constData(), uid_t(-1), profile.groupId());
    QFile::setPermissions(path, profile.permissions() | ownerAlone);
}

} // namespace

CPDFOptions::CPDFOptions()
{
    const ProfileFile file(path());
    PageBreak = file.number(section, "PageBreak") != 0;
    WF_ORIENT = file.number(section, "WF_ORIENT") != 0;
    ONLY_WF = file.number(section, "ONLY_WF") != 0;
    NC_BW = file.number(section, "NC_BW") != 0;
    FL_SCALE = scale(file, "FL_SCALE", 0, FL_SCALE);
    WF_SCALE = scale(file, "WF_SCALE", 1, WF_SCALE);

    const QString digits = file.text(section, passwordKey).toUpper();
    const QString read = QString::fromLatin1(CEncodedFile::scramble(QByteArray::fromHex(digits.toLatin1())));
    const QFileInfo info(path());
    passwordIsUnreadable = stored(read) != digits || !isPasswordPlain(read) ||
                           (info.exists() && !(info.isFile() && info.isReadable()));
    if (!passwordIsUnreadable)
        password = read;
}

bool CPDFOptions::save() const
{
    const ChangeLock lock(path()); // another login's save would open the file again
    const bool isSecret = passwordIsUnreadable || !password.isEmpty();
    if (!lock || (isSecret && !makePrivate(path())))
        return false;
    ProfileFile file(path());
    ProfileFile::Changes changes(file);
    file.setNumber(section, "PageBreak", PageBreak);
    file.setNumber(section, "FL_SCALE", FL_SCALE);
    file.setNumber(section, "WF_SCALE", WF_SCALE);
    file.setNumber(section, "WF_ORIENT", WF_ORIENT);
    file.setNumber(section, "ONLY_WF", ONLY_WF);
    file.setNumber(section, "NC_BW", NC_BW);
    if (!passwordIsUnreadable)
        file.setText(section, passwordKey, stored(password));
    if (!changes.save())
        return false;
    if (!isSecret)
        openLikeProfile(path());
    return true;
}

bool CPDFOptions::isPasswordPlain(const QString &password)
{
    return std::ranges::all_of(password, [](QChar c) { return c >= ' ' && c <= '~'; });
}

QString CPDFOptions::path()
{
    return AppFolders::inHome("GraphicQDV.ini");
}
