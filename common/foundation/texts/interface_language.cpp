#include "common/foundation/texts/interface_language.h"

#include <QCoreApplication>
#include <QLibraryInfo>
#include <QTranslator>

#include <algorithm>
#include <atomic>

namespace
{

std::atomic<quint16> inUse = InterfaceLanguage::English;

using InterfaceLanguage::Language;

constexpr Language languages[] = {
    {InterfaceLanguage::English, "ENG", Txt::EnglishUK, Txt::English, "flag-english", QLocale::English, true},
    {1036, "FRA", Txt::Francais, Txt::French, "flag-french", QLocale::French, true},
    {1031, "DEU", Txt::Deutsch, Txt::German, "flag-german", QLocale::German, true},
    {1040, "ITA", Txt::Italiano, Txt::Italian, "flag-italian", QLocale::Italian, true},
    {1034, "ESP", Txt::Espanol, Txt::Spanish, "flag-spanish", QLocale::Spanish, true},
    {2070, "PTG", Txt::Portugues, Txt::Portuguese, "flag-portuguese", QLocale::Portuguese, true},
    {InterfaceLanguage::Dutch, "NLD", Txt::Nederlands, Txt::Dutch, "flag-dutch", QLocale::Dutch, true},
    {1032, "ELL", Txt::Ellinika, Txt::Greek, "flag-greek", QLocale::Greek, true},
    {InterfaceLanguage::Japanese, "JPN", Txt::Nihongo, Txt::Japanese, "flag-japanese", QLocale::Japanese,
     true},
    {1042, "KOR", Txt::Hangugo, Txt::Korean, "flag-korean", QLocale::Korean, false},
    {1028, "ENG", Txt::EnglishCJK_2243, Txt::EnglishCJK_2126, "flag-english-cjk", QLocale::English, false}};

const Language &find(quint16 number)
{
    const auto *found = std::ranges::find(languages, number, &Language::number);
    return found == std::end(languages) ? languages[0] : *found;
}

/// The texts that Qt brings itself, in file choosers and menus, where the system has them.
void translateQt(QLocale::Language language)
{
    if (!QCoreApplication::instance())
        return;
    static QTranslator texts;
    QCoreApplication::removeTranslator(&texts);
    if (language != QLocale::English &&
        texts.load(QLocale(language), "qtbase", "_", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QCoreApplication::installTranslator(&texts);
}

} // namespace

std::span<const Language> InterfaceLanguage::all()
{
    return languages;
}

QString InterfaceLanguage::name(quint16 language)
{
    return text(find(language).name);
}

QString InterfaceLanguage::letters(quint16 language)
{
    return find(language).letters;
}

bool InterfaceLanguage::allowsUpload(quint16 language)
{
    return find(language).allowsUpload;
}

QString InterfaceLanguage::reportFont(quint16 language, const QString &usual)
{
    return language == Japanese ? QStringLiteral("MS Mincho") : usual;
}

bool InterfaceLanguage::isAvailable(quint16 language)
{
    return language == English || hasTextLanguage(letters(language));
}

quint16 InterfaceLanguage::use(quint16 language)
{
    const bool hasTexts = setTextLanguage(letters(language));
    if (!hasTexts)
        setTextLanguage({});
    translateQt(hasTexts ? find(language).locale : QLocale::English);
    inUse = hasTexts ? language : English;
    return inUse;
}

quint16 InterfaceLanguage::current()
{
    return inUse;
}

QLocale InterfaceLanguage::locale()
{
    return find(current()).locale;
}
