#pragma once

#include "common/foundation/texts/error_record.h"
#include "common/foundation/therapy/respiratory_event.h"
#include "common/foundation/values/date_time.h"
#include "gearbase/data/recording/channel.h"
#include "gearbase/data/recording/open_recording.h"

#include <QString>

#include <cstdint>
#include <deque>
#include <map>
#include <stop_token>
#include <vector>

class COxyChannel;
class CSLDataOxyIndex;
class CSLDataPatientAnalysisPeriod;
enum class CHANNEL_RES : std::int32_t;

/// The channels of one recording, and what was learned while loading them.
/// Used by one thread at a time.
class CChannelSpecManager
{
public:
    static constexpr std::uint8_t CHANDEFVALUESPO = 0; ///< fills missing samples of "SPO"
    static constexpr std::uint8_t CHANDEFVALUE = 255;  ///< fills those of every other channel
    static constexpr std::uint8_t DET_LOW_LEVEL = 0, DET_HIGH_LEVEL = 0x80;
    /// Bits of a sample of "DET".
    static constexpr std::uint8_t MASQ_DET_RUN = 0x80, MASQ_DET_CYCRPSA = 0x40, MASQ_DET_PHLID = 0x20,
                                  MASQ_DET_HYPO = 0x10, MASQ_DET_RFLT = 0x08, MASQ_DET_PAUSE = 0x04,
                                  MASQ_DET_LID = 0x03;
    /// Bits of a sample of "Y17": auto-CPAP models, then bilevel ones.
    static constexpr std::uint8_t MASQ_CMD_CYC = 0x80;
    static constexpr std::uint8_t MASQ_BIL_DET_S_F = 0x10, MASQ_BIL_DET_RMP = 0x08, MASQ_BIL_DET_HFR = 0x04,
                                  MASQ_BIL_DET_MSQ = 0x02, MASQ_BIL_DET_RQP = 0x01;

    /// Event type and classes of the zones in GetIZList().
    static constexpr EventType zoneType{7};
    enum class InvalidZone : std::uint8_t { Gap = 17, InvalidData = 18 };

    /// References to channels stay valid while others are added.
    using Channels = std::deque<ChannelSpec>;

    /// Loads the recordings of the selected periods whose nights lie between both dates (all of them when
    /// `from` is 0), one behind the other. False: GetError() tells why; without an error it was stopped.
    bool CreateChannels(const QString &serialNumber, const CSLDataOxyIndex &index,
                        const QString &patientFolder, const QString &patientId,
                        const std::vector<CSLDataPatientAnalysisPeriod> &periods, const CMyOleDateTime &from,
                        const CMyOleDateTime &to, std::stop_token stop = {});
    /// A later channel of the same code takes the place of the earlier one in look-ups.
    void AddChannel(ChannelSpec channel);
    void Reset();

    /// Position in the list, or -1. Case matters.
    int GetChannelIndex(const QString &code) const;
    /// Null without such a channel. Case matters for the constant one only.
    const ChannelSpec *GetChannel(const QString &code) const;
    ChannelSpec *GetChannel(const QString &code);
    ChannelSpec *GetPositionChannel() { return GetChannel(ChannelSpec::GetPositionCH_Name()); }
    ChannelSpec *GetNSDChannel() { return GetChannel(ChannelSpec::GetNSDCH_Name()); }
    ChannelSpec *GetCmdChannel() { return GetChannel(ChannelSpec::GetCommandCH_Name()); }
    const Channels &GetChannelList() const { return m_channels; }
    Channels &GetChannelList() { return m_channels; }

    /// Gaps between recordings and invalid data, in order; times in whole seconds from the start.
    const std::vector<Event> &GetIZList() const { return m_zones; }
    CMyOleDateTime GetDtStart() const { return m_start; }
    CMyOleDateTime GetDtEnd() const { return m_end; }
    int GetDuration() const { return m_duration; } ///< seconds
    /// What CreateChannels() has loaded, one behind the other.
    const std::vector<OpenRecording> &recordings() const { return m_recordings; }
    const CError &GetError() const { return m_error; }
    bool IsBuilt() const { return m_built; }
    bool HasOximeter() const { return m_hasOximeter; }
    bool HasSPO2() const { return m_hasSpO2; }     ///< real samples of the saturation
    bool HasCORDIX() const { return m_hasCordix; } ///< real samples of the polygraphy accessory
    /// Adds the accessories that the recordings name, by the start of the recording.
    void GetBT_BLE_Config(std::map<CMyOleDateTime, std::vector<QString>> &out) const;

private:
    struct Recording;
    struct Part;
    using Recordings = std::deque<Recording>;
    using PartsByCode = std::map<QString, std::vector<Part>>;

    bool fail(Txt message, Txt description, const QString &file = {});
    bool failLoading(CHANNEL_RES result, const QString &file);
    bool openRecording(Recording &recording);
    /// Also tells the recordings when they start and how long they are.
    bool describeParts(PartsByCode &partsByCode);
    /// One behind the other.
    bool placeRecordings(Recordings &recordings);
    bool matchParts(const Recordings &recordings, const std::vector<Part> &parts, const QString &code);
    /// Its samples are missing where a recording was made without it.
    bool BuildChannel(const Recordings &recordings, std::vector<Part> &parts, const QString &code);
    bool appendPart(Part &part, const QString &code, int fill, ChannelSpec::Samples &signal);
    void AddIZ(const CMyOleDateTimeSpan &start, const CMyOleDateTimeSpan &duration, InvalidZone kind);
    void AddInvalidBlocksToIZ(const COxyChannel &channel, const CMyOleDateTimeSpan &start);
    void dropTwinZones();
    void addMissingCommands();
    void sortChannels();
    void findMissingChannels();

    bool m_built = false;
    Channels m_channels;
    std::map<QString, int> m_indexByCode;
    std::vector<Event> m_zones;
    std::vector<OpenRecording> m_recordings;
    CMyOleDateTime m_start, m_end;
    int m_duration = 0;
    CError m_error;
    bool m_hasOximeter = false, m_hasSpO2 = false, m_hasCordix = false;
    std::map<CMyOleDateTime, std::vector<QString>> m_accessories;
};
