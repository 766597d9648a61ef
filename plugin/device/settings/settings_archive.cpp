#include "plugin/device/settings/settings_record.h"

namespace
{

/// A group of the bilevel block, with its length in front.
void archiveGroup(Archive &archive, stPAIRO_SETTINGS &block, std::size_t first, std::size_t size)
{
    if (archive.count(size) != size)
        throw ArchiveError(ArchiveError::Cause::BadSchema, archive.fileName());
    archive.raw(block.bytes.data() + first, size);
}

} // namespace

void CKestoAutoSettings::Serialize(Archive &archive)
{
    CKestoBaseSettings::Serialize(archive);
    archive.version();
    archive &m_values.clientNumber &m_lcd &m_values.counterHours &m_values.counterMinutes;
    if (IsCPAP())
        serializeAuto(archive);
    else
        SerializeBilevel(archive);
    if (archive.isLoading()) {
        SetHumidifierPCBDetected(m_values.flags & 0x01);
        m_values.heatedTubePlugged = m_values.flags & 0x02;
    }
}

void CKestoAutoSettings::serializeAuto(Archive &archive)
{
    archive &m_values.setPressure &m_values.maxPressure &m_values.minPressure &m_values.modeWord &m_values
        .memoryWord &m_values.lowerLimit &m_values.upperLimit &m_values.flags;
#define ALGORITHM_PARAMETER(name, initial) archive &m_##name;
#include "plugin/device/settings/algorithm_parameters.inc"
#undef ALGORITHM_PARAMETER
    archive &m_languageDefined &m_languageSelected &m_configDate &m_values.calibration;
    bool autoRamp = IsAutoRampActivated(); // told by the flags, too
    archive &autoRamp;
    if (archive.isLoading())
        m_factoryGroups = HeatedTubeGroup; // its level has no place in the file
}

void CKestoAutoSettings::SerializeBilevel(Archive &archive)
{
    archiveGroup(archive, m_block, 0, stPAIRO_SETTINGS::PrescriptionEnd);
    archiveGroup(archive, m_block, stPAIRO_SETTINGS::Defaults, 6);
    archiveGroup(archive, m_block, stPAIRO_SETTINGS::Defaults + 6, 9);
    archive &m_NormalLimit &m_FlowLimit &m_ExpertLimit &m_SurfaceLimit;
    if (archive.isLoading()) {
        mirrorBlock();
        m_values.heatedTubeLevel = m_block[stPAIRO_SETTINGS::HeatedTube];
    }
}
