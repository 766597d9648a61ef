#include "tests/support/plain_device.h"

#include "common/foundation/values/device_values.h"
#include "gearbase/data/download/download_header.h"

PlainSession::PlainSession(const CMyOleDateTime &start, int minutes, unsigned number)
{
    const CMyOleDateTimeSpan duration(0, 0, minutes, 0);
    SetState(SESSION_STATE::Ok);
    SetNumber(number);
    SetDateTime(start);
    SetGlobalDuration(duration);
    SetUsingDuration(duration);
    m_realDuration = duration;
}

int PlainDeviceData::SortSessionFromDLD()
{
    const auto header = DownloadHeader::fromBytes(rawData());
    if (!header)
        return -1;
    const std::int64_t identity = header->offsetOf(header->block(DownloadHeader::DeviceData).address);
    LoadDeviceInfosStack(identity + 70);
    LoadDeviceErrorsStack(identity + 136);
    LoadDeviceHHErrorsStack(identity + 236);
    LoadDeviceAccessoriesErrorsStack(identity + 308);
    return ParseSessions({header->imageAddress, header->ringAddress, header->ringSize, header->newestSession,
                          header->writePosition, header->sessionRecordWords, DownloadHeader::size},
                         header->origin);
}

void PlainDeviceData::GetSettingsDatesArray(std::vector<CMyOleDateTime> &dates,
                                            bool &oldestIsSessionStart) const
{
    dates = settingsDates;
    oldestIsSessionStart = oldestDateIsSessionStart;
}

std::unique_ptr<CKestoBaseSession>
PlainDeviceData::CreateAndParseSession(int number, const QByteArray &record, int recordWords,
                                       std::uint32_t &address, COMPLIANCE_ORIGIN origin)
{
    const qsizetype previousAt = isBilevel(GetDeviceType()) ? 48 : 36;
    if (std::min<qsizetype>(record.size(), 2 * recordWords) < previousAt + 4)
        return nullptr;
    const auto *bytes = reinterpret_cast<const unsigned char *>(record.constData());
    const auto word = [&](qsizetype at) { return CDM::Btoi(bytes + at, 0, 2, true); };
    address = word(previousAt + 2) << 16 | word(previousAt);
    const auto field = [&](int i) { return CDM::ConvertBCDbytetoHexa(bytes[2 * i + 1]); };
    const CMyOleDateTime start(2000 + field(2), field(1), field(0), field(3), field(4), field(5));
    auto session = std::make_unique<PlainSession>(start, bytes[13] * 60 + bytes[15], number);
    session->SetData(record, origin);
    return session;
}
