#include "common/graphs/canvas/text_layout.h"

#include <QTextBoundaryFinder>

#include <algorithm>

namespace
{

constexpr double columnWidth = 66; // of tabbed texts without tab stops
constexpr double tolerance = 0.5;  // a rectangle made from a measured size holds its text

struct Column {
    QString text;
    double x = 0;
};

std::vector<Column> columns(const QString &line, const std::vector<double> &stops)
{
    std::vector<Column> result;
    const QStringList pieces = line.split('\t', stops.empty() ? Qt::SkipEmptyParts : Qt::KeepEmptyParts);
    for (const QString &piece : pieces) {
        const std::size_t index = result.size();
        double x = index * columnWidth;
        if (!stops.empty() && index > 0)
            x = index <= stops.size() ? stops[index - 1]
                                      : stops.back() + (index - stops.size()) * columnWidth;
        result.push_back({piece, x});
    }
    return result;
}

double lineWidth(const QString &line, const CTextBox &box, const FontMeasure &font)
{
    if (!line.contains('\t'))
        return font.width(line);
    double width = 0;
    for (const Column &column : columns(line, box.GetTabs()))
        width = std::max(width, column.x + font.width(column.text));
    return width;
}

QString shortened(const QString &text, double room, const FontMeasure &font)
{
    if (font.width(text) <= room + tolerance)
        return text;
    qsizetype fits = 0, tooLong = text.size();
    while (tooLong - fits > 1) {
        const qsizetype middle = (fits + tooLong) / 2;
        (font.width(text.left(middle) + u'…') <= room + tolerance ? fits : tooLong) = middle;
    }
    return text.left(fits).trimmed() + u'…';
}

/// Adds the full lines of a word that is wider than the room, and answers the rest.
QString breakWord(const QString &word, double room, const FontMeasure &font, QStringList &lines)
{
    if (font.width(word) <= room + tolerance)
        return word;
    QTextBoundaryFinder characters(QTextBoundaryFinder::Grapheme, word);
    qsizetype start = 0, fits = characters.toNextBoundary();
    for (qsizetype end = characters.toNextBoundary(); end > 0; end = characters.toNextBoundary()) {
        if (font.width(word.mid(start, end - start)) > room + tolerance) {
            lines << word.mid(start, fits - start);
            start = fits;
        }
        fits = end;
    }
    return word.mid(start);
}

/// Breaks at line feeds and, with a width, at blanks; a word wider than that between its characters.
QStringList brokenLines(QString text, double wrapWidth, const FontMeasure &font)
{
    QStringList lines = text.remove('\r').split('\n');
    if (wrapWidth <= 0)
        return lines;
    QStringList result;
    for (const QString &line : lines) {
        if (line.contains('\t') || font.width(line) <= wrapWidth + tolerance) {
            result << line;
            continue;
        }
        QString current;
        for (const QString &word : line.split(' ')) {
            const QString longer = current.isEmpty() ? word : current + ' ' + word;
            if (font.width(longer) <= wrapWidth + tolerance) {
                current = longer;
                continue;
            }
            if (!current.isEmpty())
                result << current;
            current = breakWord(word, wrapWidth, font, result);
        }
        result << current;
    }
    return result;
}

double startOf(double room, double used, int align)
{
    return align == 0 ? 0 : align == 1 ? (room - used) / 2 : room - used;
}

double clockwise(TXT_ORIENTATION orientation)
{
    switch (orientation) {
    case TXT_ORIENTATION::Degrees270:
        return 90;
    case TXT_ORIENTATION::Degrees180:
        return 180;
    case TXT_ORIENTATION::Degrees90:
        return 270;
    case TXT_ORIENTATION::Horizontal:
        break;
    }
    return 0;
}

double lineHeight(const FontMeasure &font)
{
    return font.ascent + font.descent;
}

} // namespace

TextLayout layOutText(const QString &text, const CDoubleRect &area, const CTextBox &box, Fit fit,
                      const FontMeasure &font)
{
    TextLayout layout;
    QRectF room = area.toRectF();
    auto h = static_cast<int>(box.GetHAlign()), v = static_cast<int>(box.GetVAlign());
    layout.angle = clockwise(box.GetOrientation());
    if (layout.angle != 0) {
        // A turned text is centred both ways and never cut.
        layout.centre = room.center();
        room = {};
        h = v = 1;
        fit = Fit::Overflow;
    }

    const double height = lineHeight(font);
    const bool wraps = fit != Fit::OneLine && layout.angle == 0 && room.height() + tolerance >= 2 * height;
    QStringList lines = brokenLines(text, wraps ? room.width() : 0, font);
    if (fit == Fit::Wrap && height > 0) {
        const auto fitting = static_cast<qsizetype>((room.height() + tolerance) / height);
        lines = lines.mid(0, std::max<qsizetype>(fitting, 1));
    }

    double y = room.top() + startOf(room.height(), lines.size() * height, v);
    if (box.GetFirstBaseLine() == 1)
        y += height - font.descent;
    const double top = y;
    double left = room.right(), right = room.left();
    const auto put = [&](const QString &piece, double x) {
        left = std::min(left, x);
        right = std::max(right, x + font.width(piece));
        layout.pieces.push_back({piece, QPointF(x, y + font.ascent)});
    };
    for (const QString &line : lines) {
        if (line.contains('\t')) {
            const auto pieces = columns(line, box.GetTabs());
            for (std::size_t i = 0; i < pieces.size(); ++i) {
                const auto &[piece, x] = pieces[i];
                const double end = i + 1 < pieces.size() ? pieces[i + 1].x : room.width();
                put(fit == Fit::OneLine ? shortened(piece, end - x, font) : piece, room.left() + x);
            }
        } else {
            const QString shown = fit == Fit::OneLine ? shortened(line, room.width(), font) : line;
            put(shown, room.left() + startOf(room.width(), font.width(shown), h));
        }
        y += height;
    }
    layout.extent = QRectF(left, top, right - left, lines.size() * height);
    return layout;
}

QSizeF measureText(const QString &text, const CTextBox &box, double wrapWidth, const FontMeasure &font)
{
    const QStringList lines = brokenLines(text, wrapWidth, font);
    double width = 0;
    for (const QString &line : lines)
        width = std::max(width, lineWidth(line, box, font));
    return {width, lines.size() * lineHeight(font)};
}

QStringList wrappedLines(Canvas &canvas, const QString &text, const CTextBox &box, double width)
{
    return brokenLines(text, width,
                       {0, 0, [&](const QString &line) { return canvas.textSize(line, box).width(); }});
}
