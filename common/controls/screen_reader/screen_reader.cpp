#include "common/controls/screen_reader/screen_reader.h"

#include "common/controls/screen_reader/names.h"
#include "common/controls/screen_reader/spoken_items.h"
#include "common/controls/screen_reader/spoken_value.h"

#include <QAccessibleWidget>
#include <QApplication>
#include <QEvent>
#include <QPointer>

#include <map>

namespace
{

/// What the program's other widgets are, by class; the toolkit knows only its own.
const std::map<QString, QAccessible::Role> roles{
    {"CSmartGfxButtonCtrl", QAccessible::Button}, {"CTitleCtrl", QAccessible::StaticText},
    {"CSmartText", QAccessible::StaticText},      {"CGraph", QAccessible::Chart},
    {"CBarTitledView", QAccessible::Grouping},    {"CIdentityPanel", QAccessible::Grouping}};

QAccessibleInterface *newInterface(const QString &className, QObject *object)
{
    auto *control = qobject_cast<QWidget *>(object);
    if (!control)
        return nullptr;
    if (QAccessibleInterface *items = newSpokenItems(control))
        return items;
    if (const auto role = roles.find(className); role != roles.end())
        return new QAccessibleWidget(control, role->second);
    return newSpokenValue(control);
}

/// Looks at what is shown and where the focus goes, as long as a screen reader runs.
class Watch : public QObject, public QAccessible::ActivationObserver
{
public:
    explicit Watch(QApplication *application) : QObject(application)
    {
        connect(application, &QApplication::focusChanged, this,
                [this](QWidget *, QWidget *control) { focusMoved(control); });
        QAccessible::installActivationObserver(this);
        accessibilityActiveChanged(QAccessible::isActive());
    }

    void accessibilityActiveChanged(bool active) override
    {
        m_isActive = active;
        qApp->removeEventFilter(this);
        if (!active)
            return;
        qApp->installEventFilter(this);
        for (QWidget *widget : QApplication::allWidgets())
            if (widget->isVisible())
                nameForScreenReader(*widget);
    }

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (event->type() == QEvent::Show && object->isWidgetType())
            nameForScreenReader(static_cast<QWidget &>(*object));
        return false;
    }

private:
    void focusMoved(QWidget *control)
    {
        if (!m_isActive || !control)
            return;
        nameForScreenReader(*control); // the caption may be another one by now
        if (!dynamic_cast<SpokenItems *>(control))
            return;
        // The control itself comes first, and the toolkit tells of it later than this.
        QMetaObject::invokeMethod(
            this,
            [control = QPointer(control)] {
                if (control)
                    sayCurrentItem(control);
            },
            Qt::QueuedConnection);
    }

    bool m_isActive = false;
};

} // namespace

void setUpScreenReader()
{
    QAccessible::installFactory(newInterface);
    new Watch(qApp);
}
