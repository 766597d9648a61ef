#include "gearbase/data/download/device_data.h"

#include "common/foundation/values/device_values.h"

#include <array>

namespace
{

constexpr qsizetype answerHalf = CKestoStackData::entryBytes * CKestoStackData::_STACKDATA_SIZE;

/// Adds the entries of one half of a device's answer; false when it holds fewer than five.
template <typename Record, typename Add>
bool addFromAnswer(const QByteArray &answer, qsizetype offset, Add add)
{
    const auto *bytes = reinterpret_cast<const std::uint8_t *>(answer.constData());
    for (int i = 0; i < CKestoStackData::_STACKDATA_SIZE; ++i, offset += CKestoStackData::entryBytes) {
        if (offset + static_cast<qsizetype>(CKestoStackData::entryBytes) > answer.size())
            return false;
        add(Record(std::span<const std::uint8_t, CKestoStackData::entryBytes>(bytes + offset,
                                                                              CKestoStackData::entryBytes)));
    }
    return true;
}

/// In a memory image each byte of an entry is the second one of a word, and all but the code are BCD.
template <typename Record>
void addFromImage(const QByteArray &image, qsizetype offset, DeviceStack<Record> &stack)
{
    constexpr qsizetype entrySize = 2 * CKestoStackData::entryBytes;
    const auto lowByte = [&](qsizetype word) {
        return static_cast<std::uint8_t>(image[offset + 2 * word + 1]);
    };
    for (int i = 0; i < CKestoStackData::_STACKDATA_SIZE; ++i, offset += entrySize) {
        if (offset < 0 || offset + entrySize > image.size() || lowByte(0) == 0)
            return;
        std::array<std::uint8_t, CKestoStackData::entryBytes> entry{lowByte(0)};
        for (std::size_t field = 1; field < entry.size(); ++field)
            entry[field] =
                static_cast<std::uint8_t>(CDM::ConvertBCDbytetoHexa(lowByte(static_cast<qsizetype>(field))));
        stack.Add(Record(entry));
    }
}

template <typename Record>
QByteArray digitsOf(const DeviceStack<Record> &stack)
{
    QByteArray digits;
    for (int i = 0; i < stack.dated().GetViewCount(); ++i)
        digits += stack.GetAt(i)->GetRawData();
    return digits;
}

void setCounter(std::vector<unsigned> &counters, unsigned index, unsigned value)
{
    if (index >= counters.size())
        counters.resize(index + 1);
    counters[index] = value;
}

unsigned counterAt(const std::vector<unsigned> &counters, unsigned index)
{
    return index < counters.size() ? counters[index] : 0;
}

} // namespace

void CKestoBaseData::AddInfoToStack(const CKestoDeviceInfo &entry)
{
    m_infos.Add(entry);
}

void CKestoBaseData::AddErrorToStack(const CKestoDeviceError &entry)
{
    m_errors.Add(entry);
}

void CKestoBaseData::AddHHErrorToStack(const CKestoDeviceHHError &entry)
{
    m_humidifierErrors.Add(entry);
}

void CKestoBaseData::AddAccessoriesErrorStack(const CDeviceAccessoriesError &entry)
{
    m_accessoryErrors.Add(entry);
}

bool CKestoBaseData::SetInfosErrorsFromBuffer(const QByteArray &answer)
{
    return addFromAnswer<CKestoDeviceInfo>(answer, 0, [this](const auto &entry) { AddInfoToStack(entry); }) &&
           addFromAnswer<CKestoDeviceError>(answer, answerHalf,
                                            [this](const auto &entry) { AddErrorToStack(entry); });
}

bool CKestoBaseData::SetHHErrorsFromBuffer(const QByteArray &answer)
{
    return addFromAnswer<CKestoDeviceHHError>(answer, 0,
                                              [this](const auto &entry) { AddHHErrorToStack(entry); });
}

bool CKestoBaseData::SetAccessoriesErrorsFromBuffer(const QByteArray &answer)
{
    // This stack keeps duplicates when one answer is read twice; merging drops them.
    return addFromAnswer<CDeviceAccessoriesError>(
        answer, answerHalf, [this](const auto &entry) { m_accessoryErrors.AddAllowingDuplicate(entry); });
}

const CKestoDeviceInfo *CKestoBaseData::GetInfoAt(int index) const
{
    return m_infos.GetAt(index);
}

const CKestoDeviceError *CKestoBaseData::GetErrorAt(int index) const
{
    return m_errors.GetAt(index);
}

const CKestoDeviceHHError *CKestoBaseData::GetHHErrorAt(int index) const
{
    return m_humidifierErrors.GetAt(index);
}

const CDeviceAccessoriesError *CKestoBaseData::GetAccessoriesErrorAt(int index) const
{
    return m_accessoryErrors.GetAt(index);
}

void CKestoBaseData::LoadDeviceInfosStack(qsizetype offset)
{
    addFromImage(m_rawData, offset, m_infos);
}

void CKestoBaseData::LoadDeviceErrorsStack(qsizetype offset)
{
    addFromImage(m_rawData, offset, m_errors);
}

void CKestoBaseData::LoadDeviceHHErrorsStack(qsizetype offset)
{
    addFromImage(m_rawData, offset, m_humidifierErrors);
}

void CKestoBaseData::LoadDeviceAccessoriesErrorsStack(qsizetype offset)
{
    addFromImage(m_rawData, offset, m_accessoryErrors);
}

QByteArray CKestoBaseData::GetInfosStackString() const
{
    return digitsOf(m_infos);
}

QByteArray CKestoBaseData::GetErrorsStackString() const
{
    return digitsOf(m_errors);
}

QByteArray CKestoBaseData::GetErrorsHHStackString() const
{
    return digitsOf(m_humidifierErrors);
}

QByteArray CKestoBaseData::GetErrorsSDStackString() const
{
    return digitsOf(m_accessoryErrors);
}

void CKestoBaseData::SetDeviceErrorStackCounter(unsigned index, unsigned value)
{
    setCounter(m_deviceErrorCounters, index, value);
}

void CKestoBaseData::SetHHErrorStackCounter(unsigned index, unsigned value)
{
    setCounter(m_humidifierErrorCounters, index, value);
}

unsigned CKestoBaseData::GetDeviceErrorCounter(unsigned index) const
{
    return counterAt(m_deviceErrorCounters, index);
}

unsigned CKestoBaseData::GetHHErrorCounter(unsigned index) const
{
    return counterAt(m_humidifierErrorCounters, index);
}

void CKestoBaseData::CopyStacks(const CKestoBaseData &source)
{
    m_infos = source.m_infos;
    m_errors = source.m_errors;
    m_humidifierErrors = source.m_humidifierErrors;
    m_accessoryErrors = source.m_accessoryErrors;
    m_deviceErrorCounters = source.m_deviceErrorCounters;
    m_humidifierErrorCounters = source.m_humidifierErrorCounters;
}

void CKestoBaseData::ClearInfoErrorStacks()
{
    m_infos = {};
    m_errors = {};
    m_humidifierErrors = {};
    m_accessoryErrors = {};
}
