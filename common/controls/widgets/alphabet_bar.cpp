#include "common/controls/widgets/alphabet_bar.h"

#include "common/controls/style/look.h"
#include "common/controls/style/steady_hand.h"
#include "common/foundation/texts/texts.h"

#include <QMouseEvent>
#include <QPainter>

namespace
{
constexpr int letters = 26;
constexpr int lowestLetter = 15, readableLetter = 12; // pixels: in comfort, and where room is scarce
} // namespace

CSmartList2SortCtrl::CSmartList2SortCtrl(QWidget *parent) : QWidget(parent)
{
    SteadyHand::takeDoubleClickAsOne(*this);
    setAccessibleName(text(Txt::FirstLetter));
    setFocusPolicy(Qt::StrongFocus);
    setMouseTracking(true);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    setMinimumHeight(letters * readableLetter);
}

QSize CSmartList2SortCtrl::sizeHint() const
{
    return {40, letters * std::max(fontMetrics().height() + 3, lowestLetter)};
}

void CSmartList2SortCtrl::SetInitialState(int letter)
{
    m_chosen = letter;
    update();
}

QRect CSmartList2SortCtrl::letterRect(int letter) const
{
    const int top = (letter - 1) * height() / letters;
    return {5, top, width() - 10, letter * height() / letters - top - 1};
}

int CSmartList2SortCtrl::itemCount() const
{
    return letters;
}

int CSmartList2SortCtrl::letterAt(const QPoint &point) const
{
    for (int letter = 1; letter <= letters; ++letter)
        if (letterRect(letter).contains(point))
            return letter;
    return 0;
}

void CSmartList2SortCtrl::choose(int letter)
{
    const int before = m_chosen;
    m_chosen = letter == before ? 0 : letter;
    update(letterRect(before));
    update(letterRect(letter));
    saySelection(this, letter - 1);
    emit letterChosen(m_chosen);
}

void CSmartList2SortCtrl::setPointed(int letter)
{
    if (letter == m_pointed)
        return;
    update(letterRect(m_pointed));
    m_pointed = letter;
    update(letterRect(letter));
    sayCurrentItem(this);
}

void CSmartList2SortCtrl::mousePressEvent(QMouseEvent *event)
{
    const int letter = letterAt(event->position().toPoint());
    if (event->button() == Qt::LeftButton && letter)
        choose(letter);
}

void CSmartList2SortCtrl::mouseMoveEvent(QMouseEvent *event)
{
    setPointed(letterAt(event->position().toPoint()));
    setCursor(m_pointed ? Qt::PointingHandCursor : Qt::ArrowCursor);
}

void CSmartList2SortCtrl::leaveEvent(QEvent *)
{
    setPointed(0);
}

void CSmartList2SortCtrl::focusInEvent(QFocusEvent *event)
{
    if (event->reason() != Qt::MouseFocusReason)
        setPointed(std::max(m_chosen, 1));
}

void CSmartList2SortCtrl::focusOutEvent(QFocusEvent *)
{
    setPointed(0);
}

void CSmartList2SortCtrl::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key();
    if (key == Qt::Key_Up || key == Qt::Key_Down)
        setPointed(std::clamp((m_pointed ? m_pointed : m_chosen) + (key == Qt::Key_Up ? -1 : 1), 1, letters));
    else if ((key == Qt::Key_Space || key == Qt::Key_Return || key == Qt::Key_Enter) && m_pointed)
        choose(m_pointed);
    else if (key >= Qt::Key_A && key <= Qt::Key_Z && event->modifiers() == Qt::NoModifier)
        choose(key - Qt::Key_A + 1);
    else
        QWidget::keyPressEvent(event);
}

void CSmartList2SortCtrl::paintEvent(QPaintEvent *event)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    QFont fitting = font();
    fitting.setPixelSize(std::min(QFontInfo(fitting).pixelSize(), height() / letters - 2));
    painter.setFont(fitting);
    for (int letter = 1; letter <= letters; ++letter) {
        const QRect area = letterRect(letter);
        if (!area.intersects(event->rect()))
            continue;
        const bool isChosen = letter == m_chosen, isPointed = letter == m_pointed;
        painter.setBrush(isChosen    ? (isPointed ? look::accentHover : look::accent)
                         : isPointed ? look::hover
                                     : look::panel);
        painter.setPen(isChosen || isPointed ? look::accent : look::softBorder);
        painter.drawRoundedRect(QRectF(area).adjusted(0.5, 0.5, -0.5, -0.5), 3, 3);
        painter.setPen(isChosen ? look::textOnAccent : look::mutedText);
        painter.drawText(area, Qt::AlignCenter, QChar('A' + letter - 1));
    }
}
