#include "common/foundation/patient/patient_info.h"

#include "common/foundation/files/shared_names.h"
#include "common/foundation/patient/body_limits.h"
#include "common/foundation/patient/patient_companion.h"
#include "common/foundation/values/device_values.h"

#include <algorithm>
#include <array>

namespace
{

constexpr char conclusionElement[] = "conclusion";
constexpr char analystElement[] = "analyst";

template <typename Info>
auto names(Info &i)
{
    return std::array{&i.lastName, &i.firstName, &i.middleName, &i.maidenName};
}

/// The other texts except the notes, in stored order.
template <typename Info>
auto details(Info &i)
{
    return std::array{&i.bestHourToCall,  &i.bestHourToVisit, &i.socialSecurityNumber,
                      &i.insuranceNumber, &i.groupNumber,     &i.policyHolderName,
                      &i.relationship,    &i.home.line1,      &i.home.line2,
                      &i.home.postcode,   &i.home.town,       &i.home.state,
                      &i.home.country,    &i.home.phone,      &i.home.cellPhone,
                      &i.other.line1,     &i.other.line2,     &i.other.postcode,
                      &i.other.town,      &i.other.state,     &i.other.country,
                      &i.other.phone,     &i.other.cellPhone, &i.email};
}

/// Takes over the texts that differ in case alone.
template <typename Texts, typename ConstTexts>
void takeCase(const Texts &texts, const ConstTexts &from)
{
    for (std::size_t i = 0; i < texts.size(); ++i)
        if (texts[i]->compare(*from[i], Qt::CaseInsensitive) == 0)
            *texts[i] = *from[i];
}

} // namespace

bool CSLDataPatientInfo::operator==(const CSLDataPatientInfo &other) const
{
    PatientEntries entries = other;
    takeCase(names(entries), names(*this));
    takeCase(details(entries), details(*this));
    return entries == *this; // member by member: none can be forgotten here
}

bool CSLDataPatientInfo::GetBMI(double &value) const
{
    value = 0;
    if (!heightLimits.allow(height) || !weightLimits.allow(weight))
        return false;
    const double metres = height / 100.0;
    value = weight / (metres * metres);
    return true;
}

QString CSLDataPatientInfo::notesPart(std::size_t part) const
{
    const auto parts = CDM::SplitString(oxyNotes, g_NotesSeparator);
    return parts.size() == 3 ? parts[part] : QString();
}

QString CSLDataPatientInfo::BuildOXY_CDXnotes(const QString &hdNotes, const QString &conclusion,
                                              const QString &analyst)
{
    return hdNotes + g_NotesSeparator + conclusion + g_NotesSeparator + analyst;
}

void CSLDataPatientInfo::Serialize(Archive &archive, XMLPatientFile *companion)
{
    archive.version();
    for (QString *name : names(*this))
        archive &*name;
    archive &birthDate &sex &maritalStatus;
    for (QString *detail : details(*this))
        archive &*detail;
    archive &height &weight &secondDate &techNotes &freeNotes;

    if (archive.isLoading()) {
        archive &oxyNotes;
        if (companion)
            readCompanion(*companion);
    } else {
        QString inArchive = companion && hasNoteParts() ? GetHDNotes() : oxyNotes;
        archive &inArchive;
        if (companion)
            writeCompanion(*companion);
    }
}

void CSLDataPatientInfo::readCompanion(const XMLPatientFile &companion)
{
    if (!oxyNotes.contains(g_NotesSeparator)) {
        QString conclusion, analyst;
        companion.GetHDdataText(conclusionElement, conclusion);
        companion.GetHDdataText(analystElement, analyst);
        oxyNotes = BuildOXY_CDXnotes(oxyNotes, conclusion, analyst);
    }
}

void CSLDataPatientInfo::writeCompanion(XMLPatientFile &companion) const
{
    if (hasNoteParts()) {
        companion.SetHDdataText(conclusionElement, GetCDXConclusionNotes());
        companion.SetHDdataText(analystElement, GetCDXAnalystNotes());
    }
}

bool CSLDataPatientInfo::hasNoteParts() const
{
    return CDM::SplitString(oxyNotes, g_NotesSeparator).size() == 3;
}
