#pragma once

#include "common/foundation/therapy/device_type.h"
#include "gearbase/main_pane.h"

class QString;
class QWidget;

/// Lets the user choose the device dump of a memory card and what to read with it, and checks the dump. One
/// that cannot be read is replaced by its backup, of which the user is told.
class CardChoice
{
public:
    enum class Outcome { Cancelled, Unreadable, Ready };

    /// The dumps are listed with the patients whose devices wrote them.
    Outcome ask(const QString &patientRoot, QWidget *window);

    DeviceType device() const { return m_device; }
    CardReading reading() const { return m_reading; }
    /// To be told once the reading has begun.
    bool isBackup() const { return m_isBackup; }

private:
    DeviceType m_device = DeviceType::None;
    CardReading m_reading = CardReading::ComplianceOnly;
    bool m_isBackup = false;
};
