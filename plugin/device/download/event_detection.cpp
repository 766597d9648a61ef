#include "common/foundation/storage/file_tools.h"
#include "common/foundation/texts/notifier.h"
#include "common/foundation/texts/texts.h"
#include "gearbase/data/download/analysed_samples.h"
#include "gearbase/data/recording/channel_set.h"
#include "gearbase/data/recording/signal_tools.h"
#include "plugin/device/download/download_data.h"

#include <algorithm>
#include <numeric>

namespace
{

/// Whether the belt recorded anything while the event lasted.
bool isRecorded(const ChannelSpec &belt, const Event &event)
{
    std::uint32_t first = 0, last = 0;
    event.GetStartEndPoint(belt.rate(), first, last);
    const ChannelSpec::Samples &samples = belt.GetDataSignal();
    const auto from =
        samples.begin() + static_cast<std::ptrdiff_t>(std::min<std::size_t>(first, samples.size()));
    const auto to =
        samples.begin() + static_cast<std::ptrdiff_t>(std::min<std::size_t>(last, samples.size()));
    return std::any_of(from, to, [](std::int32_t sample) {
        return sample != CChannelSpecManager::CHANDEFVALUE && sample != -1;
    });
}

/// Without the mask there is no flow, however well the patient breathes.
bool isWithoutMask(const CKestoBaseData &data, const Event &event)
{
    const ChannelSpec *marks = data.GetChannelMgr().GetChannel(ChannelSpec::GetMSKDiscCH_Name());
    const float middle = event.start + event.duration / 2;
    return (marks && marks->GetValueAtTime(middle) == CChannelSpecManager::DET_HIGH_LEVEL) ||
           data.isMaskOffAt(middle);
}

/// One byte a second of the analysed time, 1 where the flow or the device's marks are missing.
std::vector<std::uint8_t> secondsWithoutBreaths(const CKestoBaseData &data)
{
    const CChannelSpecManager &channels = data.GetChannelMgr();
    const ChannelSpec *flow = channels.GetChannel(ChannelSpec::GetFlowCH_Name()),
                      *marks = channels.GetChannel(ChannelSpec::GetDETCh_Name());
    const auto isRecorded = [](const ChannelSpec *signal, std::size_t second) {
        const std::size_t sample = signal ? second * static_cast<std::size_t>(signal->rate()) : 0;
        return signal && sample < signal->sampleCount() && isMeasured(signal->GetDataSignal()[sample]);
    };
    // What the recorder itself has marked as invalid is no loss either, and may not be excluded yet.
    const auto isZoneOfRecorder = [&](std::size_t second) {
        const auto isOver = [&](const Event &zone) { return zone.IsOver(static_cast<float>(second)); };
        return std::ranges::any_of(channels.GetIZList(), isOver);
    };
    const std::vector<std::uint8_t> excluded =
        data.timeNotAnalysed(static_cast<std::size_t>(data.GetRecordDuration()), 1, false);
    std::vector<std::uint8_t> lost(excluded.size());
    for (std::size_t second = 0; second < lost.size(); ++second)
        lost[second] = !excluded[second] && !(isRecorded(flow, second) && isRecorded(marks, second)) &&
                       !isZoneOfRecorder(second);
    return lost;
}

} // namespace

bool CKestoAutoData::DoAutoAnalysis(const AlgoAdvParameters &parameters)
{
    if (!IsPVarnDataReady())
        return false;
    const bool needsBreaths = parameters.getAPNDetector() != 0 || parameters.getHYPDetector() != 0;
    if (const std::optional<Period> lost = needsBreaths ? lostBreaths() : std::nullopt) {
        const QString pattern = text(Txt::DateTimePattern);
        Notifier::current().tell(
            formatText(Txt::BreathsAreIncomplete, lost->first.Format(pattern), lost->second.Format(pattern)));
        return false;
    }
    BreathCycleOnFlow(parameters);
    THO_ABDDetector(parameters);
    std::vector<Event> marks = takeMarks(); // one of them may go: what lies under it has been found, too
    returnDisplacedEvents();
    if (parameters.getAPNDetector() != 0) {
        FlowAPNDetector(parameters);
        FilterEventOverLap();
        ClassifyAPNvsTHO_ABD();
    }
    if (parameters.getHYPDetector() != 0) {
        FlowHYPDetector(parameters);
        FilterEventOverLap();
        ClassifyHYPvsRFL_LID_THO_ABD();
    }
    if (parameters.getDESATDetector() != 0) {
        DESatDetector(true, parameters.getDesatValue());
        FilterEventOverLap();
    }
    addMarks(std::move(marks));
    DoEvtConnectionWithDesat(parameters);
    SortEventOnPosition();
    setDetection(parameters);
    SetModifiedFlag(true);
    return SaveEvtsToDisk();
}

std::optional<CKestoBaseData::Period> CKestoAutoData::lostBreaths() const
{
    constexpr int noMatter = 60; // seconds: the files of a recording may begin and end some blocks apart
    const std::vector<std::uint8_t> isLost = secondsWithoutBreaths(*this);
    std::ranges::subrange longest(isLost.end(), isLost.end());
    for (const OpenRecording &open : GetChannelMgr().recordings()) {
        const auto start = isLost.begin() + open.start;
        const std::ranges::subrange recording(start, start + open.duration);
        if (std::ranges::count(recording, 1) <= noMatter)
            continue;
        for (auto from = std::ranges::find(recording, 1); from != recording.end();) {
            const std::ranges::subrange hole(from, std::find(from, recording.end(), 0));
            if (hole.size() > longest.size())
                longest = hole;
            from = std::find(hole.end(), recording.end(), 1);
        }
    }
    if (longest.empty())
        return {};
    const auto timeOf = [&](auto second) {
        return GetStartRecordTime() +
               CMyOleDateTimeSpan::fromSeconds(static_cast<double>(second - isLost.begin()));
    };
    return Period(timeOf(longest.begin()), timeOf(longest.end()));
}

void CKestoAutoData::BreathCycleOnFlow(const AlgoAdvParameters &)
{
    m_workCycles = m_flowCycles;
}

void CKestoAutoData::THO_ABDDetector(const AlgoAdvParameters &parameters)
{
    m_thoraxCycles.clear();
    m_abdomenCycles.clear();
    const ChannelSpec *thorax = channel(ChannelSpec::GetTHOCH_Name()),
                      *abdomen = channel(ChannelSpec::GetABDCH_Name());
    if (!thorax || !abdomen)
        return;
    const auto detect = [&](const ChannelSpec &belt, std::vector<RespiratoryFlowCycle> &cycles) {
        ET3Tools(belt, belt.GetDataSignal())
            .THO_ABD_BreathDetection(parameters.getTHO_ABDInspDetSens(), parameters.getTHO_ABDExpDetSens(),
                                     cycles);
    };
    detect(*thorax, m_thoraxCycles);
    detect(*abdomen, m_abdomenCycles);
}

/// Replaces the automatic events of that class on the flow.
void CKestoAutoData::addDetected(const EVENT_DATA &found, EventClass eventClass, EventSubClass subClass)
{
    const ChannelSpec &flow = *channel(ChannelSpec::GetFlowCH_Name());
    const auto seconds = [&](std::int64_t samples) { // to hundredths
        return static_cast<float>(samples * 100 / flow.rate()) / 100;
    };
    Event event;
    event.type = EventType::Respiratory;
    event.eventClass = eventClass;
    event.origin = EventOrigin::Algorithm;
    event.displayChannel = displayChannel(ChannelSpec::GetFlowCH_Name());
    DeleteAllEvent(event);

    event.subClass = subClass;
    std::vector<Event> events;
    for (std::size_t i = 0; i < found.starts.size(); ++i) {
        event.start = seconds(found.starts[i]);
        event.duration = seconds(found.lengths[i]);
        if (!isWithoutMask(*this, event))
            events.push_back(event);
    }
    addEvents(std::move(events));
}

void CKestoAutoData::FlowAPNDetector(const AlgoAdvParameters &parameters)
{
    ChannelSpec *flow = channel(ChannelSpec::GetFlowCH_Name());
    if (!flow)
        return;
    EVENT_DATA found;
    flow->BuildResult2Buffer();
    ET3Tools(*flow, flow->GetDataSignal())
        .ApneaDet(flow->GetDataResult(), flow->GetDataResult2(), parameters.getAPNMinDuration(), found);
    addDetected(found, EventClass::Apnoea, EventSubClass::None);
}

void CKestoAutoData::FlowHYPDetector(const AlgoAdvParameters &parameters)
{
    ChannelSpec *flow = channel(ChannelSpec::GetFlowCH_Name());
    if (!flow)
        return;
    EVENT_DATA found;
    flow->BuildResult2Buffer();
    ET3Tools(*flow, flow->GetDataSignal())
        .HypopneaDet(flow->GetDataResult(), flow->GetDataResult2(), parameters.getHYPMinDuration(),
                     parameters.getHYPDecreaseAmp(), parameters.getAPNMinDuration(), found);
    addDetected(found, EventClass::Hypopnoea, EventSubClass::None);
}

void CKestoAutoData::RUNIFLDetector(const AlgoAdvParameters &)
{
    const ChannelSpec *flow = channel(ChannelSpec::GetFlowCH_Name());
    if (!flow)
        return;
    FLOWLIM_DATA limited{m_workCycles, flow->GetDataSignal(), {}, {}};
    CalculFlowLimitation(limited).ProcessFL();
    EVENT_DATA found{limited.starts, {}};
    std::ranges::transform(limited.ends, limited.starts, std::back_inserter(found.lengths), std::minus());
    addDetected(found, EventClass::FlowLimitation, EventSubClass::Obstructive);
}

/// Who goes on breathing against a closed airway has an obstructive apnoea, who does not breathe a central
/// one. Without both belts nobody can tell.
void CKestoAutoData::ClassifyAPNvsTHO_ABD()
{
    if (NoCORDIXData())
        return;
    m_classificationLog.clear();
    const ChannelSpec *thorax = channel(ChannelSpec::GetTHOCH_Name()),
                      *abdomen = channel(ChannelSpec::GetABDCH_Name());
    std::size_t nextThorax = 0, nextAbdomen = 0;
    for (Event &event : m_events) {
        if (!event.IsAlgo() || event.eventClass != EventClass::Apnoea)
            continue;
        event.subClass = EventSubClass::None;
        if (thorax && abdomen && (isRecorded(*thorax, event) || isRecorded(*abdomen, event))) {
            m_classificationLog.push_back(event.getEventDescription(true));
            m_classificationLog.push_back("detection THO >>>");
            const bool thoraxMoves = SearchCycleDuringEventOnTHO_ABD(m_thoraxCycles, event, nextThorax);
            m_classificationLog.push_back("detection ABD >>>");
            const bool abdomenMoves = SearchCycleDuringEventOnTHO_ABD(m_abdomenCycles, event, nextAbdomen);
            event.subClass =
                thoraxMoves || abdomenMoves ? EventSubClass::Obstructive : EventSubClass::Central;
            m_classificationLog.push_back(event.getEventDescription(true));
            m_classificationLog.push_back({});
        }
        event.UpdateData();
    }
}

bool CKestoAutoData::SearchCycleDuringEventOnTHO_ABD(const std::vector<RespiratoryFlowCycle> &cycles,
                                                     const Event &event, std::size_t &next)
{
    constexpr std::size_t averaged = 8;
    const auto log = [&](const char *pattern, const auto &...values) {
        m_classificationLog.push_back(formatText(QString::fromLatin1(pattern), values...));
    };
    const double end = event.GetEventEnd();
    const auto isWithin = [&](const RespiratoryFlowCycle &cycle) {
        return cycle.startTime() > event.start && cycle.endTime() < end;
    };
    while (next < cycles.size() && cycles[next].startTime() <= end && !isWithin(cycles[next]))
        ++next;
    if (next == cycles.size() || cycles[next].startTime() > end)
        return false;

    const RespiratoryFlowCycle &first = cycles[next];
    log("premier cycle trouve:%d", next);
    log("rfc: %.02f,%.02f", first.startTime(), first.duration());
    double expected = 1;
    int found = 0;
    if (next > averaged) {
        double mean = 0;
        QString lengths = formatText(QStringLiteral("TCM sur %d : "), averaged);
        for (std::size_t i = 0; i < averaged; ++i) {
            mean += cycles[next - i].duration() / averaged;
            lengths += formatText(QStringLiteral("%.02f,"), cycles[next - i].duration());
        }
        m_classificationLog.push_back(lengths);
        expected = mean > 0 ? event.duration / mean : 1;
        found = 1;
        log("TCycMoy/3: %.02f,NbMinCycInEvt:%.02f", mean, expected);
    } else {
        log("TCycMoy: %.02f,NbMinCycInEvt:%.02f", first.duration(), expected);
    }
    for (; next < cycles.size() && cycles[next].startTime() <= end; ++next)
        ++found;
    const bool isObstructive = expected > 0 && found > 2;
    if (isObstructive)
        log("evt obstructif");
    else
        log("evt central=> attendus: %.02f / trouves: %.02f", expected, static_cast<double>(found));
    return isObstructive;
}

bool CKestoAutoData::SaveDebugdata(const QString &suffix) const
{
    return CToolsFiles::SaveDebugdata(GetSourcePath(), suffix, m_classificationLog);
}

/// One that comes with flow limitation or is followed by snoring is obstructive.
void CKestoAutoData::ClassifyHYPvsRFL_LID_THO_ABD()
{
    if (NoCORDIXData())
        return;
    for (auto event = m_events.begin(); event != m_events.end(); ++event) {
        if (!event->IsAlgo() || event->eventClass != EventClass::Hypopnoea)
            continue;
        const auto end =
            std::ranges::upper_bound(event, m_events.end(), event->GetEventEnd(), {}, &Event::start);
        const bool hasLimitedFlow = std::any_of(m_events.begin(), end, [&](const Event &other) {
            return other.eventClass == EventClass::FlowLimitation && other.GetEventEnd() >= event->start;
        });
        const bool hasSnoring = std::any_of(
            event, end, [](const Event &other) { return other.eventClass == EventClass::Snoring; });
        event->subClass = hasLimitedFlow || hasSnoring ? EventSubClass::Obstructive : EventSubClass::Central;
        event->UpdateData();
    }
}
