#include "gearbase/analysis/recording/recording_analysis.h"

#include "common/foundation/patient/oximetry_index.h"
#include "common/foundation/patient/patient_change.h"
#include "common/foundation/texts/held_messages.h"
#include "common/foundation/texts/notifier.h"
#include "gearbase/data/download/device_data.h"
#include "gearbase/data/download/oximetry_calculator.h"
#include "gearbase/data/recording/channel_set.h"
#include "gearbase/data/recording/recording_periods.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <stdexcept>

namespace
{

using Nights = COxyAnalysisPeriodsDataHandler::Nights;
using Night = COxyAnalysisPeriodsDataHandler::Periods;

/// Both 0 without a filter.
CKestoBaseData::Period filterOf(const CKestoBaseData &data)
{
    CKestoBaseData::Period filter;
    return data.GetFilterBounds(filter.first, filter.second) ? filter : CKestoBaseData::Period();
}

/// Those with recordings, within the data set's filter.
Nights recordedNights(const CKestoBaseData &data)
{
    COxyAnalysisPeriodsDataHandler handler;
    handler.SetIndex(data.GetOxyIndex());
    handler.ReadData();
    Nights nights = handler.GetNights();
    if (const CKestoBaseData::Period filter = filterOf(data); filter.first.isSet())
        std::erase_if(nights, [&](const auto &night) {
            const CMyOleDateTime date = night.second.begin()->second.start.GetNCDate();
            return date < filter.first || date > filter.second;
        });
    return nights;
}

bool hasData(const Night &night)
{
    return std::ranges::any_of(night, [](const auto &period) { return period.second.hasData; });
}

/// Its readable recordings. Without one all of them, so that loading names what is wrong.
RecordingAnalysis::Periods periodsOf(const Night &night)
{
    RecordingAnalysis::Periods periods;
    for (const auto &[start, recording] : night)
        if (recording.hasData || !hasData(night))
            periods.push_back({recording.period.date, recording.period.time, true});
    return periods;
}

/// The patient's zones, counted from the start of the recording; those of other nights are not valid.
std::vector<Event> zonesOf(const CSLDataPatient &patient, const CKestoBaseData &recording)
{
    CSLDataPatientParam marks = patient.param;
    marks.SynchroZIWithPeriods(recording.GetStartRecordTime(), recording.GetRecordDuration());
    return marks.GetZI();
}

std::vector<Event> without(std::vector<Event> zones, const std::vector<Event> &others)
{
    std::erase_if(zones, [&](const Event &zone) { return std::ranges::find(others, zone) != others.end(); });
    return zones;
}

} // namespace

RecordingAnalysis::RecordingAnalysis(std::shared_ptr<CKestoBaseData> data,
                                     std::shared_ptr<CSLDataPatient> patient)
    : m_data(std::move(data)), m_patient(std::move(patient))
{
    if (!m_data || !m_patient)
        throw std::invalid_argument("a recording needs its data set and its patient");
    m_chosen = m_patient->param.GetPeriods();
    m_thresholds = m_patient->GetAP();
}

// Choice and loading

RecordingAnalysis::Periods RecordingAnalysis::known(const Periods &periods) const
{
    Periods found;
    for (const auto &[date, night] : recordedNights(*m_data))
        for (const auto &[start, recording] : night) {
            const CSLDataPatientAnalysisPeriod ticked{recording.period.date, recording.period.time, true};
            if (std::ranges::find(periods, ticked) != periods.end())
                found.push_back(ticked);
        }
    return found;
}

RecordingAnalysis::Periods RecordingAnalysis::periods() const
{
    if (Periods chosen = known(m_chosen); !chosen.empty())
        return chosen;
    const Nights nights = recordedNights(*m_data);
    for (const auto &[date, night] : nights | std::views::reverse)
        if (hasData(night))
            return periodsOf(night);
    return nights.empty() ? Periods() : periodsOf(nights.rbegin()->second);
}

bool RecordingAnalysis::chooseNight(const CMyOleDateTime &night)
{
    const Nights nights = recordedNights(*m_data);
    const auto found = nights.find(night.Format("%Y%m%d"));
    return found != nights.end() && choose(periodsOf(found->second));
}

bool RecordingAnalysis::choose(Periods periods)
{
    if (known(periods).empty())
        return false;
    m_chosen = std::move(periods);
    if (m_chosen != m_patient->param.GetPeriods()) // a night can be looked at though the record is locked
        changePatient(*m_patient, [&](CSLDataPatient &stored) { stored.param.SetPeriods(m_chosen); });
    return true;
}

bool RecordingAnalysis::needsLoading() const
{
    return !isLoaded() || periods() != m_loaded;
}

std::optional<CError> RecordingAnalysis::load(std::stop_token stop)
{
    const CError noData(CError::EErrorType::Error, Txt::NoDataAvailable);
    const Periods wanted = periods();
    if (wanted.empty())
        return noData;
    CChannelSpecManager channels;
    const auto [from, to] = filterOf(*m_data);
    const bool isRead =
        channels.CreateChannels(m_data->GetSerialNumber(), *m_data->GetOxyIndex(), m_patient->folder(),
                                m_patient->GetPUID(), wanted, from, to, stop);
    if (!isRead || stop.stop_requested()) {
        if (isLoaded())
            m_chosen = m_loaded;
        return stop.stop_requested() ? std::nullopt : std::optional(channels.GetError());
    }

    m_loaded.clear();
    m_data->GetChannelMgr() = std::move(channels);
    if (m_data->GetSourcePath().isEmpty()) // events would not be stored
        m_data->SetSourcePath(m_patient->folder());
    m_thresholds = m_patient->GetAP();
    m_detection.LoadFromFile(m_data->GetAlgoFileName());
    takeZones();
    if (!m_data->ProcessHDData(m_thresholds))
        return noData;
    if (isBilevel(m_data->GetDeviceType()))
        m_data->RampDetector();
    findZones();
    m_loaded = wanted;
    return {};
}

// Figures

const CKestoOxyReportSrcCalculator &RecordingAnalysis::figures()
{
    if (m_data->IsModified() || !m_data->reportCalculator()) {
        m_data->PrepareOxyReport();
        m_data->UpdateOxyReport(thresholdsOfFigures());
        m_data->SetModifiedFlag(false);
    }
    if (!m_data->reportCalculator())
        throw std::logic_error("the data set has been given no calculator");
    return *m_data->reportCalculator();
}

/// In the oximetries of auto-CPAP devices. In all others only an automatic analysis looks for them.
bool RecordingAnalysis::findsDesaturationsByThreshold() const
{
    return m_data->NoCORDIXData() && !isBilevel(m_data->GetDeviceType());
}

/// The report must name the depth at which the desaturations were really found.
AnalyzeParameters RecordingAnalysis::thresholdsOfFigures() const
{
    OxyAnalyzeParameters oximetry = m_thresholds.GetOxyAnalyzeParameters();
    if (!findsDesaturationsByThreshold()) {
        const std::optional<AlgoAdvParameters> analysis = m_data->detection();
        const AlgoAdvParameters detection = analysis.value_or(AlgoAdvParameters());
        // A polygraphy names the depth even before.
        oximetry.desaturationOn = detection.getDESATDetector() != 0 && (analysis || !m_data->NoCORDIXData());
        oximetry.desaturation = static_cast<std::uint32_t>(std::max(detection.getDesatValue(), 0));
    }
    AnalyzeParameters thresholds = m_thresholds;
    thresholds.SetOxyAnalyzeParameters(oximetry);
    return thresholds;
}

bool RecordingAnalysis::wereDesaturationsSought() const
{
    const std::optional<AlgoAdvParameters> detection = m_data->detection();
    return findsDesaturationsByThreshold() || (detection && detection->getDESATDetector() != 0);
}

void RecordingAnalysis::applyThresholds()
{
    m_thresholds = m_patient->GetAP();
    if (!isLoaded())
        return;
    takeZones();
    findZones();
    if (findsDesaturationsByThreshold()) {
        m_data->DESatDetector(true, static_cast<int>(m_thresholds.GetOxyAnalyzeParameters().GetDesat()));
        m_data->linkDesaturations();
    }
    emit changed();
}

bool RecordingAnalysis::runAutomaticAnalysis(const AlgoAdvParameters &parameters, const Detection &detect)
{
    const QString file = m_data->GetAlgoFileName();
    bool isSaved = false;
    const auto analyse = [&] {
        if (!detect(parameters))
            return false;
        m_detection = parameters;
        isSaved = m_detection.SaveInFile(file);
        return true;
    };
    if (!changeEvents(analyse))
        return false;
    applyThresholds();
    if (!isSaved)
        Notifier::current().tell(formatText(Txt::AccessToFileIsDenied, file));
    return true;
}

// Zones

/// False when nothing is left.
bool RecordingAnalysis::cutToRecording(float &start, float &duration) const
{
    const float end = std::min(start + duration, static_cast<float>(m_data->GetRecordDuration()));
    if (start < 0 || end < start + duration) {
        start = std::max(start, 0.F);
        duration = end - start;
    }
    return duration > 0 && start >= 0;
}

/// Those of the recorder and the patient's. They must not overlap: their durations are added up.
void RecordingAnalysis::takeZones()
{
    m_data->AppendZIList(m_data->GetChannelMgr().GetIZList(), true);
    for (Event zone : zonesOf(*m_patient, *m_data))
        if (zone.valid && zone.origin == EventOrigin::Manual && cutToRecording(zone.start, zone.duration))
            m_data->SaveZI(-1, zone.duration, zone.start);
    m_data->SetModifiedFlag(true);
}

/// Those of a saturation too low to be true. Time with the mask off must not be taken off again in a zone.
void RecordingAnalysis::findZones()
{
    m_data->ProcessZIDesat(true, static_cast<int>(m_thresholds.GetOxyAnalyzeParameters().GetIZSatVal()));
    m_data->ParseIn01();
}

/// Stores the difference alone, so that zones of other nights and other computers stay. Afterwards the
/// recording shows what is stored, also when that has failed.
void RecordingAnalysis::storeZones(const std::vector<Event> &before)
{
    const std::vector<Event> after = m_data->GetZIToStore();
    const std::vector<Event> added = without(after, before), removed = without(before, after);
    if (added.empty() && removed.empty())
        return;
    changePatient(*m_patient, [&](CSLDataPatient &stored) {
        std::vector<Event> zones = zonesOf(stored, *m_data);
        std::erase_if(zones, [&](const Event &zone) {
            return zone.valid &&
                   std::ranges::any_of(removed, [&](const Event &gone) { return gone.OverLap(zone); });
        });
        std::ranges::copy(added, std::back_inserter(zones));
        stored.param.SetZI(zones, m_data->GetStartRecordTime());
    });
    takeZones();
    findZones();
    emit changed();
}

void RecordingAnalysis::addZone(float start, float duration)
{
    if (!isLoaded() || !cutToRecording(start, duration))
        return;
    const std::vector<Event> before = m_data->GetZIToStore();
    m_data->SaveZI(-1, duration, start);
    storeZones(before);
}

void RecordingAnalysis::removeZone(int index)
{
    const std::vector<Event> &zones = m_data->zones();
    if (index < 0 || index >= std::ssize(zones) ||
        zones[static_cast<std::size_t>(index)].origin != EventOrigin::Manual)
        return;
    const std::vector<Event> before = m_data->GetZIToStore();
    m_data->EraseZI(index);
    storeZones(before);
}

// Events

/// `change` writes files that others write, too: what they have scored meanwhile must be here first. Answers
/// as it does; false, and the user has been told, when that cannot be fetched.
bool RecordingAnalysis::changeEvents(const std::function<bool()> &change)
{
    if (!isLoaded())
        return false;
    const auto changeOrRestore = [&] {
        const HeldMessages messages; // others may score while the user reads them
        const PatientLock lock(*m_patient);
        if (!lock)
            Notifier::current().tell(lock.refusal());
        if (!lock || !m_data->fetchEvents())
            return false;
        const CKestoBaseData::ScoredEvents before = m_data->scoredEvents();
        const bool isChanged = change();
        if (!isChanged)
            m_data->restoreEvents(before);
        return isChanged;
    };
    const bool isChanged = changeOrRestore();
    if (!isChanged && m_data->IsModified()) // by what others have scored
        emit changed();
    return isChanged;
}

/// An event belongs to one recording: that in which it begins, or before which it does.
bool RecordingAnalysis::cutToOneRecording(float &start, float &duration) const
{
    const float end = start + duration;
    for (const OpenRecording &recording : m_data->GetChannelMgr().recordings()) {
        start = std::max(start, static_cast<float>(recording.start));
        duration = std::min(end, static_cast<float>(recording.start + recording.duration)) - start;
        if (duration > 0)
            return true;
    }
    return false;
}

void RecordingAnalysis::addEvent(EventClass eventClass, EventSubClass subClass, int channel, float start,
                                 float duration)
{
    if (!isLoaded() || !cutToOneRecording(start, duration))
        return;
    Event event;
    event.type = EventType::Respiratory;
    event.eventClass = eventClass;
    event.subClass = subClass;
    event.origin = EventOrigin::Manual;
    event.displayChannel = static_cast<std::uint8_t>(channel);
    event.start = start;
    event.duration = duration;
    if (const ChannelSpec *position = m_data->GetChannelMgr().GetPositionChannel())
        event.position = static_cast<BodyPosition>(position->GetPosition(start));
    if (changeEvents([&] { return m_data->AddandSaveEvent(event); }))
        emit changed();
}

void RecordingAnalysis::removeEvent(const Event &event)
{
    const Event gone = event; // `event` may lie in the list that changes
    if (!gone.IsManualOrAlgo())
        return;
    const auto remove = [&] {
        m_data->SetSelectedEvent(gone);
        return m_data->DeleteSelectedEvent();
    };
    if (changeEvents(remove))
        emit changed();
}
