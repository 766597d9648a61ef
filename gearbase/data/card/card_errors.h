#pragma once

#include "common/foundation/texts/error_record.h"

// The records in which the import of a card names a file. `where` is the operation, for technical support.

/// The message `code`, which names the file, and perhaps the folder that it was to reach.
CError fileProblem(Txt code, const char *where, const QString &file, const QString &folder = {});
/// "File %s is incorrect." with the reason.
CError incorrectFile(Txt reason, const char *where, const QString &file);
