#pragma once

#include "common/foundation/texts/texts.h"

#include <initializer_list>

class QBoxLayout;
class QPushButton;
class QWidget;

// The last line of a dialog: its own commands at the left, OK and Cancel at the right. The commands stay
// outside the button box, in which Tab would circle among them.

/// Made before the button box, it also comes before it in the order of Tab.
QPushButton *makeCommand(Txt caption, const char *name, QWidget *dialog);
void addCommandRow(QBoxLayout &column, std::initializer_list<QPushButton *> commands, QWidget *buttonBox);
