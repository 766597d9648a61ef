#include "gearbase/data/download/device_data.h"

#include "common/foundation/files/shared_names.h"
#include "gearbase/data/download/oximetry_calculator.h"
#include "gearbase/data/recording/channel_set.h"

#include <QFileInfo>

#include <algorithm>

CKestoBaseData::CKestoBaseData()
    : m_channels(std::make_unique<CChannelSpecManager>()), m_sessions(CMyOleDateTimeSpan::fromSeconds(1))
{
}

CKestoBaseData::CKestoBaseData(const CKestoBaseData &other) : CKestoBaseData()
{
    CKestoBaseData::operator=(other);
}

CKestoBaseData::~CKestoBaseData() = default;

CKestoBaseData &CKestoBaseData::operator=(const CKestoBaseData &other)
{
    if (this == &other)
        return *this;
    CPPCData::operator=(other);
    m_readVersion = other.m_readVersion;
    m_downloadDate = other.m_downloadDate;
    m_complianceDuration = other.m_complianceDuration;
    m_firstCompliance = other.m_firstCompliance;
    m_hourMeterAtFirst = other.m_hourMeterAtFirst;
    m_deviceType = other.m_deviceType;
    m_serialNumber = other.m_serialNumber;
    m_notes = other.m_notes;
    m_totalSessions = other.m_totalSessions;
    m_softwareVersion = other.m_softwareVersion;
    m_hourMeter = other.m_hourMeter;
    m_sessions = other.m_sessions;
    m_settings = other.m_settings;
    const auto copies = [](const auto &records) {
        auto target = std::decay_t<decltype(records)>();
        for (const auto &record : records) {
            using Record = typename std::decay_t<decltype(records)>::value_type::element_type;
            auto copy = static_cast<const TimeStampedElement &>(*record).clone();
            target.emplace_back(dynamic_cast<Record *>(copy.release()));
        }
        return target;
    };
    m_invalidSessions = copies(other.m_invalidSessions);
    m_undatedSettings = copies(other.m_undatedSettings);
    CopyStacks(other);
    m_patientBlock = other.m_patientBlock;
    m_rawData = other.m_rawData;
    m_origin = other.m_origin;
    m_sourcePath = other.m_sourcePath;
    m_reportCalculator.reset(); // it reads the data set that made it
    m_loaded = other.m_loaded;
    m_modified = other.m_modified;
    m_pageMiddle = other.m_pageMiddle;
    m_lastDesaturationThreshold = other.m_lastDesaturationThreshold;
    m_lastZoneThreshold = other.m_lastZoneThreshold;
    m_hasOximeter = other.m_hasOximeter;
    m_selectedEvent.reset();
    return *this;
}

int CKestoBaseData::GetRawData(QByteArray &out) const
{
    out = m_rawData;
    return static_cast<int>(out.size());
}

QString CKestoBaseData::GetNumSoftwareVersion() const
{
    return m_softwareVersion.startsWith("VER", Qt::CaseInsensitive) ? m_softwareVersion.right(7) : QString();
}

double CKestoBaseData::GetSoftVersionInDoubleFormat() const
{
    constexpr int shortest = 8, kindAt = 5;
    if (m_softwareVersion.size() < shortest || !QStringLiteral("SCABT").contains(m_softwareVersion[kindAt]))
        return 0;
    double version = 0, unit = 10;
    for (const QChar digit : m_softwareVersion.mid(kindAt + 1, 6)) {
        version += unit * std::max(digit.digitValue(), 0);
        unit /= 10;
    }
    return m_softwareVersion.startsWith("VER:", Qt::CaseInsensitive) ? version : -version;
}

CSLDataOxyIndex *CKestoBaseData::CreateOxyIndex()
{
    m_oxyIndex = std::make_unique<CSLDataOxyIndex>();
    return m_oxyIndex.get();
}

void CKestoBaseData::Serialize(Archive &archive)
{
    const std::int32_t version = archive.version();
    archive &m_downloadDate &m_complianceDuration &m_firstCompliance &m_hourMeterAtFirst &m_deviceType
        &m_serialNumber &m_notes &m_totalSessions &m_softwareVersion &m_hourMeter &m_rawData &m_patientBlock
            &m_origin;

    bool hasIndex = HasOxyData();
    archive &hasIndex;
    if (archive.isLoading()) {
        m_oxyIndex.reset();
        m_sourcePath.clear();
        m_loaded = true;
        m_readVersion = version;
    }
    if (!hasIndex)
        return;
    if (archive.isLoading()) {
        CreateOxyIndex();
        const QString file = archive.fileName();
        m_sourcePath = file.left(std::max<qsizetype>(file.lastIndexOf('/'), 0));
    }
    m_oxyIndex->Serialize(archive);
}

QString CKestoBaseData::GetAlgoFileName() const
{
    if (m_sourcePath.isEmpty())
        return {};
    return m_sourcePath + '/' + QFileInfo(m_sourcePath).fileName() + g_ExtAlgoParams;
}

void CKestoBaseData::ClearParsedData()
{
    DestroySettings();
    DestroySessions();
    m_patientBlock.clear();
    m_deviceErrorCounters.clear();
    m_humidifierErrorCounters.clear();
    ClearInfoErrorStacks();
    m_readVersion = 0;
    m_totalSessions = 0;
    m_softwareVersion.clear();
    m_hourMeter = CMyOleDateTimeSpan();
}

CMyOleDateTime CKestoBaseData::GetLastSessionNCDate() const
{
    const int count = GetSessionCount();
    return count > 0 ? m_sessions.GetAt(count - 1)->GetNCDate() : CMyOleDateTime::GetTickCount();
}

// Signals

int CKestoBaseData::GetChannelIndex(const QString &code) const
{
    return m_channels->GetChannelIndex(code);
}

bool CKestoBaseData::IsOXYChannelLoaded() const
{
    return m_channels->IsBuilt();
}

CMyOleDateTime CKestoBaseData::GetStartRecordTime() const
{
    return m_channels->GetDtStart();
}

CMyOleDateTime CKestoBaseData::GetEndRecordTime() const
{
    return m_channels->GetDtEnd();
}

int CKestoBaseData::GetRecordDuration() const
{
    return m_channels->GetDuration();
}

bool CKestoBaseData::NoCORDIXData() const
{
    return !HasOxyData() || !m_channels->HasCORDIX();
}

void CKestoBaseData::UpdateOxyReport(const AnalyzeParameters &parameters)
{
    if (m_reportCalculator)
        m_reportCalculator->ApplyAnalyzeParameters(parameters);
}
