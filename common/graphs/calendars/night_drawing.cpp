#include "common/graphs/calendars/night_drawing.h"

#include "common/foundation/patient/oximetry_index.h"
#include "common/foundation/texts/interface_language.h"
#include "common/foundation/texts/texts.h"
#include "common/graphs/charts/chart_frame.h"

#include <algorithm>
#include <cmath>

namespace
{

using Column = NightLayout::Column;

constexpr double pixel = pointsPerPixel;
constexpr double hairline = 0.25;
constexpr double gap = 4;
constexpr double legendPitch = 15;
constexpr int slotsBeforeTitle = 4;
constexpr quint16 weekdayFirst = 1036;

const QString flowPicture = QStringLiteral("night-flow");

/// What paper writes in place of a recording's picture.
Txt recordingLetters(const QString &picture)
{
    if (picture == flowPicture)
        return Txt::FlowLetter;
    if (picture == "night-oximetry")
        return Txt::OximetryLetters;
    return picture == "night-polygraphy" ? Txt::PolygraphyLetters : Txt::SignalsLetters;
}

CTextBox aligned(CTextBox box, HAlign align, double sizeFactor = 1)
{
    box.SetHAlign(align);
    box.SetVAlign(VAlign::Centre);
    box.SetFontSize(box.GetFontSize() * sizeFactor);
    return box;
}

CDoubleRect centredIn(const CDoubleRect &cell, double width, double height)
{
    const double left = (cell.left + cell.right - width) / 2, top = (cell.top + cell.bottom - height) / 2;
    return {left, top, left + width, top + height};
}

/// One drawing of the calendar, from the legends down to the rows.
class NightPainter
{
public:
    NightPainter(Canvas &canvas, const NightScene &scene)
        : m_canvas(canvas), m_scene(scene), m_layout(scene.layout),
          m_onScreen(canvas.medium() == Medium::Screen),
          m_greys(BASIC_COLOR::VeryLightGrey, BASIC_COLOR::NearBlack, scene.data.palette.minimum(),
                  scene.data.palette.maximum())
    {
    }

    void legends();
    void heads();
    void rows();

private:
    struct Paint {
        CColor color;
        Fill fill = Fill::Solid;
    };

    Paint paintOf(double value) const;
    double width(const QString &text, const CTextBox &box) { return m_canvas.textSize(text, box).width(); }
    void write(const QString &text, const CDoubleRect &room, const CTextBox &box)
    {
        m_canvas.text(text, room, box, Fit::Overflow);
    }
    void fill(const CDoubleRect &area, const CColor &color);
    void block(CDoubleRect area, const Paint &paint);
    void square(const CDoubleRect &area, std::optional<COLORREF> color);

    void colorScale(const CDoubleRect &room);
    void hourBands(double top, double bottom, const CColor &color);
    void hourLines(double bottom);
    void blocks(int night);
    void symbols(int night);
    void indicators(int night);
    void dates();
    void separators();

    Canvas &m_canvas;
    const NightScene &m_scene;
    const NightLayout &m_layout;
    const bool m_onScreen;
    const ShadingPalette m_greys;
};

NightPainter::Paint NightPainter::paintOf(double value) const
{
    if (!std::isfinite(value))
        return {BASIC_COLOR::Grey, Fill::None};
    Paint paint;
    const ShadingPalette &palette = m_scene.blackAndWhite ? m_greys : m_scene.data.palette;
    const InRange range = palette.GetColorFromValue(value, paint.color);
    if (range != InRange::Inside)
        paint.fill = Fill::HatchedUp;
    if (range == InRange::Below && m_scene.blackAndWhite) {
        // The lightest grey would not show as hatching: the darkest does, slanted the other way.
        palette.GetColorFromValue(palette.maximum(), paint.color);
        paint.fill = Fill::HatchedDown;
    }
    return paint;
}

void NightPainter::fill(const CDoubleRect &area, const CColor &color)
{
    m_canvas.setNoPen();
    m_canvas.setFill(color);
    m_canvas.rectangle(area);
}

void NightPainter::block(CDoubleRect area, const Paint &paint)
{
    if (paint.fill == Fill::Solid && !m_scene.blackAndWhite) {
        fill(area, paint.color);
        return;
    }
    if (m_onScreen) // an outline covers the pixel that begins at its coordinate
        area.DeflateRect(0, 0, pixel, pixel);
    // The lightest greys need an edge to be told from the paper.
    const bool grey = paint.fill == Fill::Solid;
    m_canvas.setPen(grey ? BASIC_COLOR::DarkGrey : paint.color, grey ? hairline : 0.5);
    m_canvas.setFill(paint.color, paint.fill);
    m_canvas.rectangle(area);
}

/// An indicator or its sample in a legend; a figure that could not be computed leaves it empty.
void NightPainter::square(const CDoubleRect &area, std::optional<COLORREF> color)
{
    m_canvas.setPen(BASIC_COLOR::Grey, hairline);
    m_canvas.setFill(color ? CColor(*color) : CColor(BASIC_COLOR::White), color ? Fill::Solid : Fill::None);
    m_canvas.rectangle(area);
}

void NightPainter::colorScale(const CDoubleRect &room)
{
    const ValueRange &range = m_scene.colorScale;
    const std::vector<double> values = graduations(range.min, range.max, range.step);
    const CTextBox font = aligned(m_scene.data.x.labels, HAlign::Centre, 0.9);
    const double labelWidth = width(valueLabel(range.format, range.max), font);
    const double wanted = std::max(room.Height(), labelWidth + gap);
    const double cellWidth = std::min(wanted, room.Width() / static_cast<double>(values.size() + 2));
    const auto labelEach = static_cast<std::size_t>((labelWidth + pixel) / cellWidth) + 1;

    CDoubleRect cell(room.left, room.top, room.left + cellWidth, room.bottom);
    const auto put = [&](const Paint &paint, const QString &label) {
        block(cell, paint);
        write(label, {cell.left, cell.top - font.GetFontSize() - 3, cell.right, cell.top}, font);
        cell.OffsetRect(cellWidth, 0);
    };
    // The two ends show how values beyond the palette look, also where it reaches further than the scale.
    put(paintOf(m_scene.data.palette.minimum() - 1.0), "<");
    for (std::size_t i = 0; i < values.size(); ++i)
        put(paintOf(values[i]), i % labelEach == 0 ? valueLabel(range.format, values[i]) : QString());
    put(paintOf(m_scene.data.palette.maximum() + 1.0), ">");
}

void NightPainter::legends()
{
    const CDoubleRect &area = m_layout.area();
    const CTextBox captionFont = aligned(m_scene.data.x.labels, HAlign::Right);
    const CTextBox font = aligned(m_scene.data.x.labels, HAlign::Left, m_onScreen ? 0.9 : 1);
    const double side = 0.9 * m_scene.data.x.fontSize() * (m_onScreen ? 1.25 : 1.5);
    const auto all = m_scene.indicators.legends();
    double slot = 0, titleWidth = 0;
    for (const auto &legend : all) {
        titleWidth = std::max(titleWidth, width(legend.title, font));
        for (const auto &entry : legend.entries)
            slot = std::max(slot, side + width(entry.text, font) + 2.5 * gap);
    }

    // The scale follows its caption; paper centres the two. The legends start under the scale if they can.
    const double left = m_layout.heads().left, right = area.right - 2 * gap;
    const double captionWidth = width(m_scene.data.x.caption, captionFont);
    const double legendsWidth = slotsBeforeTitle * slot + titleWidth;
    const double indent = m_onScreen ? 0 : (area.Width() - captionWidth - legendsWidth) / 2 - 4 * gap;
    const double scaleLeft = left + std::max(indent, 0.0) + captionWidth + gap;
    const double legendsLeft = std::max(left, std::min(scaleLeft, right - legendsWidth));

    const double top = area.top + (m_onScreen ? 36 : 33); // under the title and the numbers of the scale
    CDoubleRect line(scaleLeft, top, m_layout.plot().right - gap, top + side);
    write(m_scene.data.x.caption, {left, line.top, scaleLeft - gap, line.bottom}, captionFont);
    if (line.right > line.left)
        colorScale(line);
    for (const auto &legend : all) {
        line.OffsetRect(0, legendPitch);
        double x = legendsLeft;
        for (const auto &entry : legend.entries) {
            const double inset = m_onScreen ? pixel : 0;
            square({x, line.top, x + side - inset, line.bottom - inset}, entry.color);
            write(entry.text, {x + side + 3, line.top, x + slot, line.bottom}, font);
            x += slot;
        }
        // A title too long for the column of titles follows its last entry.
        const double column = legendsLeft + slotsBeforeTitle * slot;
        const double titleLeft = column + width(legend.title, font) <= right + pixel ? column : x;
        if (titleLeft < right)
            m_canvas.text(legend.title, {titleLeft, line.top, right + pixel, line.bottom}, font);
    }
}

void NightPainter::hourBands(double top, double bottom, const CColor &color)
{
    for (int hour = -12; hour < 12; hour += 2)
        fill({m_layout.x(hour), top, m_layout.x(hour + 1), bottom}, color);
}

void NightPainter::hourLines(double bottom)
{
    std::vector<QLineF> lines;
    for (int hour = -12; hour <= 12; ++hour)
        lines.emplace_back(m_layout.x(hour), m_layout.plot().top, m_layout.x(hour), bottom);
    m_canvas.setPen(BASIC_COLOR::NearBlack, hairline);
    m_canvas.lines(lines);
}

void NightPainter::heads()
{
    const CDoubleRect band = m_layout.heads();
    fill(band, m_onScreen ? BASIC_COLOR::VeryLightGrey : BASIC_COLOR::LightGrey);
    if (m_onScreen)
        hourBands(band.top, band.bottom, BASIC_COLOR::LightGrey);

    CDoubleRect date = m_layout.cell(band, Column::Date);
    date.left += 2;
    write(text(Txt::Date), date, aligned(m_scene.data.y.labels, HAlign::Left));
    const CTextBox font = aligned(m_scene.data.y.labels, HAlign::Centre, 0.9);
    const auto [index, leak, use] = m_scene.indicators.columnHeads();
    write(index, m_layout.cell(band, Column::Index), font);
    write(leak, m_layout.cell(band, Column::Leak), font);
    write(use, m_layout.cell(band, Column::Use), font);

    const CTextBox hours = aligned(m_scene.data.x.labels, HAlign::Centre, 0.9);
    const double needed = (width("00", hours) + pixel) / (m_layout.x(1) - m_layout.x(0));
    const int labelEach = static_cast<int>(std::min(needed, 24.0)) + 1;
    for (int hour = -12; hour < 12; hour += labelEach)
        write(formatText("%02d", (hour + 24) % 24),
              {m_layout.x(hour), band.top, m_layout.x(hour + 1), band.bottom}, hours);
}

void NightPainter::blocks(int night)
{
    const CDoubleRect row = m_layout.row(night);
    // Clear of the separators, so that each night reads as one bar.
    const double top = row.top + (m_onScreen ? 2 * pixel : 1), bottom = row.bottom - (m_onScreen ? pixel : 1);
    for (const NightRows::Piece &piece : m_scene.rows.pieces(night)) {
        const double left = m_layout.x(piece.from);
        block({left, top, std::max(m_layout.x(piece.to), left + pixel), bottom},
              paintOf(piece.block->GetValue()));
    }
}

void NightPainter::symbols(int night)
{
    const CDoubleRect row = m_layout.row(night);
    const double side = std::min(10.0, row.Height() - (m_onScreen ? pixel : 3));
    if (const QString picture = recordingPicture(m_scene.data, night); !picture.isEmpty()) {
        const CDoubleRect cell = m_layout.cell(row, Column::Recording);
        if (m_onScreen)
            m_canvas.symbol(picture, centredIn(cell, side, side));
        else
            write(text(recordingLetters(picture)), cell, aligned(m_scene.data.x.labels, HAlign::Centre));
    }
    if (m_scene.data.settingChangeNights.contains(night)) {
        const CDoubleRect cell = m_layout.cell(row, Column::Settings);
        drawSettingsChangedSymbol(m_canvas, centredIn(cell, m_onScreen ? side : cell.Width(), side));
    }
}

void NightPainter::indicators(int night)
{
    const NightIndicators &classes = m_scene.indicators;
    const NightIndicators::Figures *figures = classes.of(night);
    if (!figures)
        return;
    const CDoubleRect row = m_layout.row(night);
    const auto place = [&](Column column, double width) {
        return centredIn(m_layout.cell(row, column), width, m_onScreen ? 8 * pixel : 7);
    };
    const auto known = [](double figure, COLORREF color) {
        return std::isfinite(figure) ? std::optional(color) : std::nullopt;
    };
    const double leak = classes.shownLeak(*figures);
    square(place(Column::Index, 12 * pixel), known(figures->index, classes.GetIAHColor(figures->index)));
    square(place(Column::Leak, 12 * pixel), known(leak, classes.GetDisplayLeakColor(leak)));

    const CDoubleRect gauge = place(Column::Use, 24 * pixel);
    if (std::isfinite(figures->use) && figures->use > 0) {
        const double filled = gauge.Width() * std::min(figures->use, 100.0) / 100;
        fill({gauge.left, gauge.top, gauge.left + filled, gauge.bottom},
             CColor(NightIndicators::useColor(figures->use)));
    }
    square(gauge, std::nullopt);
}

void NightPainter::dates()
{
    const DayRange nights = m_layout.shown();
    const quint16 language = m_onScreen ? m_scene.language : weekdayFirst;
    CTextBox font = aligned(m_scene.dates, HAlign::Left);
    const double dateWidth = width(dateOfDay(nights.first).FormatDate(0, 0, language), font);
    font.SetTabs({language == InterfaceLanguage::Japanese ? dateWidth + 2 : 2 * font.GetFontSize()});
    const auto withWeekday = [&](int night) {
        QString label = dayLabel(night, language);
        const qsizetype blank =
            language == InterfaceLanguage::Japanese ? label.lastIndexOf(' ') : label.indexOf(' ');
        return blank < 0 ? label : label.replace(blank, 1, '\t');
    };
    double widest = 0;
    for (int night = nights.first; night < nights.first + 7; ++night)
        widest = std::max(widest, width(withWeekday(night), font));

    for (int night = nights.first; night <= nights.last; ++night) {
        CDoubleRect cell = m_layout.cell(m_layout.row(night), Column::Date);
        if (m_onScreen && m_scene.selection.contains(night))
            fill(cell, BASIC_COLOR::PaleBlueGrey);
        cell.left += 2;
        if (m_onScreen)
            cell.top += pixel;
        const bool fits = !m_onScreen || widest <= cell.Width();
        write(fits ? withWeekday(night) : dateOfDay(night).FormatDate(0, 0, language), cell, font);
    }
}

void NightPainter::separators()
{
    std::vector<QLineF> plain, afterSunday;
    for (int night = m_layout.shown().first; night <= m_layout.shown().last + 1; ++night) {
        const CDoubleRect row = m_layout.row(night);
        (isMonday(night) ? afterSunday : plain).emplace_back(row.left, row.top, row.right, row.top);
    }
    m_canvas.setPen(BASIC_COLOR::LightGrey, hairline);
    m_canvas.lines(plain);
    m_canvas.setPen(BASIC_COLOR::Grey, hairline);
    m_canvas.lines(afterSunday);
}

void NightPainter::rows()
{
    const DayRange nights = m_layout.shown();
    const double bottom = m_layout.row(nights.last).bottom;
    if (!m_scene.blackAndWhite)
        hourBands(m_layout.plot().top, bottom, BASIC_COLOR::VeryLightGrey);
    dates();
    separators();
    if (m_scene.blackAndWhite)
        hourLines(bottom);
    for (int night = nights.first; night <= nights.last; ++night) {
        blocks(night);
        symbols(night);
        indicators(night);
    }
}

} // namespace

void drawNights(Canvas &canvas, const NightScene &scene)
{
    if (!scene.layout.hasRoom())
        return;
    canvas.save();
    NightPainter painter(canvas, scene);
    painter.legends();
    painter.heads();
    painter.rows();
    canvas.restore();
}

QString recordingPicture(const ChartData &data, int night)
{
    if (const auto oximetry = data.oximetryNights.find(night); oximetry != data.oximetryNights.end())
        return CSLDataOxyIndex::Get_SPO2_CORDIX_status_resID(oximetry->second, {});
    return data.flowNights.contains(night) ? flowPicture : QString();
}
