#include "common/foundation/patient/patient_analysis.h"

void CSLDataPatientAnalysisPeriod::Serialize(Archive &archive)
{
    std::int32_t elementVersion = 0;
    archive &elementVersion;
    if (elementVersion == 0)
        archive &date &time &selected;
}

void CSLDataPatientParam::SetZI(const std::vector<Event> &zones, const CMyOleDateTime &start)
{
    m_zones = zones;
    m_zonesStart = start;
}

void CSLDataPatientParam::SynchroZIWithPeriods(const CMyOleDateTime &start, int lengthInSeconds)
{
    if (m_zones.empty() || !start.isValid() || !m_zonesStart.isValid())
        return;
    const auto shift = static_cast<float>((m_zonesStart - start).days() * 86400);
    const auto length = static_cast<float>(lengthInSeconds);
    for (Event &zone : m_zones) {
        if (zone.origin != EventOrigin::Manual)
            continue;
        zone.start += shift;
        zone.valid = zone.start >= 0 && zone.start < length;
    }
    m_zonesStart = start;
}

bool CSLDataPatientParam::operator==(const CSLDataPatientParam &other) const
{
    // Starts less than half a second apart are equal, which only the negated != says.
    return m_periods == other.m_periods && !(m_zonesStart != other.m_zonesStart) && m_zones == other.m_zones;
}

void CSLDataPatientParam::Serialize(Archive &archive)
{
    archive.version();
    archive &m_periods &m_zonesStart &m_zones;
}
