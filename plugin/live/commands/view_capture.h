#pragma once

class QWidget;
struct CommandContext;

/// Puts the settings sheet and a picture of the page on one PDF page in the patients' root, and opens it.
void OnScreenCapture(CommandContext &context, QWidget &page);
