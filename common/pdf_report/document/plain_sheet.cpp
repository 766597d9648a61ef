#include "common/pdf_report/document/plain_sheet.h"

#include "common/foundation/storage/file_tools.h"
#include "common/foundation/texts/notifier.h"
#include "common/foundation/texts/texts.h"
#include "common/pdf_report/document/temporary_pdf.h"

#include <QDir>

namespace
{

bool tellFailure(const QString &message)
{
    Notifier::current().tell(message);
    return false;
}

} // namespace

CTextBox sheetStyle(const CPDFDocument &document, double size, TXT_FONT_STYLE weight, const CColor &color)
{
    CTextBox box(InterfaceLanguage::reportFont(document.language(), "Arial"), size, color, HAlign::Left,
                 VAlign::Top);
    box.SetFontStyle(weight);
    return box;
}

void drawSheetTitle(CPDFDocument &document, const QString &title, double &y)
{
    const CDoubleRect page = document.GetPageSize().printable();
    Canvas &canvas = document.canvas();
    y += 1.3 * canvas.text(title, {page.left, y, page.right, page.bottom},
                           sheetStyle(document, 9, TXT_FONT_STYLE::Bold, BASIC_COLOR::Black));
    canvas.save();
    canvas.setNoPen();
    canvas.setFill(CColor(191, 215, 219));
    canvas.rectangle({page.left, y, page.right, y + 4});
    canvas.restore();
    y += 15;
}

bool writeSheet(CPDFDocument &document, const QString &path, const std::function<void()> &draw,
                const std::stop_token &stop)
{
    document.SetBMarginInfos({}, sheetStyle(document, 8, TXT_FONT_STYLE::Italic, BASIC_COLOR::DarkGrey));
    try {
        if (!document.NewDocument(path))
            return tellFailure(formatText(Txt::AccessToFileIsDenied, path));
        try {
            draw();
        } catch (const CPDFException &error) {
            Notifier::current().tell(error.GetErrMsg());
        }
        if (stop.stop_requested())
            return false;
        document.Close();
        return true;
    } catch (const CPDFException &error) {
        return tellFailure(error.GetErrMsg());
    }
}

void showTemporarySheet(const std::function<bool(const QString &path)> &write)
{
    const QString path = temporaryPdfPath("DSA");
    if (path.isEmpty())
        tellFailure(formatText(Txt::AccessToFileIsDenied, QDir::tempPath()));
    else if (write(path))
        CToolsFiles::Display_PDFFile(path);
    else
        QFile::remove(path);
}
