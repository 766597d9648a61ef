#include "plugin/device/download/accessory_lines.h"

#include <QRegularExpression>
#include <QStringList>

#include <algorithm>

namespace
{

constexpr qsizetype echoSize = 2;
constexpr qsizetype kindLine = 3, keyLine = 6;

bool holdsKey(const QStringList &lines)
{
    return lines.size() > keyLine && lines[kindLine].trimmed().toUpper() == "C";
}

/// The module's address, its version and its state follow the key. The address is known by its form, else by
/// its place from the end.
qsizetype lineBehindKey(const QStringList &lines)
{
    const qsizetype address = lines.lastIndexOf(QRegularExpression("([[:xdigit:]]{2}[:-]?){6}"));
    if (address > keyLine)
        return address;
    const qsizetype count = lines.size() - (lines.last().isEmpty() ? 1 : 0);
    return std::max(keyLine + 1, count - 3);
}

QStringList split(const QString &text)
{
    const QStringList lines = text.split('\n');
    if (!holdsKey(lines))
        return lines;
    const qsizetype behind = lineBehindKey(lines);
    return lines.first(keyLine) << lines.sliced(keyLine, behind - keyLine).join(';') << lines.sliced(behind);
}

} // namespace

QString accessoryText(const QByteArray &answer)
{
    return QString::fromLatin1(answer.mid(echoSize).replace('\0', "").replace('\n', "").replace(';', '\n'));
}

std::vector<QString> accessoryLines(const QString &text)
{
    const QStringList lines = split(text);
    return {lines.begin(), lines.end()};
}

QString accessoryAnswerWithoutKey(const QByteArray &answer)
{
    QStringList lines = split(accessoryText(answer));
    if (holdsKey(lines))
        lines[keyLine] = "********";
    return QString::fromLatin1(answer.left(echoSize)) + '\n' + lines.join('\n');
}
