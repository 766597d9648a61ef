#pragma once

class QLocale;

/// In which Windows programs of that language wrote their texts before they had Unicode.
const char *codePageOf(const QLocale &locale);
/// That of this computer's language.
const char *codePageOfComputer();
