#pragma once

#include "app/patients/registry/patient_registry.h"
#include "common/foundation/files/folder_entries.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/patient_record.h"

#include <QDir>
#include <QFileInfo>

#include <cstdio>
#include <map>

inline const CMyOleDateTime someBirthDate(1960, 5, 17, 0, 0, 0);

/// Files a patient as the program does. False when that failed.
inline bool makePatient(const QString &root, const QString &puid, const QString &lastName,
                        const QString &firstName = "Marie", const CMyOleDateTime &birthDate = someBirthDate)
{
    CSLDataPatient patient(puid, root);
    patient.info.lastName = lastName;
    patient.info.firstName = firstName;
    patient.info.birthDate = birthDate;
    return patient.Save(true) == 0;
}

inline void makeFile(const QString &path, const QByteArray &content = "content")
{
    QDir().mkpath(QFileInfo(path).path());
    writeWholeFile(path, content);
}

/// Gives a file or folder its name in Latin-1, as some ZIP files bring it.
inline bool nameInLatin1(const QString &path)
{
    const qsizetype name = path.lastIndexOf('/') + 1;
    return std::rename(QFile::encodeName(path), path.first(name).toUtf8() + path.sliced(name).toLatin1()) ==
           0;
}

/// Every file and folder below a folder, by its path there, but for those that no text opens.
inline std::map<QString, QByteArray> contentOf(const QString &folder)
{
    std::map<QString, QByteArray> content;
    for (const FolderEntry &entry : entriesOf(folder).value_or(std::vector<FolderEntry>())) {
        const QString path = folder + '/' + entry.name;
        if (!QFileInfo::exists(path))
            continue;
        content[entry.name] = entry.isFolder ? "(folder)" : readWholeFile(path);
        if (entry.isFolder && !entry.isLink)
            for (const auto &[name, bytes] : contentOf(path))
                content[entry.name + '/' + name] = bytes;
    }
    return content;
}

/// The identifiers in a list, in its order.
inline QString puidsOf(const std::vector<CPUIDIdentity> &identities)
{
    QStringList puids;
    for (const CPUIDIdentity &identity : identities)
        puids += identity.puid;
    return puids.join(' ');
}
