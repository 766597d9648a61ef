#include "common/graphs/charts/shading_palette.h"

#include <algorithm>
#include <cmath>

namespace
{

CColor inks(double cyan, double magenta, double yellow, double black)
{
    CColor color;
    color.LoadColor(cyan, magenta, yellow, black);
    return color;
}

CColor shaded(CColor color, double shade)
{
    color.SetShade(shade);
    return color;
}

} // namespace

ShadingPalette::ShadingPalette()
{
    CColor grey;
    grey.LoadColor(0.5);
    m_colors = {BASIC_COLOR::Cyan,    BASIC_COLOR::Magenta, BASIC_COLOR::Yellow,   BASIC_COLOR::Green,
                BASIC_COLOR::Red,     BASIC_COLOR::Blue,    inks(0.5, 0.75, 1, 0), inks(0, 0.5, 1, 0),
                inks(0, 0.7, 0, 0.3), inks(0.7, 0, 0, 0.3), inks(0, 0, 0.7, 0.3),  grey};
    for (const std::size_t strong : {0, 1, 2, 3, 4, 5, 6, 11, 7, 9, 8, 10})
        m_colors.push_back(shaded(m_colors[strong], 0.3));
    m_max = size();
}

ShadingPalette::ShadingPalette(const CColor &low, const CColor &high, int a, int b)
    : m_min(std::min(a, b)), m_max(std::max(a, b))
{
    addGradient(low, high, evenSteps());
}

ShadingPalette::ShadingPalette(const CColor &low, const CColor &middle, const CColor &high, int a, int b)
    : m_min(std::min(a, b)), m_max(std::max(a, b))
{
    addGradient(low, middle, evenSteps() / 2);
    addGradient(middle, high, evenSteps() / 2);
}

int ShadingPalette::evenSteps() const
{
    const int steps = m_max - m_min;
    return steps + steps % 2;
}

void ShadingPalette::addGradient(const CColor &from, const CColor &to, int steps)
{
    for (int i = 0; i < steps; ++i) {
        const double part = static_cast<double>(i) / steps;
        m_colors.push_back(shaded(from, 1 - part) + shaded(to, part));
    }
}

InRange ShadingPalette::GetColorFromValue(double value, CColor &out) const
{
    if (!(value >= m_min)) {
        out = GetColor(0);
        return InRange::Below;
    }
    const bool above = value > m_max;
    out = GetColor(above ? size() - 1 : std::min(static_cast<int>(std::lround(value - m_min)), size() - 1));
    return above ? InRange::Above : InRange::Inside;
}

CColor ShadingPalette::GetColor(int index) const
{
    if (m_colors.empty())
        return BASIC_COLOR::Black;
    return m_colors[static_cast<std::size_t>(std::max(index, 0) % size())];
}
