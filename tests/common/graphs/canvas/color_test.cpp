#include "common/graphs/canvas/color.h"

#include <gtest/gtest.h>

namespace
{

CColor grey(double level)
{
    CColor color;
    color.LoadColor(level);
    return color;
}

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

TEST(Color, IsDrawnTheSameWhateverItsSpace)
{
    const struct {
        CColor color;
        std::uint32_t rgb;
        const char *pdf;
    } cases[] = {
        {CColor(BASIC_COLOR::Black), 0xFF000000, "{cmyk 0.000 0.000 0.000 1.000}"},
        {CColor(BASIC_COLOR::VeryLightGrey, COLORSPACE::CMYK), 0xFFF5F5F5, "{rgb 0.961 0.961 0.961}"},
        {CColor(static_cast<BASIC_COLOR>(20)), 0xFF000000, ""},
        {CColor(COLORREF(0x00A1510A)), 0xFF0A51A1, "{rgb 0.039 0.318 0.631}"},
        {grey(0.5), 0xFF808080, "{gray 0.500}"},
        {inks(0.5, 0, 0, 0), 0xFF7FFFFF, "{cmyk 0.500 0.000 0.000 0.000}"},
        {inks(0.8, 0, 0, 0.5), 0xFF007F7F, "{cmyk 0.800 0.000 0.000 0.500}"},
    };
    for (const auto &[color, rgb, pdf] : cases) {
        EXPECT_EQ(color.rgb(), rgb) << pdf;
        EXPECT_EQ(color.GetPDFLibString(), pdf);
    }
    EXPECT_EQ(CColor(10, 81, 161).GetCOLORREF(), 0x00A1510Au);
    EXPECT_EQ(CColor::GetRGB(21), 0x000080FFu);
    EXPECT_EQ(CColor::GetRGB(25), CColor::GetRGB(-1));
}

TEST(Color, GoesToInksAndBack)
{
    for (const CColor &color :
         {CColor(0, 0, 0), CColor(255, 255, 255), CColor(255, 0, 0), CColor(0, 255, 255)}) {
        CColor converted = color;
        EXPECT_FALSE(converted.RGBToCMYK() == color);
        EXPECT_EQ(converted.CMYKToRGB().rgb(), color.rgb());
    }
}

TEST(Color, MixesLikeInks)
{
    const CColor red(255, 0, 0), black(0, 0, 0);
    EXPECT_EQ((shaded(red, 0.5) + shaded(red, 0.5)).rgb(), red.rgb());
    EXPECT_EQ((shaded(red, 0.5) + shaded(black, 0.5)).rgb(), 0xFF7F0000);
    EXPECT_EQ((shaded(red, 0.5) + shaded(BASIC_COLOR::Black, 0.5)).rgb(), 0xFF7F0000);
    EXPECT_EQ((grey(0.5) + red).rgb(), grey(0.5).rgb());
    CColor self = shaded(red, 0.5);
    self += self;
    EXPECT_EQ(self, shaded(red, 0.5));
}

} // namespace
