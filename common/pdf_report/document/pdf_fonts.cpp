#include "common/pdf_report/document/pdf_fonts.h"

#include "common/controls/style/look.h"
#include "common/pdf_report/document/pdf_exception.h"

#include <QFileInfo>
#include <QRawFont>

#include <hpdf.h>

#include <algorithm>
#include <bitset>
#include <mutex>

namespace
{

/// The PDF library cannot tell: it draws a box for what is missing.
bool hasCharacter(const QString &fontFile, QChar character)
{
    static std::mutex mutex;
    static std::map<QString, std::bitset<0x10000>> known;
    const std::lock_guard lock(mutex);
    const auto [entry, isNew] = known.try_emplace(fontFile);
    if (isNew) {
        const QRawFont font(fontFile, 12);
        for (uint code = ' '; code < entry->second.size(); ++code)
            entry->second[code] = !QChar::isSurrogate(code) && font.supportsCharacter(code);
    }
    return entry->second[character.unicode()];
}

/// Accents joined to their letters, and one "?" for each character that needs more than 16 bits.
QString printable(const QString &text)
{
    QString result = text.normalized(QString::NormalizationForm_C);
    result.removeIf([](QChar character) { return character.isLowSurrogate(); });
    return result;
}

} // namespace

PdfFace::PdfFace(PdfFonts &fonts, const QString &name, bool bold, bool italic) : m_fonts(fonts)
{
    const auto families = look::fontFamilies();
    const auto own = static_cast<std::size_t>(&look::fontFamily(name) - families.data());
    m_files.push_back(families[own].file(bold, italic));
    // In the table's order, so that the large fonts come last whatever the face is.
    for (std::size_t i = 0; i < families.size(); ++i)
        if (i != own)
            m_files.push_back(families[i].file(bold, italic));
    std::erase_if(m_files, [](const QString &file) { return !QFileInfo(file).isReadable(); });
    if (m_files.empty())
        throw CPDFException(HPDF_FILE_OPEN_ERROR, families[own].file(bold, italic));
}

const PdfFace::Glyph &PdfFace::glyph(QChar character)
{
    if (const auto known = m_glyphs.find(character.unicode()); known != m_glyphs.end())
        return known->second;
    const bool isBlank = character.category() == QChar::Other_Control || character.isSpace();
    QChar shown = character;
    auto file = std::ranges::find_if(m_files, [&](const QString &name) { return hasCharacter(name, shown); });
    if (file == m_files.end() || character.category() == QChar::Other_Control) {
        shown = isBlank ? ' ' : '?';
        file = m_files.begin();
    }
    const PdfObject font = m_fonts.embedded(*file);
    const Glyph found{font, shown, HPDF_Font_GetUnicodeWidth(font, shown.unicode())};
    return m_glyphs.emplace(character.unicode(), found).first->second;
}

FontMeasure PdfFace::measure(double size)
{
    const PdfObject font = m_fonts.embedded(m_files.front());
    const double unit = size / 1000;
    return {HPDF_Font_GetAscent(font) * unit, -HPDF_Font_GetDescent(font) * unit,
            [this, unit](const QString &text) {
                double width = 0;
                for (const QChar character : printable(text))
                    width += glyph(character).width;
                return width * unit;
            }};
}

std::vector<PdfFace::Run> PdfFace::runs(const QString &text)
{
    constexpr qsizetype longestRun = 4000; // the library's strings have a limit
    std::vector<Run> result;
    for (const QChar character : printable(text)) {
        const Glyph &next = glyph(character);
        if (result.empty() || result.back().font != next.font || result.back().text.size() == longestRun)
            result.push_back({next.font, {}});
        result.back().text += next.shown;
    }
    return result;
}

PdfFace &PdfFonts::face(const QString &name, bool bold, bool italic)
{
    return m_faces.try_emplace({name, bold, italic}, *this, name, bold, italic).first->second;
}

PdfObject PdfFonts::embedded(const QString &fontFile)
{
    if (const auto known = m_embedded.find(fontFile); known != m_embedded.end())
        return known->second;
    const char *name = HPDF_LoadTTFontFromFile(m_file.handle(), QFile::encodeName(fontFile), HPDF_TRUE);
    m_file.check(fontFile);
    const PdfObject font = HPDF_GetFont(m_file.handle(), name, "UTF-8");
    m_file.check(fontFile);
    return m_embedded[fontFile] = font;
}
