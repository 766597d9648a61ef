#pragma once

#include <QRect>
#include <QString>

class QAccessibleInterface;
class QWidget;

/// The items that a control paints itself: rows, letters or days. A screen reader finds them here.
class SpokenItems
{
public:
    virtual int itemCount() const = 0;
    virtual QString itemText(int item) const = 0;
    virtual QRect itemRect(int item) const = 0;
    /// Where the arrow keys stand; -1: nowhere.
    virtual int currentItem() const = 0;
    virtual bool isItemSelected(int item) const { return item == currentItem(); }

protected:
    ~SpokenItems() = default;
};

/// After the arrow keys have led to another item. Silent for a control without the focus.
void sayCurrentItem(QWidget *control);
/// After the item was selected, or no longer is.
void saySelection(QWidget *control, int item);

/// Nothing for a control that is none of these.
QAccessibleInterface *newSpokenItems(QWidget *control);
