#pragma once

#include "common/pdf_report/document/pdf_document.h"

#include <functional>
#include <stop_token>

// What the simple prints share: the list of patients, the settings of a device, a copy of the screen.

/// In the font of the document's language.
CTextBox sheetStyle(const CPDFDocument &document, double size, TXT_FONT_STYLE weight, const CColor &color);
/// A title over a band; y ends below them.
void drawSheetTitle(CPDFDocument &document, const QString &title, double &y);

/// Starts the document with the standard footer, lets `draw` fill it and writes the file. Every failure is
/// told; after one of drawing alone the file holds what was drawn. False: there is no file, as after a stop.
bool writeSheet(CPDFDocument &document, const QString &path, const std::function<void()> &draw,
                const std::stop_token &stop = {});
/// Lets `write` fill a temporary file and opens that, unless it answers false.
void showTemporarySheet(const std::function<bool(const QString &path)> &write);
