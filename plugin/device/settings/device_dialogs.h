#pragma once

#include <QString>

#include <cstdint>
#include <memory>
#include <optional>

class CDeviceSDcard;
class CKestoAutoSettings;

/// What records and memory cards ask of a person. As long as the application has installed no dialogs, every
/// question counts as cancelled. For the user-interface thread only.
class DeviceDialogs
{
public:
    enum class Answer { Yes, No, Cancel };

    virtual ~DeviceDialogs() = default;

    /// Yes or no, in two lines.
    virtual bool confirm(const QString &, const QString &) { return false; }
    virtual Answer ask(const QString & /*title*/, const QString & /*question*/) { return Answer::Cancel; }

    // Edited values; nothing when the person cancels.
    virtual std::optional<QString> chooseFolder(const QString & /*title*/, const QString & /*start*/)
    {
        return {};
    }
    virtual std::optional<QString> editReference(const QString &) { return {}; }
    /// Quarters of an hour.
    virtual std::optional<std::int8_t> editTimeShift(std::int8_t) { return {}; }
    /// The groups that the person ticks become those of the card. False leaves both as they were.
    virtual bool editSettings(CKestoAutoSettings &, CDeviceSDcard &) { return false; }

    static DeviceDialogs &current();
    static void install(std::unique_ptr<DeviceDialogs> dialogs);
};
