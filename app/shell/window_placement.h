#pragma once

#include <QRect>

#include <vector>

class QWidget;

/// Shows the main window where and as it was when savePlacement() was called last.
void showAsPlaced(QWidget &window);
void savePlacement(const QWidget &window);

/// The window's place within its frame, on the screen that shows most of it, else on the first. That may have
/// become smaller, or be scaled otherwise: no more than half of the window lies outside.
QRect placeOnOneOf(const std::vector<QRect> &screens, const QRect &before);
