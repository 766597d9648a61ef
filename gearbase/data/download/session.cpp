#include "gearbase/data/download/session.h"

#include "common/foundation/texts/texts.h"

std::int16_t CKestoBaseSession::GetCurveData(unsigned, unsigned) const
{
    return 0;
}

void CKestoBaseSession::ResetSession()
{
    m_start = m_night = CMyOleDateTime();
    m_state = SESSION_STATE::Empty;
    m_number = 0;
    m_globalDuration = m_usageDuration = m_rampDuration = CMyOleDateTimeSpan();
    m_origin = COMPLIANCE_ORIGIN::None;
    m_record.clear();
    m_sizeInRing = 0;
    m_sumError.reset();
}

void CKestoBaseSession::SetData(const QByteArray &record, COMPLIANCE_ORIGIN origin)
{
    m_origin = origin;
    m_record = record;
}

bool CKestoBaseSession::operator==(const CKestoBaseSession &other) const
{
    return m_state == other.m_state && m_number == other.m_number && m_start == other.m_start &&
           m_globalDuration == other.m_globalDuration && m_usageDuration == other.m_usageDuration &&
           m_rampDuration == other.m_rampDuration;
}

bool CKestoBaseSession::IsContentEqual(const TimeStampedElement &other) const
{
    const auto *session = dynamic_cast<const CKestoBaseSession *>(&other);
    return session && *this == *session;
}

QString CKestoBaseSession::SessionStateToString() const
{
    switch (m_state) {
    case SESSION_STATE::Empty:
        return text(Txt::Empty);
    case SESSION_STATE::Ok:
        return text(Txt::OK);
    case SESSION_STATE::InvalidData:
        return text(Txt::InvalidData);
    case SESSION_STATE::ChecksumError:
        return text(Txt::ChecksumError_2666);
    }
    return text(Txt::NotAvailable);
}

void CKestoBaseSession::SetDateTime(const CMyOleDateTime &start)
{
    m_start = start;
    m_night = start.GetNCDate();
}

double CKestoAvgBaseSession::GetDUTpercentage() const
{
    if (!m_globalDuration.isValid() || !m_usageDuration.isValid() || m_globalDuration.days() <= 0)
        return 0;
    return m_usageDuration.days() * 100 / m_globalDuration.days();
}

void CKestoAvgBaseSession::InitMembers()
{
    m_date = CMyOleDateTime();
    m_globalDuration = m_minGlobalDuration = m_maxGlobalDuration = CMyOleDateTimeSpan();
    m_usageDuration = m_minUsageDuration = m_maxUsageDuration = CMyOleDateTimeSpan();
}
