#pragma once

#include "common/foundation/patient/analysis_thresholds.h"
#include "common/foundation/patient/patient_analysis.h"
#include "common/foundation/texts/error_record.h"
#include "common/foundation/therapy/detection_parameters.h"

#include <QObject>

#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <vector>

class CKestoBaseData;
class CKestoOxyReportSrcCalculator;
class CSLDataPatient;

/// One recording of a patient: which it is, its signals, zones and events, and the figures that follow from
/// them. Every change goes through here and is stored at once; what cannot be stored is told. No widget.
class RecordingAnalysis : public QObject
{
    Q_OBJECT
public:
    using Periods = std::vector<CSLDataPatientAnalysisPeriod>;
    /// The device family's automatic analysis; false when it did not run.
    using Detection = std::function<bool(const AlgoAdvParameters &)>;

    /// Neither may be null.
    RecordingAnalysis(std::shared_ptr<CKestoBaseData> data, std::shared_ptr<CSLDataPatient> patient);

    CKestoBaseData &data() const { return *m_data; }
    CSLDataPatient &patient() const { return *m_patient; }

    /// False: it has no recording.
    bool chooseNight(const CMyOleDateTime &night);
    /// Kept in the patient's record. False, and nothing changes, when none of the ticked ones is in the data.
    bool choose(Periods periods);
    /// What load() takes: the chosen ones that the data set holds within its filter, else the latest night.
    Periods periods() const;
    bool isLoaded() const { return !m_loaded.empty(); }
    bool needsLoading() const;
    /// On any thread, while nothing shows the data; emits nothing. A failure or a stop (which is no error)
    /// leaves the recording that was loaded, and makes it the chosen one again.
    std::optional<CError> load(std::stop_token stop = {});

    /// Computed anew after a change.
    const CKestoOxyReportSrcCalculator &figures();
    /// Those that the figures stand on.
    const AnalyzeParameters &thresholds() const { return m_thresholds; }
    /// False for a polygraphy in which not one automatic analysis has looked for all of them.
    /// A bilevel device's oximetry is like a polygraphy here.
    bool wereDesaturationsSought() const;

    /// The patient's have changed, or the automatic analysis has run.
    void applyThresholds();
    /// Those of the last automatic analysis of any of the patient's nights.
    const AlgoAdvParameters &detectionParameters() const { return m_detection; }
    /// When `detect` has run, the parameters are saved and the thresholds applied. Answers as it does.
    bool runAutomaticAnalysis(const AlgoAdvParameters &parameters, const Detection &detect);

    // Times are seconds from the start, and are cut to the recording.
    void addZone(float start, float duration);
    /// A place in the data set's zones(); only those drawn by hand go.
    void removeZone(int index);
    /// Cuts an event to the recording to which it belongs. False when there is none.
    bool cutToOneRecording(float &start, float &duration) const;
    /// It is cut to its recording. `channel` is a place in the channel list that this recording has.
    void addEvent(EventClass eventClass, EventSubClass subClass, int channel, float start, float duration);
    /// Only those scored by hand or by the automatic analysis go.
    void removeEvent(const Event &event);

signals:
    void changed();

private:
    Periods known(const Periods &periods) const;
    bool cutToRecording(float &start, float &duration) const;
    void takeZones();
    void findZones();
    void storeZones(const std::vector<Event> &before);
    bool changeEvents(const std::function<bool()> &change);
    bool findsDesaturationsByThreshold() const;
    AnalyzeParameters thresholdsOfFigures() const;

    std::shared_ptr<CKestoBaseData> m_data;
    std::shared_ptr<CSLDataPatient> m_patient;
    Periods m_chosen, m_loaded;
    AnalyzeParameters m_thresholds;
    AlgoAdvParameters m_detection;
};
