#include "common/controls/dialogs/box_owner.h"

#include <QApplication>
#include <QWidget>

#include <algorithm>

QWidget *boxOwner()
{
    if (QWidget *box = QApplication::activeModalWidget())
        return box;
    if (QWidget *active = QApplication::activeWindow())
        return active;
    const QWidgetList windows = QApplication::topLevelWidgets();
    const auto shown = std::ranges::find_if(windows, &QWidget::isVisible);
    return shown == windows.end() ? nullptr : *shown;
}
