#pragma once

#include "plugin/settings/pages/settings_page.h"

/// What the Parameters pages of both families share: mode, pressures, ramp and Presso Start.
class PressurePage : public CKestoDLGBase
{
    Q_OBJECT
public:
    using CKestoDLGBase::CKestoDLGBase;

protected:
    using Mode = SettingsEdit::Mode;

    /// The family's mode beside CPAP, with the two pressures that it has in place of one.
    struct SecondMode {
        Mode mode;
        Entry radio;
        ValueBar *lower, *upper;
    };

    QWidget *pressuresAndRamp(const SecondMode &second);
    QWidget *pressoStart();
    /// The name of a part of a box.
    static QWidget *heading(Txt title);
    /// Nothing moves when the control comes and goes.
    static void keepRoomFor(QWidget *control);

private:
    void addRamp(QBoxLayout &rows);
    std::vector<Entry> rampLimits() const;
    std::vector<Entry> rampTimes() const;
};
