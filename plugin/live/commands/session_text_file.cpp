#include "plugin/live/commands/session_text_file.h"

#include "common/controls/style/wait_cursor.h"
#include "common/foundation/files/stored_file.h"
#include "plugin/live/commands/command_context.h"

#include <QFileDialog>
#include <QStringEncoder>

QString serialNumberForFiles(QString serialNumber)
{
    serialNumber.removeIf([](QChar character) { return QStringView(u"<>:/\\|").contains(character); });
    return serialNumber;
}

void writeSessionTextFile(const CKestoAutoData &data, const QString &path)
{
    QString table;
    data.ASCIIExport(table);
    QStringEncoder encode(QStringEncoder::Utf16LE);
    const QByteArray bytes = encode(table);
    writeWholeFile(path, QByteArray("\xFF\xFE" + bytes));
}

void OnExportText(CommandContext &context)
{
    const QString serialNumber = serialNumberForFiles(context.data.currentSettings().GetSerialNumber());
    QFileDialog dialog(context.dialogParent(), text(Txt::Export), {}, text(Txt::TextFile) + " (*.txt)");
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setDefaultSuffix("txt");
    dialog.selectFile((serialNumber.isEmpty() ? QStringLiteral("*") : serialNumber) + ".txt");
    if (!context.accepts(dialog) || dialog.selectedFiles().isEmpty())
        return;
    try {
        const WaitCursor busy;
        writeSessionTextFile(context.data, dialog.selectedFiles().first());
    } catch (const FileError &error) {
        return context.tell(QString::fromUtf8(error.what()));
    }
    context.tell(formatText(Txt::SeenSessionsWritten, static_cast<int>(context.data.recorded().size())));
}
