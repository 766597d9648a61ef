#include "common/graphs/canvas/text_box.h"

CTextBox::CTextBox(const QString &font, double size, const CColor &color, HAlign h, VAlign v)
    : m_fontSize(size), m_fontColor(color), m_hAlign(h), m_vAlign(v)
{
    SetFont(font);
}

void CTextBox::SetFont(const QString &name)
{
    if (!name.isEmpty())
        m_font = name;
}

void CTextBox::SetFont(const QString &name, double size)
{
    SetFont(name);
    m_fontSize = size;
}

void CTextBox::SetBkColor(const CColor &color)
{
    m_bkColor = color;
    m_hasBkColor = true;
}

void CTextBox::RemoveBkColor()
{
    m_bkColor = BASIC_COLOR::White;
    m_hasBkColor = false;
}

void CTextBox::SetHighLight(bool on)
{
    m_highlight = on;
    m_transparent = m_transparent || on;
}

void CTextBox::SetBackGndTransparent(bool on)
{
    m_transparent = on;
    m_highlight = m_highlight || on;
}
