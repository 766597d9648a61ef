#include "plugin/live/pages/live_page.h"

#include <QLinearGradient>
#include <QPainter>

Page_BaseView::Page_BaseView(const CKestoAutoData &data, QWidget *parent) : QWidget(parent), m_data(data) {}

void Page_BaseView::paintEvent(QPaintEvent *)
{
    QLinearGradient gradient(0, 0, 0, height());
    gradient.setColorAt(0, QColor(228, 233, 235));
    gradient.setColorAt(1, QColor(197, 207, 219));
    QPainter(this).fillRect(rect(), gradient);
}
