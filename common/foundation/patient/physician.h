#pragma once

#include "common/foundation/storage/archive.h"

#include <QString>

enum class Speciality : std::int32_t {
    None = 0,
    GeneralPractitioner = 1,
    Pneumologist = 2,
    SleepSpecialist = 3
};

/// A physician or practitioner.
class CSLDataPhysician
{
public:
    QString id; ///< "PHY" and eight digits, or the number of a practitioner file
    QString Initials, Name;
    std::int32_t Title = 0; ///< 1 "Dr.", 2 "Pr."
    ::Speciality Speciality = ::Speciality::None;
    QString Hospital, Address, More, ZipCode, City, State, Country, Phone1, Phone2, Email, Fax;

    CSLDataPhysician() = default;
    explicit CSLDataPhysician(QString identifier) : id(std::move(identifier)) {}

    void Clear() { *this = CSLDataPhysician(); }
    /// Everything but the identifier, with case.
    bool operator==(const CSLDataPhysician &other) const;
    void SetPhysicianID(const QString &identifier) { id = identifier; }
    QString GetSpecialityStr() const;
    QString GetPhysicianTitleAndNameStr() const;
    void Serialize(Archive &archive);

    /// Files of their own in "PHYSDIR" of the program's data. 0 or -1.
    int Load();
    int Save();
    static int GeneratePhysID(QString &out);
};
