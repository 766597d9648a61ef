#pragma once

#include "text_ids.h" // made at build time from resources/texts/en.tsv

#include <QString>

#include <initializer_list>
#include <type_traits>
#include <variant>

/// The text in the user's language, English where the language has none, empty for Txt{}.
QString text(Txt id);

/// Lays another language over the English texts: the file "Glossa<three letters>.tsv" beside the program.
/// False, with English left alone, when there is no such file; an empty name means English.
bool setTextLanguage(const QString &threeLetters);
bool hasTextLanguage(const QString &threeLetters);

/// One argument of formatText, with the type it was given.
class TextArgument
{
public:
    TextArgument(const QString &value) : m_value(value) {}
    TextArgument(QStringView value) : m_value(value.toString()) {}
    TextArgument(const char *value) : m_value(QString::fromUtf8(value)) {}
    template <typename T>
    requires std::is_arithmetic_v<T> TextArgument(T value)
    {
        if constexpr (std::is_floating_point_v<T>)
            m_value = static_cast<double>(value);
        else
            m_value = static_cast<qint64>(value);
    }

    /// The argument as the marker "%<flags><conversion>" asks; false when the types do not match.
    bool print(const QString &flags, char conversion, QString &out) const;

private:
    std::variant<QString, qint64, double> m_value;
};

QString fillPattern(const QString &pattern, std::initializer_list<TextArgument> arguments);

/// Fills %s, %d, %i, %u, %X, %x, %c, %f, %e, %g and %% from the arguments in order.
/// A marker without a fitting argument stays in the text.
template <typename... Arguments>
QString formatText(const QString &pattern, const Arguments &...arguments)
{
    return fillPattern(pattern, {TextArgument(arguments)...});
}
template <typename... Arguments>
QString formatText(Txt pattern, const Arguments &...arguments)
{
    return fillPattern(text(pattern), {TextArgument(arguments)...});
}
