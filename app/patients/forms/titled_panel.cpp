#include "app/patients/forms/titled_panel.h"

#include "common/controls/style/look.h"

#include <QPainter>
#include <QPainterPath>

TitledPanel::TitledPanel(const QString &title, QWidget *parent)
    : CBarTitledView(title, 10, TXT_FONT_STYLE::Bold, HAlign::Left, VAlign::Centre, parent)
{
}

void TitledPanel::DrawOutLine(QPainter &painter, const QRect &client)
{
    QPainterPath outline;
    outline.addRoundedRect(QRectF(client).adjusted(0.5, 0.5, -0.5, -0.5), look::panelRadius,
                           look::panelRadius);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillPath(outline, look::panel);
    painter.setClipPath(outline);
    CBarTitledView::DrawOutLine(painter, client);
    painter.setClipping(false);
    painter.setPen(look::border);
    painter.drawPath(outline);
    painter.restore();
}
