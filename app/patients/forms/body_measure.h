#pragma once

#include "common/foundation/patient/body_limits.h"
#include "common/foundation/patient/patient_info.h"
#include "common/foundation/texts/texts.h"

#include <array>
#include <optional>

/// A patient's height or weight, kept in whole cm or kg, typed and shown in the user's unit.
struct BodyMeasure {
    struct Unit {
        Txt name;
        QString (*text)(int);
        int (*read)(const QString &);
    };

    const char *name;
    Txt label;
    std::int32_t CSLDataPatientInfo::*value; ///< 0: not given
    BodyLimits limits;
    Unit unit;

    QString text(int number) const { return number == 0 ? QString() : unit.text(number); }
    /// Nothing for a text that is no number, and for a measure that nobody has.
    std::optional<int> read(const QString &typed) const;
};

/// In cm and kg, or else in inches and pounds.
std::array<BodyMeasure, 2> bodyMeasures(bool isMetric);
