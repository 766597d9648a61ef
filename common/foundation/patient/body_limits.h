#pragma once

/// What a person can measure. Records of earlier versions hold other numbers, too: ten times as much, or as
/// little.
struct BodyLimits {
    int lowest, highest;

    bool allow(int measure) const { return measure >= lowest && measure <= highest; }
};

inline constexpr BodyLimits heightLimits{20, 280}; ///< cm
inline constexpr BodyLimits weightLimits{1, 650};  ///< kg
