#include "common/pdf_report/reports/report_strip.h"

#include "common/controls/style/look.h"
#include "common/graphs/canvas/text_layout.h"
#include "common/graphs/charts/graph.h"

#include <algorithm>

void ReportStrip::draw(Canvas &canvas, const QPointF &corner) const
{
    const auto placed = [&](CDoubleRect area) {
        area.OffsetRect(corner.x(), corner.y());
        return area;
    };
    canvas.save();
    canvas.setNoPen();
    for (const auto &[area, color] : shades) {
        canvas.setFill(color);
        canvas.rectangle(placed(area));
    }
    if (!rules.empty()) {
        std::vector<QLineF> lines = rules;
        for (QLineF &line : lines)
            line.translate(corner);
        canvas.setPen(CColor(look::border), 0.5);
        canvas.lines(lines);
    }
    canvas.restore();
    for (const auto &[line, area, box] : texts)
        canvas.text(line, placed(area), box, Fit::Overflow);
    for (const auto &[graph, area] : graphs)
        graph->Draw(canvas, placed(area));
}

CTextBox ReportTexts::style(CTextBox box) const
{
    box.SetFont(m_font);
    box.SetVAlign(VAlign::Centre);
    return box;
}

double ReportTexts::width(const QString &text, const CTextBox &box) const
{
    return m_canvas.textSize(QString(text).replace('\t', ' '), style(box)).width();
}

double ReportTexts::lineHeight(const CTextBox &box) const
{
    return m_canvas.textSize(" ", style(box)).height();
}

QStringList ReportTexts::lines(QString text, const CTextBox &box, double width) const
{
    return wrappedLines(m_canvas, text.replace('\t', ' '), style(box), std::max(width, 1.0));
}

void ColumnNeed::include(const ReportTexts &texts, const QString &text, const CTextBox &box, double padding)
{
    // A longer word is an identifier, or a sentence in a script without blanks.
    constexpr double longestWord = 80;
    for (const QString &word : text.simplified().split(' ', Qt::SkipEmptyParts))
        least = std::max(least, std::min(texts.width(word, box), longestWord) + padding);
    if (!text.trimmed().isEmpty())
        whole = std::max({whole, least, texts.width(text, box) + padding});
}

std::vector<double> fitColumns(const std::vector<ColumnNeed> &needs, double room)
{
    const auto sumUpTo = [&](double limit) {
        double sum = 0;
        for (const auto &[least, whole] : needs)
            sum += std::clamp(limit, least, whole);
        return sum;
    };
    double fits = 0, tooWide = room;
    if (sumUpTo(room) <= room)
        fits = room;
    while (tooWide - fits > 0.01) {
        const double middle = (fits + tooWide) / 2;
        (sumUpTo(middle) <= room ? fits : tooWide) = middle;
    }
    const double squeeze = sumUpTo(fits) > room ? room / sumUpTo(fits) : 1;
    std::vector<double> widths;
    for (const auto &[least, whole] : needs)
        widths.push_back(std::clamp(fits, least, whole) * squeeze);
    return widths;
}
