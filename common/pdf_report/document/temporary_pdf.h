#pragma once

#include <QString>

/// A new, empty file for a document that is only looked at. Its owner alone can read it, and it stays for the
/// viewer until a later one is made. Empty when it cannot be made.
QString temporaryPdfPath(const QString &prefix);

/// Removes the user's earlier ones: they name patients.
void removeFormerTemporaryPdfs();
