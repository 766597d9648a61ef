#include "common/controls/dialogs/mask_list.h"

#include "common/foundation/files/stored_file.h"

#include <QFile>

#include <algorithm>

namespace
{

constexpr std::size_t mostMasks = 200;
constexpr int lowestLeak = 20, highestLeak = 60;

struct CatalogueLine {
    const char *maker, *typeCode, *model;
    int leak;
};
/// Each comes in three sizes.
constexpr CatalogueLine catalogueLines[] = {
    {"Aldermoor", "NA", "Nasal Classic", 28},
    {"Aldermoor", "NA", "Nasal Gel", 30},
    {"Aldermoor", "FF", "Full Face Classic", 34},
    {"Aldermoor", "FF", "Full Face Gel", 36},
    {"Aldermoor", "NP", "Pillows", 24},
    {"Brevanne", "NA", "Nasal Light", 26},
    {"Brevanne", "NA", "Nasal Silicone", 32},
    {"Brevanne", "FF", "Full Face Light", 38},
    {"Brevanne", "NP", "Pillows Light", 22},
    {"Brevanne", "OR", "Oral", 40},
    {"Castelroy", "NA", "Nasal Soft", 34},
    {"Castelroy", "FF", "Full Face Soft", 42},
    {"Castelroy", "FF", "Full Face High Flow", 50},
    {"Castelroy", "NP", "Pillows Soft", 28},
};

std::vector<Mask> catalogue()
{
    std::vector<Mask> masks;
    for (const CatalogueLine &line : catalogueLines)
        for (const char *size : {"S", "M", "L"})
            masks.push_back({line.maker, line.typeCode, QString("%1 %2").arg(line.model, size), line.leak});
    return masks;
}

/// False when the catalogue could not be written; the user then still chooses from it.
bool writeCatalogue(const QString &path)
{
    QString text;
    for (const Mask &mask : catalogue())
        text += QString("%1;%2;%3;%4\r\n").arg(mask.maker, mask.typeCode, mask.model).arg(mask.leak);
    try {
        writeWholeFile(path, text.toUtf8());
        return true;
    } catch (const FileError &) {
        return false;
    }
}

} // namespace

QString Mask::typeLabel() const
{
    if (typeCode == "NA")
        return text(Txt::Nasal);
    if (typeCode == "FF")
        return text(Txt::FullFace);
    if (typeCode == "NP")
        return text(Txt::NasalPillow);
    return typeCode == "OR" ? text(Txt::Oral) : QString();
}

MaskList::MaskList(const QString &folder)
{
    const QString list = folder + "/masks.txt", oldList = folder + "/masksV0.txt";
    const bool listIsOld = QFile::exists(list) && !QFile::exists(oldList);
    if (listIsOld ? QFile::copy(list, oldList) : !readFile(list)) {
        if (writeCatalogue(list) && !QFile::exists(oldList))
            writeCatalogue(oldList); // marks the new list as one that users may edit
    }
    if (m_masks.empty())
        m_masks = catalogue();
}

/// False when the list is missing or holds no mask; one that cannot be read is left alone.
bool MaskList::readFile(const QString &path)
{
    QString text;
    try {
        text = readWholeText(path);
    } catch (const FileError &error) {
        return error.cause != FileError::Cause::Missing;
    }
    for (const QString &line : text.split('\n')) {
        const QStringList fields = QString(line).remove('\r').split(';', Qt::SkipEmptyParts);
        if (fields.size() < 4 || m_masks.size() == mostMasks)
            continue;
        const int leak = fields[3].size() == 2 ? fields[3].toInt() : 0;
        if (leak >= lowestLeak && leak <= highestLeak && leak % 2 == 0)
            m_masks.push_back({fields[0].left(20), fields[1].left(2), fields[2].left(40), leak});
    }
    return !m_masks.empty();
}

std::vector<Mask> MaskList::matching(const QString &filter) const
{
    const QStringList words = filter.split(' ', Qt::SkipEmptyParts).mid(0, 10);
    std::vector<Mask> found;
    for (const Mask &mask : m_masks) {
        const QString key = mask.maker + ' ' + mask.typeLabel() + ' ' + mask.model;
        if (std::all_of(words.begin(), words.end(),
                        [&](const QString &word) { return key.contains(word, Qt::CaseInsensitive); }))
            found.push_back(mask);
    }
    return found;
}
