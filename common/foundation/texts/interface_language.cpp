#include "common/foundation/texts/interface_language.h"

#include "common/foundation/texts/texts.h"

#include <atomic>

namespace
{

std::atomic<quint16> inUse = InterfaceLanguage::English;

} // namespace

QString InterfaceLanguage::letters(quint16 language)
{
    switch (language) {
    case 1031:
        return "DEU";
    case 1032:
        return "ELL";
    case 1034:
        return "ESP";
    case 1036:
        return "FRA";
    case 1040:
        return "ITA";
    case Japanese:
        return "JPN";
    case 1042:
        return "KOR";
    case 1043:
        return "NLD";
    case 2070:
        return "PTG";
    default:
        return "ENG";
    }
}

bool InterfaceLanguage::isAvailable(quint16 language)
{
    return letters(language) == letters(English) || hasTextLanguage(letters(language));
}

quint16 InterfaceLanguage::use(quint16 language)
{
    const bool hasTexts = setTextLanguage(letters(language));
    if (!hasTexts)
        setTextLanguage({});
    inUse = hasTexts ? language : English;
    return inUse;
}

quint16 InterfaceLanguage::current()
{
    return inUse;
}
