#include "app/patients/registry/practitioner_files.h"

#include "app/patients/registry/issued_number.h"
#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/folder_entries.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/safe_path.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>
#include <array>

namespace
{

const QString section = QStringLiteral("Practitioner");
const QString extension = QStringLiteral(".ini");
constexpr qsizetype maxValueLength = 98;

struct Field {
    const char *key;
    QString CSLDataPhysician::*text; ///< null for the two that are numbers
};

/// In the order in which a file holds them.
constexpr std::array<Field, 15> fields{{{"Title", nullptr},
                                        {"Name", &CSLDataPhysician::Name},
                                        {"Initials", &CSLDataPhysician::Initials},
                                        {"Speciality", nullptr},
                                        {"Hospital", &CSLDataPhysician::Hospital},
                                        {"Address", &CSLDataPhysician::Address},
                                        {"More", &CSLDataPhysician::More},
                                        {"State", &CSLDataPhysician::State},
                                        {"City", &CSLDataPhysician::City},
                                        {"Country", &CSLDataPhysician::Country},
                                        {"ZipCode", &CSLDataPhysician::ZipCode},
                                        {"Phone1", &CSLDataPhysician::Phone1},
                                        {"Phone2", &CSLDataPhysician::Phone2},
                                        {"Fax", &CSLDataPhysician::Fax},
                                        {"Email", &CSLDataPhysician::Email}}};

QString folder()
{
    return AppFolders::inHome("PRT");
}

/// 1 to `highest` when the text is just that digit, else 0.
int choice(const QString &value, int highest)
{
    const int number = value.size() == 1 ? value.toInt() : 0;
    return number >= 1 && number <= highest ? number : 0;
}

bool write(const CSLDataPhysician &practitioner)
{
    const auto path = safeChild(folder(), practitioner.id + extension);
    if (!path || !QDir().mkpath(folder()))
        return false;
    ProfileFile file(*path);
    ProfileFile::Changes changes(file);
    for (const Field &field : fields) {
        if (field.text)
            file.setText(section, field.key, practitioner.*field.text);
        else if (field.key == QLatin1StringView("Title"))
            file.setNumber(section, field.key, practitioner.Title);
        else
            file.setNumber(section, field.key, static_cast<int>(practitioner.Speciality));
    }
    return changes.save();
}

quint64 numberOf(const CSLDataPhysician &practitioner)
{
    return issuedDigits(practitioner.id, u"PRT").toULongLong();
}

} // namespace

std::vector<CSLDataPhysician> PractitionerFiles::listPhysicians()
{
    std::vector<CSLDataPhysician> practitioners;
    for (const FolderEntry &entry : entriesOf(folder()).value_or(std::vector<FolderEntry>())) {
        if (!entry.name.startsWith("PRT") || !entry.name.endsWith(extension))
            continue;
        if (auto practitioner = ReadPhysicianFile(entry.name.chopped(extension.size())))
            practitioners.push_back(std::move(*practitioner));
    }
    std::ranges::stable_sort(practitioners, {}, numberOf);
    return practitioners;
}

std::optional<CSLDataPhysician> PractitionerFiles::ReadPhysicianFile(const QString &id)
{
    const auto path = safeChild(folder(), id + extension);
    if (!path || !QFileInfo(*path).isFile())
        return std::nullopt;
    ProfileFile file(*path);
    ProfileFile::Changes changes(file);
    CSLDataPhysician practitioner(id);
    for (const Field &field : fields) {
        const QString value = file.text(section, field.key).left(maxValueLength);
        if (field.text)
            practitioner.*field.text = value;
        else if (field.key == QLatin1StringView("Title"))
            practitioner.Title = choice(value, 2);
        else
            practitioner.Speciality = static_cast<Speciality>(choice(value, 3));
        if (!file.contains(section, field.key) || (!field.text && value.isEmpty()))
            file.setText(section, field.key, field.text ? "" : "0");
    }
    return practitioner;
}

bool PractitionerFiles::storePhysician(CSLDataPhysician &practitioner)
{
    const std::vector<CSLDataPhysician> stored = listPhysicians();
    const auto isMeant = [&](const CSLDataPhysician &other) {
        return other.Name == practitioner.Name.left(maxValueLength) &&
               other.Initials == practitioner.Initials.left(maxValueLength);
    };
    const auto own = std::ranges::find(stored, practitioner.id, &CSLDataPhysician::id);
    if (own != stored.end() && isMeant(*own))
        return write(practitioner);
    if (std::ranges::any_of(stored, isMeant))
        return true;

    const quint64 highest = stored.empty() ? 0 : numberOf(stored.back());
    CSLDataPhysician added = practitioner;
    added.id = QString("PRT%1").arg(highest + 1, 8, 10, QChar('0'));
    if (!write(added))
        return false;
    practitioner.id = added.id;
    return true;
}
