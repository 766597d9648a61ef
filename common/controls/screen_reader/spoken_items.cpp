#include "common/controls/screen_reader/spoken_items.h"

#include <QAccessibleWidget>
#include <QPointer>

#include <vector>

namespace
{

/// Nothing while the control is being destroyed, too.
const SpokenItems *itemsOf(const QObject *control)
{
    return dynamic_cast<const SpokenItems *>(control);
}

/// One item, valid as long as it says the same: a screen reader remembers its text.
class Item : public QAccessibleInterface
{
public:
    Item(QWidget *control, int number)
        : m_control(control), m_number(number), m_text(itemsOf(control)->itemText(number))
    {
    }

    bool isValid() const override
    {
        const SpokenItems *items = itemsOf(m_control);
        return items && m_number < items->itemCount() && items->itemText(m_number) == m_text;
    }
    QString text(QAccessible::Text kind) const override
    {
        return kind == QAccessible::Name ? m_text : QString();
    }
    QRect rect() const override
    {
        const QRect place = isValid() ? itemsOf(m_control)->itemRect(m_number) : QRect();
        return place.isNull() ? place : QRect(m_control->mapToGlobal(place.topLeft()), place.size());
    }
    QAccessible::Role role() const override { return QAccessible::ListItem; }
    QAccessible::State state() const override
    {
        QAccessible::State state;
        if (!isValid()) {
            state.invalid = true;
            return state;
        }
        state.focusable = state.selectable = true;
        state.selected = itemsOf(m_control)->isItemSelected(m_number);
        state.focused = m_control->hasFocus() && itemsOf(m_control)->currentItem() == m_number;
        return state;
    }

    QAccessibleInterface *parent() const override { return QAccessible::queryAccessibleInterface(m_control); }
    QObject *object() const override { return nullptr; }
    QAccessibleInterface *child(int) const override { return nullptr; }
    QAccessibleInterface *childAt(int, int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface *) const override { return -1; }
    void setText(QAccessible::Text, const QString &) override {}

private:
    QPointer<QWidget> m_control;
    int m_number;
    QString m_text;
};

/// The control as a list. Its items come first, then the widgets in it.
class ItemList : public QAccessibleWidget
{
public:
    explicit ItemList(QWidget *control) : QAccessibleWidget(control, QAccessible::List) {}

    int childCount() const override { return itemCount() + QAccessibleWidget::childCount(); }

    QAccessibleInterface *child(int index) const override
    {
        if (index < 0 || index >= itemCount())
            return QAccessibleWidget::child(index - itemCount());
        if (index >= int(m_known.size()))
            m_known.resize(std::size_t(index) + 1);
        QAccessible::Id &id = m_known[std::size_t(index)];
        QAccessibleInterface *item = knownItem(id);
        if (item && item->isValid())
            return item;
        forget(id);
        item = new Item(widget(), index);
        id = QAccessible::registerAccessibleInterface(item);
        return item;
    }

    int indexOfChild(const QAccessibleInterface *child) const override
    {
        for (std::size_t i = 0; i < m_known.size(); ++i)
            if (child && knownItem(m_known[i]) == child)
                return int(i);
        const int index = QAccessibleWidget::indexOfChild(child);
        return index < 0 ? index : itemCount() + index;
    }

protected:
    ~ItemList() override
    {
        for (const QAccessible::Id id : m_known)
            forget(id);
    }

private:
    int itemCount() const
    {
        const SpokenItems *items = itemsOf(object());
        return items ? items->itemCount() : 0;
    }
    static QAccessibleInterface *knownItem(QAccessible::Id id)
    {
        return id ? QAccessible::accessibleInterface(id) : nullptr;
    }
    static void forget(QAccessible::Id id)
    {
        if (id)
            QAccessible::deleteAccessibleInterface(id);
    }

    mutable std::vector<QAccessible::Id> m_known; ///< 0 for an item that nobody has asked for
};

void tell(QWidget *control, QAccessible::Event what, int item)
{
    QAccessibleEvent event(control, what);
    event.setChild(item);
    QAccessible::updateAccessibility(&event);
}

} // namespace

void sayCurrentItem(QWidget *control)
{
    if (!QAccessible::isActive() || !control->hasFocus())
        return;
    if (const int current = itemsOf(control)->currentItem(); current >= 0)
        tell(control, QAccessible::Focus, current);
}

void saySelection(QWidget *control, int item)
{
    if (QAccessible::isActive())
        tell(control, QAccessible::Selection, item);
}

QAccessibleInterface *newSpokenItems(QWidget *control)
{
    return itemsOf(control) ? new ItemList(control) : nullptr;
}
