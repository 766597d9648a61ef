#pragma once

#include "common/graphs/canvas/text_layout.h"
#include "common/pdf_report/document/pdf_file.h"

#include <map>
#include <tuple>
#include <unordered_map>

/// One face on paper. Characters that it lacks come from the other families; a font file is embedded when
/// its first character is measured or drawn.
class PdfFace
{
public:
    /// A stretch of a text in one font.
    struct Run {
        PdfObject font;
        QString text;
    };

    PdfFace(class PdfFonts &fonts, const QString &name, bool bold, bool italic);

    FontMeasure measure(double size);
    std::vector<Run> runs(const QString &text);

private:
    struct Glyph {
        PdfObject font;
        QChar shown;
        int width; // thousandths of the font's size
    };
    const Glyph &glyph(QChar character);

    PdfFonts &m_fonts;
    std::vector<QString> m_files; // its own first
    std::unordered_map<char16_t, Glyph> m_glyphs;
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
