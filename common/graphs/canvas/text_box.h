#pragma once

#include "common/graphs/canvas/color.h"

#include <QString>

#include <vector>

enum class HAlign { Left, Centre, Right };
enum class VAlign { Top, Centre, Bottom };
enum class TXT_FONT_STYLE { Normal = 0, Bold = 1, Italic = 2, BoldItalic = 3 };
/// How far the text is turned, counter-clockwise: Degrees90 reads upwards, Degrees270 downwards.
enum class TXT_ORIENTATION { Horizontal = 0, Degrees270 = 1, Degrees180 = 2, Degrees90 = 3 };

/// How a text is drawn on a canvas: font, colour, place in its rectangle. Sizes and tab stops are in points.
class CTextBox
{
public:
    CTextBox() = default;
    CTextBox(const QString &font, double size, const CColor &color, HAlign h, VAlign v);

    /// An empty name keeps the present one.
    void SetFont(const QString &name);
    void SetFont(const QString &name, double size);
    void SetFontSize(double size) { m_fontSize = size; }
    void SetFontStyle(TXT_FONT_STYLE style) { m_style = style; }
    void SetFontColor(const CColor &color) { m_fontColor = color; }
    void SetOrientation(TXT_ORIENTATION orientation) { m_orientation = orientation; }
    void SetHAlign(HAlign align) { m_hAlign = align; }
    void SetVAlign(VAlign align) { m_vAlign = align; }
    /// Fills the whole rectangle behind the text, or with highlight the text's own extent.
    void SetBkColor(const CColor &color);
    void RemoveBkColor();
    /// Highlight and transparency switch each other on, never off.
    void SetHighLight(bool on);
    void SetBackGndTransparent(bool on);
    void AddTabStop(double position) { m_tabs.push_back(position); }
    void SetTabs(const std::vector<double> &positions) { m_tabs = positions; }
    void RemoveTabs() { m_tabs.clear(); }
    /// 1: the first line stands one line lower, less its descent.
    void SetFirstBaseLine(int mode) { m_firstBaseLine = mode; }
    void CopyProperties(const CTextBox &other) { *this = other; }
    void Reinit() { *this = CTextBox(); }

    const QString &GetFont() const { return m_font; }
    double GetFontSize() const { return m_fontSize; }
    TXT_FONT_STYLE GetFontStyle() const { return m_style; }
    bool isBold() const { return m_style == TXT_FONT_STYLE::Bold || m_style == TXT_FONT_STYLE::BoldItalic; }
    bool isItalic() const
    {
        return m_style == TXT_FONT_STYLE::Italic || m_style == TXT_FONT_STYLE::BoldItalic;
    }
    const CColor &GetFontColor() const { return m_fontColor; }
    TXT_ORIENTATION GetOrientation() const { return m_orientation; }
    HAlign GetHAlign() const { return m_hAlign; }
    VAlign GetVAlign() const { return m_vAlign; }
    bool hasBkColor() const { return m_hasBkColor; }
    const CColor &GetBkColor() const { return m_bkColor; }
    bool GetHighLight() const { return m_highlight; }
    bool GetBackGndTransparent() const { return m_transparent; }
    const std::vector<double> &GetTabs() const { return m_tabs; }
    int GetFirstBaseLine() const { return m_firstBaseLine; }

private:
    QString m_font = "Roboto";
    double m_fontSize = 8;
    TXT_FONT_STYLE m_style = TXT_FONT_STYLE::Normal;
    CColor m_fontColor = BASIC_COLOR::Black;
    TXT_ORIENTATION m_orientation = TXT_ORIENTATION::Horizontal;
    HAlign m_hAlign = HAlign::Left;
    VAlign m_vAlign = VAlign::Top;
    bool m_hasBkColor = false;
    CColor m_bkColor = BASIC_COLOR::White;
    bool m_highlight = false;
    bool m_transparent = true;
    std::vector<double> m_tabs;
    int m_firstBaseLine = 0;
};
