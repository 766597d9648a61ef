#include "plugin/device/download/download_data.h"

#include "common/foundation/values/device_values.h"
#include "plugin/device/download/accessory_lines.h"
#include "plugin/device/sessions/auto_session.h"
#include "plugin/device/sessions/bilevel_session.h"

#include <algorithm>
#include <utility>

namespace
{

/// Places in the device data block, in words from its start.
enum DeviceDataWord {
    InventoryNumber = 20,
    InfoStack = 35,
    ErrorStack = 68,
    RandomCode = 105,
    HumidifierErrorStack = 118,
    AccessoryErrorStack = 154
};

constexpr int settingsChangeCurve = 3, bilevelSettingsChangeCurve = 4;
constexpr int settingsChangeMark = 0x80;

bool isMarked(const CKestoBaseSession &session, unsigned curve, unsigned minute)
{
    return (session.GetCurveData(curve, minute) & settingsChangeMark) != 0;
}

/// How many minutes after its start each change of settings in a session had been made, the last one first.
/// With a wrong checksum the marks count when they are as many as the header says, or when only that number
/// can be wrong. Else all that is known of the changes is that they were made before the end.
std::vector<unsigned> changesIn(const CKestoBaseSession &session, unsigned curve)
{
    const unsigned end = session.Get1mnBlocNumber();
    std::vector<unsigned> changes;
    for (unsigned minute = end; minute-- > 0;)
        if (isMarked(session, curve, minute))
            changes.push_back(minute + 1);
    const auto *device = dynamic_cast<const DeviceSession *>(&session);
    const std::uint8_t sumError = session.sumError().value_or(0);
    if (!device || sumError == 0)
        return changes;
    const auto counted = static_cast<std::size_t>(device->GetCompteurChangeReglage());
    if (counted != changes.size() && static_cast<std::uint8_t>(counted - changes.size()) != sumError) {
        changes.clear();
        for (unsigned minute = end; minute > 0 && changes.size() < counted; --minute)
            changes.push_back(minute);
    }
    return changes;
}

const CKestoAutoSettings *settingsOf(const CKestoBaseSession &session)
{
    const auto *device = dynamic_cast<const DeviceSession *>(&session);
    return device ? &device->GetSettings() : nullptr;
}

/// Those that a session ran with from start to end, with the date from which on they are listed; null when
/// they were changed in it or it is damaged. What was changed by day is marked in its first minute.
std::unique_ptr<CKestoAutoSettings> lastingSettingsOf(const CKestoBaseSession &session)
{
    const auto *device = dynamic_cast<const DeviceSession *>(&session);
    if (!device || device->GetState() != SESSION_STATE::Ok)
        return nullptr;
    const CMyOleDateTime start = session.GetDateTime();
    const std::vector<CMyOleDateTime> &changes = device->GetArrayDatesChangeSettings();
    if (!changes.empty() && changes.back() > start + CMyOleDateTimeSpan(0, 0, 1, 0))
        return nullptr;
    auto settings = std::make_unique<CKestoAutoSettings>(device->GetSettings());
    settings->SetDate(changes.empty() ? start : changes.front());
    return settings;
}

/// A memory card tells the settings of its last session, and may be read weeks later.
CMyOleDateTime whenInForce(const CKestoBaseData &data)
{
    const CMyOleDateTime read = data.GetDownloadDateTime();
    const auto sessions = data.recorded();
    if (data.GetComplianceOrigin() != COMPLIANCE_ORIGIN::SdCard || sessions.empty() ||
        !sessions.front()->GetDateTime().isSet())
        return read;
    const CMyOleDateTime end = sessions.front()->GetEndDateTime();
    return end > data.GetDateTime1stCompliance() && end < read ? end : read;
}

} // namespace

CKestoAutoData::CKestoAutoData() = default;
CKestoAutoData::CKestoAutoData(const CKestoAutoData &) = default;
CKestoAutoData &CKestoAutoData::operator=(const CKestoAutoData &) = default;
CKestoAutoData::~CKestoAutoData() = default;

CKestoAutoData &CKestoAutoData::operator=(const CKestoBaseData &other)
{
    return *this = dynamic_cast<const CKestoAutoData &>(other);
}

void CKestoAutoData::SetDeviceType(DeviceType type)
{
    CKestoBaseData::SetDeviceType(type);
    m_device.currentSettings.SetDeviceType(type);
    m_device.defaultSettings.SetDeviceType(type);
}

void CKestoAutoData::Serialize(Archive &archive)
{
    CKestoBaseData::Serialize(archive);
    archive.version();
    m_device.currentSettings.Serialize(archive);
    if (archive.isLoading())
        restoreMaskLeak();
}

void CKestoAutoData::ClearParsedData()
{
    CKestoBaseData::ClearParsedData();
    m_device = DeviceState();
    m_flow.Reset();
}

// Sorting a download

int CKestoAutoData::SortSessionFromDLD()
{
    const auto header = DownloadHeader::fromBytes(rawData());
    if (!header)
        return -1;
    if (header->origin != COMPLIANCE_ORIGIN::DirectLink && header->origin != COMPLIANCE_ORIGIN::SdCard) {
        TimeStampAndRegisterSettings();
        return isBilevel(GetDeviceType()) || isAutoCpap(GetDeviceType()) ? -1 : 0;
    }
    takeFlowArea(*header);
    const int sessions =
        ParseSessions({header->imageAddress, header->ringAddress, header->ringSize, header->newestSession,
                       header->writePosition, header->sessionRecordWords, DownloadHeader::size},
                      header->origin);
    if (sessions < 0)
        return sessions;
    ParseLastSettingsBuf(*header);
    if (header->origin == COMPLIANCE_ORIGIN::SdCard)
        takeSettingsOfNewestSession(*header);
    m_device.currentSettings.SetDeviceType(GetDeviceType());
    m_device.currentSettings.SetSoftwareVersion(GetSoftwareVersion());
    takeTextsAndStacks(*header);
    TimeStampAndRegisterSettings();
    followSessions();
    if (!m_device.currentSettings.holdsFactoryValues(CKestoAutoSettings::Pressures))
        m_device.currentSettings.SetDate(whenInForce(*this));
    return sessions;
}

QByteArray CKestoAutoData::lowBytes(const DownloadHeader &header, std::int64_t address, int count) const
{
    QByteArray bytes;
    const std::int64_t start = header.offsetOf(static_cast<std::uint32_t>(address));
    for (std::int64_t at = start + 1;
         start >= DownloadHeader::size && bytes.size() < count && at < rawData().size(); at += 2)
        bytes += rawData().at(at);
    return bytes;
}

void CKestoAutoData::takeFlowArea(const DownloadHeader &header)
{
    // The newest recording ends with its header: a marker, then the start as BCD digits.
    constexpr qsizetype dateOffset = 8, dateSize = 6;
    const std::int64_t date = header.offsetOf(header.newestFlowEnd()) - dateOffset;
    if (date >= DownloadHeader::size && date + dateSize <= rawData().size()) {
        const auto field = [&](int i) {
            return CDM::ConvertBCDbytetoHexa(static_cast<unsigned char>(rawData().at(date + i)));
        };
        const CMyOleDateTime start(2000 + field(2), field(1), field(0), field(3), field(4), field(5));
        if (start.isValid())
            m_lastFlowDates.push_back(start);
    }
    m_flowAreasOfDates.resize(m_lastFlowDates.size(), m_flow.areaCount());
    m_flow.InitDataFlowHR(header.imageAddress, header.flowAddress(), header.flowSize(), rawData(),
                          DownloadHeader::size);
}

/// The settings stack is a ring of entries; age 0 is the newest one. Empty where the device has none.
QByteArray CKestoAutoData::settingsEntry(const DownloadHeader &header, int age) const
{
    const int count = header.settingsStackCount;
    if (header.newestSettingsEntry >= count)
        return {};
    const std::int64_t index = (header.newestSettingsEntry + count - age) % count;
    return lowBytes(header, header.settingsStackAddress + index * header.settingsEntryWords,
                    header.settingsEntryWords);
}

void CKestoAutoData::ParseLastSettingsBuf(const DownloadHeader &header)
{
    std::vector<std::unique_ptr<CKestoAutoSettings>> entries; // newest first
    for (int age = 0; age < header.settingsStackCount; ++age) {
        auto settings = std::make_unique<CKestoAutoSettings>(GetDeviceType());
        if (!settings->SetStackEntry(settingsEntry(header, age)))
            break;
        entries.push_back(std::move(settings));
    }

    // Nobody has slept with what was set after the last session: it has no date yet.
    auto first = entries.begin();
    const std::vector<const CKestoBaseSession *> all = recorded();
    if (const auto last = all.empty() ? nullptr : lastingSettingsOf(*all.front()))
        first = std::ranges::find_if(entries,
                                     [&](const auto &entry) { return last->isSamePrescription(*entry); });
    if (first == entries.end())
        first = entries.begin();
    for (; first != entries.end(); ++first)
        AddTempSettings(std::move(*first));
}

/// Where a change was made in a session that is damaged, or while the clock was wrong, the date found for the
/// entry of the settings stack is not that of the change. Nor is it where the stack holds settings with which
/// nobody has slept, or no longer holds the oldest ones.
void CKestoAutoData::followSessions()
{
    for (const auto &session : sessions().elements()) {
        auto told = lastingSettingsOf(*session);
        if (!told)
            continue;
        const auto *listed = dynamic_cast<const CKestoAutoSettings *>(GetSettings(told->GetDate(), true));
        if (!listed || !told->isSamePrescription(*listed))
            replaceSettings(std::move(told));
    }
}

void CKestoAutoData::takeSettingsOfNewestSession(const DownloadHeader &header)
{
    // The last one recorded, whatever its date says: the device's clock may have been put back.
    const std::vector<const CKestoBaseSession *> all = recorded();
    const auto sound = std::ranges::find(all, SESSION_STATE::Ok, &CKestoBaseSession::GetState);
    const bool isNewestSound = sound != all.end() && (*sound)->GetNumber() == GetTotalSessionsCount();
    const QByteArray entry = settingsEntry(header, 0);
    // It begins with the set pressure. Memory that holds no entry reads 0 or, erased, 255.
    const bool isEntryUsed = !entry.isEmpty() && entry.front() != '\0' && entry.front() != '\xFF';
    CKestoAutoSettings newest(GetDeviceType());
    if (!isNewestSound && isEntryUsed && newest.SetStackEntry(entry))
        m_device.currentSettings = newest;
    else if (const CKestoAutoSettings *settings = sound == all.end() ? nullptr : settingsOf(**sound))
        m_device.currentSettings = *settings;
    else
        m_device.currentSettings.markAllAsFactoryValues();
    if (GetDeviceType() == DeviceType::Auto2730) {
        m_device.currentSettings.SetModeAutoCPAP(0, false);
        m_device.currentSettings.SetAutoCPAPMemory(0, false);
    }
    m_device.currentSettings.SetSerialNumber(GetSerialNumber());
}

void CKestoAutoData::takeTextsAndStacks(const DownloadHeader &header)
{
    const std::int64_t data = header.block(DownloadHeader::DeviceData).address;
    const auto words = [&](std::int64_t word, int count) { return lowBytes(header, data + word, count); };
    const auto stack = [&](std::int64_t word) {
        return static_cast<qsizetype>(header.offsetOf(static_cast<std::uint32_t>(data + word)));
    };
    m_device.inventoryNumber = QString::fromLatin1(words(InventoryNumber, 10));
    LoadDeviceInfosStack(stack(InfoStack));
    LoadDeviceErrorsStack(stack(ErrorStack));
    LoadDeviceHHErrorsStack(stack(HumidifierErrorStack));
    LoadDeviceAccessoriesErrorsStack(stack(AccessoryErrorStack));

    QByteArray code = words(RandomCode, 6);
    std::ranges::reverse(code);
    m_device.currentSettings.SetRandomCode(QString::fromLatin1(code));
    m_device.currentSettings.SetPatientReference(
        QString::fromLatin1(lowBytes(header, header.block(DownloadHeader::Configuration).address, 8)));
    const DownloadHeader::Block &patient = header.block(DownloadHeader::PatientInformation);
    SetInfosPat(lowBytes(header, patient.address, static_cast<int>(patient.size)));
}

void CKestoAutoData::restoreMaskLeak()
{
    // The stored settings of an auto-CPAP device lack the mask. A link download still has it: in the newest
    // entry of the settings stack, else in the newest session.
    const auto header = DownloadHeader::fromBytes(rawData());
    if (!header || header->origin != COMPLIANCE_ORIGIN::DirectLink || isBilevel(GetDeviceType()))
        return;
    CKestoAutoSettings newest;
    if (newest.SetStackEntry(settingsEntry(*header, 0))) {
        m_device.currentSettings.SetTheoreticalMaskLeak(newest.GetTheoreticalMaskLeak());
        return;
    }
    constexpr char sessionMark = '\xA1';
    constexpr std::int64_t maskLeakWord = 30; // counted from the mark
    std::int64_t address = header->newestSession + maskLeakWord;
    if (address >= static_cast<std::int64_t>(header->ringAddress) + header->ringSize)
        address -= header->ringSize;
    const QByteArray word = lowBytes(*header, address, 1);
    if (!word.isEmpty() && lowBytes(*header, header->newestSession, 1).startsWith(sessionMark))
        m_device.currentSettings.SetTheoreticalMaskLeak(static_cast<std::uint8_t>(word[0]));
}

std::unique_ptr<CKestoBaseSession> CKestoAutoData::CreateAndParseSession(int number, const QByteArray &record,
                                                                         int recordWords,
                                                                         std::uint32_t &address,
                                                                         COMPLIANCE_ORIGIN origin)
{
    std::unique_ptr<CKestoBaseSession> session;
    if (isBilevel(GetDeviceType()))
        session = std::make_unique<CBrivoBilevelSession>(number, record, recordWords, GetDeviceType(),
                                                         GetSoftwareVersion(), origin, 0);
    else
        session = std::make_unique<CKestoAutoSession>(number, record, recordWords, GetDeviceType(),
                                                      GetSoftwareVersion(), origin, 0);
    address = session->GetPreviousSessionPointer();
    return session;
}

void CKestoAutoData::GetSettingsDatesArray(std::vector<CMyOleDateTime> &dates,
                                           bool &oldestIsSessionStart) const
{
    oldestIsSessionStart = false;
    const unsigned curve = isBilevel(GetDeviceType()) ? bilevelSettingsChangeCurve : settingsChangeCurve;
    // A change in a session without a date is known to hold from the start of the next one. Earlier changes
    // of that kind get no date, but use up their entry of the stack.
    CMyOleDateTime nextStart = CMyOleDateTime::invalid();
    const auto add = [&](const CKestoBaseSession &session, unsigned minutes) {
        const CMyOleDateTime start = session.GetDateTime();
        dates.push_back(start.isValid() ? start + CMyOleDateTimeSpan::fromSeconds(minutes * 60.0)
                                        : std::exchange(nextStart, CMyOleDateTime::invalid()));
    };
    std::vector<unsigned> changes; // of the oldest session in the end
    const std::vector<const CKestoBaseSession *> all = recorded();
    for (const CKestoBaseSession *session : all) {
        changes = changesIn(*session, curve);
        for (const unsigned minutes : changes)
            add(*session, minutes);
        if (session->GetDateTime().isValid())
            nextStart = session->GetDateTime();
    }
    if (!all.empty() && (changes.empty() || changes.back() != 1)) {
        add(*all.back(), 0);
        oldestIsSessionStart = true;
    }
}

int CKestoAutoData::GetApparentSettingsCount() const
{
    const unsigned curve = isBilevel(GetDeviceType()) ? bilevelSettingsChangeCurve : settingsChangeCurve;
    int marks = 0;
    for (int i = 0; i < GetSessionCount(); ++i) {
        const CKestoBaseSession &session = *sessions().GetAt(i);
        for (unsigned minute = 0; minute < session.Get1mnBlocNumber(); ++minute)
            marks += isMarked(session, curve, minute) ? 1 : 0;
    }
    if (marks > 0 && isMarked(*sessions().GetAt(0), curve, 0))
        --marks;
    return marks + 1;
}

int CKestoAutoData::ConcatenateWith(const CPPCData &otherData, int index, int count)
{
    const auto *other = dynamic_cast<const CKestoAutoData *>(&otherData);
    if (!other || CKestoBaseData::ConcatenateWith(*other, index, count) != 0)
        return -1;
    const int othersArea = m_flow.areaCount();
    m_flow.ConcatenateWith(other->m_flow);
    m_device = other->m_device;
    m_lastFlowDates.insert(m_lastFlowDates.end(), other->m_lastFlowDates.begin(),
                           other->m_lastFlowDates.end());
    m_flowAreasOfDates.resize(m_lastFlowDates.size(), othersArea);
    if (index + 1 == count)
        followSessions();
    return 0;
}

// Figures and answers

bool CKestoAutoData::GetSettingsMinMaxPressure(const CMyOleDateTime &date, unsigned &minimum,
                                               unsigned &maximum, bool acceptEarlier) const
{
    const auto *settings = dynamic_cast<const CKestoAutoSettings *>(GetSettings(date, acceptEarlier));
    if (!settings || !settings->IsNuvoAuto() || settings->GetModeAutoCPAP() == 0)
        return false;
    minimum = static_cast<unsigned>(settings->GetMinPressure());
    maximum = static_cast<unsigned>(settings->GetMaxPressure());
    return true;
}

int CKestoAutoData::GetTabPressureIndex(float pressure)
{
    return std::clamp(CDM::Round(pressure / 10) - 3, 0, 18);
}

unsigned CKestoAutoData::GetSizeofSessionCurvesBuffer(const QByteArray &block) const
{
    const bool bilevel = isBilevel(GetDeviceType());
    const int count = bilevel ? 58 : 48;
    if (block.size() < count + 2)
        return 0;
    const auto *bytes = reinterpret_cast<const unsigned char *>(block.constData());
    return CDM::Btoi(bytes, count, 2, true) * (bilevel ? 4 : 3);
}

void CKestoAutoData::parseComplianceStatistics(std::vector<QString> &lines) const
{
    const auto *bytes = reinterpret_cast<const unsigned char *>(m_statistics.constData());
    const auto value = [bytes](int offset, int size) { return CDM::Btoi(bytes, offset, size, true); };
    const auto tenths = [&](int offset, int size) { return value(offset, size) / 10.0; };
    const auto hundredths = [&](int offset) { return value(offset, 1) / 100.0; };
    const auto add = [&](int bytesNeeded, auto line) {
        if (m_statistics.size() < bytesNeeded)
            return false;
        lines.push_back(line());
        return true;
    };
    // Each line only when the answer has its bytes; the first missing one ends the list.
    add(8,
        [&] {
            return formatText(QStringLiteral("P UT : %02d:%02d ** IAH : %.01f ** IAC : %.01f"),
                              value(2, 2) / 60, value(2, 2) % 60, tenths(4, 2), tenths(6, 2));
        }) &&
        add(9, [&] { return formatText(QStringLiteral("Pr : %.01f"), tenths(8, 1)); }) &&
        add(11,
            [&] {
                return formatText(QStringLiteral("Lk : %.02f ** TH Lk : %.02f"), hundredths(9),
                                  hundredths(10));
            }) &&
        add(12, [&] { return formatText(QStringLiteral("*** Average on %01d days *** "), value(11, 1)); }) &&
        add(13, [&] { return formatText(QStringLiteral("Days UT : %01d"), value(12, 1)); }) &&
        add(14, [&] { return formatText(QStringLiteral("Days UT >4h : %01d"), value(13, 1)); }) &&
        add(18,
            [&] {
                return formatText(QStringLiteral("DUT : %02d:%02d"), value(14, 4) / 60, value(14, 4) % 60);
            }) &&
        add(22,
            [&] {
                return formatText(QStringLiteral("IAC : %.01f ** IAH : %.01f"), tenths(20, 2), tenths(18, 2));
            }) &&
        add(23, [&] { return formatText(QStringLiteral("Pr : %.01f"), tenths(22, 1)); }) && add(25, [&] {
            return formatText(QStringLiteral("Lk : %.02f ** TH Lk : %.02f"), hundredths(23), hundredths(24));
        });
}

void CKestoAutoData::SetAccessoryData(const QByteArray &answer)
{
    m_accessory.Parse(accessoryText(answer));
}

bool CKestoAutoData::isAccessoryCompatible() const
{
    if (!isBilevel(GetDeviceType()) || m_accessory.type == AccessoryConfig::Type::Ble)
        return true;
    const QString family = m_accessory.version.section('_', 0, 0);
    return family == "TVP" || family == "TV" || family == "2G";
}
