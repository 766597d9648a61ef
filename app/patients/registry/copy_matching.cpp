#include "app/patients/registry/copy_matching.h"

#include "app/patients/registry/at_once.h"
#include "app/patients/registry/issued_number.h"
#include "app/patients/registry/patient_folder.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/patient/same_person.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

namespace
{

/// Whoever shares one of them may be the same patient. Only few do: thousands can bear one last name.
QStringList traitsOf(const CPUIDIdentity &patient)
{
    QStringList traits{"identifier " + patient.puid};
    if (!patient.serialNumber.trimmed().isEmpty())
        traits += "device " + patient.serialNumber;
    const QString lastName = givenLastName(patient.lastName, patient.puid),
                  firstName = givenName(patient.firstName);
    if (!lastName.isEmpty())
        traits += lastName + '\n' + firstName;
    else if (!givenName(patient.lastName).isEmpty())
        traits += "identifier " + patient.lastName; // his first one
    if (patient.hasBirthDate()) {
        const QString born = patient.birthDate.Format("%Y%m%d\n");
        traits += born + "first name " + firstName;
        if (!lastName.isEmpty())
            traits += born + lastName;
    }
    for (QString &trait : traits)
        trait = trait.toCaseFolded();
    return traits;
}

} // namespace

CopyMatcher::Side::Side(std::vector<CPUIDIdentity> identities)
    : patients(std::move(identities)), hasCommonDownload(patients.size())
{
    for (std::size_t i = 0; i < patients.size(); ++i) {
        byIdentifier[patients[i].puid.toCaseFolded()].push_back(i);
        for (const QString &trait : traitsOf(patients[i]))
            byTrait.insert(trait, i);
    }
}

std::vector<std::size_t> CopyMatcher::Side::like(const CPUIDIdentity &patient) const
{
    std::vector<std::size_t> found;
    for (const QString &trait : traitsOf(patient))
        for (auto [place, end] = byTrait.equal_range(trait); place != end; ++place)
            found.push_back(*place);
    std::ranges::sort(found);
    found.erase(std::unique(found.begin(), found.end()), found.end());
    return found;
}

CopyMatcher::CopyMatcher(std::vector<CPUIDIdentity> source, std::vector<CPUIDIdentity> known)
    : m_source(std::move(source)), m_known(std::move(known)), m_isCopied(m_known.patients.size())
{
}

std::size_t CopyMatcher::placeOf(const CPUIDIdentity &source) const
{
    const std::vector<std::size_t> places = m_source.under(source.puid);
    const auto place = std::ranges::find(
        places, source.puid, [this](std::size_t candidate) { return m_source.patients[candidate].puid; });
    return place == places.end() ? throw std::invalid_argument("no patient of the source") : *place;
}

PatientComparison CopyMatcher::compare(const Pair &pair) const
{
    return {m_source.patients[pair.source], m_known.patients[pair.known]};
}

PatientMatch CopyMatcher::match(const Pair &pair) const
{
    const auto found = m_downloads.find(pair);
    const CommonDownloads downloads = found == m_downloads.end() ? CommonDownloads::Unknown : found->second;
    const PatientMatch answer = compare(pair).with(downloads);
    // Whoever has a download in common with somebody is nobody else, whatever their names say.
    const bool isSomebodyElse =
        downloads != CommonDownloads::Some && downloads != CommonDownloads::Unknown &&
        (m_source.hasCommonDownload[pair.source] || m_known.hasCommonDownload[pair.known]);
    return isSomebodyElse && answer != PatientMatch::IdentifierConflict ? PatientMatch::None : answer;
}

bool CopyMatcher::hasKeptIdentifier(std::size_t source) const
{
    return std::ranges::any_of(m_known.under(m_source.patients[source].puid), [&](std::size_t known) {
        return match({source, known}) == PatientMatch::Same;
    });
}

std::optional<std::size_t> CopyMatcher::keeperOf(std::size_t known) const
{
    for (const std::size_t source : m_source.under(m_known.patients[known].puid))
        if (match({source, known}) == PatientMatch::Same)
            return source;
    return std::nullopt;
}

std::vector<std::size_t> CopyMatcher::himself(std::size_t known) const
{
    if (const auto keeper = keeperOf(known))
        return {*keeper};
    std::vector<std::size_t> found;
    for (const std::size_t source : m_source.like(m_known.patients[known]))
        if (match({source, known}) == PatientMatch::Same && !hasKeptIdentifier(source))
            found.push_back(source);
    return found;
}

bool CopyMatcher::lookIntoFolders(const std::vector<CPUIDIdentity> &toBeCopied,
                                  const CompareDownloads &compareDownloads, const Progress &progress)
{
    // Who is known under his own identifier, where the records alone do not tell.
    std::set<Pair> pairs;
    for (const CPUIDIdentity &patient : toBeCopied)
        for (const std::size_t known : m_known.under(patient.puid))
            if (const Pair pair{placeOf(patient), known}; !compare(pair).withoutDownloads())
                pairs.insert(pair);
    if (!lookAt(std::move(pairs), compareDownloads, progress))
        return false;

    // Whose downloads the known patients in question have: perhaps those of somebody who is not copied.
    std::set<std::size_t> inQuestion;
    for (const CPUIDIdentity &patient : toBeCopied) {
        const std::size_t place = placeOf(patient);
        for (const std::size_t known :
             hasKeptIdentifier(place) ? m_known.under(patient.puid) : m_known.like(patient))
            if (match({place, known}) != PatientMatch::None)
                inQuestion.insert(known);
    }
    pairs.clear();
    for (const std::size_t known : inQuestion) {
        CPUIDIdentity sought = m_known.patients[known];
        if (keeperOf(known)) // not his namesakes: only the device tells whose nights he may hold
            sought = {sought.puid, {}, {}, {}, {}, sought.serialNumber};
        for (const std::size_t source : m_source.like(sought))
            if (!hasKeptIdentifier(source))
                pairs.insert({source, known});
    }
    if (!lookAt(std::move(pairs), compareDownloads, progress))
        return false;

    // Who is not the known patient of his name and identifier: that one has only somebody else's downloads.
    pairs.clear();
    for (const std::size_t known : inQuestion)
        if (const auto keeper = keeperOf(known); keeper && m_known.hasCommonDownload[known])
            pairs.insert({*keeper, known});
    return lookAt(std::move(pairs), compareDownloads, progress);
}

bool CopyMatcher::lookAt(std::set<Pair> pairs, const CompareDownloads &compareDownloads,
                         const Progress &progress)
{
    std::erase_if(pairs, [this](const Pair &pair) { return m_downloads.contains(pair); });
    const std::vector<Pair> undecided(pairs.begin(), pairs.end());
    std::vector<CommonDownloads> found(undecided.size());
    const auto look = [&](std::size_t i) {
        found[i] = compareDownloads(m_source.patients[undecided[i].source].puid,
                                    m_known.patients[undecided[i].known].puid);
    };
    if (!doAtOnce(undecided.size(), progress, look))
        return false;
    for (std::size_t i = 0; i < undecided.size(); ++i) {
        const auto [source, known] = undecided[i];
        m_downloads[undecided[i]] = found[i];
        if (found[i] == CommonDownloads::Some)
            m_source.hasCommonDownload[source] = m_known.hasCommonDownload[known] = true;
    }
    return true;
}

CopyTarget CopyMatcher::MatchCopyTarget(const CPUIDIdentity &source, const AskSamePatient &ask)
{
    using Kind = CopyTarget::Kind;
    const std::size_t place = placeOf(source);
    const auto goesTo = [&](std::size_t known, bool isConfirmed) {
        m_isCopied[known] = true;
        return CopyTarget{Kind::KnownPatient, m_known.patients[known].puid, isConfirmed};
    };
    // Under his identifier he is found at once, also among thousands of one name.
    for (const bool byIdentifier : {true, false})
        for (const std::size_t known : byIdentifier ? m_known.under(source.puid) : m_known.like(source))
            if (!m_isCopied[known] && match({place, known}) == PatientMatch::Same &&
                std::ranges::count(himself(known), place) > 0)
                return goesTo(known, false);

    for (const std::size_t known : m_known.like(source)) {
        const PatientMatch answer = match({place, known});
        if (answer == PatientMatch::IdentifierConflict)
            return {Kind::IdentifierConflict, m_known.patients[known].puid};
        if (answer != PatientMatch::Similar || m_isCopied[known] || !himself(known).empty())
            continue;
        const SamePatient same = ask(source, m_known.patients[known]);
        if (same == SamePatient::Yes)
            return goesTo(known, true);
        if (same == SamePatient::Cancel)
            return {Kind::Declined, {}};
    }
    return {};
}

/// A folder without a readable patient file counts: nobody else must be put into it.
FreeIdentifiers::FreeIdentifiers(const CPUIDFinder &target) : m_target(target)
{
    for (const CPUIDIdentity &identity : target.identities())
        m_taken.insert(identity.puid.toCaseFolded());
    for (const FolderEntry &entry : entriesOf(target.patientRoot()).value_or(std::vector<FolderEntry>())) {
        const QString puid = entry.name.chopped(g_PatientFolderSuffix.size()).toCaseFolded();
        if (entry.name.endsWith(g_PatientFolderSuffix, Qt::CaseInsensitive) &&
            !entry.name.startsWith(g_DeletedPatientPrefix) && !m_taken.contains(puid) &&
            !isCutOffBeginning(target.patientRoot() + '/' + entry.name))
            m_taken.insert(puid);
    }
}

std::optional<QString> FreeIdentifiers::EnsureFreeIdentifier(const QString &puid)
{
    QString found = puid;
    if (!isFree(puid) && m_next == 0) {
        const std::optional<QString> first = m_target.GetNewPUID();
        if (!first)
            return std::nullopt;
        m_next = issuedDigits(*first, u"PAT").toULongLong();
    }
    while (!isFree(found))
        found = QString("PAT%1").arg(m_next++, 8, 10, QChar('0'));
    m_taken.insert(found.toCaseFolded());
    return found;
}
