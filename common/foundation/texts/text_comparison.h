#pragma once

#include <QString>

inline bool isSameIgnoringCase(const QString &one, const QString &other)
{
    return one.compare(other, Qt::CaseInsensitive) == 0;
}

/// What a list of names is sorted by, so that accents and capitals do not count. `next` decides between equal
/// names, as a first name does.
QString nameOrder(const QString &name, const QString &next = {});

/// The beginning of a name as people type it. Neither accents and capitals count nor what joins or parts the
/// words, such as blanks, commas, hyphens and apostrophes.
class NameBeginning
{
public:
    explicit NameBeginning(const QString &typed);

    /// Whether the name begins so; `next` follows it, as a first name does.
    bool isOf(const QString &name, const QString &next = {}) const;

private:
    QString m_letters;
};
