#include "common/controls/widgets/labels.h"

#include "common/controls/style/icons.h"
#include "common/controls/style/look.h"

#include <QPainter>

#include <algorithm>

CTitleCtrl::CTitleCtrl(const QString &picture, const QString &title, QWidget *parent)
    : QWidget(parent), m_picture(icon(picture))
{
    setFont(look::font(look::titleText, true));
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    SetTitle(title);
}

void CTitleCtrl::SetTitle(const QString &title)
{
    m_title = title;
    setAccessibleName(title);
    m_widestTitle = m_widestTitle.expandedTo(fontMetrics().size(Qt::TextSingleLine, title));
    resize(sizeHint());
    updateGeometry();
    update();
}

QSize CTitleCtrl::sizeHint() const
{
    const int picture = m_picture.isNull() ? 0 : look::largeIcon;
    return {picture + m_widestTitle.width() + (picture ? 44 : 32),
            std::max(picture, m_widestTitle.height()) + 16};
}

void CTitleCtrl::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    look::paintPanel(painter, rect());
    int left = 16;
    if (!m_picture.isNull()) {
        m_picture.paint(&painter,
                        QRect(14, (height() - look::largeIcon) / 2, look::largeIcon, look::largeIcon));
        left = 14 + look::largeIcon + 12;
    }
    painter.setPen(look::text);
    painter.drawText(rect().adjusted(left, 0, 0, 0), Qt::AlignVCenter | Qt::AlignLeft, m_title);
}

CSmartText::CSmartText(const QString &text, QWidget *parent) : QWidget(parent)
{
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    ChangeFont(2);
    ChangeText(text);
}

void CSmartText::ChangeText(const QString &text)
{
    m_text = text;
    setAccessibleName(text);
    resize(sizeHint());
    updateGeometry();
    update();
}

void CSmartText::ChangeFont(int kind)
{
    if (kind == 1)
        setFont(look::font(look::smallText));
    else if (kind == 2)
        setFont(look::font());
    else if (kind == 3)
        setFont(look::font(look::headingText, true));
    ChangeText(m_text);
}

QSize CSmartText::sizeHint() const
{
    return fontMetrics().size(0, m_text);
}

void CSmartText::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setPen(look::accent);
    painter.drawText(rect(), Qt::AlignLeft | Qt::AlignVCenter, m_text);
}

MyStaticCtrl::MyStaticCtrl(QWidget *parent)
    : QWidget(parent), m_textColor(look::text), m_background(look::panel)
{
    setFont(look::font(look::smallText));
}

void MyStaticCtrl::SetMessage(const QString &text)
{
    m_text = text;
    updateGeometry();
    update();
}

void MyStaticCtrl::SetMessage(const QString &text, const QPoint &point, const QPoint &offset)
{
    SetMessage(text);
    setGeometry(QRect(point + offset, sizeHint()));
    show();
}

void MyStaticCtrl::SetTextcolor(const QColor &color)
{
    m_textColor = color;
    update();
}

void MyStaticCtrl::SetBackgroungColor(const QColor &color)
{
    m_background = color;
    update();
}

void MyStaticCtrl::SetMargin(int pixels)
{
    m_margin = pixels;
    updateGeometry();
}

void MyStaticCtrl::SetPadding(int pixels)
{
    m_padding = pixels;
    updateGeometry();
    update();
}

QStringList MyStaticCtrl::lines() const
{
    const auto lineFeed = m_text.indexOf('\n');
    if (lineFeed < 0)
        return {m_text};
    return {m_text.left(lineFeed), m_text.mid(lineFeed + 1).replace('\n', ' ')};
}

QSize MyStaticCtrl::sizeHint() const
{
    QSize size;
    for (const QString &line : lines())
        size = QSize(std::max(size.width(), fontMetrics().horizontalAdvance(line)),
                     std::max(size.height(), 0) + fontMetrics().height());
    return size + QSize(2 * m_padding + m_margin, 2 * m_padding + m_margin);
}

void MyStaticCtrl::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(look::border);
    painter.setBrush(m_background);
    painter.drawRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5));
    painter.setPen(m_textColor);
    painter.drawText(rect().adjusted(m_padding, m_padding, 0, 0), Qt::AlignLeft | Qt::AlignTop,
                     lines().join('\n'));
}
