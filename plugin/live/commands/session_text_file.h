#pragma once

#include <QString>

class CKestoAutoData;
struct CommandContext;

/// A serial number as part of a file name: without < > : / \ and |.
QString serialNumberForFiles(QString serialNumber);

/// The sessions of the data set as a table, in UTF-16 with its byte order mark; throws FileError.
void writeSessionTextFile(const CKestoAutoData &data, const QString &path);

/// Asks for a file and writes the sessions that have been looked at into it.
void OnExportText(CommandContext &context);
