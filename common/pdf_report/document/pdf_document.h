#pragma once

#include "common/foundation/texts/interface_language.h"
#include "common/graphs/canvas/canvas.h"
#include "common/pdf_report/document/pdf_exception.h"
#include "common/pdf_report/document/pdf_file.h"
#include "common/pdf_report/document/pdf_options.h"

#include <functional>
#include <memory>

class PdfCanvas;

constexpr double PDFMmToPoint(double mm)
{
    return mm / 25.4 * 72;
}

/// A sheet and its margins in points; A4 upright unless changed.
struct CPDFPageSize {
    double height = PDFMmToPoint(297), width = PDFMmToPoint(210);
    double top = PDFMmToPoint(5), left = PDFMmToPoint(8), bottom = PDFMmToPoint(32), right = PDFMmToPoint(8);

    static CPDFPageSize landscape() { return {PDFMmToPoint(210), PDFMmToPoint(297)}; }
    /// Inside the margins.
    CDoubleRect printable() const { return {left, top, width - right, height - bottom}; }
};

/// Thrown when the document has been given up.
struct PdfGivenUp {
};

/// A PDF document: its pages, the canvas that draws on them, and the texts of the bottom margin.
/// Only Close() writes the file. Whatever fails throws CPDFException.
class CPDFDocument
{
public:
    /// Reads the options.
    explicit CPDFDocument(quint16 language = InterfaceLanguage::English);
    ~CPDFDocument();

    quint16 language() const { return m_language; }
    const CPDFOptions &options() const { return m_options; }
    bool IsNightCalendarInBW() const { return m_options.NC_BW; }

    void SetAppVersion(const QString &version) { m_version = version; }
    /// An empty text gives the standard footer: program, version and today's date.
    void SetBMarginInfos(const QString &text, const CTextBox &style);
    /// They stand above the footer, one after the other.
    void SetHeaderString(const QString &first, const QString &second, const QString &third);
    void SetDefaultPageSize(const CPDFPageSize &size) { m_defaultSize = size; }
    /// Asked before each page that is added, and again and again while Close() works. After a false answer
    /// the call under way throws PdfGivenUp, and nothing is written.
    void askBetweenPages(std::function<bool()> goOn) { m_goOn = std::move(goOn); }
    /// Asked once by Close(), right before the file is written. After a false answer it throws PdfGivenUp.
    void askBeforeWriting(std::function<bool()> mayWrite) { m_mayWrite = std::move(mayWrite); }

    /// With page 1. False when the file could not be written there; throws when the password of the options
    /// cannot be read.
    bool NewDocument(const QString &path);
    bool isOpen() const { return !m_pages.empty(); }
    /// Always the same object, on the current page. Pages change only outside its save() and restore().
    Canvas &canvas();

    /// After the last page; the last new one becomes current. They answer the number of pages.
    int AddPages(int count) { return AddPages(m_defaultSize, count); }
    int AddPages(const CPDFPageSize &size, int count);
    /// Adds pages up to it when it lies beyond the last.
    void GotoPage(int page);
    /// From 1; 0 while no document is open.
    int currentPage() const { return m_current; }
    /// -1 is the current page. The default size for a page that does not exist.
    CPDFPageSize GetPageSize(int page = -1) const;
    /// Where something of that height starts: at y, or at the top of a new page. y = 0 is the top margin,
    /// where no page is added.
    double makeRoom(double y, double height);
    /// For what fills whole pages. A blank current page is reused.
    void startPage(const CPDFPageSize &size);
    /// Nothing has been drawn.
    bool isBlank() const;

    /// Adds margin texts and page numbers and writes the file. The document is closed also when that fails.
    void Close();

private:
    struct Page {
        PdfObject handle;
        CPDFPageSize size;
    };

    void requireGoOn() const;
    void turnTo(int page);
    void drawBottomMargin(const QString &footer);
    QByteArray packPatiently();
    void discard();

    const quint16 m_language;
    const CPDFOptions m_options;
    const std::unique_ptr<PdfCanvas> m_canvas;
    QString m_path, m_version, m_header, m_footer;
    CTextBox m_footerStyle;
    CPDFPageSize m_defaultSize;
    std::function<bool()> m_goOn, m_mayWrite;
    std::vector<Page> m_pages;
    int m_current = 0;
};
