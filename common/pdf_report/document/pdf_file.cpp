#include "common/pdf_report/document/pdf_file.h"

#include "common/foundation/files/pending_file.h"
#include "common/foundation/texts/file_messages.h"
#include "common/pdf_report/document/pdf_exception.h"

#include <QFile>
#include <QFileInfo>
#include <QScopeGuard>
#include <QStorageInfo>
#include <QUuid>

#include <hpdf.h>

PdfFile::PdfFile() : m_handle(HPDF_New(nullptr, nullptr))
{
    if (!m_handle)
        throw CPDFException(HPDF_FAILD_TO_ALLOC_MEM, "New");
    HPDF_SetCompressionMode(m_handle, HPDF_COMP_ALL);
    HPDF_UseUTFEncodings(m_handle);
}

PdfFile::~PdfFile()
{
    HPDF_Free(m_handle);
}

void PdfFile::check(const QString &operation) const
{
    if (const HPDF_STATUS status = HPDF_GetError(m_handle); status != HPDF_OK) {
        HPDF_ResetError(m_handle);
        throw CPDFException(static_cast<std::uint32_t>(status), operation);
    }
}

PdfObject PdfFile::addPage()
{
    const PdfObject page = HPDF_AddPage(m_handle);
    check("AddPage");
    return page;
}

void PdfFile::resize(PdfObject page, double width, double height)
{
    HPDF_Page_SetWidth(page, static_cast<HPDF_REAL>(width));
    HPDF_Page_SetHeight(page, static_cast<HPDF_REAL>(height));
    check("SetPageSize");
}

void PdfFile::protect(const QString &password)
{
    constexpr HPDF_UINT printOnly = 0xFFFFFAC4; // the library's own constant allows coarse printing only
    constexpr HPDF_UINT keyBytes = 16;
    // Nobody is to know the owner's password, but there must be one.
    const QByteArray owner = QUuid::createUuid().toByteArray(QUuid::Id128);
    HPDF_SetPassword(m_handle, owner.constData(), password.toLatin1().constData());
    HPDF_SetPermission(m_handle, printOnly);
    HPDF_SetEncryptionMode(m_handle, HPDF_ENCRYPT_R3, keyBytes);
    check("SetPassword");
}

QByteArray PdfFile::pack()
{
    // The library's own saving reports success on a full disk.
    HPDF_SaveToStream(m_handle);
    check("SaveToStream");
    HPDF_UINT32 size = HPDF_GetStreamSize(m_handle);
    QByteArray bytes(size, Qt::Uninitialized);
    HPDF_ResetStream(m_handle);
    HPDF_ReadFromStream(m_handle, reinterpret_cast<HPDF_BYTE *>(bytes.data()), &size);
    check("ReadFromStream");
    if (size != bytes.size())
        throw CPDFException(HPDF_STREAM_EOF, "ReadFromStream");
    return bytes;
}

void PdfFile::write(const QString &path, const QByteArray &bytes)
{
    try {
        PendingFile file(path, bytes);
        // While a viewer shows the former one, an SMB server lets nobody replace it, but rename it.
        const QFileInfo place(path);
        const QString former = path + '.' + QUuid::createUuid().toString(QUuid::Id128);
        const bool isMoved =
            QByteArrayList{"cifs", "smb3"}.contains(QStorageInfo(place.path()).fileSystemType()) &&
            !place.isSymLink() && QFile::rename(path, former);
        const auto tidyUp = qScopeGuard([&] {
            if (isMoved)
                QFile::exists(path) ? QFile::remove(former) : QFile::rename(former, path);
        });
        file.commit();
    } catch (const FileError &error) {
        throw CPDFException(notWritten(error));
    }
}
