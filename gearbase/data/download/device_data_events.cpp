#include "common/foundation/files/shared_names.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/oximetry_index.h"
#include "common/foundation/patient/patient_companion.h"
#include "common/foundation/storage/file_tools.h"
#include "common/foundation/texts/notifier.h"
#include "common/foundation/texts/texts.h"
#include "common/foundation/values/device_values.h"
#include "gearbase/data/download/device_data.h"
#include "gearbase/data/recording/channel.h"
#include "gearbase/data/recording/desaturations.h"

#include <QFileInfo>
#include <QStringEncoder>

#include <algorithm>
#include <cmath>
#include <iterator>

namespace
{

constexpr QLatin1StringView storedEventsMark("MANU_ALGO"), notAnalysed("NONE");
constexpr QLatin1StringView exportSuffix("_evts.txt");

bool isStored(const Event &event)
{
    return event.IsManualOrAlgo() || event.IsDesaturation();
}

/// But for what is found anew from time to time.
bool isSame(Event event, const Event &other)
{
    event.position = other.position;
    event.desaturation = other.desaturation;
    return event == other;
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

/// What the analysis has found beyond the end stays: it lies in a later recording of the night, which shares
/// the file of events, and would not be found again.
void CKestoBaseData::removeEvents(const std::function<bool(const Event &)> &condition)
{
    const auto goes = [&, end = static_cast<float>(GetRecordDuration())](const Event &event) {
        return condition(event) && !(event.IsAlgo() && end > 0 && event.start >= end);
    };
    if (m_selectedEvent && goes(*m_selectedEvent))
        m_selectedEvent.reset();
    if (std::erase_if(m_events, goes) > 0)
        m_modified = true;
}

void CKestoBaseData::forgetRecording()
{
    for (auto *cycles : {&m_flowCycles, &m_cycles, &m_workCycles, &m_thoraxCycles, &m_abdomenCycles})
        cycles->clear();
    m_ramps.clear();
    m_maskOffDuration = CMyOleDateTimeSpan();
    m_maskOff.clear();
    m_events.clear();
    m_detection.reset();
    m_selectedEvent.reset();
    m_desaturationsDetected = false;
}

void CKestoBaseData::DoEvtConnectionWithDesat(const AlgoAdvParameters &parameters)
{
    sortEvents();
    const bool isSought = parameters.getLinkWDesat() != 0 && parameters.getDurationLinkWDesat() != 0;
    for (auto event = m_events.begin(); event != m_events.end(); ++event) {
        if (!event->IsManualOrAlgo() || event->type != EventType::Respiratory)
            continue;
        event->desaturation = isSought ? DesaturationLink::Without : DesaturationLink::NotDetermined;
        if (isSought &&
            (event->eventClass == EventClass::Apnoea || event->eventClass == EventClass::Hypopnoea)) {
            const float earliest = event->start + event->duration / 4;
            const double latest = event->GetEventEnd() + parameters.getDurationLinkWDesat();
            const auto from = std::ranges::lower_bound(event, m_events.end(), earliest, {}, &Event::start);
            const auto to = std::ranges::upper_bound(from, m_events.end(), latest, {}, &Event::start);
            if (std::any_of(from, to, [](const Event &other) { return other.IsDesaturation(); }))
                event->desaturation = DesaturationLink::With;
        }
        event->UpdateData();
    }
    m_modified = true;
}

void CKestoBaseData::linkDesaturations()
{
    DoEvtConnectionWithDesat(m_detection.value_or(AlgoAdvParameters()));
}

/// What a person scored stays; of two automatic events the earlier one does. Asynchronies, and those shown on
/// the saturation and on the snoring channel, accompany others.
void CKestoBaseData::FilterEventOverLap()
{
    const std::uint8_t saturation = displayChannel(ChannelSpec::GetSPOCH_Name()),
                       snoring = displayChannel(ChannelSpec::GetSNGCH_Name());
    const auto accompanies = [&](const Event &event) { // the places of channels differ between recordings
        return event.IsDesaturation() || event.eventClass == EventClass::Asynchrony ||
               event.displayChannel == saturation || event.displayChannel == snoring;
    };
    std::vector<Event> manual, kept;
    std::ranges::copy_if(m_events, std::back_inserter(manual), [&](const Event &event) {
        return event.origin == EventOrigin::Manual && !accompanies(event);
    });
    double end = 0; // of the last automatic event
    for (const Event &event : m_events) {
        if (event.IsAlgo() && !accompanies(event)) {
            if (event.start < end ||
                std::ranges::any_of(manual, [&](const Event &other) { return event.OverLap(other); }))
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
    addEvents({event});
    FilterEventOverLap();
    linkDesaturations();
    return SaveEvtsToDisk();
}

void CKestoBaseData::restoreEvents(std::vector<Event> events,
                                   const std::optional<AlgoAdvParameters> &detection)
{
    m_events = std::move(events);
    m_detection = detection;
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
    const bool wasDesaturation = event->IsDesaturation();
    m_events.erase(event);
    ClearSelectedEvent();
    m_modified = true;
    if (wasDesaturation)
        linkDesaturations();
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

QString CKestoBaseData::nightFileName() const
{
    const CMyOleDateTime start = GetStartRecordTime();
    if (m_sourcePath.isEmpty() || !start.isSet())
        return {};
    return m_sourcePath + '/' + QFileInfo(m_sourcePath).fileName() + start.GetNCDate().Format("_%Y%m%d");
}

/// Recordings are listed under the time at which their files were made, some seconds from their start.
bool CKestoBaseData::startsWithNight() const
{
    std::map<CMyOleDateTime, QString> recordings;
    if (m_oxyIndex)
        m_oxyIndex->GetDates(recordings);
    const auto ours = std::ranges::min_element(recordings, {}, [&](const auto &recording) {
        return std::abs((recording.first - GetStartRecordTime()).days());
    });
    return ours == recordings.begin() || !(std::prev(ours)->first.GetNCDate() == ours->first.GetNCDate());
}

QString CKestoBaseData::GetManualEventPathFileName() const
{
    const QString name = nightFileName();
    if (name.isEmpty())
        return {};
    return name + (startsWithNight() ? QString() : GetStartRecordTime().Format("_%H%M%S")) +
           g_ExtManualEvents;
}

bool CKestoBaseData::isScored() const
{
    return m_detection || std::ranges::any_of(m_events, &Event::IsManualOrAlgo);
}

bool CKestoBaseData::SaveEvtsToDisk()
{
    const QString path = GetManualEventPathFileName();
    if (path.isEmpty() || !HasOxyData())
        return true;
    std::vector<Event> events;
    std::ranges::copy_if(m_events, std::back_inserter(events), isStored);
    Archive archive = Archive::writing(path);
    QString header = formatText(QStringLiteral("%s;%d;%s"), storedEventsMark, events.size(),
                                m_detection ? m_detection->toLines() : QString(notAnalysed));
    archive &header;
    for (Event &event : events)
        event.Serialize(archive);

    if (path == m_damagedEventsFile && !setAside(path, ".bad")) {
        Notifier::current().tell(formatText(Txt::AccessToFileIsDenied, path));
        return false;
    }
    m_damagedEventsFile.clear();
    return CToolsFiles::saveByteArray(path, archive.bytes());
}

void CKestoBaseData::ReadEvtsFromDisk()
{
    const QString path = GetManualEventPathFileName();
    if (path.isEmpty() || !HasOxyData())
        return;
    sortEvents();
    try {
        Archive archive = Archive::reading(readWholeFile(path), path);
        QString header;
        archive &header;
        const std::vector<QString> parts = CDM::SplitString(header, ";");
        if (parts.size() < 2 || parts[0].compare(storedEventsMark, Qt::CaseInsensitive) != 0)
            throw ArchiveError(ArchiveError::Cause::BadSchema, path);
        for (int left = parts[1].toInt(); left > 0; --left) {
            Event event;
            event.Serialize(archive);
            takeStoredEvent(event);
        }
        takeDetection(parts.size() > 2 ? parts[2] : QString());
        if (m_desaturationsDetected) // perhaps by another threshold than when the events were stored
            linkDesaturations();
        m_modified = true;
    } catch (const ArchiveError &) {
        m_damagedEventsFile = path;
        Notifier::current().tell(formatText(Txt::FileIsIncorrect, path));
    } catch (const FileError &error) {
        if (error.cause == FileError::Cause::Missing)
            return;
        m_damagedEventsFile = path;
        Notifier::current().tell(formatText(Txt::AccessToFileIsDenied, path));
    }
}

/// Desaturations that have just been found again, and events that are there already, are left out.
void CKestoBaseData::takeStoredEvent(const Event &event)
{
    if (!std::isfinite(event.start) || !std::isfinite(event.duration))
        return;
    if (m_desaturationsDetected && event.IsDesaturation() && event.origin == EventOrigin::Pc)
        return;
    const auto same = std::ranges::equal_range(m_events, event.start, {}, &Event::start);
    if (std::ranges::find(same, event) == same.end())
        m_events.insert(same.end(), event);
}

/// Older files do not tell: there the patient's last analysis stands for that of each night.
void CKestoBaseData::takeDetection(const QString &stored)
{
    if (!stored.isEmpty()) {
        if (stored != notAnalysed)
            m_detection.emplace().setFromLines(stored);
        return;
    }
    AlgoAdvParameters last;
    if (!last.LoadFromFile(GetAlgoFileName()))
        return;
    // It may have been another night's. Where a person alone has scored, nobody else may have looked for
    // apnoeas and hypopnoeas, and only the signal tells that there are no desaturations.
    if (std::ranges::any_of(m_events, &Event::IsManualOrAlgo) &&
        std::ranges::none_of(m_events, &Event::IsAlgo)) {
        last.setAPNDetector(0);
        last.setHYPDetector(0);
    }
    const ChannelSpec *saturation = channel(ChannelSpec::GetSPOCH_Name());
    if (saturation && std::ranges::none_of(m_events, &Event::IsDesaturation) &&
        !findDesaturations(*saturation, last.getDesatValue()).empty())
        last.setDESATDetector(0);
    m_detection = last;
}

void CKestoBaseData::ExportVUREvents() const
{
    const QString name = nightFileName();
    if (name.isEmpty())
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
    if (!CToolsFiles::saveByteArray(name + exportSuffix, encode(table)))
        return;
    Notifier::current().confirm(text(Txt::OperationDone));
    Notifier::current().open(m_sourcePath);
}
