#pragma once

#include "common/graphs/canvas/color.h"

#include <vector>

enum class InRange { Inside, Below, Above };

/// Colours for the whole numbers of a range: the standard ones, or a gradient that stops one step short of
/// its high colour. A gradient has an even number of entries, and none when both ends are equal.
class ShadingPalette
{
public:
    /// The 24 standard colours.
    ShadingPalette();
    ShadingPalette(const CColor &low, const CColor &high, int a, int b);
    ShadingPalette(const CColor &low, const CColor &middle, const CColor &high, int a, int b);

    /// Outside the range the nearest entry. An empty palette gives black.
    InRange GetColorFromValue(double value, CColor &out) const;
    /// Starts again behind the last entry.
    CColor GetColor(int index) const;
    int size() const { return static_cast<int>(m_colors.size()); }
    int minimum() const { return m_min; }
    int maximum() const { return m_max; }

private:
    int evenSteps() const;
    void addGradient(const CColor &from, const CColor &to, int steps);

    std::vector<CColor> m_colors;
    int m_min = 0, m_max = 0;
};
