#include "common/graphs/canvas/color.h"

#include <QColor>

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

struct Bytes {
    std::uint8_t red, green, blue;
};

struct Inks {
    double cyan, magenta, yellow, black;
};

constexpr std::array<Bytes, 20> basicColors{
    {{0, 0, 0},       {255, 255, 255}, {255, 0, 0},     {0, 255, 0},     {0, 0, 255},
     {255, 241, 42},  {0, 173, 237},   {202, 13, 137},  {245, 245, 245}, {235, 235, 235},
     {192, 192, 192}, {77, 77, 77},    {10, 10, 10},    {169, 194, 222}, {10, 81, 161},
     {221, 230, 232}, {191, 215, 219}, {228, 233, 235}, {197, 207, 219}, {255, 128, 0}}};

constexpr std::array<Inks, 8> basicInks{{{0, 0, 0, 1},
                                         {0, 0, 0, 0},
                                         {0, 0.909, 0.981, 0},
                                         {0.756, 0, 0.991, 0},
                                         {0.949, 0.77, 0, 0},
                                         {0, 0, 1, 0},
                                         {1, 0, 0, 0},
                                         {0, 1, 0, 0}}};

constexpr std::array<Bytes, 25> displayColors{
    {{0, 0, 0},       {128, 0, 0},   {0, 128, 0},     {128, 128, 0},   {0, 0, 128},
     {128, 0, 128},   {0, 128, 128}, {192, 192, 192}, {1, 1, 1},       {200, 13, 134},
     {128, 128, 128}, {255, 0, 0},   {0, 255, 0},     {255, 255, 0},   {0, 0, 255},
     {255, 0, 255},   {0, 255, 255}, {255, 251, 240}, {64, 128, 128},  {255, 255, 255},
     {255, 255, 215}, {255, 128, 0}, {200, 220, 200}, {180, 200, 180}, {0, 51, 0}}};

constexpr COLORREF colorRef(Bytes bytes)
{
    return static_cast<COLORREF>(bytes.red | bytes.green << 8 | bytes.blue << 16);
}

} // namespace

CColor::CColor(const QColor &color) : CColor(color.red(), color.green(), color.blue()) {}

void CColor::LoadColor(BASIC_COLOR color, COLORSPACE space)
{
    InitMembers();
    const auto index = static_cast<std::size_t>(color);
    if (index >= basicColors.size())
        return;
    if (color == BASIC_COLOR::Black || (space == COLORSPACE::CMYK && index < basicInks.size())) {
        const Inks &inks = basicInks[index];
        LoadColor(inks.cyan, inks.magenta, inks.yellow, inks.black);
    } else {
        const Bytes &bytes = basicColors[index];
        LoadColor(bytes.red, bytes.green, bytes.blue);
    }
}

void CColor::LoadColor(double grey)
{
    InitMembers();
    m_space = COLORSPACE::Grey;
    m_grey = grey;
}

void CColor::LoadColor(std::uint8_t red, std::uint8_t green, std::uint8_t blue)
{
    InitMembers();
    m_space = COLORSPACE::RGB;
    m_red = red;
    m_green = green;
    m_blue = blue;
}

void CColor::LoadColor(COLORREF value)
{
    LoadColor(static_cast<std::uint8_t>(value), static_cast<std::uint8_t>(value >> 8),
              static_cast<std::uint8_t>(value >> 16));
}

void CColor::LoadColor(double cyan, double magenta, double yellow, double black)
{
    InitMembers();
    m_space = COLORSPACE::CMYK;
    m_cyan = cyan;
    m_magenta = magenta;
    m_yellow = yellow;
    m_black = black;
}

std::uint32_t CColor::rgb() const
{
    CColor color = *this;
    if (m_space == COLORSPACE::CMYK)
        color.CMYKToRGB();
    else
        color.GrayScaleToRGB();
    return 0xFF000000u | static_cast<std::uint32_t>(color.m_red << 16 | color.m_green << 8 | color.m_blue);
}

COLORREF CColor::GetCOLORREF() const
{
    const std::uint32_t value = rgb();
    return (value >> 16 & 0xFF) | (value & 0xFF00) | (value & 0xFF) << 16;
}

QString CColor::GetPDFLibString() const
{
    const auto number = [](double value) { return ' ' + QString::number(value, 'f', 3); };
    switch (m_space) {
    case COLORSPACE::Grey:
        return "{gray" + number(m_shade * m_grey) + '}';
    case COLORSPACE::RGB:
        return "{rgb" + number(GetRedComponentPercent()) + number(GetGreenComponentPercent()) +
               number(GetBlueComponentPercent()) + '}';
    case COLORSPACE::CMYK:
        return "{cmyk" + number(m_shade * m_cyan) + number(m_shade * m_magenta) + number(m_shade * m_yellow) +
               number(m_shade * m_black) + '}';
    case COLORSPACE::Undefined:
        break;
    }
    return {};
}

COLORREF CColor::GetRGB(int index)
{
    const bool known = index >= 0 && index < static_cast<int>(displayColors.size());
    return colorRef(displayColors[known ? static_cast<std::size_t>(index) : 0]);
}

CColor &CColor::RGBToCMYK()
{
    const double red = GetRedComponentPercent(), green = GetGreenComponentPercent(),
                 blue = GetBlueComponentPercent();
    m_black = 1 - std::max({red, green, blue});
    const auto ink = [this](double part) { return m_black < 1 ? (1 - part - m_black) / (1 - m_black) : 0; };
    m_cyan = ink(red);
    m_magenta = ink(green);
    m_yellow = ink(blue);
    m_space = COLORSPACE::CMYK;
    return *this;
}

CColor &CColor::CMYKToRGB()
{
    const auto byte = [this](double ink) {
        return static_cast<std::uint8_t>(255 * (1 - std::min(1.0, m_shade * ink + m_shade * m_black)));
    };
    m_red = byte(m_cyan);
    m_green = byte(m_magenta);
    m_blue = byte(m_yellow);
    m_space = COLORSPACE::RGB;
    return *this;
}

CColor &CColor::GrayScaleToRGB()
{
    if (m_space == COLORSPACE::Grey) {
        m_red = m_green = m_blue = static_cast<std::uint8_t>(std::lround(255 * std::clamp(m_grey, 0.0, 1.0)));
        m_space = COLORSPACE::RGB;
    }
    return *this;
}

CColor &CColor::operator+=(const CColor &other)
{
    if (this == &other)
        return *this;
    if (m_space == COLORSPACE::RGB) {
        RGBToCMYK();
        CColor inks = other;
        if (inks.m_space != COLORSPACE::CMYK)
            inks.GrayScaleToRGB().RGBToCMYK();
        *this += inks;
        return CMYKToRGB();
    }
    if (m_space == COLORSPACE::CMYK) {
        const auto mix = [&](double ink, double otherInk) {
            return std::min(1.0, otherInk * other.m_shade + ink * m_shade);
        };
        m_cyan = mix(m_cyan, other.m_cyan);
        m_magenta = mix(m_magenta, other.m_magenta);
        m_yellow = mix(m_yellow, other.m_yellow);
        m_black = mix(m_black, other.m_black);
        m_shade = 1;
    }
    return *this;
}

CColor CColor::operator+(const CColor &other) const
{
    CColor sum = *this;
    sum += other;
    return sum;
}
