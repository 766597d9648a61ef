#pragma once

#include <QString>

#include <cstdint>
#include <stdexcept>

/// A PDF document that could not be drawn or written: what failed, and the status of the PDF library.
class CPDFException : public std::runtime_error
{
public:
    CPDFException(std::uint32_t status, const QString &operation);

    QString GetErrMsg() const { return QString::fromUtf8(what()); }
};
