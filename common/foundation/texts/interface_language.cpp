#include "common/foundation/texts/interface_language.h"

#include "common/foundation/texts/texts.h"

#include <QCoreApplication>
#include <QLibraryInfo>
#include <QLocale>
#include <QTranslator>

#include <algorithm>
#include <atomic>

namespace
{

std::atomic<quint16> inUse = InterfaceLanguage::English;

struct Language {
    quint16 number;
    const char *letters;
    QLocale::Language qt;
};

constexpr Language english{InterfaceLanguage::English, "ENG", QLocale::English};
constexpr Language others[] = {
    {1031, "DEU", QLocale::German},    {1032, "ELL", QLocale::Greek},
    {1034, "ESP", QLocale::Spanish},   {1036, "FRA", QLocale::French},
    {1040, "ITA", QLocale::Italian},   {InterfaceLanguage::Japanese, "JPN", QLocale::Japanese},
    {1042, "KOR", QLocale::Korean},    {1043, "NLD", QLocale::Dutch},
    {2070, "PTG", QLocale::Portuguese}};

const Language &find(quint16 number)
{
    const auto *found = std::ranges::find(others, number, &Language::number);
    return found == std::end(others) ? english : *found;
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

QString InterfaceLanguage::letters(quint16 language)
{
    return find(language).letters;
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
    translateQt(hasTexts ? find(language).qt : QLocale::English);
    inUse = hasTexts ? language : English;
    return inUse;
}

quint16 InterfaceLanguage::current()
{
    return inUse;
}

QLocale InterfaceLanguage::locale()
{
    return find(current()).qt;
}
