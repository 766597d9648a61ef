#include "common/foundation/files/code_page.h"

#include <QLocale>

const char *codePageOf(const QLocale &locale)
{
    switch (locale.script()) {
    case QLocale::CyrillicScript:
        return "windows-1251";
    case QLocale::GreekScript:
        return "windows-1253";
    case QLocale::HebrewScript:
        return "windows-1255";
    case QLocale::ArabicScript:
        return "windows-1256";
    case QLocale::ThaiScript:
        return "windows-874";
    case QLocale::JapaneseScript:
        return "windows-932";
    case QLocale::SimplifiedHanScript:
        return "windows-936";
    case QLocale::KoreanScript:
        return "windows-949";
    case QLocale::TraditionalHanScript:
        return "windows-950";
    default:
        break;
    }
    switch (locale.language()) {
    case QLocale::Albanian:
    case QLocale::Bosnian:
    case QLocale::Croatian:
    case QLocale::Czech:
    case QLocale::Hungarian:
    case QLocale::Polish:
    case QLocale::Romanian:
    case QLocale::Serbian:
    case QLocale::Slovak:
    case QLocale::Slovenian:
        return "windows-1250";
    case QLocale::Azerbaijani:
    case QLocale::Turkish:
    case QLocale::Uzbek:
        return "windows-1254";
    case QLocale::Estonian:
    case QLocale::Latvian:
    case QLocale::Lithuanian:
        return "windows-1257";
    case QLocale::Vietnamese:
        return "windows-1258";
    default:
        return "windows-1252";
    }
}

const char *codePageOfComputer()
{
    // Not QLocale::system(), which follows the language of messages: that is often English everywhere.
    for (const char *variable : {"LC_ALL", "LC_CTYPE", "LANG"})
        if (const QString name = qEnvironmentVariable(variable); !name.isEmpty())
            return codePageOf(QLocale(name));
    return codePageOf(QLocale::c());
}
