#pragma once

#include "plugin/analysis/report_printing.h"

// Printing as the user sees it: the question before, the failures afterwards, and the document opened.

/// Asks which items, and prints them for the selected days.
void printComposedReport(const ReportPrinter &printer, const PeriodAnalysis &analysis, QWidget *window);
/// Asks first. The name is that of the box and of the file.
void printScreen(const ReportPrinter &printer, CKestoReportChildWnd &page, Txt name, Txt question,
                 QWidget *window);
