#pragma once

#include "common/foundation/texts/texts.h"

#include <QLocale>

#include <span>

/// The languages of the user interface by their numbers in the profile, such as 1036 for French.
namespace InterfaceLanguage
{

inline constexpr quint16 English = 2057, Dutch = 1043, Japanese = 1041;

struct Language {
    quint16 number;
    const char *letters; ///< the three that name its files
    Txt ownName, name;   ///< in that language and in the one in use
    const char *flag;    ///< its picture
    QLocale::Language locale;
    bool allowsUpload; ///< of data to the server
};
/// In the order in which they are offered. What is none of them counts as the first, English.
std::span<const Language> all();

/// In the language in use.
QString name(quint16 language);
/// The three letters that name a language's files.
QString letters(quint16 language);
bool allowsUpload(quint16 language);
/// The font face of reports in that language: the usual one, unless that lacks its letters.
QString reportFont(quint16 language, const QString &usual);
/// Whether there are texts in it.
bool isAvailable(quint16 language);
/// All texts of the program follow. Answers the language now in use: English when the other has no texts.
quint16 use(quint16 language);
/// The one in use. The profile holds what was chosen, which may have no texts here.
quint16 current();
/// Of the language in use, for what the toolkit writes by itself, such as the names of months.
QLocale locale();

} // namespace InterfaceLanguage
