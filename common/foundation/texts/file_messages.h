#pragma once

#include "common/foundation/files/stored_file.h"
#include "common/foundation/texts/texts.h"

/// The message, which names the file, when it could not be written.
inline Txt notWritten(FileError::Cause cause)
{
    return cause == FileError::Cause::DiskFull ? Txt::DiskIsFull : Txt::AccessToFileIsDenied;
}

inline QString notWritten(const FileError &error)
{
    return formatText(notWritten(error.cause), error.path);
}
