#include "common/foundation/files/shared_names.h"
#include "common/foundation/patient/oximetry_index.h"
#include "common/foundation/storage/file_tools.h"
#include "common/foundation/texts/file_messages.h"
#include "common/foundation/texts/notifier.h"
#include "gearbase/data/download/device_data.h"
#include "gearbase/data/recording/channel_set.h"

#include <QFileInfo>
#include <QStringEncoder>

#include <algorithm>
#include <cmath>
#include <iterator>

namespace
{

constexpr QLatin1StringView exportSuffix("_evts.txt");

constexpr float rounding = 0.1F; ///< seconds: of a time behind days of other recordings

/// But for what is found anew from time to time, and the rounding.
bool isSame(Event event, const Event &other)
{
    if (std::abs(event.start - other.start) > rounding)
        return false;
    event.start = other.start;
    event.value = other.value;
    event.position = other.position;
    event.desaturation = other.desaturation;
    return event == other;
}

/// `others` are in order.
DesaturationLink linkOf(const Event &event, std::span<const Event> others,
                        const AlgoAdvParameters &parameters)
{
    if (parameters.getLinkWDesat() == 0 || parameters.getDurationLinkWDesat() == 0)
        return DesaturationLink::NotDetermined;
    if (event.eventClass != EventClass::Apnoea && event.eventClass != EventClass::Hypopnoea)
        return DesaturationLink::Without;
    const float earliest = event.start + event.duration / 4;
    const double latest = event.GetEventEnd() + parameters.getDurationLinkWDesat();
    const auto from = std::ranges::lower_bound(others, earliest, {}, &Event::start);
    const auto to = std::ranges::upper_bound(from, others.end(), latest, {}, &Event::start);
    return std::any_of(from, to, [](const Event &other) { return other.IsDesaturation(); })
               ? DesaturationLink::With
               : DesaturationLink::Without;
}

bool isExported(const Event &event)
{
    return event.eventClass == EventClass::Apnoea || event.eventClass == EventClass::Hypopnoea ||
           event.eventClass == EventClass::MaskDisconnected;
}

} // namespace

void CKestoBaseData::sortEvents()
{
    std::ranges::stable_sort(m_events, {}, &Event::start);
}

void CKestoBaseData::addEvents(std::vector<Event> events)
{
    for (Event &event : events) {
        event.UpdateData();
        m_events.push_back(std::move(event));
    }
    sortEvents();
    m_modified |= !events.empty();
}

void CKestoBaseData::removeEvents(const std::function<bool(const Event &)> &condition)
{
    if (m_selectedEvent && condition(*m_selectedEvent))
        m_selectedEvent.reset();
    std::erase_if(m_displaced, condition);
    if (std::erase_if(m_events, condition) > 0)
        m_modified = true;
}

void CKestoBaseData::forgetRecording()
{
    static_cast<FoundInSignals &>(*this) = FoundInSignals();
}

std::size_t CKestoBaseData::recordingAt(float time) const
{
    const std::vector<OpenRecording> &open = m_scored.open();
    const auto next =
        std::ranges::upper_bound(open.begin() + 1, open.end(), time, {},
                                 [](const OpenRecording &other) { return static_cast<float>(other.start); });
    return static_cast<std::size_t>(next - open.begin()) - 1;
}

bool CKestoBaseData::hasChannelAt(float time, int channel) const
{
    return std::ranges::count(m_scored.open()[recordingAt(time)].missing, channel) == 0;
}

std::span<Event> CKestoBaseData::eventsOf(std::size_t recording)
{
    const auto isBefore = [=, this](const Event &event) { return recordingAt(event.start) < recording; };
    const auto isWithin = [=, this](const Event &event) { return recordingAt(event.start) == recording; };
    const auto first = std::ranges::partition_point(m_events, isBefore);
    return {first, std::partition_point(first, m_events.end(), isWithin)};
}

/// By the given parameters, else by those that scored their recordings.
void CKestoBaseData::linkEvents(std::span<Event> events, const AlgoAdvParameters *given)
{
    std::vector<AlgoAdvParameters> parameters;
    for (const Scoring &scoring : m_scored.scorings())
        parameters.push_back(given ? *given : scoring.parameters());
    for (Event &event : events) {
        if (!event.IsManualOrAlgo() || event.type != EventType::Respiratory)
            continue;
        const std::size_t recording = recordingAt(event.start);
        event.desaturation = linkOf(event, eventsOf(recording), parameters[recording]);
        event.UpdateData();
    }
}

void CKestoBaseData::DoEvtConnectionWithDesat(const AlgoAdvParameters &parameters)
{
    sortEvents();
    linkEvents(m_events, &parameters);
    m_modified = true;
}

void CKestoBaseData::linkDesaturations()
{
    sortEvents();
    linkEvents(m_events);
    m_modified = true;
}

/// Asynchronies, and those shown on the saturation and on the snoring channel: they displace no others.
bool CKestoBaseData::accompaniesOthers(const Event &event) const
{
    return event.IsDesaturation() || event.eventClass == EventClass::Asynchrony ||
           event.displayChannel == displayChannel(ChannelSpec::GetSPOCH_Name()) ||
           event.displayChannel == displayChannel(ChannelSpec::GetSNGCH_Name());
}

std::vector<Event> CKestoBaseData::takeMarks()
{
    const auto isMark = [&](const Event &event) {
        return event.origin == EventOrigin::Manual && !accompaniesOthers(event);
    };
    std::vector<Event> marks;
    std::ranges::copy_if(m_events, std::back_inserter(marks), isMark);
    std::erase_if(m_events, isMark);
    return marks;
}

void CKestoBaseData::addMarks(std::vector<Event> marks)
{
    addEvents(std::move(marks));
    displaceEvents();
}

/// What a person scored stays: the automatic events under it wait until it goes.
void CKestoBaseData::displaceEvents()
{
    std::vector<Event> marks = takeMarks();
    const auto isUnderMark = [&](const Event &event) {
        return event.IsAlgo() && !accompaniesOthers(event) &&
               std::ranges::any_of(marks, [&](const Event &mark) { return event.OverLap(mark); });
    };
    std::ranges::copy_if(m_events, std::back_inserter(m_displaced), isUnderMark);
    m_modified |= std::erase_if(m_events, isUnderMark) > 0;
    addEvents(std::move(marks));
}

void CKestoBaseData::returnDisplacedEvents()
{
    std::vector<Event> events = std::exchange(m_displaced, {});
    std::erase_if(events, [&](const Event &event) { // another computer may have brought it back
        return std::ranges::any_of(m_events, [&](const Event &other) { return isSame(event, other); });
    });
    linkEvents(events);
    addEvents(std::move(events));
    displaceEvents();
}

/// Of two automatic events the earlier one stays.
void CKestoBaseData::FilterEventOverLap()
{
    displaceEvents();
    std::vector<Event> kept;
    double end = 0; // of the last automatic event
    for (const Event &event : m_events) {
        if (event.IsAlgo() && !accompaniesOthers(event)) {
            if (event.start < end - rounding) // a hypopnoea may begin where an apnoea ends
                continue;
            end = event.GetEventEnd();
        }
        kept.push_back(event);
    }
    m_modified |= kept.size() != m_events.size();
    m_events = std::move(kept);
}

bool CKestoBaseData::AddandSaveEvent(const Event &event)
{
    if (std::ranges::any_of(m_events, [&](const Event &other) { return isSame(event, other); }))
        return true;
    if (event.origin == EventOrigin::Manual && event.eventClass != EventClass::Asynchrony)
        m_scored.setByHand(m_scored.open()[recordingAt(event.start)]);
    std::vector<Event> mark{event};
    linkEvents(mark);
    addMarks(std::move(mark));
    return SaveEvtsToDisk();
}

CKestoBaseData::ScoredEvents CKestoBaseData::scoredEvents() const
{
    return {m_events, m_displaced, m_scored, m_desaturationsDetected};
}

void CKestoBaseData::restoreEvents(ScoredEvents events)
{
    std::tie(m_events, m_displaced, m_scored, m_desaturationsDetected) = std::move(events);
    m_modified = true;
}

// Selection

const Event *CKestoBaseData::FindAndSelectEvent(const QRect &rect)
{
    const auto event = std::ranges::find_if(m_events, [&](const Event &other) {
        return !other.getDispRect().isEmpty() && other.getDispRect() == rect;
    });
    if (event == m_events.end())
        return nullptr;
    m_selectedEvent = *event;
    return &*m_selectedEvent;
}

void CKestoBaseData::SetSelectedEvent(const Event &event)
{
    if (!m_events.empty())
        m_selectedEvent = event;
}

bool CKestoBaseData::DeleteSelectedEvent()
{
    if (!m_selectedEvent)
        return true;
    const auto event =
        std::ranges::find_if(m_events, [&](const Event &other) { return isSame(*m_selectedEvent, other); });
    if (event == m_events.end())
        return true;
    const Event gone = *event;
    m_events.erase(event);
    ClearSelectedEvent();
    m_modified = true;
    if (gone.IsDesaturation())
        linkEvents(eventsOf(recordingAt(gone.start)));
    returnDisplacedEvents();
    return SaveEvtsToDisk();
}

void CKestoBaseData::DeleteAllEvent(const Event &pattern)
{
    removeEvents([&](const Event &event) {
        return event.IsAlgo() && event.displayChannel == pattern.displayChannel &&
               event.type == pattern.type && event.eventClass == pattern.eventClass &&
               (pattern.subClass == EventSubClass::None || event.subClass == pattern.subClass) &&
               (pattern.desaturation == DesaturationLink::NotDetermined ||
                event.desaturation == pattern.desaturation);
    });
}

// Files

QString CKestoBaseData::nightFilesPrefix() const
{
    return m_sourcePath + '/' + QFileInfo(m_sourcePath).fileName();
}

QString CKestoBaseData::GetManualEventPathFileName() const
{
    const std::vector<OpenRecording> &recordings = m_channels->recordings();
    if (m_sourcePath.isEmpty() || recordings.empty())
        return {};
    return ScoredNights::pathOf(nightFilesPrefix(), recordings.front().filed.GetNCDate());
}

std::vector<Scoring> CKestoBaseData::scorings() const
{
    ScoredNights scored = m_scored;
    scored.setEvents(m_events, m_desaturationsDetected);
    return scored.scorings();
}

std::optional<AlgoAdvParameters> CKestoBaseData::detection() const
{
    const std::vector<Scoring> scorings = m_scored.scorings();
    const bool isOne = std::ranges::all_of(scorings, [&](const Scoring &scoring) {
        return scoring.isAnalysed() && scoring.analysis == scorings.front().analysis;
    });
    return isOne ? std::optional(scorings.front().parameters()) : std::nullopt;
}

void CKestoBaseData::setDetection(const AlgoAdvParameters &parameters)
{
    m_scored.setAnalysis(parameters);
    m_desaturationsDetected = false; // those of the analysis are to be stored
}

bool CKestoBaseData::SaveEvtsToDisk()
{
    ScoredNights scored = m_scored;
    scored.setEvents(m_events, m_desaturationsDetected);
    if (!scored.store())
        return false;
    m_scored = std::move(scored);
    return true;
}

void CKestoBaseData::ReadEvtsFromDisk()
{
    if (m_sourcePath.isEmpty() || !HasOxyData() || m_channels->recordings().empty())
        return;
    m_scored = ScoredNights(nightFilesPrefix(), m_channels->recordings());
    takeStoredEvents();
}

/// Shows those of the files that have just been read.
void CKestoBaseData::takeStoredEvents()
{
    std::map<CMyOleDateTime, QString> listed;
    m_oxyIndex->GetDates(listed);
    for (auto &[night, file] : m_scored.files()) {
        if (file.isUnread || file.keptAs == ScoredNights::damaged)
            Notifier::current().tell(formatText(
                file.isUnread ? Txt::AccessToFileIsDenied : Txt::FileIsIncorrect, m_scored.pathOf(night)));
        for (const auto &[start, sources] : listed) // the times in the file count from the first one
            if (start.GetNCDate() == night)
                file.recordings[start];
    }

    const auto isFoundAnew = [&](const Event &event) {
        return m_desaturationsDetected && event.IsDesaturation();
    };
    std::erase_if(m_events, [&](const Event &event) {
        return (event.IsManualOrAlgo() || event.IsDesaturation()) && !isFoundAnew(event);
    });
    std::vector<Event> events = m_scored.events();
    std::erase_if(events, isFoundAnew);
    addEvents(std::move(events));
    if (m_desaturationsDetected)
        linkDesaturations();
    m_modified = true;
}

bool CKestoBaseData::fetchEvents()
{
    try {
        if (!m_scored.isOutdated())
            return true;
    } catch (const FileError &error) {
        Notifier::current().tell(formatText(Txt::AccessToFileIsDenied, error.path));
        return false;
    }
    const std::vector<Scoring> before = m_scored.scorings();
    m_scored.readAgain();
    takeStoredEvents();
    const std::vector<Scoring> now = m_scored.scorings();
    std::erase_if(m_displaced, [&](const Event &event) { // analysed anew: they are no longer its events
        const std::size_t recording = recordingAt(event.start);
        return now[recording].analysis != before[recording].analysis;
    });
    returnDisplacedEvents();
    return true;
}

void CKestoBaseData::ExportVUREvents() const
{
    if (m_sourcePath.isEmpty() || !GetStartRecordTime().isSet())
        return;
    QString table = text(Txt::EventTableHeader);
    for (Event event : m_events) {
        if (!isExported(event))
            continue;
        event.UpdateData();
        table += formatText(QStringLiteral("%s\t%.01f\t%.01f\t%s\t%s\t%s\r\n"), event.label, event.start,
                            event.duration, event.ComputationTypeToString(), event.PositionToString(),
                            event.DesatToString());
    }
    QStringEncoder encode(QStringEncoder::Utf16LE, QStringEncoder::Flag::WriteBom);
    const QString night = GetStartRecordTime().GetNCDate().Format("_%Y%m%d");
    if (!CToolsFiles::saveByteArray(nightFilesPrefix() + night + exportSuffix, encode(table)))
        return;
    Notifier::current().confirm(text(Txt::OperationDone));
    Notifier::current().open(m_sourcePath);
}
