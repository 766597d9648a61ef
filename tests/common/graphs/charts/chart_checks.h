#pragma once

#include "common/graphs/charts/graph.h"
#include "tests/support/recording_canvas.h"

#include <QRegularExpression>
#include <QTransform>
#include <gtest/gtest.h>

using Kind = RecordingCanvas::Kind;

inline RecordingCanvas drawn(const CGraph &graph, const CDoubleRect &area, Medium medium,
                             const ChartPage &page = {})
{
    RecordingCanvas canvas(medium);
    graph.Draw(canvas, area, page);
    return canvas;
}

/// The texts that match, with blanks between them.
inline std::string textsLike(const RecordingCanvas &canvas, const QString &pattern)
{
    const std::vector<QString> texts = canvas.texts();
    return QStringList(texts.begin(), texts.end())
        .filter(QRegularExpression(pattern))
        .join(' ')
        .toStdString();
}

/// The shapes of one kind in that colour.
inline std::vector<RecordingCanvas::Call> shapes(const RecordingCanvas &canvas, Kind kind,
                                                 const CColor &color)
{
    auto found = canvas.of(kind);
    std::erase_if(
        found, [&](const auto &call) { return (call.ink.hasPen ? call.ink.pen : call.ink.fill) != color; });
    return found;
}

/// No text is shortened, leaves the area or lies over another.
inline void expectReadable(const RecordingCanvas &canvas, const CDoubleRect &area)
{
    std::vector<std::pair<QString, QRectF>> written;
    for (const auto &call : canvas.of(Kind::Text)) {
        const TextLayout layout =
            layOutText(call.text, call.area, call.box, call.fit, RecordingCanvas::measure(call.box));
        const double blank = 0.2 * call.box.GetFontSize(); // above and below the letters of a line
        QTransform turn;
        turn.translate(layout.centre.x(), layout.centre.y()).rotate(layout.angle);
        const QRectF ink = turn.mapRect(layout.extent.adjusted(0, blank, 0, -blank));
        EXPECT_TRUE(area.toRectF().contains(ink)) << call.text.toStdString();
        EXPECT_FALSE(layout.pieces.back().text.endsWith(u'…')) << call.text.toStdString();
        for (const auto &[other, place] : written)
            EXPECT_FALSE(place.intersects(ink)) << call.text.toStdString() << " over " << other.toStdString();
        written.emplace_back(call.text, ink);
    }
}
