#include "common/pdf_report/document/pdf_exception.h"

#include "common/foundation/texts/texts.h"

CPDFException::CPDFException(std::uint32_t status, const QString &operation)
    : std::runtime_error(formatText(Txt::PdfError, operation, status).toStdString())
{
}

CPDFException::CPDFException(const QString &message) : std::runtime_error(message.toStdString()) {}
