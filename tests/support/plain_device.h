#pragma once

#include "gearbase/data/download/device_data.h"

/// A device family that decodes of its sessions only the start and the length. The session ring has the form
/// that every real family has.
class PlainSession : public CKestoBaseSession
{
public:
    PlainSession() = default;
    PlainSession(const CMyOleDateTime &start, int minutes, unsigned number = 0);

    std::unique_ptr<TimeStampedElement> clone() const override
    {
        return std::make_unique<PlainSession>(*this);
    }
};

class PlainSettings : public CKestoBaseSettings
{
public:
    std::unique_ptr<TimeStampedElement> clone() const override
    {
        return std::make_unique<PlainSettings>(*this);
    }
};

class PlainDeviceData : public CKestoBaseData
{
public:
    /// What the sessions would report as dates of changed settings, newest first.
    std::vector<CMyOleDateTime> settingsDates;
    bool oldestDateIsSessionStart = false;

    int SortSessionFromDLD() override;

    void ASCIIExport(QString &) const override {}
    int GetApparentSettingsCount() const override { return 0; }
    CPPCSettings *GetCurrentSettings() override { return nullptr; }
    void PrepareOxyReport() override {}
    int GetEventsCHForHDDisplay() const override { return -1; }

protected:
    void GetSettingsDatesArray(std::vector<CMyOleDateTime> &dates, bool &oldestIsSessionStart) const override;
    std::unique_ptr<CKestoBaseSession> CreateAndParseSession(int number, const QByteArray &record,
                                                             int recordWords, std::uint32_t &address,
                                                             COMPLIANCE_ORIGIN origin) override;
};
