#pragma once

#include <QString>

#include <cstdint>
#include <stdexcept>

/// A PDF document that could not be drawn or written.
class CPDFException : public std::runtime_error
{
public:
    /// What failed, and the status of the PDF library.
    CPDFException(std::uint32_t status, const QString &operation);
    /// What the user is told.
    explicit CPDFException(const QString &message);

    QString GetErrMsg() const { return QString::fromUtf8(what()); }
};
