#include "common/foundation/patient/download_summary.h"

bool CSLDataObservance::operator==(const CSLDataObservance &other) const
{
    return deviceType == other.deviceType && apparentSettingsCount == other.apparentSettingsCount &&
           sessionCount == other.sessionCount && dataOrigin == other.dataOrigin &&
           firstSession == other.firstSession && lastSession == other.lastSession &&
           totalUsage == other.totalUsage;
}

void CSLDataObservance::Serialize(Archive &archive)
{
    archive.version();
    archive &downloadDate &firstSession &lastSession;
    archive &deviceType &apparentSettingsCount &sessionCount &totalUsage &dataOrigin;
    archive &label &hasOximetry;
}
