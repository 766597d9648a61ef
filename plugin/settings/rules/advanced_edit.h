#pragma once

#include "plugin/device/settings/settings_record.h"

#include <span>

/// One parameter of the algorithm as the advanced dialog offers it.
struct AdvancedRow {
    enum class Scale {
        Plain,
        SquareRoot,   ///< the bar stands at ten times the root of the stored number
        Pressure,     ///< within the limits of the default record
        WholePressure ///< the same, stepped and shown in whole units
    };

    const char *name;
    Txt group;
    Txt lead, caption; ///< one behind the other; %s in the caption is the unit of pressure
    int (*get)(const CKestoAutoSettings &);
    void (*set)(CKestoAutoSettings &, int);
    int lowest, highest;
    Scale scale = Scale::Plain;
};

/// The prescriptionChanges() of `after`, and a line for each of these rows that differs, with its new value.
std::vector<QString> changedParameters(const CKestoAutoSettings &before, const CKestoAutoSettings &after,
                                       const CKestoAutoSettings &defaults);

/// The rules of the advanced settings: only a row that was moved and a detector that was switched are
/// written, all else comes back as it was given.
class AdvancedEdit
{
public:
    using Detector = CKestoAutoSettings::Detector;

    AdvancedEdit(const CKestoAutoSettings &edited, const CKestoAutoSettings &defaults);

    CKestoAutoSettings result() const;
    void restoreDefaults();

    /// Those of the record's family, group by group.
    std::span<const AdvancedRow> rows() const;
    QString caption(const AdvancedRow &) const;
    QString valueText(const AdvancedRow &) const;
    /// On the bar; it may lie outside the bar's range as long as the row has not been moved.
    int position(const AdvancedRow &) const;
    int lowest(const AdvancedRow &) const;
    int highest(const AdvancedRow &) const;
    int dragStep() const { return m_dragStep; }
    void drag(const AdvancedRow &, int position);
    void step(const AdvancedRow &, int direction);

    bool hasDetectors() const { return !m_record.IsBilevel(); }
    bool maySwitch(Detector) const;
    bool isOn(Detector) const;
    void setDetector(Detector, bool on);
    /// False once the last detector has been switched off: the device would give a fixed pressure.
    bool mayBeAccepted() const;

private:
    void move(const AdvancedRow &, int position);

    CKestoAutoSettings m_record, m_defaults;
    int m_modeWord;
    int m_dragStep;
};
