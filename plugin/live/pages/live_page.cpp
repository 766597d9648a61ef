#include "plugin/live/pages/live_page.h"

#include <QLinearGradient>
#include <QPainter>
#include <QVBoxLayout>

namespace
{

const QColor upperGround(228, 233, 235), lowerGround(197, 207, 219);

} // namespace

Page_BaseView::Page_BaseView(const CKestoAutoData &data, QWidget *parent) : QWidget(parent), m_data(data) {}

void Page_BaseView::paintEvent(QPaintEvent *)
{
    QLinearGradient gradient(0, 0, 0, height());
    gradient.setColorAt(0, upperGround);
    gradient.setColorAt(1, lowerGround);
    QPainter(this).fillRect(rect(), gradient);
}

bool Page_BaseView::focusNextPrevChild(bool next)
{
    const QWidget *from = focusWidget();
    if (!from || (from->isEnabledTo(this) && from->isVisibleTo(this)))
        return QWidget::focusNextPrevChild(next);
    setFocus();
    return true;
}

void Page_BaseView::setFoot(QLayout *buttons)
{
    m_foot = new QWidget;
    m_foot->setLayout(buttons);
    QPalette colors = m_foot->palette();
    colors.setColor(QPalette::Window, lowerGround);
    m_foot->setPalette(colors);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->addStretch();
    column->addWidget(m_foot);
}

int Page_BaseView::footTop() const
{
    return height() - m_foot->sizeHint().height();
}

void Page_BaseView::liftFoot(int pixels)
{
    if (!m_foot)
        return;
    layout()->setContentsMargins(0, 0, 0, pixels);
    m_foot->setAutoFillBackground(pixels > 0); // it lies over the drawing
}
