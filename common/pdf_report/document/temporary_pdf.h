#pragma once

#include <QString>

/// A new, empty file for a document that is only looked at. Its owner alone can read it, and it stays for the
/// viewer. Empty when it cannot be made.
QString temporaryPdfPath(const QString &prefix);

/// Removes those of the user's earlier sessions: they name patients.
void removeFormerTemporaryPdfs();
