#include "common/foundation/patient/device_data_bases.h"

CPPCData::CPPCData(const CPPCData &other)
    : m_merged(other.m_merged),
      m_oxyIndex(other.m_oxyIndex ? std::make_unique<CSLDataOxyIndex>(*other.m_oxyIndex) : nullptr)
{
}

CPPCData &CPPCData::operator=(const CPPCData &other)
{
    m_merged = other.m_merged;
    m_oxyIndex = other.m_oxyIndex ? std::make_unique<CSLDataOxyIndex>(*other.m_oxyIndex) : nullptr;
    return *this;
}
