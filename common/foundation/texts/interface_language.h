#pragma once

#include <QtGlobal>

class QLocale;
class QString;

/// The languages of the user interface by their numbers in the profile, such as 1036 for French.
namespace InterfaceLanguage
{

inline constexpr quint16 English = 2057, Japanese = 1041;

/// The three letters that name a language's files; English for a number that is none of them.
QString letters(quint16 language);
/// Whether there are texts in it.
bool isAvailable(quint16 language);
/// All texts of the program follow. Answers the language now in use: English when the other has no texts.
quint16 use(quint16 language);
/// The one in use. The profile holds what was chosen, which may have no texts here.
quint16 current();
/// Of the language in use, for what the toolkit writes by itself, such as the names of months.
QLocale locale();

} // namespace InterfaceLanguage
