#include "gearbase/data/download/device_data.h"

#include "common/foundation/files/shared_names.h"
#include "gearbase/data/download/oximetry_calculator.h"
#include "gearbase/data/recording/channel_set.h"

#include <QFileInfo>

#include <algorithm>

LoadedRecording::LoadedRecording() : m_channels(std::make_unique<CChannelSpecManager>()) {}

LoadedRecording &LoadedRecording::operator=(const LoadedRecording &other)
{
    if (this != &other)
        *this = LoadedRecording();
    return *this;
}

LoadedRecording &LoadedRecording::operator=(LoadedRecording &&) noexcept = default;
LoadedRecording::~LoadedRecording() = default;

CKestoBaseData::CKestoBaseData() = default;
CKestoBaseData::CKestoBaseData(const CKestoBaseData &) = default;
CKestoBaseData &CKestoBaseData::operator=(const CKestoBaseData &) = default;
CKestoBaseData::~CKestoBaseData() = default;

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
