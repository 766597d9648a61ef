#include "common/graphs/canvas/text_group.h"

#include "common/controls/style/look.h"

#include <QFontMetrics>
#include <QPainter>

QSize TextItem::GetTextExtent(QPainter &painter) const
{
    return QFontMetrics(m_font, painter.device()).size(0, m_text);
}

QRect TextItem::area(QPainter &painter, const QPoint &origin) const
{
    QRect area(origin + m_position, GetTextExtent(painter));
    if (m_alignment & Qt::AlignRight)
        area.translate(-area.width(), 0);
    else if (m_alignment & Qt::AlignHCenter)
        area.translate(-area.width() / 2, 0);
    return area;
}

void TextItem::Display(QPainter &painter, const QPoint &origin) const
{
    painter.save();
    painter.setFont(m_font);
    painter.setPen(m_color);
    painter.drawText(area(painter, origin), Qt::TextDontClip, m_text);
    painter.restore();
}

void TextItemGroup::Clear()
{
    m_title.Clear();
    m_items.clear();
}

TextItem *TextItemGroup::GetTextItem(int index)
{
    const auto i = static_cast<std::size_t>(index);
    return i < m_items.size() ? &m_items[i] : nullptr;
}

QSize TextItemGroup::GetTextExtent(QPainter &painter) const
{
    QRect all = m_title.area(painter, {});
    for (const TextItem &item : m_items)
        all |= item.area(painter, {});
    return {all.right() + 1 + look::gap, all.bottom() + 1 + look::gap};
}

QRect TextItemGroup::Display(QPainter &painter, const QRect &area, bool frame, BorderStyle style) const
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    const QColor line = style == BorderStyle::Soft ? QColor(197, 207, 219) : look::border;
    painter.setPen(frame ? QPen(line) : QPen(Qt::NoPen));
    painter.setBrush(look::panel);
    const QRectF panel = QRectF(area).adjusted(0.5, 0.5, -0.5, -0.5);
    painter.drawRoundedRect(panel, look::radius, look::radius);
    if (frame && !m_title.text().isEmpty()) {
        const double y = m_title.area(painter, area.topLeft()).bottom() + 4.5;
        painter.drawLine(QPointF(panel.left(), y), QPointF(panel.right(), y));
    }
    painter.restore();

    m_title.Display(painter, area.topLeft());
    for (const TextItem &item : m_items)
        item.Display(painter, area.topLeft());
    return area;
}
