#include "common/graphs/titled/titled_form.h"

#include "common/controls/style/look.h"

#include <QPainter>
#include <QPainterPath>
#include <QScrollArea>

CBarTitledViewFormView::CBarTitledViewFormView(const QString &title, QWidget *parent)
    : CBarTitledView(title, 12, TXT_FONT_STYLE::Bold, HAlign::Left, VAlign::Centre, parent),
      m_area(new QScrollArea(this))
{
    m_area->setFrameShape(QFrame::NoFrame);
    m_area->setWidgetResizable(true);
}

void CBarTitledViewFormView::setForm(QWidget *form)
{
    m_area->setWidget(form);
}

void CBarTitledViewFormView::DrawOutLine(QPainter &painter, const QRect &client)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    QPainterPath outline;
    outline.addRoundedRect(QRectF(client).adjusted(0.5, 0.5, -0.5, -0.5), look::radius, look::radius);
    painter.setClipPath(outline);
    CBarTitledView::DrawOutLine(painter, client);
    painter.setClipping(false);
    painter.strokePath(outline, QPen(look::border));
    painter.restore();
}

void CBarTitledViewFormView::resizeEvent(QResizeEvent *event)
{
    CBarTitledView::resizeEvent(event);
    m_area->setGeometry(GetWorkingRect());
}
