#include "common/foundation/texts/texts.h"

#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/stored_file.h"

#include <QFileInfo>
#include <QHash>
#include <QMutex>

#include <algorithm>
#include <array>
#include <memory>
#include <string_view>

namespace
{

struct EnglishText {
    quint16 id;
    const char *text;
};
constexpr EnglishText englishTexts[] = {
#include "text_table.inc"
};

using Overlay = QHash<quint16, QString>;

QMutex overlayMutex;
std::shared_ptr<const Overlay> overlay;

std::shared_ptr<const Overlay> currentOverlay()
{
    const QMutexLocker lock(&overlayMutex);
    return overlay;
}

QString unescaped(QString field)
{
    return field.replace("\\n", "\n").replace("\\r", "\r").replace("\\t", "\t");
}

Overlay readOverlay(const QByteArray &table)
{
    Overlay texts;
    for (const QString &line : QString::fromUtf8(table).split('\n')) {
        const QStringList columns = line.split('\t');
        if (columns.size() < 3 || columns[0].startsWith('#'))
            continue;
        QString translated = columns[2];
        if (translated.endsWith('\r'))
            translated.chop(1);
        bool isNumber = false;
        const quint16 id = columns[0].toUShort(&isNumber);
        if (isNumber && !translated.isEmpty())
            texts.insert(id, unescaped(translated));
    }
    return texts;
}

/// QString::asprintf wants a marker whose type fits its argument; it is built here from checked parts only.
template <typename T>
QString printNumber(const QString &flags, const char *length, char conversion, T value)
{
    const QByteArray marker = "%" + flags.toLatin1() + length + conversion;
    return QString::asprintf(marker.constData(), value);
}

} // namespace

QString text(Txt id)
{
    const auto number = static_cast<quint16>(id);
    if (const auto texts = currentOverlay()) {
        const auto found = texts->constFind(number);
        if (found != texts->constEnd())
            return *found;
    }
    const auto *found = std::ranges::lower_bound(englishTexts, number, {}, &EnglishText::id);
    return found != std::end(englishTexts) && found->id == number ? QString::fromUtf8(found->text)
                                                                  : QString();
}

static QString overlayFile(const QString &threeLetters)
{
    return AppFolders::besideProgram("Glossa" + threeLetters + ".tsv");
}

bool hasTextLanguage(const QString &threeLetters)
{
    return QFileInfo::exists(overlayFile(threeLetters));
}

bool setTextLanguage(const QString &threeLetters)
{
    std::shared_ptr<const Overlay> texts;
    if (!threeLetters.isEmpty()) {
        try {
            texts = std::make_shared<Overlay>(readOverlay(readWholeFile(overlayFile(threeLetters))));
        } catch (const FileError &) {
            return false;
        }
    }
    const QMutexLocker lock(&overlayMutex);
    overlay = texts;
    return true;
}

bool TextArgument::print(const QString &flags, char conversion, QString &out) const
{
    if (const auto *string = std::get_if<QString>(&m_value)) {
        if (conversion != 's')
            return false;
        const qsizetype point = flags.indexOf('.');
        const QString shown = point < 0 ? *string : string->left(flags.mid(point + 1).toInt());
        const int width = flags.left(point).toInt();
        out += width < 0 ? shown.leftJustified(-width) : shown.rightJustified(width);
        return true;
    }
    if (const auto *number = std::get_if<double>(&m_value)) {
        if (std::string_view("feEgG").find(conversion) == std::string_view::npos)
            return false;
        out += printNumber(flags, "", conversion, *number);
        return true;
    }
    const qint64 number = std::get<qint64>(m_value);
    if (conversion == 'c')
        out += QChar(static_cast<char16_t>(number));
    else if (conversion == 'd' || conversion == 'i')
        out += printNumber(flags, "ll", 'd', static_cast<long long>(number));
    else if (conversion == 'u' || conversion == 'X' || conversion == 'x')
        out +=
            printNumber(flags, "ll", conversion,
                        static_cast<unsigned long long>(number < 0 ? static_cast<quint32>(number) : number));
    else
        return false;
    return true;
}

QString fillPattern(const QString &pattern, std::initializer_list<TextArgument> arguments)
{
    QString out;
    const auto *argument = arguments.begin();
    for (qsizetype i = 0; i < pattern.size(); ++i) {
        if (pattern[i] != '%') {
            out += pattern[i];
            continue;
        }
        if (i + 1 < pattern.size() && pattern[i + 1] == '%') {
            out += '%';
            ++i;
            continue;
        }
        qsizetype end = i + 1;
        while (end < pattern.size() && QStringLiteral("0123456789.+-").contains(pattern[end]))
            ++end;
        const QString flags = pattern.mid(i + 1, end - i - 1);
        while (end < pattern.size() && (pattern[end] == 'l' || pattern[end] == 'h'))
            ++end;
        const char conversion = end < pattern.size() ? pattern[end].toLatin1() : '\0';
        if (flags.size() <= 8 && argument != arguments.end() && argument->print(flags, conversion, out)) {
            ++argument;
            i = end;
        } else {
            out += '%';
        }
    }
    return out;
}
