#include "common/graphs/titled/titled_view.h"

#include "common/controls/style/look.h"
#include "common/graphs/canvas/painter_canvas.h"

#include <QPainter>

CBarTitledView::CBarTitledView(const QString &title, double fontSize, TXT_FONT_STYLE style, HAlign h,
                               VAlign v, QWidget *parent)
    : QWidget(parent), m_title(title), m_titleBox("Roboto", fontSize, CColor(look::bandText), h, v)
{
    m_titleBox.SetFontStyle(style);
    setAccessibleName(title);
}

void CBarTitledView::SetTitle(const QString &title)
{
    m_title = title;
    setAccessibleName(title);
    update();
}

QRect CBarTitledView::GetWorkingRect() const
{
    return rect().adjusted(m_snMargin, GetBarHeight(), -m_snMargin, -m_snMargin);
}

void CBarTitledView::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    DrawOutLine(painter, rect());
    DrawTitledBar(painter, rect());
    DrawContent(painter, GetWorkingRect());
}

void CBarTitledView::DrawOutLine(QPainter &painter, const QRect &client)
{
    if (!m_title.isEmpty())
        look::paintBand(painter, QRect(client.topLeft(), QSize(client.width(), m_snBarHeight)));
}

void CBarTitledView::DrawTitledBar(QPainter &painter, const QRect &client)
{
    PainterCanvas canvas(painter, client.topLeft());
    const double points = 72.0 / painter.device()->logicalDpiX();
    canvas.text(m_title, CDoubleRect(16 * points, 0, (client.width() - 16) * points, m_snBarHeight * points),
                m_titleBox);
}
