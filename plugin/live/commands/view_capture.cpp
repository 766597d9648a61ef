#include "plugin/live/commands/view_capture.h"

#include "common/foundation/files/safe_path.h"
#include "common/foundation/texts/notifier.h"
#include "common/pdf_report/document/pdf_document.h"
#include "common/pdf_report/document/plain_sheet.h"
#include "plugin/live/commands/command_context.h"
#include "plugin/live/commands/session_text_file.h"
#include "plugin/live/commands/settings_sheet.h"

namespace
{

/// On the bottom margin and as wide as the page, unless it would then reach above `top`.
void drawPicture(CPDFDocument &document, const QImage &picture, double top)
{
    const CDoubleRect page = document.GetPageSize().printable();
    const QSizeF size = QSizeF(picture.size()).scaled(page.Width(), page.bottom - top, Qt::KeepAspectRatio);
    document.canvas().image(picture,
                            {page.left, page.bottom - size.height(), page.left + size.width(), page.bottom});
}

/// False, after the user has been told, when there is no file.
bool CaptureScreenToPDF(const CKestoAutoData &data, const QImage &picture, const QString &path,
                        quint16 language)
{
    CPDFDocument document(language);
    document.SetHeaderString({}, data.GetDeviceTypeLabel() + ' ', data.GetSerialNumber());
    return writeSheet(document, path,
                      [&] { drawPicture(document, picture, DrawSettingsSheet(document, data)); });
}

} // namespace

void OnScreenCapture(CommandContext &context, QWidget &page)
{
    context.requireSameDevice();
    context.hold.resume(); // the curves go on behind a box
    const QString name = serialNumberForFiles(context.data.GetSerialNumber()) + "_Yarro_screen.pdf";
    const std::optional<QString> path = safeChild(context.shell.patientRoot(), name);
    if (!path)
        return context.tell(formatText(Txt::AccessToFileIsDenied, name));
    if (CaptureScreenToPDF(context.data, page.grab().toImage(), *path, context.shell.language()))
        Notifier::current().open(*path);
}
