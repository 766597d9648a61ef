#include "common/controls/widgets/progress_icon.h"

#include "common/controls/style/icons.h"

#include <QPainter>

CStaticProgressIcon::CStaticProgressIcon(QWidget *parent) : QWidget(parent)
{
    setFixedSize(32, 32);
    connect(&m_timer, &QTimer::timeout, this, &CStaticProgressIcon::step);
}

void CStaticProgressIcon::StartAnimation(int milliseconds)
{
    start(icon("busy"), milliseconds, true);
}

void CStaticProgressIcon::StartFlash(const QIcon &icon, int milliseconds)
{
    start(icon, milliseconds, false);
}

void CStaticProgressIcon::start(const QIcon &icon, int milliseconds, bool turns)
{
    m_turns = turns;
    m_dark = false;
    m_frame = 0;
    SetIcon(icon);
    show();
    m_timer.start(milliseconds);
}

void CStaticProgressIcon::Stop()
{
    m_timer.stop();
    SetIcon({});
}

void CStaticProgressIcon::SetIcon(const QIcon &icon)
{
    m_icon = icon;
    update();
}

void CStaticProgressIcon::step()
{
    if (m_turns)
        m_frame = (m_frame + 1) % frames;
    else
        m_dark = !m_dark;
    update();
}

void CStaticProgressIcon::paintEvent(QPaintEvent *)
{
    if (m_dark)
        return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.translate(rect().center() + QPointF(0.5, 0.5));
    painter.rotate(m_frame * 360.0 / frames);
    painter.translate(-rect().center() - QPointF(0.5, 0.5));
    m_icon.paint(&painter, rect());
}
