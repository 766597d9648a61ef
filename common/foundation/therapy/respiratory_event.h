#pragma once

#include "common/foundation/storage/archive.h"

#include <QRect>
#include <QRgb>
#include <QString>

#include <array>
#include <cstdint>
#include <map>
#include <utility>

/// Minimum, maximum, sum and count of values.
struct CFloatStatPres {
    float minimum = 0;
    float maximum = 0;
    double sum = 0;
    int count = 0;

    void Reset() { *this = CFloatStatPres(); }
    void AddValue(float value);
};

enum class EventType : std::uint8_t { Respiratory = 1, Ama = 2, Other = 3, Default = 4 };
enum class EventClass : std::uint8_t {
    None = 0,
    Apnoea = 1,
    Hypopnoea = 2,
    FlowLimitation = 3,
    Snoring = 4,
    Desaturation = 8,
    MaskDisconnected = 9,
    Tachycardia = 10,
    Bradycardia = 11,
    Asynchrony = 12,
    OpenMouth = 21
};
enum class EventSubClass : std::uint8_t {
    None = 0,
    Obstructive = 3,
    Central = 4,
    Mixed = 5,
    MaskOff = 6,
    All = 7
};
enum class EventOrigin : std::int32_t { Manual = 0, Pc = 1, Device = 2, Algorithm = 3 };
enum class BodyPosition : std::uint8_t {
    Back = 1,
    Right = 2,
    Left = 3,
    Prone = 4,
    Standing = 5,
    Unknown = 6,
    None = 255
};
enum class DesaturationLink : std::uint8_t { NotDetermined = 0, Without = 1, With = 2 };

/// Keys of the statistics by body position.
enum POSITION_FILTER {
    AllPositions,
    OnBack,
    NotOnBack,
    OnLeft,
    OnRight,
    Standing,
    UnknownPosition,
    Prone,
    InvalidPosition
};

/// One scored event of a recording or session: an apnoea, a desaturation, a mask disconnection ...
class Event
{
public:
    float start = 0;                 ///< seconds from the start of the recording
    float value = 0;                 ///< set by the producer
    float duration = 0;              ///< seconds
    std::uint8_t displayChannel = 0; ///< place of its channel in the recording's channel list
    EventType type = EventType::Default;
    EventClass eventClass = EventClass::None;
    EventSubClass subClass = EventSubClass::None;
    EventOrigin origin = EventOrigin::Manual;
    BodyPosition position = BodyPosition::None;
    DesaturationLink desaturation = DesaturationLink::NotDetermined;
    bool valid = true; ///< not stored
    QString label;     ///< by UpdateData

    /// The stored fields alone.
    bool operator==(const Event &other) const;
    bool operator<(const Event &other) const { return start < other.start; }

    /// 26 bytes.
    void Serialize(Archive &archive);
    /// Sets label and colour from type, class, subclass and link.
    void UpdateData();
    QRgb GetEventColor() const { return m_color; }

    QString getShortEventDescription(bool detailed) const;
    QString getEventDescription(bool detailed) const;
    QString DesatToString() const;
    QString PositionToString() const;
    QString ComputationTypeToString() const;
    QString GetDurationstr(const QString &pattern) const;

    bool IsManualOrAlgo() const { return origin == EventOrigin::Manual || IsAlgo(); }
    bool IsAlgo() const { return origin == EventOrigin::Algorithm; }
    bool IsDevOrPC() const { return origin == EventOrigin::Pc || origin == EventOrigin::Device; }
    bool IsDesaturation() const { return eventClass == EventClass::Desaturation; }
    bool IsOnBack() const { return position == BodyPosition::Back; }

    double GetEventEnd() const { return static_cast<double>(start) + duration; }
    bool IsOver(float time) const { return start <= time && time < start + duration; }
    bool OverLap(const Event &other) const;
    /// In single precision: 0.29 s at 100 samples a second is sample 29.
    void GetStartEndPoint(int rate, std::uint32_t &first, std::uint32_t &last) const;
    /// A negative start or duration sets both to 0.
    void CheckValidity();

    void setDispRect(const QRect &rect) { m_displayRect = rect; }
    QRect getDispRect() const { return m_displayRect; }
    void clearDispRect() { m_displayRect = {}; }

    using StatisticsByKind =
        std::map<EventType, std::map<EventClass, std::map<EventSubClass, CFloatStatPres>>>;
    /// Counts under the prepared keys; an empty map stays empty.
    void FilterAndCountbyPosition(std::map<POSITION_FILTER, std::pair<int, float>> &counts) const;
    void FilterAndCountbyPosition(std::array<CFloatStatPres, 9> &durations) const;
    /// Class Desaturation stands for apnoeas and hypopnoeas together here, subclass All for all of them.
    void FilterAndCountbyWDesat(StatisticsByKind &statistics, DesaturationLink link) const;

private:
    QRgb m_color = 0xFF000000;
    QRect m_displayRect;
};
