#pragma once

class QWidget;

/// A control without a name of its own gets one for the screen reader: its tool tip, the caption beside or
/// above it, or the title of what it stands in. Called again, it follows a caption that has changed.
void nameForScreenReader(QWidget &control);
