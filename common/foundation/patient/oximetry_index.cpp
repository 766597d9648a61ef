#include "common/foundation/patient/oximetry_index.h"

#include "common/foundation/files/change_lock.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/patient/oximetry_nights.h"
#include "common/foundation/patient/patient_companion.h"
#include "common/foundation/texts/notifier.h"
#include "common/foundation/texts/texts.h"

#include <QFileInfo>

#include <tinyxml2.h>

#include <algorithm>
#include <filesystem>

using tinyxml2::XMLElement;

namespace
{

const QString oximetryPicture = QStringLiteral("night-oximetry");
const QString polygraphyPicture = QStringLiteral("night-polygraphy");
const QString signalsPicture = QStringLiteral("night-signals");

QString statusOf(bool spO2, bool cordix)
{
    if (spO2)
        return cordix ? g_SourceBoth : g_SourceSpO2;
    return cordix ? g_SourceCordix : g_SourceNone;
}

bool is(const QString &status, QLatin1StringView wanted)
{
    return status.compare(wanted, Qt::CaseInsensitive) == 0;
}

bool includesSpO2(const QString &status)
{
    return is(status, g_SourceSpO2) || is(status, g_SourceBoth);
}

bool includesCordix(const QString &status)
{
    return is(status, g_SourceCordix) || is(status, g_SourceBoth);
}

QString nightOf(const CMyOleDateTime &start)
{
    return start.GetNCDate().Format("%y%m%d");
}

/// A count and the entries; `entry` reads or writes one key with its value.
template <typename Map, typename Entry>
void serializeMap(Archive &archive, Map &map, Entry entry)
{
    const std::uint32_t size = archive.count(map.size());
    if (!archive.isLoading()) {
        for (auto &[name, value] : map) {
            QString key = name;
            entry(key, value);
        }
        return;
    }
    map.clear();
    for (std::uint32_t i = 0; i < size; ++i) {
        QString key;
        typename Map::mapped_type value;
        entry(key, value);
        map.insert_or_assign(key, std::move(value));
    }
}

XMLElement *lastDay(XMLElement &nights, const QByteArray &date)
{
    XMLElement *day = nights.LastChildElement("day");
    while (day && date != day->Attribute("date"))
        day = day->PreviousSiblingElement("day");
    return day;
}

void storeNight(XMLElement &nights, const QByteArray &date, const QString &status)
{
    XMLElement *day = lastDay(nights, date);
    if (!day) {
        day = nights.InsertNewChildElement("day");
        day->SetAttribute("date", date.constData());
    } else if (is(status, g_SourceNone)) {
        return; // nothing new this time: what is known of the night stays
    }
    day->DeleteChildren();
    if (includesSpO2(status))
        day->InsertNewChildElement("SPO2");
    if (includesCordix(status))
        day->InsertNewChildElement("CDX");
}

/// Answers the sentence of a refusal.
std::optional<QString> addNights(const QString &path, const std::map<QString, QString> &nights)
{
    const QFileInfo file(path);
    const ChangeLock lock(file.path()); // the patient's, like everyone who changes his companion
    if (!lock)
        return formatText(Txt::PatientIsBusy, file.completeBaseName());
    const QString denied = formatText(Txt::AccessToFileIsDenied, path);
    XMLPatientFile companion;
    if (!companion.openOrCreate(path))
        return denied;
    XMLElement *stored = companion.hdData(true);
    for (const auto &[date, status] : nights)
        storeNight(*stored, date.toUtf8(), status);
    return companion.Save(path) ? std::nullopt : std::optional(denied);
}

void storeNights(const QString &path, const std::map<QString, QString> &nights)
{
    if (nights.empty() || !QFileInfo::exists(path))
        return;
    if (const std::optional<QString> refusal = addNights(path, nights))
        Notifier::current().tell(*refusal);
}

std::map<QString, QString> loadNights(const QString &path)
{
    std::map<QString, QString> nights;
    XMLPatientFile companion;
    const XMLElement *stored =
        companion.read(path) == XMLPatientFile::Found::Content ? companion.hdData(false) : nullptr;
    const XMLElement *day = stored ? stored->FirstChildElement("day") : nullptr;
    for (; day; day = day->NextSiblingElement("day")) {
        const char *date = day->Attribute("date");
        const QString status = statusOf(day->FirstChildElement("SPO2"), day->FirstChildElement("CDX"));
        if (date && status != g_SourceNone)
            nights[QString::fromUtf8(date)] = status;
    }
    return nights;
}

} // namespace

void AddOximetryNights(const QString &fromCompanion, const QString &toCompanion)
{
    const std::map<QString, QString> known = loadNights(toCompanion);
    std::map<QString, QString> news;
    for (const auto &[night, added] : loadNights(fromCompanion)) {
        const auto found = known.find(night);
        const QString former = found == known.end() ? QString() : found->second;
        const QString both = statusOf(includesSpO2(former) || includesSpO2(added),
                                      includesCordix(former) || includesCordix(added));
        if (both != former)
            news[night] = both;
    }
    storeNights(toCompanion, news);
}

void COxChanProperties::Serialize(Archive &archive)
{
    archive.version();
    archive &name &index &duration &fileSize &checksum &status &truncated;
    blocksInError.resize(archive.shortCount(blocksInError.size(), sizeof(std::uint32_t)));
    for (std::uint32_t &block : blocksInError)
        archive &block;
}

CSLDataOxyIndex::CSLDataOxyIndex() = default;
CSLDataOxyIndex::CSLDataOxyIndex(const CSLDataOxyIndex &) = default;
CSLDataOxyIndex &CSLDataOxyIndex::operator=(const CSLDataOxyIndex &) = default;
CSLDataOxyIndex::~CSLDataOxyIndex() = default;

bool CSLDataOxyIndex::AddData(const QString &date, const QString &time, const COxChanProperties &channel,
                              bool hasSpO2, bool hasCORDIX)
{
    CMyOleDateTime start;
    if (CDateTimeTools::StringToDateTime(date, time, start))
        SetSPO2_CORDIX_status(nightOf(start), hasSpO2, hasCORDIX);
    return AddData(date, time, channel);
}

bool CSLDataOxyIndex::AddData(const QString &date, const QString &time, const COxChanProperties &channel)
{
    return m_index[date][time].insert_or_assign(channel.name, channel).second;
}

bool CSLDataOxyIndex::HasData(const QString &date) const
{
    const Sets *sets = GetSets(date);
    return sets && !sets->empty();
}

const CSLDataOxyIndex::Sets *CSLDataOxyIndex::GetSets(const QString &date) const
{
    const auto found = m_index.find(date);
    return found == m_index.end() ? nullptr : &found->second;
}

const CSLDataOxyIndex::COxChanMapStruct *CSLDataOxyIndex::GetChans(const QString &date,
                                                                   const QString &time) const
{
    const Sets *sets = GetSets(date);
    if (!sets)
        return nullptr;
    const auto found = sets->find(time);
    return found == sets->end() ? nullptr : &found->second;
}

void CSLDataOxyIndex::GetDates(std::map<CMyOleDateTime, QString> &out) const
{
    for (const auto &[date, sets] : m_index) {
        for (const auto &[time, channels] : sets) {
            CMyOleDateTime start;
            if (CDateTimeTools::StringToDateTime(date, time, start))
                out[start] = GetDayExtra(nightOf(start), false);
        }
    }
}

bool CSLDataOxyIndex::MergeData(const CSLDataOxyIndex &other)
{
    for (const auto &[date, sets] : other.m_index) {
        Sets &ownSets = m_index[date];
        for (const auto &[time, channels] : sets) {
            COxChanMapStruct &ownChannels = ownSets[time];
            for (const auto &[name, channel] : channels)
                ownChannels.insert_or_assign(name, channel);
        }
    }
    m_days.insert(other.m_days.begin(), other.m_days.end());
    m_hasSpO2 |= other.m_hasSpO2;
    m_hasCordix |= other.m_hasCordix;
    return true;
}

void CSLDataOxyIndex::SetSPO2_CORDIX_status(const QString &night, bool hasSpO2, bool hasCORDIX)
{
    QString &status = m_days[night];
    status = statusOf(includesSpO2(status) || hasSpO2, includesCordix(status) || hasCORDIX);
    m_hasSpO2 |= hasSpO2;
    m_hasCordix |= hasCORDIX;
}

QString CSLDataOxyIndex::GetDayExtra(const QString &night, bool noneAsEmpty) const
{
    const auto found = m_days.find(night);
    if (found == m_days.end() || (noneAsEmpty && found->second == g_SourceNone))
        return {};
    return found->second;
}

QString CSLDataOxyIndex::GetSPO2_CORDIX_status() const
{
    return statusOf(m_hasSpO2, m_hasCordix);
}

QString CSLDataOxyIndex::GetDataTypeRes(const QString &night) const
{
    return Get_SPO2_CORDIX_status_resID(GetDayExtra(night, false), signalsPicture);
}

QString CSLDataOxyIndex::Get_SPO2_CORDIX_status_resID(const QString &status, const QString &other)
{
    if (includesCordix(status))
        return polygraphyPicture;
    return includesSpO2(status) && other != polygraphyPicture ? oximetryPicture : signalsPicture;
}

bool CSLDataOxyIndex::operator==(const CSLDataOxyIndex &other) const
{
    return m_flag == other.m_flag && m_index == other.m_index;
}

void CSLDataOxyIndex::Serialize(Archive &archive)
{
    archive.version();
    archive &m_flag;
    serializeMap(archive, m_index, [&](QString &date, Sets &sets) {
        archive &date;
        serializeMap(archive, sets, [&](QString &time, COxChanMapStruct &channels) {
            archive &time;
            serializeMap(archive, channels, [&](QString &name, COxChanProperties &channel) {
                channel.Serialize(archive);
                name = channel.name;
            });
        });
    });

    const QString companion = XMLPatientFile::pathFor(archive.fileName(), '_');
    if (!archive.isLoading()) {
        storeNights(companion, m_days);
        return;
    }
    m_days = loadNights(companion);
    const auto anyNight = [&](bool (*includes)(const QString &)) {
        return std::ranges::any_of(m_days, [&](const auto &night) { return includes(night.second); });
    };
    m_hasSpO2 = anyNight(includesSpO2);
    m_hasCordix = anyNight(includesCordix);
}

bool CSLDataOxyIndex::Exists(const QString &path)
{
    std::error_code error;
    return std::filesystem::status(path.toStdString(), error).type() != std::filesystem::file_type::not_found;
}

void CSLDataOxyIndex::Clear()
{
    m_index.clear();
}
