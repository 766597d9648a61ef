#pragma once

#include "common/foundation/storage/archive.h"
#include "common/foundation/therapy/respiratory_event.h"
#include "common/foundation/values/date_time.h"

#include <QString>

#include <vector>

/// One analysis period of an oximetry recording: where it starts, and whether it is ticked.
class CSLDataPatientAnalysisPeriod
{
public:
    QString date, time; ///< as CDateTimeTools::StringToDateTime reads them
    bool selected = false;

    bool operator==(const CSLDataPatientAnalysisPeriod &other) const = default;
    void Serialize(Archive &archive);
};

/// A patient's analysis periods, and the zones that the user marked on a recording.
class CSLDataPatientParam
{
public:
    void AddPeriod(const CSLDataPatientAnalysisPeriod &period) { m_periods.push_back(period); }
    void SetPeriods(const std::vector<CSLDataPatientAnalysisPeriod> &periods) { m_periods = periods; }
    const std::vector<CSLDataPatientAnalysisPeriod> &GetPeriods() const { return m_periods; }

    /// The zones' times count from `start`.
    void SetZI(const std::vector<Event> &zones, const CMyOleDateTime &start);
    const std::vector<Event> &GetZI() const { return m_zones; }
    /// Moves the manual zones to another start of the analysed period; those outside it lose their valid
    /// flag.
    void SynchroZIWithPeriods(const CMyOleDateTime &start, int lengthInSeconds);

    bool operator==(const CSLDataPatientParam &other) const;
    void Serialize(Archive &archive);

private:
    std::vector<CSLDataPatientAnalysisPeriod> m_periods;
    std::vector<Event> m_zones;
    CMyOleDateTime m_zonesStart;
};
