#include "app/patients/forms/photo_button.h"

#include "common/controls/style/look.h"
#include "common/controls/style/picture_file.h"
#include "common/foundation/texts/texts.h"

#include <QPainter>

PhotoButton::PhotoButton(QWidget *parent) : PaintedButton(parent)
{
    setCursor(Qt::PointingHandCursor);
    setAttribute(Qt::WA_Hover);
    setAccessibleName(::text(Txt::ClickToAdd));
    setFixedSize(112, 112);
}

bool PhotoButton::load(const QString &file)
{
    CAdvBitmap picture;
    if (!picture.LoadPictureFile(file))
        return false;
    m_photo = picture.image();
    update();
    return true;
}

void PhotoButton::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.setPen(hasFocus() || underMouse() ? look::accent : look::border);
    painter.setBrush(underMouse() ? look::hover : look::panel);
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), look::radius, look::radius);
    const QRect inside = rect().adjusted(4, 4, -4, -4);
    if (m_photo.isNull()) {
        painter.setPen(look::mutedText);
        painter.drawText(inside, Qt::AlignCenter | Qt::TextWordWrap, ::text(Txt::ClickToAdd));
        return;
    }
    QRectF area(QPointF(), QSizeF(m_photo.size()).scaled(inside.size(), Qt::KeepAspectRatio));
    area.moveCenter(QRectF(inside).center());
    painter.drawImage(area, m_photo);
}
