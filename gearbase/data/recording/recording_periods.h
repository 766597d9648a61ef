#pragma once

#include "common/foundation/patient/patient_analysis.h"
#include "common/foundation/values/date_time.h"

#include <QString>

#include <map>
#include <vector>

class CSLDataOxyIndex;

/// The recordings of a patient by nights, and the choice among them. Holds no widget: the dialog fills its
/// list from GetNights() and hands the ticks back with SetSelected().
class COxyAnalysisPeriodsDataHandler
{
public:
    enum Result : unsigned {
        DHRES_OK = 0,
        DHRES_DURATION = 1,   ///< longer than the maximum
        DHRES_CONTIGUITY = 2, ///< nights are missing in between
        DHRES_EMPTY = 4,
        DHRES_UNCHANGED = 8
    };

    struct PeriodData {
        CSLDataPatientAnalysisPeriod period;
        CMyOleDateTime start, end;
        CMyOleDateTimeSpan duration;
        bool hasData = false;
        QString nightText; ///< the sources recorded that night

        /// Start, end, an empty text and the duration.
        std::vector<QString> columns() const;
    };
    using Periods = std::map<QString, PeriodData>; ///< by start, "%Y%m%d%H%M%S"
    using Nights = std::map<QString, Periods>;     ///< by night, "%Y%m%d"

    /// The index outlives this object.
    void SetIndex(const CSLDataOxyIndex *index) { m_index = index; }
    void SetMaxDuration(unsigned days) { m_maximumDays = days; }
    unsigned GetMaxDuration() const { return m_maximumDays; }
    /// The present choice: the selected ones of these periods.
    void SetPeriods(const std::vector<CSLDataPatientAnalysisPeriod> &periods);
    /// The period chosen for the whole analysis, by nights; a date of 0 sets none.
    void SetFilterBounds(const CMyOleDateTime &from, const CMyOleDateTime &to);

    /// Builds the nights from the index; nothing is selected then.
    bool ReadData();
    /// The bounds, when a recording with data starts outside them: the analysis will not show it. Else empty.
    QString filterWarning() const;
    const Nights &GetNights() const { return m_nights; }
    /// "From 15/03/2019 - 12:00 to 16/03/2019 - 11:59" and the night's sources.
    static QString nightLabel(const QString &night, const Periods &periods);
    /// Whether the period belongs to the present choice.
    bool HasPeriod(const CSLDataPatientAnalysisPeriod &period) const;
    void SetSelected(const QString &night, const QString &period, bool selected);

    /// Result bits for what is selected now.
    unsigned Checkresult() const;
    /// Only the selected ones, or all.
    std::vector<CSLDataPatientAnalysisPeriod> GetResults(bool all) const;

    /// Selects the night with data next to the present choice and tells which it is.
    bool SelectPreviousPeriod(QString &night);
    bool SelectNextPeriod(QString &night);
    /// Selects that night alone.
    bool SelectPeriod(const QString &night, std::vector<CSLDataPatientAnalysisPeriod> &out);

private:
    bool selectNight(const QString &night);
    bool AddPeriod(const QString &date, const QString &time, const CMyOleDateTimeSpan &duration,
                   bool hasData);

    std::vector<CSLDataPatientAnalysisPeriod> m_periods;
    Nights m_nights;
    unsigned m_maximumDays = 0;
    const CSLDataOxyIndex *m_index = nullptr;
    CMyOleDateTime m_filterStart, m_filterEnd;
};
