#pragma once

#include "app/patients/registry/common_downloads.h"
#include "app/patients/registry/patient_comparison.h"
#include "app/patients/registry/patient_registry.h"
#include "common/foundation/threads/progress.h"

#include <QMultiHash>
#include <QSet>
#include <QString>

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <vector>

/// Where the copy of a patient goes.
struct CopyTarget {
    enum class Kind { NewPatient, KnownPatient, IdentifierConflict, Declined };
    Kind kind = Kind::NewPatient;
    QString puid;             ///< of the known patient, or of the other person who has the identifier
    bool isConfirmed = false; ///< a person has said that he is the known patient
};

/// Asks whether two similar patients are the same; Cancel leaves the source patient out.
enum class SamePatient { Yes, No, Cancel };
using AskSamePatient = std::function<SamePatient(const CPUIDIdentity &source, const CPUIDIdentity &known)>;

/// Finds the patients of one root in another. Each of those known there stands for one source patient at
/// most.
class CopyMatcher
{
public:
    /// Everybody in the source, also who is not copied: whoever is one of them is nobody else.
    CopyMatcher(std::vector<CPUIDIdentity> source, std::vector<CPUIDIdentity> known);

    /// Of a source patient and a known one, by their identifiers. Called on several threads.
    using CompareDownloads = std::function<CommonDownloads(const QString &source, const QString &known)>;
    /// Has the downloads compared of those few whose records do not tell enough. False when the user stopped.
    bool lookIntoFolders(const std::vector<CPUIDIdentity> &toBeCopied,
                         const CompareDownloads &compareDownloads, const Progress &progress);

    CopyTarget MatchCopyTarget(const CPUIDIdentity &source, const AskSamePatient &ask);

private:
    /// The patients of one root.
    struct Side {
        explicit Side(std::vector<CPUIDIdentity> identities);
        /// Who could be this patient, in their order.
        std::vector<std::size_t> like(const CPUIDIdentity &patient) const;
        /// Who has this identifier: one, unless names of folders differ in case alone.
        std::vector<std::size_t> under(const QString &puid) const
        {
            return byIdentifier.value(puid.toCaseFolded());
        }

        std::vector<CPUIDIdentity> patients;
        QMultiHash<QString, std::size_t> byTrait;
        QHash<QString, std::vector<std::size_t>> byIdentifier;
        std::vector<bool> hasCommonDownload; ///< with somebody on the other side
    };
    struct Pair {
        std::size_t source, known;
        auto operator<=>(const Pair &) const = default;
    };

    std::size_t placeOf(const CPUIDIdentity &source) const;
    PatientComparison compare(const Pair &pair) const;
    PatientMatch match(const Pair &pair) const;
    /// He is known under it, and thus is nobody else.
    bool hasKeptIdentifier(std::size_t source) const;
    /// The source patient who is known under it.
    std::optional<std::size_t> keeperOf(std::size_t known) const;
    /// The source patients who surely are that known one. Several when the source has him twice.
    std::vector<std::size_t> himself(std::size_t known) const;
    bool lookAt(std::set<Pair> pairs, const CompareDownloads &compareDownloads, const Progress &progress);

    Side m_source, m_known;
    std::map<Pair, CommonDownloads> m_downloads;
    std::vector<bool> m_isCopied; ///< a source patient goes to that known one
};

/// Gives out identifiers that nobody in the target has.
class FreeIdentifiers
{
public:
    explicit FreeIdentifiers(const CPUIDFinder &target);

    bool isFree(const QString &puid) const { return !m_taken.contains(puid.toCaseFolded()); }
    /// The identifier itself when it is free, else a new one; nothing when there is none. It is taken then.
    std::optional<QString> EnsureFreeIdentifier(const QString &puid);

private:
    const CPUIDFinder &m_target;
    QSet<QString> m_taken; ///< without case
    quint64 m_next = 0;
};
