#pragma once

#include <QString>

#include <cstdint>

class QColor;

/// A colour as records store it: 0x00BBGGRR.
using COLORREF = std::uint32_t;

enum class COLORSPACE { Undefined = 0, Grey = 1, RGB = 2, CMYK = 3 };

enum class BASIC_COLOR {
    Black = 0,
    White = 1,
    Red = 2,
    Green = 3,
    Blue = 4,
    Yellow = 5,
    Cyan = 6,
    Magenta = 7,
    VeryLightGrey = 8,
    LightGrey = 9,
    Grey = 10,
    DarkGrey = 11,
    NearBlack = 12,
    LightSteelBlue = 13,
    DarkBlue = 14,
    PaleBlueGrey = 15,
    LightBlueGrey = 16,
    VeryPaleBlueGrey = 17,
    BlueGrey = 18,
    Orange = 19
};

/// A colour in grey, RGB or CMYK, with a shade that weighs it in mixes. Screen and paper take rgb().
class CColor
{
public:
    CColor() = default;
    CColor(BASIC_COLOR color, COLORSPACE space = COLORSPACE::RGB) { LoadColor(color, space); }
    explicit CColor(COLORREF value) { LoadColor(value); }
    explicit CColor(const QColor &color);
    CColor(std::uint8_t red, std::uint8_t green, std::uint8_t blue) { LoadColor(red, green, blue); }

    void InitMembers() { *this = CColor(); }
    /// Black is always kept as CMYK, the colours from VeryLightGrey on always as RGB.
    void LoadColor(BASIC_COLOR color, COLORSPACE space = COLORSPACE::RGB);
    void LoadColor(std::uint8_t grey) { LoadColor(grey / 255.0); }
    void LoadColor(double grey);
    void LoadColor(std::uint8_t red, std::uint8_t green, std::uint8_t blue);
    void LoadColor(COLORREF value);
    void LoadColor(double cyan, double magenta, double yellow, double black);
    void SetShade(double shade) { m_shade = shade; }
    double GetShade() const { return m_shade; }

    COLORSPACE GetColorSpace() const { return m_space; }
    double GetGrayComponent() const { return m_grey; }
    std::uint8_t GetRedComponent() const { return m_red; }
    std::uint8_t GetGreenComponent() const { return m_green; }
    std::uint8_t GetBlueComponent() const { return m_blue; }
    double GetRedComponentPercent() const { return m_red / 255.0; }
    double GetGreenComponentPercent() const { return m_green / 255.0; }
    double GetBlueComponentPercent() const { return m_blue / 255.0; }
    double GetCyanComponent() const { return m_cyan; }
    double GetMagentaComponent() const { return m_magenta; }
    double GetYellowComponent() const { return m_yellow; }
    double GetBlackComponent() const { return m_black; }

    /// 0xFFRRGGBB whatever the colour space: what QColor takes, and what every output draws.
    std::uint32_t rgb() const;
    COLORREF GetCOLORREF() const;
    QString GetPDFLibString() const;
    /// The 25 display colours of signals; an index outside gives the first, black.
    static COLORREF GetRGB(int index);

    CColor &RGBToCMYK();
    CColor &CMYKToRGB();
    CColor &GrayScaleToRGB();

    /// Mixes as inks do, each colour weighed by its shade; grey and undefined colours stay as they are.
    CColor &operator+=(const CColor &other);
    CColor operator+(const CColor &other) const;
    bool operator==(const CColor &other) const = default;

private:
    COLORSPACE m_space = COLORSPACE::Undefined;
    double m_grey = 0;
    std::uint8_t m_red = 0, m_green = 0, m_blue = 0;
    double m_cyan = 0, m_magenta = 0, m_yellow = 0, m_black = 0;
    double m_shade = 1;
};
