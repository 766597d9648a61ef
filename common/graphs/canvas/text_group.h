#pragma once

#include <QColor>
#include <QFont>
#include <QPoint>
#include <QRect>
#include <QString>

#include <vector>

class QPainter;

/// A text at a place of its own, in pixels. The alignment says which side of the text stands there.
class TextItem
{
public:
    TextItem() = default;
    TextItem(const QString &text, const QFont &font, Qt::Alignment alignment, const QPoint &position)
        : m_text(text), m_font(font), m_alignment(alignment), m_position(position)
    {
    }

    void SetTextItemText(const QString &text) { m_text = text; }
    const QString &text() const { return m_text; }
    void setColor(const QColor &color) { m_color = color; }
    void Clear() { *this = TextItem(); }
    QSize GetTextExtent(QPainter &painter) const;
    /// The text's rectangle when the origin of its position lies there.
    QRect area(QPainter &painter, const QPoint &origin) const;
    void Display(QPainter &painter, const QPoint &origin) const;

private:
    QString m_text;
    QFont m_font;
    Qt::Alignment m_alignment = Qt::AlignLeft;
    QPoint m_position;
    QColor m_color = Qt::black;
};

enum class BorderStyle { Plain = 0, Soft = 1 };

/// A panel with a title and texts, painted by the window that owns it.
class TextItemGroup
{
public:
    void Clear();
    void SetTextItemGroupTitle(const TextItem &title) { m_title = title; }
    void AddTextItem(const TextItem &item) { m_items.push_back(item); }
    /// Null behind the last one.
    TextItem *GetTextItem(int index);
    /// Room for the title and all items, with the frame.
    QSize GetTextExtent(QPainter &painter) const;
    /// Returns the area drawn.
    QRect Display(QPainter &painter, const QRect &area, bool frame,
                  BorderStyle style = BorderStyle::Plain) const;

private:
    TextItem m_title;
    std::vector<TextItem> m_items;
};
