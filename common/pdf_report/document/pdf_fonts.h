#pragma once

#include "common/graphs/canvas/text_layout.h"
#include "common/pdf_report/document/pdf_file.h"

#include <QFont>
#include <QPainterPath>

#include <map>
#include <tuple>
#include <unordered_map>

/// One face on paper. Characters that it lacks come from the other families; a font file is embedded when
/// its first character is measured or drawn. What the PDF library cannot set (scripts that these fonts lack
/// or that run from right to left, characters beyond 16 bits) is drawn as the outlines that the screen shows.
class PdfFace
{
public:
    /// Widths and outlines come in thousandths of the font's size.
    static constexpr int unitsInSize = 1000;

    /// A stretch of a text in one font.
    struct Run {
        PdfObject font; ///< null: it is drawn by its outline()
        QString text;
        double width = 0;
    };

    PdfFace(class PdfFonts &fonts, const QString &name, bool bold, bool italic);

    FontMeasure measure(double size);
    std::vector<Run> runs(const QString &text);
    /// From the start of its base line, y down.
    QPainterPath outline(const QString &text) const;

private:
    struct Glyph {
        PdfObject font;
        QString shown;
        int width;
    };
    const Glyph &glyph(char32_t character);
    Glyph findGlyph(char32_t character);

    PdfFonts &m_fonts;
    std::vector<QString> m_files; // its own first
    QFont m_screenFont;
    std::unordered_map<char32_t, Glyph> m_glyphs;
};

/// The faces and embedded fonts of one document.
class PdfFonts
{
public:
    explicit PdfFonts(PdfFile &file) : m_file(file) {}

    /// Throws CPDFException when no font at all is installed.
    PdfFace &face(const QString &name, bool bold, bool italic);
    PdfObject embedded(const QString &fontFile);

private:
    PdfFile &m_file;
    std::map<std::tuple<QString, bool, bool>, PdfFace> m_faces;
    std::map<QString, PdfObject> m_embedded;
};
