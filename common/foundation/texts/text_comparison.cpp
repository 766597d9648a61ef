#include "common/foundation/texts/text_comparison.h"

#include <algorithm>
#include <map>

namespace
{

bool isPlain(QChar character)
{
    return character < QChar(0x80);
}

/// In capitals, an accented letter as the one that it is made from.
QString baseLetters(const QString &name)
{
    static const std::map<QChar, QString> withoutParts{{u'Ø', "O"}, {u'Ł', "L"}, {u'Đ', "D"},  {u'Ð', "D"},
                                                       {u'Ħ', "H"}, {u'Ŧ', "T"}, {u'Æ', "AE"}, {u'Œ', "OE"}};
    const QString capitals = name.toUpper();
    if (std::ranges::all_of(capitals, isPlain))
        return capitals;
    QString letters;
    for (const QChar character : capitals.normalized(QString::NormalizationForm_D)) {
        const auto base = withoutParts.find(character);
        if (base != withoutParts.end())
            letters += base->second;
        else if (!character.isMark())
            letters += character;
    }
    return letters;
}

/// Hyphens and apostrophes have many forms, and some marks are not seen at all.
bool isLeftOut(QChar character)
{
    return character.isSpace() || character.category() == QChar::Punctuation_Dash ||
           character.category() == QChar::Other_Format || QStringView(u",.'’").contains(character);
}

QString lettersAlone(const QString &name)
{
    return baseLetters(name).removeIf(isLeftOut);
}

} // namespace

/// The shorter of two names that begin alike comes first.
QString nameOrder(const QString &name, const QString &next)
{
    return baseLetters(name.trimmed()) + QChar::Null + baseLetters(next.trimmed());
}

NameBeginning::NameBeginning(const QString &typed) : m_letters(lettersAlone(typed)) {}

bool NameBeginning::isOf(const QString &name, const QString &next) const
{
    // Most names differ in a letter that needs no conversion: a list of thousands is searched at each key.
    const auto capital = [](QChar c) { return c >= 'a' && c <= 'z' ? QChar(c.unicode() - 'a' + 'A') : c; };
    const auto [own, typed] = std::ranges::mismatch(name, m_letters, {}, capital);
    if (typed == m_letters.end())
        return true;
    if (own != name.end() && isPlain(*own) && own->isLetterOrNumber())
        return false;
    return lettersAlone(name + next).startsWith(m_letters);
}
