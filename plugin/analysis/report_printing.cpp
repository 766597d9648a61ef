#include "plugin/analysis/report_printing.h"

#include "common/foundation/files/safe_path.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/patient_change.h"
#include "common/foundation/texts/file_messages.h"
#include "common/pdf_report/document/pdf_document.h"
#include "common/pdf_report/document/temporary_pdf.h"
#include "plugin/device/download/session_export.h"
#include "plugin/reports/waveforms/linked_waveforms.h"

#include <QDir>
#include <QRegularExpression>
#include <QScopeGuard>

#include <algorithm>

namespace
{

using enum PRINT_ITEM_TYPE;

const QString pdfSuffix = QStringLiteral(".pdf");

std::optional<ANALYSIS_REPORT> reportOf(PRINT_ITEM_TYPE type)
{
    switch (type) {
    case NightCalendar:
        return ANALYSIS_REPORT::Synthesis;
    case Usage:
    case Statistics:
    case Evolution:
        return ANALYSIS_REPORT::Treatment;
    case WaveFormReport:
    case Waveforms:
        return ANALYSIS_REPORT::Waveforms;
    case Flow:
        return ANALYSIS_REPORT::Flow;
    case SettingsList:
        return ANALYSIS_REPORT::SettingsHistory;
    case GlobalInformation:
        return ANALYSIS_REPORT::GlobalInformation;
    case PatientInformation:
    case Notes:
    case RespiratoryParameters:
    case RateGraph:
    case None:
        break; // no page has them
    }
    return {};
}

/// Items that fill whole pages start their own, in the format of the current one.
void turnToFormatOf(const PrintItem &item, CPDFDocument &document, double &y)
{
    const CPDFPageSize wanted =
        item.type == Waveforms && document.options().WF_ORIENT ? CPDFPageSize::landscape() : CPDFPageSize();
    if (document.GetPageSize().width == wanted.width)
        return;
    document.startPage(wanted);
    y = 0;
}

/// The last hours lie in the last night, not in the one before it.
CMyOleDateTime firstNightOf(const PrintItem &item)
{
    return (item.last - item.first).GetDays() < 1 ? item.last : item.first;
}

/// Also on the systems with which a patient folder may be shared.
QString asFileName(QString name)
{
    static const QRegularExpression forbidden(R"([\\/:*?"<>|\x00-\x1F\x7F])");
    return name.replace(forbidden, "_");
}

void writeText(const QString &path, const QString &content, QStringList &failures)
{
    try {
        writeWholeFile(path, "\xEF\xBB\xBF" + content.toUtf8());
    } catch (const FileError &error) {
        failures += formatText(Txt::TextFileNotWritten, notWritten(error));
    }
}

} // namespace

ReportPrinter::ReportPrinter(PeriodAnalysis &analysis, Pages pages, quint16 language)
    : m_analysis(analysis), m_pages(std::move(pages)), m_language(language)
{
}

Printed ReportPrinter::MakePDF(const std::vector<PrintItem> &items, const GoOn &goOn, const QString &model,
                               bool chosenByHand) const
{
    constexpr qsizetype longestModelName = 60; // file systems limit the whole name
    const Days &days = m_analysis.selectedDays();
    if (days.empty())
        return {{}, {text(Txt::PleaseSelectAPeriodToAnalyse)}};
    QString modelAndDates =
        QString(model.left(longestModelName) + days.front().Format(" %Y%m%d-") + days.back().Format("%Y%m%d"))
            .trimmed();
    if (chosenByHand)
        modelAndDates = withFreeNumber(Txt::AnalysisComplianceReport, modelAndDates);
    const bool hasStatistics = std::ranges::count(items, Statistics, &PrintItem::type) > 0;

    Printed printed = write(Txt::AnalysisComplianceReport, modelAndDates, [&](CPDFDocument &document) {
        double y = 0;
        document.askBetweenPages(goOn);
        for (const PrintItem &item : items) {
            if (goOn && !goOn())
                return false;
            if (item.type != Usage || !hasStatistics) // both print the same
                printItem(document, y, item);
        }
        return !goOn || goOn();
    });
    // Beside a temporary file they would lie where everybody can read them.
    if (printed.path.isEmpty() || !m_analysis.patient())
        return printed;
    const QString stem = printed.path.chopped(pdfSuffix.size()),
                  sessions = sessionTable(m_analysis.data(), days), synthesis = synthesisText();
    const PatientLock lock(*m_analysis.patient());
    if (!lock) {
        printed.failures += lock.refusal();
        return printed;
    }
    writeText(stem + ".txt", sessions, printed.failures);
    writeText(stem + "_syn.txt", synthesis, printed.failures);
    return printed;
}

Printed ReportPrinter::GeneratePDFReport(CKestoReportChildWnd &page, Txt name) const
{
    QString label = page.GetCurrentDateAndDuration();
    if (label.endsWith('.')) // a duration ends in an abbreviation
        label.chop(1);
    if (page.isChangedByHand())
        label = withFreeNumber(name, label);
    return write(name, label, [&](CPDFDocument &document) {
        document.startPage(CPDFPageSize::landscape());
        page.ExportScreenViewPDF(document, document.options().ONLY_WF);
        return true;
    });
}

void ReportPrinter::printItem(CPDFDocument &document, double &y, const PrintItem &item) const
{
    using By = PeriodAnalysis::By;
    const auto putBack =
        qScopeGuard([this, days = m_analysis.selectedDays()] { m_analysis.select(days, By::Page); });
    if (item.type == PatientInformation || item.type == Notes) {
        const CSLDataPatient *patient = m_analysis.patient();
        if (!patient)
            return;
        turnToFormatOf(item, document, y);
        const auto print = item.type == Notes ? &CSLDataPatient::ExportPDFNotes : &CSLDataPatient::ExportPDF;
        (patient->*print)(document, CKestoReportChildWnd::GetLanguageFont(), y);
        return;
    }
    const std::optional<ANALYSIS_REPORT> report = reportOf(item.type);
    CKestoReportChildWnd *page = report ? m_pages(*report) : nullptr;
    if (!page)
        return;
    if (item.periodKind == PrintItem::lastPeriod)
        m_analysis.select(firstNightOf(item), item.last, By::Page);
    page->UpdateSelection(Days(m_analysis.selectedDays()));
    // A page turned for nothing would stay in the document.
    if ((item.type == Waveforms || item.type == Flow) &&
        !dynamic_cast<LinkedWaveformsPage &>(*page).hasCurvesFor(item))
        return;
    turnToFormatOf(item, document, y);
    page->ExportPDF(document, y, item);
}

QString ReportPrinter::synthesisText() const
{
    auto &page = dynamic_cast<CKestoAutoReportChildWnd &>(*m_pages(ANALYSIS_REPORT::Synthesis));
    page.UpdateSelection(m_analysis.selectedDays());
    QString lines;
    for (const QString &line : page.GetSynthesisReportSummary())
        lines += line + '\n';
    return lines;
}

Printed ReportPrinter::write(Txt name, const QString &label,
                             const std::function<bool(CPDFDocument &)> &draw) const
{
    const CSLDataPatient *patient = m_analysis.patient();
    if (patient && !isFolderStillHis(*patient))
        return {{}, {patientHasGone(*patient)}};
    const QString path = pathFor(name, label);
    auto removeTemporary = qScopeGuard([&] {
        if (!patient && !path.isEmpty())
            QFile::remove(path);
    });
    std::optional<PatientLock> lock; // once more: the drawing can take long
    try {
        CPDFDocument document(m_language);
        if (patient)
            document.askBeforeWriting([&] { return bool(lock.emplace(*patient)); });
        setMarginTexts(document);
        if (!document.NewDocument(path))
            return {{}, {formatText(Txt::AccessToFileIsDenied, path.isEmpty() ? QDir::tempPath() : path)}};
        if (!draw(document))
            return {};
        if (document.isBlank())
            return {{}, {text(Txt::NoDataAvailable)}};
        document.Close();
    } catch (const CPDFException &error) {
        return {{}, {error.GetErrMsg()}};
    } catch (const PdfGivenUp &) {
        return {{}, lock && !*lock ? QStringList{lock->refusal()} : QStringList()};
    }
    removeTemporary.dismiss();
    return {path, {}};
}

QString ReportPrinter::pathFor(Txt name, const QString &label) const
{
    const CSLDataPatient *patient = m_analysis.patient();
    if (!patient)
        return temporaryPdfPath("Report");
    const QString stem = patient->GetPUID() + " - " + text(name).trimmed() + ' ' + label;
    return safeChild(patient->folder(), asFileName(stem + pdfSuffix)).value_or(QString());
}

bool ReportPrinter::exists(Txt name, const QString &label) const
{
    return m_analysis.patient() && QFile::exists(pathFor(name, label)); // each temporary file is a new one
}

QString ReportPrinter::withFreeNumber(Txt name, const QString &label) const
{
    int number = exists(name, label) ? 2 : 1;
    const auto numbered = [&] { return label + " (" + QString::number(number) + ')'; };
    while (exists(name, numbered()))
        ++number;
    return numbered();
}

/// A loose page must still say whose it is.
void ReportPrinter::setMarginTexts(CPDFDocument &document) const
{
    const CKestoAutoData &data = m_analysis.data();
    const QString device = data.GetDeviceTypeLabel() + ' ' + data.GetSerialNumber();
    if (const CSLDataPatient *patient = m_analysis.patient())
        document.SetHeaderString(patient->info.lastName + ' ' + patient->info.firstName, " - ", device);
    else
        document.SetHeaderString({}, {}, device);

    CTextBox footer;
    footer.SetFont(CKestoReportChildWnd::GetLanguageFont());
    footer.SetFontStyle(TXT_FONT_STYLE::Italic);
    footer.SetFontColor(BASIC_COLOR::DarkGrey);
    document.SetBMarginInfos({}, footer);
}
