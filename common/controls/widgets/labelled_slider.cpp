#include "common/controls/widgets/labelled_slider.h"

#include "common/controls/style/look.h"

#include <QMouseEvent>
#include <QPainter>

namespace
{

constexpr int sideMargin = 10; // room for half an end label and half a thumb
constexpr int thumb = 14;

} // namespace

MySlider::MySlider(Qt::Orientation orientation, QWidget *parent) : QSlider(orientation, parent)
{
    setFont(look::font(look::smallText));
    setAttribute(Qt::WA_Hover);
    setInvertedControls(orientation == Qt::Vertical); // its minimum is at the top
}

void MySlider::setEndLabels(const QString &minimum, const QString &maximum)
{
    m_minimumLabel = minimum;
    m_maximumLabel = maximum;
    update();
}

QString MySlider::minimumLabel() const
{
    return m_minimumLabel.isEmpty() ? QString::number(minimum()) : m_minimumLabel;
}

QString MySlider::maximumLabel() const
{
    return m_maximumLabel.isEmpty() ? QString::number(maximum()) : m_maximumLabel;
}

QString MySlider::shownValue() const
{
    return value() == minimum()   ? minimumLabel()
           : value() == maximum() ? maximumLabel()
                                  : QString::number(value());
}

QRect MySlider::groove() const
{
    if (orientation() == Qt::Vertical)
        return {thumb / 2, sideMargin, 4, height() - 2 * sideMargin};
    return {sideMargin, height() - thumb / 2 - 4, width() - 2 * sideMargin, 4};
}

QSize MySlider::sizeHint() const
{
    const int text = fontMetrics().height();
    return orientation() == Qt::Vertical ? QSize(thumb + 40, 120) : QSize(200, text + thumb + 8);
}

int MySlider::valueAt(const QPointF &point) const
{
    const QRect line = groove();
    const double part = orientation() == Qt::Vertical ? (point.y() - line.top()) / line.height()
                                                      : (point.x() - line.left()) / line.width();
    return static_cast<int>(minimum() + (maximum() - minimum()) * part + 0.5);
}

QPointF MySlider::pointOf(int value) const
{
    const QRect line = groove();
    const double part = maximum() > minimum() ? double(value - minimum()) / (maximum() - minimum()) : 0;
    if (orientation() == Qt::Vertical)
        return {line.left() + line.width() / 2.0, line.top() + line.height() * part};
    return {line.left() + line.width() * part, line.top() + line.height() / 2.0};
}

void MySlider::mousePressEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton)
        return;
    setFocus(Qt::MouseFocusReason);
    setSliderDown(true);
    setValue(valueAt(event->position()));
}

void MySlider::mouseMoveEvent(QMouseEvent *event)
{
    if (isSliderDown())
        setValue(valueAt(event->position()));
}

void MySlider::mouseReleaseEvent(QMouseEvent *event)
{
    if (!isSliderDown() || event->button() != Qt::LeftButton)
        return;
    setValue(valueAt(event->position()));
    setSliderDown(false);
}

void MySlider::keyPressEvent(QKeyEvent *event)
{
    const int before = value();
    QSlider::keyPressEvent(event);
    if (value() != before)
        emit sliderReleased();
}

void MySlider::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QRectF line = groove();
    const QPointF at = pointOf(value());
    painter.setPen(Qt::NoPen);
    painter.setBrush(look::border);
    painter.drawRoundedRect(line, 2, 2);
    if (isEnabled()) {
        painter.setBrush(look::accent);
        painter.drawRoundedRect(QRectF(line.topLeft(), orientation() == Qt::Vertical
                                                           ? QPointF(line.right(), at.y())
                                                           : QPointF(at.x(), line.bottom())),
                                2, 2);
    }
    painter.setPen(QPen(isEnabled() ? look::accent : look::border, hasFocus() ? 3 : 2));
    painter.setBrush(underMouse() && isEnabled() ? look::hover : look::panel);
    painter.drawEllipse(at, thumb / 2 - 1, thumb / 2 - 1);
    paintLabels(painter);
}

void MySlider::paintLabels(QPainter &painter) const
{
    painter.setPen(isEnabled() ? look::text : look::disabledText);
    const auto label = [&](int value, const QString &text) {
        const QPointF at = pointOf(value);
        if (orientation() == Qt::Vertical) {
            painter.drawText(QRectF(thumb + 10, at.y() - 10, width(), 20), Qt::AlignLeft | Qt::AlignVCenter,
                             text);
            return;
        }
        // Labels stay inside the slider, also when they are long.
        const double room = fontMetrics().horizontalAdvance(text);
        const double left = qBound(0.0, at.x() - room / 2, width() - room);
        painter.drawText(QPointF(left, fontMetrics().ascent()), text);
    };
    label(minimum(), minimumLabel());
    if (maximum() > minimum())
        label(maximum(), maximumLabel());
    if (tickPosition() == NoTicks || tickInterval() <= 0)
        return;
    for (int value = minimum() + tickInterval(); value < maximum(); value += tickInterval())
        label(value, QString::number(value));
}
