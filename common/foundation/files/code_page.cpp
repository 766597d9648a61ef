#include "common/foundation/files/code_page.h"

#include <QLocale>

#include <algorithm>
#include <vector>

namespace
{

const struct {
    QLocale::Script script;
    const char *codePage;
} ofScripts[] = {{QLocale::CyrillicScript, "windows-1251"},     {QLocale::GreekScript, "windows-1253"},
                 {QLocale::HebrewScript, "windows-1255"},       {QLocale::ArabicScript, "windows-1256"},
                 {QLocale::ThaiScript, "windows-874"},          {QLocale::JapaneseScript, "windows-932"},
                 {QLocale::SimplifiedHanScript, "windows-936"}, {QLocale::KoreanScript, "windows-949"},
                 {QLocale::TraditionalHanScript, "windows-950"}};

/// Of those that write Latin letters.
const struct {
    const char *codePage;
    std::vector<QLocale::Language> languages;
} ofLanguages[] = {
    {"windows-1250",
     {QLocale::Albanian, QLocale::Bosnian, QLocale::Croatian, QLocale::Czech, QLocale::Hungarian,
      QLocale::Polish, QLocale::Romanian, QLocale::Serbian, QLocale::Slovak, QLocale::Slovenian}},
    {"windows-1254", {QLocale::Azerbaijani, QLocale::Turkish, QLocale::Uzbek}},
    {"windows-1257", {QLocale::Estonian, QLocale::Latvian, QLocale::Lithuanian}},
    {"windows-1258", {QLocale::Vietnamese}}};

} // namespace

const char *codePageOf(const QLocale &locale)
{
    for (const auto &[script, codePage] : ofScripts)
        if (locale.script() == script)
            return codePage;
    for (const auto &[codePage, languages] : ofLanguages)
        if (std::ranges::find(languages, locale.language()) != languages.end())
            return codePage;
    return "windows-1252";
}

const char *codePageOfComputer()
{
    // Not QLocale::system(), which follows the language of messages: that is often English everywhere.
    for (const char *variable : {"LC_ALL", "LC_CTYPE", "LANG"})
        if (const QString name = qEnvironmentVariable(variable); !name.isEmpty())
            return codePageOf(QLocale(name));
    return codePageOf(QLocale::c());
}
