#include "common/pdf_report/document/pdf_canvas.h"

#include "common/controls/style/icons.h"
#include "common/graphs/canvas/hatching.h"
#include "common/pdf_report/document/pdf_exception.h"

#include <QPainter>
#include <QPainterPath>

#include <hpdf.h>

#include <algorithm>
#include <cmath>

namespace
{

constexpr double thinnestLine = 0.25, longestDash = 100;
constexpr double farthest = 32767; // the format's limit for coordinates

HPDF_REAL real(double value)
{
    return static_cast<HPDF_REAL>(std::clamp(value, -farthest, farthest));
}

bool isFinite(const QPointF &point)
{
    return std::isfinite(point.x()) && std::isfinite(point.y());
}

bool isFinite(const CDoubleRect &area)
{
    return std::isfinite(area.Width()) && std::isfinite(area.Height());
}

bool hasSurface(const CDoubleRect &area)
{
    return isFinite(area) && area.Width() > 0 && area.Height() > 0;
}

QPainterPath outline(const std::vector<QPointF> &points)
{
    QPainterPath path;
    if (std::ranges::all_of(points, [](const QPointF &point) { return isFinite(point); }))
        path.addPolygon(QList<QPointF>(points.begin(), points.end()));
    return path;
}

QPainterPath outline(const std::vector<QLineF> &lines)
{
    QPainterPath path;
    for (const QLineF &line : lines) {
        if (isFinite(line.p1()) && isFinite(line.p2())) {
            path.moveTo(line.p1());
            path.lineTo(line.p2());
        }
    }
    return path;
}

QPainterPath outline(const CDoubleRect &area, double radius = 0)
{
    QPainterPath path;
    if (isFinite(area))
        path.addRoundedRect(area.toRectF(), radius, radius);
    return path;
}

/// The two most common sizes of the screen would look too large on paper.
double sizeOnPaper(const CTextBox &box)
{
    const double size = box.GetFontSize();
    if (size == 8 || size == 10)
        return size - 1;
    return size >= 1 ? std::min<double>(size, HPDF_MAX_FONTSIZE) : 1;
}

QSize printedPixels(const CDoubleRect &area)
{
    constexpr double dotsPerPoint = 300.0 / 72;
    const auto dots = [](double points) { return qCeil(std::min(points, farthest) * dotsPerPoint); };
    return {dots(area.Width()), dots(area.Height())};
}

} // namespace

PdfCanvas::PdfCanvas(QString defaultFace) : m_defaultFace(std::move(defaultFace)) {}

PdfCanvas::Document &PdfCanvas::document()
{
    if (!m_document)
        m_document.emplace();
    return *m_document;
}

void PdfCanvas::discardFile()
{
    m_document.reset();
    m_page = nullptr;
    m_ink = {};
    m_clips = 0;
    m_saved.clear();
}

void PdfCanvas::setPage(PdfObject page, double height)
{
    endClips(0);
    if (!m_saved.empty())
        m_ink = m_saved.front().ink;
    m_saved.clear();
    m_page = page;
    m_height = height;
}

bool PdfCanvas::hasDrawnOn(PdfObject page) const
{
    return m_document && m_document->drawnPages.contains(page);
}

PdfObject PdfCanvas::page() const
{
    if (!m_page)
        throw CPDFException(HPDF_INVALID_PAGE, "GetCurrentPage");
    return m_page;
}

template <typename Drawing>
void PdfCanvas::draw(const char *operation, Drawing drawing)
{
    Document &open = document();
    open.drawnPages.insert(page());
    if (m_ink.blend == Blend::Normal) {
        drawing();
    } else {
        if (!open.multiply) {
            open.multiply = HPDF_CreateExtGState(open.file.handle());
            open.file.check("CreateExtGState");
            HPDF_ExtGState_SetBlendMode(open.multiply, HPDF_BM_MULTIPLY);
        }
        HPDF_Page_GSave(m_page);
        HPDF_Page_SetExtGState(m_page, open.multiply);
        drawing();
        HPDF_Page_GRestore(m_page);
    }
    open.file.check(operation);
}

void PdfCanvas::save()
{
    m_saved.push_back({m_ink, m_clips});
}

void PdfCanvas::restore()
{
    if (m_saved.empty())
        return;
    m_ink = m_saved.back().ink;
    endClips(m_saved.back().clips);
    m_saved.pop_back();
}

void PdfCanvas::clip(const CDoubleRect &area, double radius)
{
    clipTo(outline(area, radius));
}

void PdfCanvas::clipTo(const QPainterPath &shape)
{
    HPDF_Page_GSave(page());
    file().check("GSave");
    ++m_clips;
    if (shape.isEmpty())
        HPDF_Page_Rectangle(m_page, 0, 0, 0, 0);
    else
        trace(shape);
    HPDF_Page_Eoclip(m_page);
    HPDF_Page_EndPath(m_page);
    file().check("Clip");
}

void PdfCanvas::endClips(int remaining)
{
    for (; m_clips > remaining; --m_clips)
        HPDF_Page_GRestore(m_page);
}

void PdfCanvas::setPen(const CColor &color, double width, double dashOn, double dashOff)
{
    m_ink.pen = Pen{color, width, dashOn, dashOff};
}

void PdfCanvas::setNoPen()
{
    m_ink.pen.reset();
}

void PdfCanvas::setFill(const CColor &color, Fill fill)
{
    m_ink.fillColor = color;
    m_ink.fill = fill;
}

void PdfCanvas::setBlend(Blend blend)
{
    m_ink.blend = blend;
}

void PdfCanvas::usePen(const Pen &pen)
{
    const QColor color(pen.color.rgb());
    HPDF_Page_SetRGBStroke(m_page, color.redF(), color.greenF(), color.blueF());
    HPDF_Page_SetLineWidth(m_page, real(pen.width > thinnestLine ? pen.width : thinnestLine));
    HPDF_Page_SetLineJoin(m_page, HPDF_ROUND_JOIN);
    const auto isDash = [](double length) { return length >= 1 && length <= longestDash; };
    if (isDash(pen.dashOn) && isDash(pen.dashOff)) {
        const HPDF_UINT16 dashes[] = {static_cast<HPDF_UINT16>(pen.dashOn),
                                      static_cast<HPDF_UINT16>(pen.dashOff)};
        HPDF_Page_SetDash(m_page, dashes, 2, 0);
        HPDF_Page_SetLineCap(m_page, HPDF_BUTT_END);
    } else {
        HPDF_Page_SetDash(m_page, nullptr, 0, 0);
        HPDF_Page_SetLineCap(m_page, HPDF_ROUND_END);
    }
}

void PdfCanvas::useFill(const CColor &value)
{
    const QColor color(value.rgb());
    HPDF_Page_SetRGBFill(m_page, color.redF(), color.greenF(), color.blueF());
}

void PdfCanvas::trace(const QPainterPath &path)
{
    // Hundredths of a point are finer than any printer, and further digits only swell the file.
    const auto rounded = [](double value) { return real(std::round(value * 100) / 100); };
    const auto x = [&](int i) { return rounded(path.elementAt(i).x); };
    const auto y = [&](int i) { return rounded(m_height - path.elementAt(i).y); };
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element element = path.elementAt(i);
        if (element.isMoveTo())
            HPDF_Page_MoveTo(m_page, x(i), y(i));
        else if (element.isLineTo())
            HPDF_Page_LineTo(m_page, x(i), y(i));
        else if (element.isCurveTo())
            HPDF_Page_CurveTo(m_page, x(i), y(i), x(i + 1), y(i + 1), x(i + 2), y(i + 2));
    }
}

void PdfCanvas::stroke(const QPainterPath &path, const Pen &pen)
{
    if (path.isEmpty())
        return;
    draw("Stroke", [&] {
        usePen(pen);
        trace(path);
        HPDF_Page_Stroke(m_page);
    });
}

void PdfCanvas::fill(const QPainterPath &path, const CColor &color)
{
    // A reader would show a shape without a surface as a hairline.
    if (path.controlPointRect().isEmpty())
        return;
    draw("Fill", [&] {
        useFill(color);
        trace(path);
        (path.fillRule() == Qt::WindingFill ? HPDF_Page_Fill : HPDF_Page_Eofill)(m_page);
    });
}

void PdfCanvas::paint(const QPainterPath &shape)
{
    if (m_ink.fill == Fill::Solid) {
        fill(shape, m_ink.fillColor);
    } else if (m_ink.fill != Fill::None && !shape.isEmpty()) {
        const QRectF sheet(0, 0, HPDF_Page_GetWidth(page()), m_height);
        clipTo(shape);
        stroke(outline(hatching(CDoubleRect(shape.boundingRect() & sheet), m_ink.fill)), {m_ink.fillColor});
        endClips(m_clips - 1);
    }
    if (m_ink.pen)
        stroke(shape, *m_ink.pen);
}

void PdfCanvas::lines(const std::vector<QLineF> &lines)
{
    if (m_ink.pen)
        stroke(outline(lines), *m_ink.pen);
}

void PdfCanvas::polyline(const std::vector<QPointF> &points)
{
    if (m_ink.pen)
        stroke(outline(points), *m_ink.pen);
}

void PdfCanvas::polygon(const std::vector<QPointF> &points)
{
    QPainterPath path = outline(points);
    path.closeSubpath();
    paint(path);
}

void PdfCanvas::rectangle(const CDoubleRect &area, double radius)
{
    paint(outline(area, radius));
}

void PdfCanvas::ellipse(const CDoubleRect &area)
{
    QPainterPath path;
    if (isFinite(area))
        path.addEllipse(area.toRectF());
    paint(path);
}

void PdfCanvas::gradient(const CDoubleRect &area, const CColor &top, const CColor &bottom)
{
    const QRgb from = top.rgb(), to = bottom.rgb();
    const auto mean = [&](int (*part)(QRgb)) {
        return static_cast<std::uint8_t>((part(from) + part(to)) / 2);
    };
    fill(outline(area), CColor(mean(qRed), mean(qGreen), mean(qBlue)));
}

PdfFace &PdfCanvas::face(const CTextBox &box)
{
    static const QString usual = CTextBox().GetFont();
    return document().fonts.face(box.GetFont() == usual ? m_defaultFace : box.GetFont(), box.isBold(),
                                 box.isItalic());
}

double PdfCanvas::text(const QString &text, const CDoubleRect &area, const CTextBox &box, Fit fit)
{
    if (text.isEmpty() || !isFinite(area))
        return 0;
    PdfFace &letters = face(box);
    const double size = sizeOnPaper(box);
    const TextLayout layout = layOutText(text, area, box, fit, letters.measure(size));
    const QTransform turn =
        QTransform::fromTranslate(layout.centre.x(), layout.centre.y()).rotate(layout.angle);
    if (box.hasBkColor())
        fill(outline(box.GetHighLight() ? CDoubleRect(turn.mapRect(layout.extent)) : area), box.GetBkColor());
    const double unit = size / PdfFace::unitsInSize;
    for (const auto &piece : layout.pieces) {
        QTransform start = QTransform(turn).translate(piece.baseline.x(), piece.baseline.y());
        for (const PdfFace::Run &run : letters.runs(piece.text)) {
            if (run.font)
                show(run, size, start, box.GetFontColor());
            else
                fill(QTransform(start).scale(unit, unit).map(letters.outline(run.text)), box.GetFontColor());
            start.translate(run.width * unit, 0);
        }
    }
    return layout.height();
}

void PdfCanvas::show(const PdfFace::Run &run, double size, const QTransform &start, const CColor &color)
{
    draw("ShowText", [&] {
        useFill(color);
        HPDF_Page_BeginText(m_page);
        HPDF_Page_SetTextMatrix(m_page, real(start.m11()), real(-start.m12()), real(-start.m21()),
                                real(start.m22()), real(start.dx()), real(m_height - start.dy()));
        HPDF_Page_SetFontAndSize(m_page, run.font, real(size));
        HPDF_Page_ShowText(m_page, run.text.toUtf8().constData());
        HPDF_Page_EndText(m_page);
    });
}

QSizeF PdfCanvas::textSize(const QString &text, const CTextBox &box, double wrapWidth)
{
    return measureText(text, box, wrapWidth, face(box).measure(sizeOnPaper(box)));
}

PdfObject PdfCanvas::embed(const QImage &image, const QSize &pixels)
{
    QImage flat(pixels, QImage::Format_RGB32);
    flat.fill(Qt::white);
    QPainter(&flat).drawImage(flat.rect(),
                              image.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    flat.convertTo(QImage::Format_RGB888);
    QByteArray unpadded;
    for (int y = 0; y < flat.height(); ++y)
        unpadded.append(reinterpret_cast<const char *>(flat.constScanLine(y)), flat.width() * 3);
    const PdfObject picture = HPDF_LoadRawImageFromMem(
        file().handle(), reinterpret_cast<const HPDF_BYTE *>(unpadded.constData()),
        static_cast<HPDF_UINT>(flat.width()), static_cast<HPDF_UINT>(flat.height()), HPDF_CS_DEVICE_RGB, 8);
    file().check("LoadImage");
    return picture;
}

void PdfCanvas::place(PdfObject picture, const CDoubleRect &area)
{
    const QRectF rect = area.toRectF();
    draw("DrawImage", [&] {
        HPDF_Page_DrawImage(m_page, picture, real(rect.left()), real(m_height - rect.bottom()),
                            real(rect.width()), real(rect.height()));
    });
}

void PdfCanvas::symbol(const QString &name, const CDoubleRect &area)
{
    if (!hasSurface(area) || icon(name).isNull())
        return;
    constexpr QSize pixels(128, 128);
    PdfObject &picture = document().symbols[name];
    if (!picture)
        picture = embed(iconImage(name, pixels), pixels);
    const double side = std::min(area.Width(), area.Height());
    QRectF square(0, 0, side, side);
    square.moveCenter(area.toRectF().center());
    // Multiplied, its white ground lets through what lies behind it.
    save();
    setBlend(Blend::Multiply);
    place(picture, CDoubleRect(square));
    restore();
}

void PdfCanvas::image(const QImage &image, const CDoubleRect &area)
{
    if (hasSurface(area) && !image.isNull())
        place(embed(image, printedPixels(area).boundedTo(image.size())), area);
}
