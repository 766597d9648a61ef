#pragma once

#include <QStringView>

#include <algorithm>

/// The digits of an identifier that this program issues, like PAT00000012: those that follow its letters.
inline QStringView issuedDigits(QStringView identifier, QStringView letters)
{
    const auto begin = std::ranges::find_if_not(
        identifier, [&](QChar c) { return letters.contains(c, Qt::CaseInsensitive); });
    const auto end = std::find_if_not(begin, identifier.end(), [](QChar c) { return c >= '0' && c <= '9'; });
    return QStringView(begin, end);
}
