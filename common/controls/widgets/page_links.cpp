#include "common/controls/widgets/page_links.h"

#include "common/controls/style/icons.h"
#include "common/controls/style/look.h"
#include "common/controls/widgets/painted_button.h"

#include <QBoxLayout>
#include <QPainter>

#include <memory>

namespace
{

/// An entry: bullet and label, underlined under the mouse.
class Link : public PaintedButton
{
public:
    Link(const QString &label, bool leadsOn)
    {
        setText(label);
        setAccessibleName(label);
        setIcon(::icon("navigation-bullet"));
        setCursor(Qt::PointingHandCursor);
        setAttribute(Qt::WA_Hover);
        setFocusPolicy(Qt::StrongFocus);
        setEnabled(leadsOn);
    }

    QSize sizeHint() const override
    {
        return {bullet + look::gap + fontMetrics().horizontalAdvance(text()) + 4, look::rowHeight};
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        icon().paint(&painter, QRect(0, (height() - bullet) / 2, bullet, bullet), Qt::AlignCenter,
                     isEnabled() ? QIcon::Normal : QIcon::Disabled);
        QFont labelFont = font();
        labelFont.setUnderline(underMouse() || hasFocus());
        painter.setFont(labelFont);
        painter.setPen(!isEnabled() ? look::disabledText : underMouse() ? look::accent : look::text);
        painter.drawText(rect().adjusted(bullet + look::gap, 0, 0, 0), Qt::AlignLeft | Qt::AlignVCenter,
                         text());
    }

private:
    static constexpr int bullet = 16;
};

} // namespace

CNavigationCtrl::CNavigationCtrl(Qt::Orientation direction, QWidget *parent)
    : QWidget(parent), m_entries(new QBoxLayout(QBoxLayout::TopToBottom, this))
{
    if (direction == Qt::Vertical) {
        m_entries->setContentsMargins(14, 10, 18, 10);
        m_entries->setSpacing(2);
    } else {
        m_entries->setDirection(QBoxLayout::LeftToRight);
        m_entries->setContentsMargins(14, 4, 18, 4);
        m_entries->setSpacing(2 * look::margin);
    }
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void CNavigationCtrl::AddNavigationLabels(int index, const QString &label, int page)
{
    if (index < 0)
        return;
    removeEntry(index);
    auto *link = new Link(label, page >= 0);
    link->setObjectName(QString("link%1").arg(index));
    connect(link, &Link::clicked, this, [this, page] { emit pageRequested(page); });
    m_entries->insertWidget(index, link);
    resize(sizeHint());
}

void CNavigationCtrl::Clean()
{
    while (m_entries->count() > 0)
        removeEntry(0);
}

void CNavigationCtrl::removeEntry(int index)
{
    const std::unique_ptr<QLayoutItem> entry(m_entries->takeAt(index));
    if (!entry)
        return;
    // The click that asked for this may still be running.
    entry->widget()->hide();
    entry->widget()->setObjectName({});
    entry->widget()->deleteLater();
}

void CNavigationCtrl::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    look::paintPanel(painter, rect());
}
