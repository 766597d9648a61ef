#include "common/foundation/patient/physician.h"

#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/folder_entries.h"
#include "common/foundation/files/safe_path.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/texts/notifier.h"
#include "common/foundation/texts/texts.h"

#include <QDir>

#include <algorithm>
#include <tuple>

namespace
{

const QString idPrefix = QStringLiteral("PHY");

QString physiciansFolder()
{
    return AppFolders::inHome("PHYSDIR");
}

/// Everything but the identifier, in stored order.
template <typename Physician>
auto content(Physician &p)
{
    return std::tie(p.Initials, p.Name, p.Title, p.Speciality, p.Hospital, p.Address, p.More, p.ZipCode,
                    p.City, p.State, p.Country, p.Phone1, p.Phone2, p.Email, p.Fax);
}

/// The number in "PHY00000012.kv1"; 0 when there is none.
quint64 numberIn(const QString &fileName)
{
    const qsizetype end = fileName.indexOf(g_ExtPatientFile);
    if (end < 0)
        return 0;
    const QString number = fileName.mid(idPrefix.size(), end - idPrefix.size());
    const auto isNoDigit = [](QChar c) { return c < '0' || c > '9'; };
    return number.left(std::ranges::find_if(number, isNoDigit) - number.begin()).toULongLong();
}

} // namespace

bool CSLDataPhysician::operator==(const CSLDataPhysician &other) const
{
    return content(*this) == content(other);
}

QString CSLDataPhysician::GetSpecialityStr() const
{
    switch (Speciality) {
    case ::Speciality::GeneralPractitioner:
        return text(Txt::GeneralPractitioner);
    case ::Speciality::Pneumologist:
        return text(Txt::Pneumologist);
    case ::Speciality::SleepSpecialist:
        return text(Txt::SleepSpecialist);
    case ::Speciality::None:
        break;
    }
    return {};
}

QString CSLDataPhysician::GetPhysicianTitleAndNameStr() const
{
    QString result = Name;
    if (Title == 1 || Title == 2)
        result = text(Title == 1 ? Txt::Dr : Txt::Pr) + ' ' + Name;
    return Initials.isEmpty() ? result : result + ' ' + Initials;
}

void CSLDataPhysician::Serialize(Archive &archive)
{
    archive.version();
    archive &id;
    std::apply([&](auto &...fields) { (archive & ... & fields); }, content(*this));
}

int CSLDataPhysician::Load()
{
    const auto path = safeChild(physiciansFolder(), id + g_ExtPatientFile);
    if (!path)
        return -1;
    try {
        Archive archive = Archive::reading(readWholeFile(*path), *path);
        CSLDataPhysician stored;
        stored.Serialize(archive);
        *this = stored;
        return 0;
    } catch (const FileError &) {
    } catch (const ArchiveError &) {
    }
    return -1;
}

int CSLDataPhysician::Save()
{
    const auto path = safeChild(physiciansFolder(), id + g_ExtPatientFile);
    if (!path)
        return -1;
    QDir().mkdir(physiciansFolder());
    Archive archive = Archive::writing(*path);
    Serialize(archive);
    try {
        writeWholeFile(*path, archive.bytes());
        return 0;
    } catch (const FileError &) {
        Notifier::current().tell(formatText(Txt::AccessToFileIsDenied, *path));
    }
    return -1;
}

int CSLDataPhysician::GeneratePhysID(QString &out)
{
    const auto entries = entriesOf(physiciansFolder());
    if (!entries)
        return -1;
    quint64 highest = 0;
    for (const FolderEntry &entry : *entries)
        if (entry.name.startsWith(idPrefix, Qt::CaseInsensitive))
            highest = std::max(highest, numberIn(entry.name));
    out = idPrefix + QString::number(highest + 1).rightJustified(8, '0');
    return 0;
}
