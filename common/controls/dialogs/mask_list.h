#pragma once

#include "common/foundation/texts/texts.h"

#include <QString>

#include <vector>

/// A mask model and the leak that it lets out on purpose, in l/min.
struct Mask {
    QString maker;
    QString typeCode; ///< NA nasal, FF full face, NP nasal pillow, OR oral
    QString model;
    int leak = 0;

    /// Empty for an unknown code.
    QString typeLabel() const;
};

/// The masks offered to the user. They stand in "masks.txt", which users may edit: one mask a line, maker,
/// type code, model and leak separated by ";".
class MaskList
{
public:
    /// Reads the list of that folder. Where there is none yet, the built-in catalogue is written to it; a
    /// list from before the catalogue is kept as "masksV0.txt" first.
    explicit MaskList(const QString &folder);

    const std::vector<Mask> &masks() const { return m_masks; }
    /// The masks whose maker, type and model contain every word of the filter, in any case.
    std::vector<Mask> matching(const QString &filter) const;

private:
    bool readFile(const QString &path);

    std::vector<Mask> m_masks;
};
