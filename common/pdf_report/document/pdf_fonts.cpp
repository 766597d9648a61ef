#include "common/pdf_report/document/pdf_fonts.h"

#include "common/controls/style/look.h"
#include "common/pdf_report/document/pdf_exception.h"

#include <QFileInfo>
#include <QFontMetricsF>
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

bool runsFromRightToLeft(char32_t character)
{
    const QChar::Direction direction = QChar::direction(character);
    return direction == QChar::DirR || direction == QChar::DirAL;
}

/// Blanks, hyphens and the like take their direction from the words around them.
bool isBetweenWords(const QString &text)
{
    return std::ranges::none_of(text, [](QChar character) { return character.isLetterOrNumber(); });
}

/// Tells a reader that the codes in the text are Unicode. The library's own table says so with the operators
/// of an encoding, which do not belong there: some readers warn, others cannot search or copy.
void replaceUnicodeTable(PdfObject font)
{
    const auto table = static_cast<PdfObject>(HPDF_Dict_GetItem(font, "ToUnicode", HPDF_OCLASS_DICT));
    if (!table || !table->stream)
        return;
    QString content = "/CIDInit /ProcSet findresource begin 12 dict begin begincmap\n"
                      "/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def\n"
                      "/CMapName /Adobe-Identity-UCS def /CMapType 2 def\n"
                      "1 begincodespacerange <0000> <FFFF> endcodespacerange\n"
                      "1 beginbfrange <0000> <FFFF> <0000> endbfrange\n";
    // That range is for the converters of archives, which go by the first one alone. Strictly, the codes of a
    // range may differ in their last byte only: for all other readers these ranges hold.
    for (uint high = 0; high <= 0xFF; ++high)
        if (!QChar::isSurrogate(high << 8))
            content +=
                QString::asprintf("1 beginbfrange <%02X00> <%02XFF> <%02X00> endbfrange\n", high, high, high);
    content += "endcmap CMapName currentdict /CMap defineresource pop end end\n";
    HPDF_MemStream_FreeData(table->stream);
    HPDF_Stream_WriteStr(table->stream, content.toLatin1().constData());
    table->filter = HPDF_STREAM_FILTER_FLATE_DECODE;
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

    m_screenFont = look::font(1, bold);
    m_screenFont.setPixelSize(unitsInSize);
    m_screenFont.setItalic(italic);
}

const PdfFace::Glyph &PdfFace::glyph(char32_t character)
{
    const auto known = m_glyphs.find(character);
    return (known != m_glyphs.end() ? known : m_glyphs.emplace(character, findGlyph(character)).first)
        ->second;
}

PdfFace::Glyph PdfFace::findGlyph(char32_t character)
{
    const auto from = [this](const QString &file, QChar shown) {
        const PdfObject font = m_fonts.embedded(file);
        return Glyph{font, shown, HPDF_Font_GetUnicodeWidth(font, shown.unicode())};
    };
    const bool isControl = QChar::category(character) == QChar::Other_Control;
    if (!isControl && !QChar::requiresSurrogates(character) && !runsFromRightToLeft(character))
        for (const QString &file : m_files)
            if (hasCharacter(file, QChar(character)))
                return from(file, QChar(character));
    if (isControl || QChar::isSpace(character))
        return from(m_files.front(), ' ');
    const QString shown = QString::fromUcs4(&character, 1);
    if (QFontMetricsF(m_screenFont).inFontUcs4(character) && !outline(shown).isEmpty())
        return {nullptr, shown, 0};
    return from(m_files.front(), '?');
}

FontMeasure PdfFace::measure(double size)
{
    const PdfObject font = m_fonts.embedded(m_files.front());
    const double unit = size / unitsInSize;
    return {HPDF_Font_GetAscent(font) * unit, -HPDF_Font_GetDescent(font) * unit,
            [this, unit](const QString &text) {
                double width = 0;
                for (const Run &run : runs(text))
                    width += run.width;
                return width * unit;
            }};
}

std::vector<PdfFace::Run> PdfFace::runs(const QString &text)
{
    constexpr qsizetype longestRun = 4000; // the library's strings have a limit
    std::vector<Run> result;
    // Accents are joined to their letters: the library would set them beside.
    for (const char32_t character : text.normalized(QString::NormalizationForm_C).toUcs4()) {
        const Glyph &next = glyph(character);
        const std::size_t count = result.size();
        if (!next.font && count >= 2 && !result[count - 2].font && isBetweenWords(result.back().text)) {
            result[count - 2].text += result.back().text;
            result.pop_back();
        }
        if (result.empty() || result.back().font != next.font || result.back().text.size() >= longestRun)
            result.push_back({next.font, {}});
        result.back().text += next.shown;
        result.back().width += next.width;
    }
    for (Run &run : result)
        if (!run.font)
            run.width = QFontMetricsF(m_screenFont).horizontalAdvance(run.text);
    return result;
}

QPainterPath PdfFace::outline(const QString &text) const
{
    QPainterPath path;
    path.addText({}, m_screenFont, text);
    path.setFillRule(Qt::WindingFill); // joined letters overlap
    return path;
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
    replaceUnicodeTable(font);
    m_file.check(fontFile);
    return m_embedded[fontFile] = font;
}
