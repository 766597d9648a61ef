#include "common/controls/dialogs/scrolled_content.h"

#include <QApplication>
#include <QEvent>
#include <QLayout>
#include <QPushButton>
#include <QScrollBar>

#include <algorithm>
#include <vector>

ScrolledContent::ScrolledContent(QLayout *content, QSize largest, QWidget *dialog)
    : QScrollArea(dialog), m_largest(largest)
{
    auto *inner = new QWidget;
    setWidgetResizable(true);
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus);
    setWidget(inner);
    // A new parent takes the focus away, and applies the style sheet anew, with its least widths.
    QWidget *const focused = dialog->focusWidget();
    std::vector<std::pair<QWidget *, int>> leastWidths;
    for (auto *button : dialog->findChildren<QPushButton *>())
        leastWidths.emplace_back(button, button->minimumWidth());
    inner->setLayout(content); // only now: within one window the order of Tab stays
    for (const auto &[button, width] : leastWidths)
        button->setMinimumWidth(width);
    if (focused)
        focused->setFocus();
    inner->setAutoFillBackground(false);
    viewport()->setAutoFillBackground(false);
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget *, QWidget *now) {
        if (now) // else it may be gone in part: its fields lose the focus when they go
            showFocused();
    });
    // The focus may reach a field before the content has been laid out, which follows the new range.
    for (const QScrollBar *bar : {horizontalScrollBar(), verticalScrollBar()})
        connect(bar, &QScrollBar::rangeChanged, this, &ScrolledContent::showFocused, Qt::QueuedConnection);
}

void ScrolledContent::showFocused()
{
    QWidget *focused = QApplication::focusWidget();
    if (!focused || !widget()->isAncestorOf(focused))
        return;
    // Whoever presses a control sees it. If the page moved, that would become a drag, or the next press meet
    // another control.
    if (QGuiApplication::mouseButtons() != Qt::NoButton)
        m_pressed = focused;
    if (focused == m_pressed)
        return;
    m_pressed = nullptr;
    const QRect beginning(focused->mapTo(widget(), QPoint()), focused->size().boundedTo(viewport()->size()));
    if (beginning.size() == focused->size() || focused->testAttribute(Qt::WA_InputMethodEnabled))
        return ensureWidgetVisible(focused);
    // Of what is larger than the room, Qt would show the middle, also when a click has just met another part.
    const QSize seen = focused->visibleRegion().boundingRect().size();
    if (2 * seen.width() < beginning.width() || 2 * seen.height() < beginning.height())
        ensureVisible(beginning.center().x(), beginning.center().y(), beginning.width() / 2,
                      beginning.height() / 2);
}

QSize ScrolledContent::sizeHint() const
{
    return withinScreen(widget()->sizeHint());
}

/// A scroll area gives wrapped texts all that they ask for, and never their least height.
QSize ScrolledContent::minimumSizeHint() const
{
    QSize least = widget()->minimumSizeHint();
    if (widget()->hasHeightForWidth())
        least.setHeight(widget()->heightForWidth(std::max(window()->width(), least.width())));
    return withinScreen(least);
}

/// With room for the bar that a cut side brings, and for the pixel that a window can lose: not every size can
/// be had where one of our pixels is one and a half of the screen's.
QSize ScrolledContent::withinScreen(QSize needed) const
{
    const QSize cut = needed.boundedTo(m_largest);
    if (cut.height() < needed.height())
        needed.rwidth() += verticalScrollBar()->sizeHint().width();
    if (cut.width() < needed.width())
        needed.rheight() += horizontalScrollBar()->sizeHint().height();
    return (needed + QSize(1, 1)).boundedTo(m_largest);
}

/// The dialog grows and shrinks with the content.
bool ScrolledContent::eventFilter(QObject *object, QEvent *event)
{
    if (object == widget() && event->type() == QEvent::LayoutRequest)
        updateGeometry();
    return QScrollArea::eventFilter(object, event);
}
