#pragma once

#include "common/foundation/patient/analysis_thresholds.h"
#include "plugin/device/download/download_data.h"
#include "plugin/device/sessions/device_period.h"

#include <QObject>

#include <memory>
#include <vector>

class CSLDataPatient;

/// Nights at midnight, ascending.
using Days = std::vector<CMyOleDateTime>;

/// What the report pages ask about a data set: its nights, the days that are selected, and their statistics.
/// The sessions and the filter of the data set must stay as they are while it lives.
class PeriodAnalysis : public QObject
{
    Q_OBJECT
public:
    /// The days in use are selected. Without a patient the parameters are those of the profile.
    PeriodAnalysis(std::shared_ptr<CKestoAutoData> data, std::shared_ptr<CSLDataPatient> patient);

    CKestoAutoData &data() const { return *m_data; }
    CSLDataPatient *patient() const { return m_patient.get(); }
    bool isBilevel() const { return ::isBilevel(m_data->GetDeviceType()); }
    const AnalyzeParameters &parameters() const { return m_parameters; }
    /// Counts anew; the patient's record is left alone.
    void setParameters(const AnalyzeParameters &parameters);
    bool excludesRamp() const { return m_parameters.getExcludeEvtInRamp() == 1; }
    bool excludesOverLimitLeak() const { return m_parameters.getExcludeTimeOverLimitLeak() == 1; }
    bool excludesCentralApnoeas() const { return m_parameters.getDispWO_ApneaCNT() == 1; }
    bool excludesCentralHypopnoeas() const { return m_parameters.getDispWO_HypnoneaCNT() == 1; }

    /// The analysis period, days without use included.
    const Days &allDays() const { return m_allDays; }
    /// Without those that only a wrong clock has added; all of a period that was chosen before.
    const Days &daysInUse() const { return m_daysInUse; }
    struct Night {
        std::unique_ptr<DevicePeriod> figures; ///< dated noon; ramp and time over the limit leak always count
        double index = 0, leakPercentile = 0;  ///< meaningless when the mask was never on
    };
    /// Those with sessions, oldest first.
    const std::vector<Night> &nights() const { return m_nights; }

    const Days &selectedDays() const { return m_selectedDays; }
    bool isAllSelected() const { return m_selectedDays.size() == m_allDays.size(); }
    /// What a page or a printed item selects for itself holds until selectChosenDays().
    enum class By { User, Page };
    /// Dates count by their calendar day; those outside allDays() are dropped. False, and no signal, when
    /// the selection is as before.
    bool select(Days days, By whom = By::User);
    bool select(const CMyOleDateTime &first, const CMyOleDateTime &last, By whom = By::User);
    /// Those that the user chose last.
    bool selectChosenDays() { return select(Days(m_chosenDays)); }
    const std::vector<const Night *> &selectedNights() const { return m_selectedNights; }
    std::vector<const DeviceSession *> selectedSessions() const;

    // Of the selection, with the exclusions of the parameters
    const DevicePeriod &period() const { return *m_period; }
    /// On which the mask was worn for so many minutes: the device can run without it all night. They may lie
    /// in a session from before that goes on beyond midnight: with ventilation day and night none may begin
    /// on it.
    int daysOfUse(int leastMinutes = 1) const;
    /// The exclusions have left at least one.
    bool hasMinutes() const { return m_period->Get_Current_Index_Denominator() > 0; }
    double pressurePercentile() const { return m_pressurePercentile; } ///< tenths of cmH2O
    double leakPercentile() const { return m_leakPercentile; }         ///< hundredths of l/s
    /// Those of the last selected session; null without any.
    const CKestoAutoSettings *latestSettings() const;
    /// Which events the index counts.
    QString GetIAHTypeString() const;

    /// Left by one waveform page for the other; not set: none.
    CMyOleDateTime pendingPosition;

signals:
    /// The selection or the parameters.
    void changed();

private:
    std::unique_ptr<DevicePeriod> newPeriod() const;
    void buildNights();
    void buildDays();
    void buildSelection();
    void countNights();
    void countSelection();

    std::shared_ptr<CKestoAutoData> m_data;
    std::shared_ptr<CSLDataPatient> m_patient;
    AnalyzeParameters m_parameters;
    Days m_allDays, m_daysInUse, m_selectedDays, m_chosenDays;
    std::vector<Night> m_nights;
    std::vector<const Night *> m_selectedNights;
    std::unique_ptr<DevicePeriod> m_period;
    double m_pressurePercentile = 0, m_leakPercentile = 0;
};
