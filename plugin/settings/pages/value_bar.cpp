#include "plugin/settings/pages/value_bar.h"

#include "common/controls/screen_reader/spoken_value.h"
#include "common/controls/style/look.h"
#include "common/foundation/texts/texts.h"

#include <QAbstractSlider>
#include <QHBoxLayout>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QStyle>

#include <utility>

namespace
{

constexpr const char *captionMark = "isRowCaption";

/// The bar itself, in the look of the system's sliders. Everything a user does ends in a slider action.
class Track : public QAbstractSlider, public SpokenValue
{
public:
    Track()
    {
        setOrientation(Qt::Horizontal);
        setFocusPolicy(Qt::StrongFocus);
        setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    }

    QString shownValue() const override { return spokenValue; }

    QString spokenValue;

    QSize sizeHint() const override { return {200, arrow}; }
    QSize minimumSizeHint() const override { return {140, arrow}; }

protected:
    void mousePressEvent(QMouseEvent *event) override
    {
        if (event->button() != Qt::LeftButton)
            return;
        const int x = event->pos().x();
        if (std::abs(x - thumbX()) <= thumbRadius + 1) {
            m_takenAt = x;
            m_takenValue = value();
            setSliderDown(true);
            return;
        }
        const bool raises = (x > thumbX()) != invertedAppearance();
        const SliderAction action = raises ? SliderSingleStepAdd : SliderSingleStepSub;
        if (x < arrow || x >= width() - arrow)
            setRepeatAction(action, 500, 120);
        triggerAction(action);
    }

    void mouseMoveEvent(QMouseEvent *event) override
    {
        if (isSliderDown())
            setSliderPosition(draggedTo(event->pos().x()));
    }

    void mouseReleaseEvent(QMouseEvent *) override { letGo(); }

    /// A box that opens keeps the release to itself: the arrow would go on behind it.
    void focusOutEvent(QFocusEvent *event) override
    {
        letGo();
        QAbstractSlider::focusOutEvent(event);
    }

    void keyPressEvent(QKeyEvent *event) override
    {
        const bool isHome = event->key() == Qt::Key_Home;
        if (isHome || event->key() == Qt::Key_End)
            triggerAction(isHome != invertedAppearance() ? SliderToMinimum : SliderToMaximum);
        else
            QAbstractSlider::keyPressEvent(event);
    }

    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        const QColor color = isEnabled() ? look::accent : look::border;
        const double middle = height() / 2.0;
        painter.setPen(QPen(isEnabled() ? look::border : look::softBorder, 4, Qt::SolidLine, Qt::RoundCap));
        painter.drawLine(QPointF(start, middle), QPointF(start + span(), middle));
        painter.setPen(QPen(color, 4, Qt::SolidLine, Qt::RoundCap));
        painter.drawLine(QPointF(start, middle), QPointF(thumbX(), middle));

        painter.setPen(QPen(color, 1.6, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        for (const auto &[tip, back] : {std::pair(7, 4), std::pair(width() - 7, -4)})
            painter.drawPolyline(QPolygonF(
                {QPointF(tip + back, middle - 4), QPointF(tip, middle), QPointF(tip + back, middle + 4)}));

        const QPointF thumb(thumbX(), middle);
        if (hasFocus()) {
            painter.setPen(Qt::NoPen);
            painter.setBrush(look::selection);
            painter.drawEllipse(thumb, arrow / 2, arrow / 2);
        }
        painter.setPen(QPen(color, hasFocus() ? 3 : 2));
        painter.setBrush(look::panel);
        painter.drawEllipse(thumb, thumbRadius - 1, thumbRadius - 1);
    }

private:
    static constexpr int arrow = 20, thumbRadius = 7, start = arrow + thumbRadius;

    void letGo()
    {
        setRepeatAction(SliderNoAction);
        setSliderDown(false);
    }
    int span() const { return width() - 2 * start; }
    int draggedTo(int x) const
    {
        const double pixels = invertedAppearance() ? m_takenAt - x : x - m_takenAt;
        const double moved = pixels * (maximum() - minimum()) / std::max(span(), 1);
        if (m_takenValue + moved >= maximum())
            return maximum();
        if (m_takenValue + moved <= minimum())
            return minimum();
        return m_takenValue + static_cast<int>(moved / singleStep()) * singleStep();
    }
    int thumbX() const
    {
        return start +
               QStyle::sliderPositionFromValue(minimum(), maximum(), value(), span(), invertedAppearance());
    }

    int m_takenAt = 0, m_takenValue = 0;
};

} // namespace

ValueBar::ValueBar(const QString &caption, QWidget *parent)
    : QWidget(parent), m_track(new Track), m_caption(rowCaption(caption)), m_text(new QLabel)
{
    m_track->setObjectName("track");
    m_track->setAccessibleName(caption);
    m_text->setObjectName("valueText");
    m_text->setTextFormat(Qt::PlainText);
    m_text->setFont(look::font(10, true));
    m_text->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    reserveText("00.0 " + text(Txt::PressureUnitCmH2O));

    auto *row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->setSpacing(look::gap);
    row->addWidget(m_caption);
    row->addWidget(m_track, 1);
    row->addWidget(m_text);
    setFocusProxy(m_track);
    connect(m_track, &QAbstractSlider::sliderPressed, this, [this] {
        m_takenAt = m_track->value();
        emit taken();
    });
    connect(m_track, &QAbstractSlider::actionTriggered, this, &ValueBar::report);
}

void ValueBar::showValue(int value, int lowest, int highest, int step, const QString &text)
{
    m_track->setEnabled(lowest <= highest);
    m_track->setRange(lowest, highest);
    m_track->setSingleStep(std::max(step, 1));
    setSpokenValue(text);
    m_track->setValue(value);
    m_text->setText(text);
}

void ValueBar::setSpokenValue(const QString &text)
{
    static_cast<Track *>(m_track)->spokenValue = text;
}

void ValueBar::setBackwards(bool on)
{
    m_track->setInvertedAppearance(on);
    m_track->setInvertedControls(on);
}

void ValueBar::dropCaption()
{
    m_caption->hide();
}

void ValueBar::reserveText(const QString &widest)
{
    m_text->setMinimumWidth(m_text->fontMetrics().horizontalAdvance(widest) + 2);
}

bool ValueBar::isBack(int draggedTo) const
{
    return m_track->isSliderDown() && draggedTo == m_takenAt;
}

void ValueBar::report(int action)
{
    const int wanted = m_track->sliderPosition();
    m_track->setSliderPosition(m_track->value()); // only showValue() moves the thumb
    switch (action) {
    case QAbstractSlider::SliderSingleStepAdd:
    case QAbstractSlider::SliderPageStepAdd:
        emit stepped(1);
        break;
    case QAbstractSlider::SliderSingleStepSub:
    case QAbstractSlider::SliderPageStepSub:
        emit stepped(-1);
        break;
    default:
        if (!m_track->isSliderDown()) // a key or a screen reader
            emit taken();
        emit dragged(wanted);
    }
}

QLabel *rowCaption(const QString &text)
{
    auto *label = new QLabel(text);
    countAsCaption(*label);
    label->setTextFormat(Qt::PlainText);
    return label;
}

void countAsCaption(QWidget &control)
{
    control.setProperty(captionMark, true);
}

void alignCaptions(QWidget &area)
{
    auto captions = area.findChildren<QWidget *>();
    captions.removeIf([](const QWidget *child) { return !child->property(captionMark).toBool(); });
    int widest = 0;
    for (const QWidget *caption : captions)
        widest = std::max(widest, caption->sizeHint().width());
    for (QWidget *caption : captions)
        caption->setFixedWidth(widest);
}

void WrapLabelText(QString &text)
{
    constexpr qsizetype longestLine = 50;
    if (text.size() <= longestLine)
        return;
    if (const qsizetype blank = text.lastIndexOf(' ', longestLine - 1); blank >= 0)
        text[blank] = '\n';
    else
        text.prepend('\n');
}
