#include "common/pdf_report/document/temporary_pdf.h"

#include <QDateTime>
#include <QDir>
#include <QTemporaryFile>

namespace
{

/// Behind the prefix: the temporary folder holds the files of other programs, too.
const QString mark = QStringLiteral("-kvomain-");

} // namespace

QString temporaryPdfPath(const QString &prefix)
{
    removeFormerTemporaryPdfs();
    QTemporaryFile file(QDir::temp().filePath(prefix + mark + "XXXXXX.pdf"));
    file.setAutoRemove(false);
    return file.open() ? file.fileName() : QString();
}

void removeFormerTemporaryPdfs()
{
    // A newer one may be on its way to a viewer, from a second program of the same user.
    const QDateTime limit = QDateTime::currentDateTime().addSecs(-3600);
    const auto files =
        QDir::temp().entryInfoList({'*' + mark + "??????.pdf"}, QDir::Files | QDir::NoSymLinks);
    for (const QFileInfo &file : files)
        if (file.lastModified() < limit)
            QFile::remove(file.filePath());
}
