#include "gearbase/dialogs/fields/colour_sample.h"

#include "common/controls/style/look.h"
#include "common/graphs/canvas/color.h"

#include <QPainter>

CColorRect::CColorRect(const QColor &colour, QWidget *parent) : QWidget(parent), m_colour(colour)
{
    setFixedSize(look::icon, look::smallIcon);
}

CColorRect::CColorRect(int paletteIndex, QWidget *parent)
    : CColorRect(QColor::fromRgb(CColor(CColor::GetRGB(paletteIndex)).rgb()), parent)
{
}

void CColorRect::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), m_selected ? QColor(Qt::black) : m_colour.darker(130));
    painter.fillRect(rect().adjusted(1, 1, -1, -1), m_selected ? QColor(Qt::white) : m_colour);
    painter.fillRect(rect().adjusted(2, 2, -2, -2), m_colour);
}

void CColorRect::mousePressEvent(QMouseEvent *)
{
    m_selected = true;
    update();
}
