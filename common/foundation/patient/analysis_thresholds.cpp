#include "common/foundation/patient/analysis_thresholds.h"

#include "common/foundation/files/profile_file.h"
#include "common/foundation/patient/patient_companion.h"
#include "common/foundation/texts/notifier.h"
#include "common/foundation/texts/texts.h"

#include <algorithm>
#include <limits>

namespace
{

const QString complianceSection = QStringLiteral("Compliance");
const QString oximetrySection = QStringLiteral("Dovozeraro");

/// Key in the profile and member, in stored order.
template <typename Visit>
void visitValues(Visit visit)
{
    using O = OxyAnalyzeParameters;
    visit("Desaturation", &O::desaturationOn);
    visit("DesaturationVal", &O::desaturation);
    visit("Tachycardy", &O::tachycardiaOn);
    visit("TachycardyRate", &O::tachycardiaRate);
    visit("TachycardyDuration", &O::tachycardiaDuration);
    visit("Bradycardy", &O::bradycardiaOn);
    visit("BradycardyRate", &O::bradycardiaRate);
    visit("BradycardyDuration", &O::bradycardiaDuration);
    visit("IZSaturation", &O::saturationZoneOn);
    visit("IZSaturationVal", &O::saturationZone);
}

OxyAnalyzeParameters readOximetry(const ProfileFile &profile)
{
    OxyAnalyzeParameters parameters;
    visitValues([&]<typename T>(const char *key, T OxyAnalyzeParameters::*member) {
        T &value = parameters.*member;
        value = static_cast<T>(profile.number(oximetrySection, key, static_cast<int>(value)));
    });
    return parameters;
}

} // namespace

void OxyAnalyzeParameters::SetupFromAppIni()
{
    *this = readOximetry(appProfile());
}

void OxyAnalyzeParameters::WriteToAppIni() const
{
    ProfileFile &profile = appProfile();
    ProfileFile::Changes changes(profile);
    visitValues([&](const char *key, auto member) {
        profile.setNumber(oximetrySection, key, static_cast<int>(this->*member));
    });
    if (!changes.save())
        Notifier::current().tell(formatText(Txt::AccessToFileIsDenied, profile.path()));
}

void OxyAnalyzeParameters::Serialize(Archive &archive)
{
    archive.version();
    visitValues([&](const char *, auto member) { archive &(this->*member); });
}

void OxyAnalyzeParameters::takeChanges(const OxyAnalyzeParameters &before, const OxyAnalyzeParameters &after)
{
    visitValues([&](const char *, auto member) {
        if (before.*member != after.*member)
            this->*member = after.*member;
    });
}

/// A compliance value: its key in the profile, and what replaces it when it is absent or out of bounds.
struct AnalyzeParameters::Value {
    /// Whether a patient's copy lives in his companion, under the same key, and what it is when missing
    /// there. A new value always does: the archive's form is fixed.
    enum class Companion { No, ElseUnchanged, ElseStandard, ElseZero };

    const char *key;
    std::uint32_t AnalyzeParameters::*member;
    std::uint32_t standard;
    std::uint32_t least = 0;
    std::uint32_t most = 1;
    Companion companion = Companion::No;
};

std::span<const AnalyzeParameters::Value> AnalyzeParameters::values()
{
    using A = AnalyzeParameters;
    using enum Value::Companion;
    constexpr std::uint32_t any = std::numeric_limits<std::uint32_t>::max();
    static constexpr Value all[] = {
        {"PrTimePercent", &A::m_pressurePercent, 90, 1, 99},
        {"LkTimePercent", &A::m_leakPercent, 90, 1, 99, ElseZero},
        {"HoursNumber", &A::m_hours, 4, 1, 23},
        {"ActionTypeVisuRampe", &A::m_excludeRamp, 0},
        {"ToutEvenement", &A::m_allEvents, 1},
        {"WithoutHypopneaCNT", &A::m_withoutCentralHypopnoeas, 0},
        {"WithoutApneaCNT", &A::m_withoutCentralApnoeas, 0},
        {"AHIDispLowThreshold", &A::m_ahiLow, 10, 0, any, ElseUnchanged},
        {"AHIDispHighThreshold", &A::m_ahiHigh, 20, 0, any, ElseUnchanged},
        {"ExcludeTimeOverLimitLeak", &A::m_excludeOverLeak, 0, 0, 1, ElseStandard},
        {"PCTOVLLLowTH", &A::m_overLeakLow, 5, 0, 5, ElseStandard},
        {"PCTOVLLHighTH", &A::m_overLeakHigh, 10, 10, 100, ElseStandard},
        {"LeakDisplay", &A::m_leakDisplay, 1, 0, 1, ElseZero},
    };
    return all;
}

AnalyzeParameters::AnalyzeParameters()
{
    SetupFromAppIni();
}

bool AnalyzeParameters::operator==(const AnalyzeParameters &other) const
{
    return m_oximetry == other.m_oximetry && std::ranges::all_of(values(), [&](const Value &value) {
               return this->*value.member == other.*value.member;
           });
}

void AnalyzeParameters::SetupFromAppIni()
{
    ProfileFile &profile = appProfile();
    const ProfileFile::Reading reading(profile); // every patient who is loaded comes this way
    // Older profiles hold one percentage for pressure and leak.
    const QString oldKey = QStringLiteral("TimePercent");
    if (profile.contains(complianceSection, oldKey)) {
        const QString newKey = QStringLiteral("PrTimePercent");
        const ProfileFile::Changes changes(profile);
        const QString old = profile.text(complianceSection, oldKey);
        if (!old.isEmpty() && profile.text(complianceSection, newKey).isEmpty())
            profile.setNumber(complianceSection, newKey, profile.number(complianceSection, oldKey));
        profile.remove(complianceSection, oldKey);
    }
    for (const Value &value : values())
        this->*value.member = static_cast<std::uint32_t>(
            profile.number(complianceSection, value.key, static_cast<int>(value.standard)));
    m_oximetry = readOximetry(profile);
}

void AnalyzeParameters::WriteToAppIni() const
{
    ProfileFile &profile = appProfile();
    const ProfileFile::Changes changes(profile);
    for (const Value &value : values())
        profile.setNumber(complianceSection, value.key, static_cast<int>(this->*value.member));
    m_oximetry.WriteToAppIni(); // puts all of it on disk
}

void AnalyzeParameters::GetComplianceAnalysisParam(AnalyzeParameters &target) const
{
    for (const Value &value : values())
        target.*value.member = this->*value.member;
}

void AnalyzeParameters::GetOximetryAnalysisParam(AnalyzeParameters &target) const
{
    target.m_oximetry = m_oximetry;
}

void AnalyzeParameters::takeChanges(const AnalyzeParameters &before, const AnalyzeParameters &after)
{
    for (const Value &value : values())
        if (before.*value.member != after.*value.member)
            this->*value.member = after.*value.member;
    m_oximetry.takeChanges(before.m_oximetry, after.m_oximetry);
}

void AnalyzeParameters::CheckValuesBounds()
{
    for (const Value &value : values())
        if (this->*value.member < value.least || this->*value.member > value.most)
            this->*value.member = value.standard;
}

void AnalyzeParameters::Serialize(Archive &archive, XMLPatientFile *companion)
{
    archive.version();
    archive &m_allEvents &m_excludeRamp &m_withoutCentralApnoeas &m_withoutCentralHypopnoeas;
    archive &m_hours &m_pressurePercent;
    if (companion && archive.isLoading())
        readCompanion(*companion);
    else if (companion)
        writeCompanion(*companion);
    CheckValuesBounds();
    m_oximetry.Serialize(archive);
}

void AnalyzeParameters::readCompanion(const XMLPatientFile &companion)
{
    for (const Value &value : values()) {
        if (value.companion == Value::Companion::No)
            continue;
        std::uint32_t &own = this->*value.member;
        if (value.companion != Value::Companion::ElseUnchanged)
            own = value.companion == Value::Companion::ElseStandard ? value.standard : 0;
        int number = static_cast<int>(own);
        companion.parameter(value.key, number);
        own = static_cast<std::uint32_t>(number);
    }
}

void AnalyzeParameters::writeCompanion(XMLPatientFile &companion) const
{
    for (const Value &value : values())
        if (value.companion != Value::Companion::No)
            companion.setParameter(value.key, static_cast<int>(this->*value.member));
}
