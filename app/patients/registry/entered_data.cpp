#include "app/patients/registry/entered_data.h"

#include "app/patients/registry/patient_comparison.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/patient/patient_record.h"
#include "common/foundation/texts/text_comparison.h"

#include <algorithm>

namespace
{

/// Sets the members that are empty as they are in `known`.
template <typename Entries, typename... Members>
void fillGaps(Entries &entries, const Entries &known, Members... members)
{
    const auto fill = []<typename T>(T &entry, const T &knownEntry) {
        if (entry == T())
            entry = knownEntry;
    };
    (fill(entries.*members, known.*members), ...);
}

/// Whether two names, or lines of an address, are of different people or places.
bool differ(const QString &one, const QString &other)
{
    return !one.isEmpty() && !other.isEmpty() && !isSameIgnoringCase(one, other);
}

/// A new street does not go with the former town.
void fillAddress(PostalAddress &address, const PostalAddress &known)
{
    using A = PostalAddress;
    fillGaps(address, known, &A::phone, &A::cellPhone);
    if (!differ(address.line1, known.line1) && !differ(address.town, known.town))
        fillGaps(address, known, &A::line1, &A::line2, &A::postcode, &A::town, &A::state, &A::country);
}

void fillPractitioner(CSLDataPhysician &practitioner, const CSLDataPhysician &known)
{
    using P = CSLDataPhysician;
    if (!differ(practitioner.Name, known.Name) && !differ(practitioner.Initials, known.Initials))
        fillGaps(practitioner, known, &P::id, &P::Initials, &P::Name, &P::Title, &P::Speciality, &P::Hospital,
                 &P::Address, &P::More, &P::ZipCode, &P::City, &P::State, &P::Country, &P::Phone1, &P::Phone2,
                 &P::Email, &P::Fax);
}

/// HD notes, conclusion and analyst's notes, each by itself. All are there afterwards: without a companion
/// file, a record has the first alone.
QString withKnownParts(const QString &notes, const QString &known = {})
{
    QStringList parts = notes.split(g_NotesSeparator);
    const QStringList knownParts = known.split(g_NotesSeparator);
    parts.resize(std::max({qsizetype(3), parts.size(), knownParts.size()}));
    for (qsizetype i = 0; i < knownParts.size(); ++i)
        if (parts[i].isEmpty())
            parts[i] = knownParts[i];
    return parts.join(g_NotesSeparator);
}

/// Whether `known` was filled in for the same person. Relatives contradict in one entry, as does whoever has
/// married or was corrected, but seldom share the birth date, or the first (else the last) name's initial.
bool areEntriesHis(const CSLDataPatient &patient, const CSLDataPatient &known)
{
    const PatientComparison comparison(CPUIDIdentity::of(patient), CPUIDIdentity::of(known));
    if (comparison.haveSameBirthDate())
        return true;
    QString name = givenName(patient.info.firstName), knownName = givenName(known.info.firstName);
    if (name.isEmpty() || knownName.isEmpty()) {
        name = givenLastName(patient.info.lastName, patient.GetPUID());
        knownName = givenLastName(known.info.lastName, known.GetPUID());
    }
    if (!name.isEmpty() && !knownName.isEmpty() && nameOrder(name).front() != nameOrder(knownName).front())
        return false;
    return comparison.with(CommonDownloads::Some) == PatientMatch::Same;
}

/// What is not entered there must not be forgotten where it is known.
CSLDataPatient withKnown(CSLDataPatient patient, const CSLDataPatient &known)
{
    using I = CSLDataPatientInfo;
    using C = CSLDataInsuranceInfo;
    I &info = patient.info;
    const bool isHis = areEntriesHis(patient, known);
    info.oxyNotes = withKnownParts(info.oxyNotes, isHis ? known.info.oxyNotes : QString());
    if (!isHis) // nothing stays of a record that was made for somebody else
        return patient;
    if (givenLastName(info.lastName, patient.GetPUID()).isEmpty())
        info.lastName = known.info.lastName;
    if (givenName(info.firstName).isEmpty())
        info.firstName = known.info.firstName;
    if (!isBirthDateGiven(info.birthDate))
        info.birthDate = known.info.birthDate;
    if (!info.secondDate.isSet())
        info.secondDate = known.info.secondDate;
    fillGaps(info, known.info, &I::middleName, &I::maidenName, &I::sex, &I::maritalStatus, &I::email,
             &I::bestHourToCall, &I::bestHourToVisit, &I::socialSecurityNumber, &I::height, &I::weight,
             &I::techNotes, &I::freeNotes);
    fillAddress(info.home, known.info.home);
    fillAddress(info.other, known.info.other);
    for (std::size_t i = 0; i < patient.physicians.size(); ++i)
        fillPractitioner(patient.physicians[i], known.physicians[i]);
    if (!differ(patient.insurance.name, known.insurance.name)) {
        fillGaps(info, known.info, &I::insuranceNumber, &I::groupNumber, &I::policyHolderName,
                 &I::relationship);
        fillGaps(patient.insurance, known.insurance, &C::name, &C::address1, &C::address2, &C::postcode,
                 &C::town, &C::state, &C::country, &C::phone, &C::fax, &C::email, &C::web);
    }

    AnalyzeParameters thresholds = known.GetAP();
    thresholds.takeChanges(AnalyzeParameters(), patient.GetAP()); // nobody has entered the program's own
    if (thresholds.getAHIDisplayLowTH() <= thresholds.getAHIDisplayHighTH()) // bounds of two can cross
        patient.SetAP(thresholds);
    const auto periods = (patient.param.GetPeriods().empty() ? known : patient).param.GetPeriods();
    if (patient.param.GetZI().empty())
        patient.param = known.param;
    patient.param.SetPeriods(periods);
    return patient;
}

} // namespace

bool haveSameEntries(const CSLDataPatient &patient, const CSLDataPatient &entered)
{
    const CSLDataPatient from = withKnown(entered, patient);
    return patient.info == from.info && patient.GetFreeNotes() == from.GetFreeNotes() &&
           patient.GetTechNotes() == from.GetTechNotes() &&
           withKnownParts(patient.GetOxyNotes()) == from.GetOxyNotes() &&
           patient.physicians == from.physicians && patient.insurance == from.insurance &&
           patient.GetAP() == from.GetAP() && patient.param == from.param;
}

void setEntries(CSLDataPatient &patient, const CSLDataPatient &entered)
{
    const CSLDataPatient from = withKnown(entered, patient);
    patient.info = from.info;
    patient.physicians = from.physicians;
    patient.insurance = from.insurance;
    patient.SetAP(from.GetAP());
    patient.param = from.param;
}
