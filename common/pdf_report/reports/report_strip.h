#pragma once

#include "common/graphs/canvas/canvas.h"

#include <limits>

class CGraph;

/// A stretch of a report over its whole width that is never divided: a line of text, a row of a table.
/// Its parts are placed from the left edge of the report and from its own top.
struct ReportStrip {
    /// How firmly it holds on to the next strip when a page ends.
    enum class Tie { None, Group, Block, Always };

    struct Shade {
        CDoubleRect area;
        CColor color;
    };
    struct Text {
        QString line;
        CDoubleRect area;
        CTextBox box;
    };
    struct Graph {
        const CGraph *graph;
        CDoubleRect area; ///< may reach down beside the following strips
    };

    double spaceAbove = 0; ///< falls away at the top of a page
    double height = 0;
    Tie tie = Tie::Group;
    bool startsPage = false;
    /// Inside a frame, which ends where the tie is None and at the end of a page.
    bool isFramed = false;
    std::vector<Shade> shades;
    std::vector<QLineF> rules;
    std::vector<Text> texts;
    std::vector<Graph> graphs;

    void draw(Canvas &canvas, const QPointF &corner) const;
};

/// What a report is laid out for; a window has no page.
struct ReportRoom {
    double width = 0, pageHeight = std::numeric_limits<double>::infinity();

    /// A strip leaves room on its page for the titles above it.
    double tallestStrip() const { return 0.85 * pageHeight; }
};

/// Measures and wraps the texts of one report.
class ReportTexts
{
public:
    /// The font replaces that of every style, unless it is empty.
    ReportTexts(Canvas &canvas, QString font) : m_canvas(canvas), m_font(std::move(font)) {}

    Medium medium() const { return m_canvas.medium(); }
    /// As it is drawn: in the report's font, in the middle of its line.
    CTextBox style(CTextBox box) const;
    double width(const QString &text, const CTextBox &box) const;
    double lineHeight(const CTextBox &box) const;
    QStringList lines(QString text, const CTextBox &box, double width) const;

private:
    Canvas &m_canvas;
    QString m_font;
};

/// What a column needs for its longest word, and for its longest text.
struct ColumnNeed {
    double least = 0, whole = 0;

    void include(const ReportTexts &texts, const QString &text, const CTextBox &box, double padding);
};

/// Widths within the room: the widest columns are wrapped first, and words are broken last.
std::vector<double> fitColumns(const std::vector<ColumnNeed> &needs, double room);
