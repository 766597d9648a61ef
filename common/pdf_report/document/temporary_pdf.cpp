#include "common/pdf_report/document/temporary_pdf.h"

#include <QDir>
#include <QTemporaryFile>

QString temporaryPdfPath(const QString &prefix)
{
    QTemporaryFile file(QDir::temp().filePath(prefix + "XXXXXX.pdf"));
    file.setAutoRemove(false);
    return file.open() ? file.fileName() : QString();
}
