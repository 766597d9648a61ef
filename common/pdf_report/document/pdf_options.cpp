#include "common/pdf_report/document/pdf_options.h"

#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/storage/encoded_file.h"

#include <QFileInfo>

#include <algorithm>

namespace
{

const QString section = QStringLiteral("Settings"), passwordKey = QStringLiteral("PDF_PWD");

int scale(const ProfileFile &file, const QString &key, int least, int usual)
{
    const int value = file.number(section, key, usual);
    return value < least || value > 10'000 ? usual : value;
}

QString stored(const QString &password)
{
    return QString::fromLatin1(CEncodedFile::scramble(password.toLatin1()).toHex().toUpper());
}

bool makePrivate(const QString &path)
{
    constexpr auto ownerAlone = QFile::ReadOwner | QFile::WriteOwner;
    QFile file(path);
    return file.exists() ? file.setPermissions(ownerAlone) : file.open(QIODevice::NewOnly, ownerAlone);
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
    if (!makePrivate(path()))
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
    return changes.save();
}

bool CPDFOptions::isPasswordPlain(const QString &password)
{
    return std::ranges::all_of(password, [](QChar c) { return c >= ' ' && c <= '~'; });
}

QString CPDFOptions::path()
{
    return AppFolders::inHome("GraphicQDV.ini");
}
