#pragma once

#include "app/patients/filing/download_filing.h"
#include "app/patients/filing/patient_document.h"
#include "gearbase/data/download/device_data.h"
#include "plugin/device/settings/settings_record.h"
#include "tests/support/simulation/memory_image.h"

/// A device after some nights of therapy.
inline DeviceDescription usedDevice(int nights, const QByteArray &serialNumber = "SIM0000123",
                                    DeviceType type = DeviceType::Auto2700)
{
    DeviceDescription device = describeNights(type, nights, {2024, 3, nights, 22, 0, 0});
    device.serialNumber = serialNumber;
    return device;
}

/// What reading a device over the link leaves, or reading its memory card.
inline std::shared_ptr<CKestoBaseData> readDevice(const DeviceDescription &device, const MemoryImage &memory,
                                                  const CMyOleDateTime &date, COMPLIANCE_ORIGIN origin)
{
    const auto data = CKVOMainDoc::CreateDeviceData(device.type);
    data->SetSerialNumber(QString::fromLatin1(device.serialNumber));
    data->SetDateTimeDownload(date);
    data->SetComplianceOrigin(origin);
    data->SetHourMeter({0, 0, device.hourMeter, 0});
    if (origin == COMPLIANCE_ORIGIN::DirectLink)
        dynamic_cast<CKestoAutoSettings &>(*data->GetCurrentSettings())
            .SetSettings(configurationBlock(device.settings, isBilevel(device.type)));
    data->SetTotalSessionsCount(
        static_cast<unsigned>(device.countedSessions.value_or(static_cast<int>(device.sessions.size()))));
    data->SetRawData(memory.download(static_cast<int>(origin)));
    data->SortSessionFromDLD();
    return data;
}

inline std::shared_ptr<CKestoBaseData> readDevice(const DeviceDescription &device,
                                                  const CMyOleDateTime &date = {2024, 4, 1, 14, 5, 0},
                                                  COMPLIANCE_ORIGIN origin = COMPLIANCE_ORIGIN::DirectLink)
{
    return readDevice(device, MemoryImage(device), date, origin);
}

/// Everything is filed with whoever has the device, else with the first patient.
class ToTheFirstPatient : public FilingQuestions
{
public:
    bool belongsToHolder(const CPUIDIdentity &, bool) override { return true; }
    Answer choosePatient(const std::vector<CPUIDIdentity> &patients) override
    {
        return {Choice::ExistingPatient, patients.front().puid};
    }
    bool enterNewPatient(NewPatient &) override { return false; }
    bool addsRecordings(const QString &) override { return false; }
    void tell(const QString &, const QString &, const QString &) override {}
    void showPatient(const CPUIDIdentity &, std::shared_ptr<CSLDataPatient>) override {}
};
