#include "common/controls/screen_reader/names.h"

#include <QAccessible>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QGroupBox>
#include <QLabel>
#include <QRadioButton>
#include <QRegularExpression>

#include <algorithm>

namespace
{

/// The name that a control has from here; it lasts until the next look at the control.
constexpr const char *givenName = "givenName";

/// Without marks of shortcuts and line feeds.
QString plain(QString caption)
{
    static const QRegularExpression mark("&(\\S)");
    return caption.replace(mark, "\\1").simplified();
}

/// Neither a sign such as "..." nor a number.
bool hasWords(const QString &text)
{
    return std::ranges::any_of(text, [](QChar c) { return c.isLetter(); });
}

/// Looks around a control: first for a label to its left, then for one right above or a box to tick or choose
/// right beside it, at last for such a box above.
class NearestCaption
{
public:
    NearestCaption(const QWidget &control, const QWidget &area) : m_control(control), m_area(area)
    {
        for (const auto *label : area.findChildren<QLabel *>())
            if (!label->buddy() || label->buddy() == &control)
                consider(*label, label->text(), m_label, m_near);
        for (const auto *button : area.findChildren<QAbstractButton *>())
            if (qobject_cast<const QCheckBox *>(button) || qobject_cast<const QRadioButton *>(button))
                consider(*button, button->text(), m_near, m_boxAbove);
    }

    const QString &text() const
    {
        return !m_label.text.isEmpty()  ? m_label.text
               : !m_near.text.isEmpty() ? m_near.text
                                        : m_boxAbove.text;
    }

private:
    struct Caption {
        int distance;
        QString text = {};
    };

    void consider(const QWidget &widget, const QString &text, Caption &beside, Caption &above)
    {
        const QString caption = plain(text);
        if (&widget == &m_control || !widget.isVisible() || caption.isEmpty() || caption.front().isDigit())
            return; // a number is the value of something else
        const QRect control = placeOf(m_control), place = placeOf(widget);
        if (place.top() <= control.center().y() && place.bottom() >= control.center().y())
            offer(beside, control.left() - place.right(), caption);
        else if (place.left() <= control.right() && place.right() >= control.left() && !isTaken(place))
            offer(above, control.top() - place.bottom(), caption);
    }

    /// By a control that follows on the same line.
    bool isTaken(const QRect &caption) const
    {
        const QWidget *next = m_area.childAt(caption.right() + near / 2, caption.center().y());
        return next && next->focusPolicy() != Qt::NoFocus;
    }

    static void offer(Caption &nearest, int distance, const QString &text)
    {
        if (distance >= 0 && distance < nearest.distance)
            nearest = {distance, text};
    }

    QRect placeOf(const QWidget &widget) const { return {widget.mapTo(&m_area, QPoint()), widget.size()}; }

    const QWidget &m_control, &m_area;
    static constexpr int near = 24;
    Caption m_label{QWIDGETSIZE_MAX}, m_near{near}, m_boxAbove{near};
};

QString titleOf(const QWidget &area)
{
    if (const auto *group = qobject_cast<const QGroupBox *>(&area))
        return plain(group->title());
    return qobject_cast<const QDialog *>(&area) ? area.windowTitle() : area.accessibleName();
}

/// From the innermost area that has a caption or a title outwards. A mere sign follows the title: "AHI <=".
QString captionFor(const QWidget &control)
{
    QString sign;
    for (const QWidget *area = control.parentWidget(); area; area = area->parentWidget()) {
        if (sign.isEmpty())
            sign = NearestCaption(control, *area).text();
        if (hasWords(sign))
            return sign;
        if (const QString title = titleOf(*area); hasWords(title))
            return (title + ' ' + sign).simplified();
    }
    return {};
}

/// What the control is called by its owner or by its own text.
QString ownName(QWidget &control)
{
    const auto *button = qobject_cast<const QAbstractButton *>(&control);
    const QString caption = button ? plain(button->text()) : QString();
    const QString set = control.accessibleName();
    if (!set.isEmpty())
        return control.property(givenName) == set ? caption : set;
    if (qobject_cast<const QComboBox *>(&control))
        return {}; // the toolkit would give its value
    const QString name = QAccessible::queryAccessibleInterface(&control)->text(QAccessible::Name);
    const auto *group = qobject_cast<const QGroupBox *>(control.parentWidget());
    const bool isTitle = caption.isEmpty() && group && name == plain(group->title());
    return isTitle ? QString() : name.simplified(); // all that stands in the group would be called so
}

bool isPartOfControl(const QWidget &widget)
{
    for (const QWidget *owner = widget.parentWidget(); owner; owner = owner->parentWidget())
        for (const char *control : {"QAbstractItemView", "QAbstractSpinBox", "QCalendarWidget", "QComboBox",
                                    "QLineEdit", "QTabBar"})
            if (owner->inherits(control))
                return true;
    return false;
}

} // namespace

void nameForScreenReader(QWidget &control)
{
    if (!(control.focusPolicy() & Qt::TabFocus) || control.focusProxy() || isPartOfControl(control))
        return;
    QString name = ownName(control);
    if (!hasWords(name))
        name = hasWords(control.toolTip()) && !Qt::mightBeRichText(control.toolTip())
                   ? control.toolTip().simplified()
                   : captionFor(control);
    if (qobject_cast<QComboBox *>(&control)) {
        control.setAccessibleDescription(name); // its name is its value
    } else if (name != QAccessible::queryAccessibleInterface(&control)->text(QAccessible::Name)) {
        control.setProperty(givenName, name);
        control.setAccessibleName(name);
    }
}
