#include "common/graphs/canvas/gradient.h"

#include <algorithm>

void DrawGradientRect(Canvas &canvas, const CColor &first, const CColor &second, const CDoubleRect &area,
                      Qt::Orientation direction)
{
    if (direction == Qt::Vertical) {
        canvas.gradient(area, first, second);
        return;
    }
    constexpr int strips = 256; // one for each step that a channel can take
    const QRectF box = area.toRectF();
    canvas.save();
    canvas.setNoPen();
    for (int i = 0; i < strips; ++i) {
        const auto mixed = [&](int (*channel)(QRgb)) {
            const int from = channel(first.rgb()), to = channel(second.rgb());
            return static_cast<std::uint8_t>(from + (to - from) * i / (strips - 1));
        };
        canvas.setFill(CColor(mixed(qRed), mixed(qGreen), mixed(qBlue)));
        // Each strip reaches under the next, so that no seam shows on paper.
        canvas.rectangle({box.left() + box.width() * i / strips, box.top(),
                          box.left() + box.width() * std::min(i + 2, strips) / strips, box.bottom()});
    }
    canvas.restore();
}
