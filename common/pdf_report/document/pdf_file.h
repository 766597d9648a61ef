#pragma once

#include <QByteArray>
#include <QString>

struct _HPDF_Doc_Rec;
struct _HPDF_Dict_Rec;

/// A page, font, picture or graphics state of the PDF library; it belongs to its PdfFile.
using PdfObject = _HPDF_Dict_Rec *;

/// The PDF library's document in memory. Whatever fails throws CPDFException.
class PdfFile
{
public:
    PdfFile();
    ~PdfFile();
    PdfFile(const PdfFile &) = delete;
    PdfFile &operator=(const PdfFile &) = delete;

    _HPDF_Doc_Rec *handle() const { return m_handle; }
    /// Throws when a call of the library has failed since the last check. The document stays usable.
    void check(const QString &operation) const;

    PdfObject addPage();
    void resize(PdfObject page, double width, double height);
    /// It then opens with this password only, and can be printed but not changed.
    void protect(const QString &password);
    /// The whole document, as it stands in its file. Any thread may do so.
    QByteArray pack();
    /// The old file stays unless the new one is complete.
    static void write(const QString &path, const QByteArray &packed);

private:
    _HPDF_Doc_Rec *m_handle;
};
