#include "common/controls/widgets/picture_buttons.h"

#include "common/controls/style/icons.h"
#include "common/controls/style/look.h"

#include <QKeyEvent>
#include <QPainter>
#include <QPointer>

#include <algorithm>

namespace
{

constexpr int pictureGap = 8;

QSize emptyFrame(BUTTON_WIDTH width)
{
    switch (width) {
    case BUTTON_WIDTH::W38:
        return {38, 38};
    case BUTTON_WIDTH::W204:
        return {204, 38};
    case BUTTON_WIDTH::W348:
        return {348, 38};
    case BUTTON_WIDTH::W540:
        return {540, 38};
    case BUTTON_WIDTH::W160:
        return {160, 38};
    case BUTTON_WIDTH::W256:
        return {256, 38};
    case BUTTON_WIDTH::Flat90:
        return {90, 20};
    }
    return {};
}

QSize framePicture(BUTTON_WIDTH width)
{
    const int side = width == BUTTON_WIDTH::Flat90 ? look::smallIcon : look::icon;
    return {side, side};
}

} // namespace

MyButton::MyButton(QWidget *parent) : PaintedButton(parent)
{
    setCursor(Qt::PointingHandCursor);
    setAttribute(Qt::WA_Hover);
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    setFont(look::font(look::smallText, true));
}

MyButton::MyButton(BUTTON_WIDTH width, const QString &caption, const QString &picture, QWidget *parent)
    : MyButton(parent)
{
    CreateFrame(width, caption, picture);
}

void MyButton::CreateFrame(BUTTON_WIDTH width, const QString &caption, const QString &picture)
{
    m_frame = width;
    setIcon(::icon(picture));
    setIconSize(framePicture(width));
    SetLabel(caption);
}

bool MyButton::LoadButImage(const QString &picture, const QSize &size)
{
    const QIcon found = ::icon(picture);
    if (found.isNull())
        return false;
    m_frame.reset();
    setIcon(found);
    setIconSize(size);
    resize(sizeHint());
    updateGeometry();
    return true;
}

void MyButton::SetLabel(const QString &label)
{
    m_label = label;
    setAccessibleName(label);
    resize(sizeHint());
    updateGeometry();
    update();
}

void MyButton::SelLabelColor(const QColor &color)
{
    m_labelColor = color;
    update();
}

void MyButton::setSelected(bool selected)
{
    m_selected = selected;
    update();
}

QSize MyButton::contentSize() const
{
    QSize size = icon().isNull() ? QSize(0, 0) : iconSize();
    if (!m_label.isEmpty()) {
        const QSize text = fontMetrics().size(Qt::TextSingleLine, m_label);
        size.rwidth() += text.width() + (icon().isNull() ? 0 : pictureGap);
        size.setHeight(std::max(size.height(), text.height()));
    }
    return size;
}

QSize MyButton::sizeHint() const
{
    const QSize content = contentSize();
    if (!m_frame)
        return content + QSize(8, 8);
    const QSize frame = emptyFrame(*m_frame);
    return m_label.isEmpty() ? frame : frame.expandedTo({content.width() + 24, 0});
}

bool MyButton::event(QEvent *event)
{
    if (event->type() == QEvent::MouseButtonPress)
        window()->setAttribute(Qt::WA_KeyboardFocusChange, false);
    if (event->type() != QEvent::MouseButtonRelease)
        return QAbstractButton::event(event);

    // A button is not told when the mouse leaves it for the dialog or menu that its click has opened.
    const QPointer<MyButton> alive(this);
    const bool isHandled = QAbstractButton::event(event);
    if (alive && !rect().contains(mapFromGlobal(QCursor::pos()))) {
        setAttribute(Qt::WA_UnderMouse, false);
        update();
    }
    return isHandled;
}

void MyButton::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    paintGround(painter);
    paintContent(painter);
}

void MyButton::paintGround(QPainter &painter) const
{
    const bool isHovered = isEnabled() && underMouse();
    const bool isFlat = m_frame == BUTTON_WIDTH::Flat90;
    QColor ground = m_frame ? (isFlat ? look::bandTop : look::panel) : QColor(Qt::transparent);
    QColor line = m_frame ? (isFlat ? look::bandBottom : look::border) : QColor(Qt::transparent);
    if (!isEnabled()) {
        ground = m_frame ? look::disabledPanel : ground;
        line = m_frame ? look::softBorder : line;
    } else if (looksPressed()) {
        ground = look::selection;
        line = look::accent;
    } else if (isHovered) {
        ground = look::hover;
        line = look::accent;
    }
    // Only for those who move it by key: to others its frame would look like a choice.
    const bool showsFocus = hasFocus() && window()->testAttribute(Qt::WA_KeyboardFocusChange);
    if (showsFocus)
        line = look::accent;
    painter.setPen(line);
    painter.setBrush(ground);
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), look::radius, look::radius);
    if (showsFocus && m_selected) // it has the line of the focus anyway, and gets a thicker one
        painter.drawRoundedRect(QRectF(rect()).adjusted(1.5, 1.5, -1.5, -1.5), look::radius - 1,
                                look::radius - 1);
}

void MyButton::paintContent(QPainter &painter) const
{
    // Buttons of one column have their pictures in line; the caption keeps to the middle of what is left.
    const bool inLine = m_frame && !m_label.isEmpty() && !icon().isNull();
    QRect picture(QPoint(), icon().isNull() ? QSize(0, 0) : iconSize());
    picture.moveCenter(rect().center());
    if (!m_label.isEmpty())
        picture.moveLeft(inLine ? 12 : (width() - contentSize().width()) / 2);
    icon().paint(&painter, picture, Qt::AlignCenter, isEnabled() ? QIcon::Normal : QIcon::Disabled);

    const QColor standard = isEnabled() ? look::text : look::disabledText;
    painter.setPen(isEnabled() && m_labelColor.isValid() ? m_labelColor : standard);
    const int left = icon().isNull() ? 0 : picture.right() + pictureGap;
    painter.drawText(rect().adjusted(left, 0,
                                     icon().isNull() ? 0
                                     : inLine        ? -12
                                                     : -3,
                                     0),
                     Qt::AlignCenter, m_label);
}

void MyButton::keyReleaseEvent(QKeyEvent *event)
{
    if (!m_frame && event->key() == Qt::Key_S && event->modifiers() & Qt::AltModifier)
        emit maintenanceKey();
    QAbstractButton::keyReleaseEvent(event);
}

CLanguageButton::CLanguageButton(Txt caption, const QString &flag, int primaryLanguage, int subLanguage,
                                 bool activated, QWidget *parent)
    : MyButton(BUTTON_WIDTH::W204, ::text(caption), flag, parent), m_primaryLanguage(primaryLanguage),
      m_subLanguage(subLanguage), m_activated(activated)
{
    hide();
}

CSmartGfxButtonCtrl::CSmartGfxButtonCtrl(const QString &caption, const QString &picture,
                                         const QString &secondPicture, QWidget *parent)
    : QWidget(parent), m_caption(caption), m_picture(icon(picture)), m_secondPicture(icon(secondPicture))
{
    setFont(look::font(look::smallText));
    setCursor(Qt::PointingHandCursor);
    setAttribute(Qt::WA_Hover);
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    setAccessibleName(caption);
    resize(sizeHint());
}

QSize CSmartGfxButtonCtrl::sizeHint() const
{
    const auto room = [](const QIcon &picture) { return picture.isNull() ? 0 : look::icon + pictureGap; };
    return {room(m_picture) + fontMetrics().horizontalAdvance(m_caption) + room(m_secondPicture) + 20,
            look::buttonHeight};
}

void CSmartGfxButtonCtrl::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    look::paintPanel(painter, rect(), hasFocus() || underMouse() ? look::accent : look::border,
                     underMouse() ? look::hover : look::panel);

    QRect inside = rect().adjusted(10, 0, -10, 0);
    const QSize size(look::icon, look::icon);
    if (!m_picture.isNull()) {
        m_picture.paint(&painter, QRect({inside.left(), (height() - look::icon) / 2}, size));
        inside.setLeft(inside.left() + look::icon + pictureGap);
    }
    if (!m_secondPicture.isNull()) {
        m_secondPicture.paint(&painter,
                              QRect({inside.right() + 1 - look::icon, (height() - look::icon) / 2}, size));
        inside.setRight(inside.right() - look::icon - pictureGap);
    }
    painter.setPen(isEnabled() ? look::text : look::disabledText);
    painter.drawText(inside, Qt::AlignCenter, m_caption);
}

void CSmartGfxButtonCtrl::mousePressEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton)
        emit clicked();
}

void CSmartGfxButtonCtrl::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Space || event->key() == Qt::Key_Return)
        emit clicked();
    else
        QWidget::keyPressEvent(event);
}
