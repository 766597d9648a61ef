#pragma once

class QWidget;

/// Asks whether report templates are imported or exported, and from or into which file, and does it.
void exchangeReportTemplates(QWidget *parent);
