#pragma once

#include "common/foundation/storage/archive.h"
#include "common/foundation/values/date_time.h"

#include <QString>

class XMLPatientFile;

enum class Sex : std::int32_t { NotGiven = 0, Male = 1, Female = 2 };

struct PostalAddress {
    QString line1, line2, postcode, town, state, country, phone, cellPhone;

    bool operator==(const PostalAddress &) const = default;
};

/// What is entered about a patient, but for the notes.
struct PatientEntries {
    QString firstName, middleName, lastName, maidenName;
    CMyOleDateTime birthDate = CMyOleDateTime::null();
    Sex sex = Sex::NotGiven;
    std::int32_t maritalStatus = 0; ///< 0 not given, 1 single, 2 married, 3 separated, 4 divorced, 5 widowed
    PostalAddress home;
    QString email;
    PostalAddress other;
    QString bestHourToCall, bestHourToVisit;
    QString socialSecurityNumber, insuranceNumber, groupNumber, policyHolderName, relationship;
    std::int32_t height = 0; ///< cm, 0 not given
    std::int32_t weight = 0; ///< kg, 0 not given
    CMyOleDateTime secondDate = CMyOleDateTime::null();

    bool operator==(const PatientEntries &) const = default;
};

/// Who a patient is: names, birth date, addresses, insurance numbers, measures and notes.
class CSLDataPatientInfo : public PatientEntries
{
public:
    QString techNotes, freeNotes;
    QString oxyNotes; ///< HD notes, conclusion and analyst's notes, joined by "$*$"

    void Clear() { *this = CSLDataPatientInfo(); }
    /// Ignores case, and the notes.
    bool operator==(const CSLDataPatientInfo &other) const;

    bool GetAge(int &years) const { return birthDate.GetAge(years); }
    bool GetBMI(double &value) const;
    QString GetHDNotes() const { return notesPart(0); }
    QString GetCDXConclusionNotes() const { return notesPart(1); }
    QString GetCDXAnalystNotes() const { return notesPart(2); }
    static QString BuildOXY_CDXnotes(const QString &hdNotes, const QString &conclusion,
                                     const QString &analyst);

    /// Conclusion and analyst's notes live in the companion, which the caller has read, or saves afterwards.
    /// Without one the archive keeps the whole text.
    void Serialize(Archive &archive, XMLPatientFile *companion = nullptr);
    /// Adds conclusion and analyst's notes to the others, unless they are there.
    void readCompanion(const XMLPatientFile &companion);

private:
    void writeCompanion(XMLPatientFile &companion) const;
    bool hasNoteParts() const;
    QString notesPart(std::size_t part) const;
};
