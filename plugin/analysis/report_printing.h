#pragma once

#include "common/pdf_report/reports/report_models.h"
#include "gearbase/analysis/pages/base_analysis.h"

#include <functional>

class PeriodAnalysis;

/// What became of a document.
struct Printed {
    QString path;         ///< empty when none was written
    QStringList failures; ///< for the user; none after Cancel
};

/// Writes the documents of an analysis into the patient's folder; without a patient, into a temporary file.
/// An older file is replaced only by a complete one, and the selected days are afterwards as before.
class ReportPrinter
{
public:
    /// Null for a page that has nothing to print.
    using Pages = std::function<CKestoReportChildWnd *(ANALYSIS_REPORT)>;
    /// Asked before each item and each page; false gives the document up.
    using GoOn = std::function<bool()>;

    ReportPrinter(PeriodAnalysis &analysis, Pages pages, quint16 language);

    /// The composed report, and beside it the sessions and the synthesis as text files. The name of the
    /// report's model is part of theirs. Items chosen by hand are another report: a number in its name keeps
    /// each from replacing the other.
    Printed MakePDF(const std::vector<PrintItem> &items, const GoOn &goOn = {}, const QString &model = {},
                    bool chosenByHand = false) const;
    /// What the page shows now. It replaces what was printed before of the same minutes; but a view changed
    /// by hand gets a number, too.
    Printed GeneratePDFReport(CKestoReportChildWnd &page, Txt name) const;

private:
    /// `draw` answers as GoOn does.
    Printed write(Txt name, const QString &label, const std::function<bool(CPDFDocument &)> &draw) const;
    QString pathFor(Txt name, const QString &label) const;
    bool exists(Txt name, const QString &label) const;
    QString withFreeNumber(Txt name, const QString &label) const;
    void setMarginTexts(CPDFDocument &document) const;
    void printItem(CPDFDocument &document, double &y, const PrintItem &item) const;
    QString synthesisText() const;

    PeriodAnalysis &m_analysis;
    const Pages m_pages;
    const quint16 m_language;
};
