#include "plugin/live/signals/real_curve_page.h"

#include "common/controls/style/look.h"
#include "common/controls/widgets/picture_buttons.h"
#include "plugin/device/download/download_data.h"
#include "plugin/live/signals/running_plot.h"

#include <QLabel>
#include <QPainter>
#include <QVBoxLayout>

#include <algorithm>
#include <cmath>

using namespace real_curve;

namespace
{

constexpr int axisWidth = 35, plotsLeft = 2 * axisWidth;
constexpr int columnWidth = 106, pixelsPerRecord = 2, valueLine = 18;

/// A plot or a strip, whose range stays three pixels clear of its edges.
struct Band {
    QRect area;
    int lowest, highest;
    std::vector<int> grid;

    /// What is beyond the range lies on the edge.
    int y(double value) const
    {
        const double share = (value - lowest) / (highest - lowest);
        const int y = area.bottom() - 3 - static_cast<int>(std::lround(share * (area.height() - 7)));
        return std::max(area.top() + 1, std::min(y, area.bottom() - 1));
    }
};

struct Layout {
    Band upperPlot, lowerPlot;
    Band volumePlot; ///< the lower one, with ten millilitres in place of a litre a minute
    std::array<Band, QuantityCount> strips;

    const Band &plotOf(std::size_t quantity) const
    {
        return quantity <= Pressure ? upperPlot : quantity == Volume ? volumePlot : lowerPlot;
    }
};

Layout layOut(const QSize &page)
{
    int top = look::gap;
    const auto next = [&](int percent, int gap) {
        const QRect area(plotsLeft, top, page.width() - plotsLeft - columnWidth,
                         (page.height() - 74) * percent / 100);
        top += area.height() + gap;
        return area;
    };
    Layout layout;
    layout.strips[Frequency] = {next(5, 3), 0, 40, {0, 20, 40}};
    layout.strips[Pressure] = {next(10, 3), 0, 40, {0, 20, 40}};
    layout.strips[Flow] = {next(10, 3), -100, 150, {-100, 0, 100}};
    layout.strips[Leak] = {next(5, 3), 0, 150, {0, 75, 150}};
    layout.strips[Volume] = {next(5, 10), 0, 1500, {0, 750, 1500}};
    layout.upperPlot = {next(30, 12), 0, 40, {0, 20, 40}};
    layout.lowerPlot = {next(35, 0), -100, 150, {-100, -50, 0, 50, 100, 150}};
    layout.volumePlot = {layout.lowerPlot.area, -1000, 1500, {0, 500, 1000, 1500}};
    return layout;
}

struct Curve {
    Txt name, unit;
    QColor colour;
    bool showsExtremes;
    int place, places; ///< of its value beside its plot
};

constexpr std::array<Curve, QuantityCount> curves{
    {{Txt::Frequency, Txt::Bpm, {0, 0, 255}, false, 0, 2},
     {Txt::Pressure, Txt::CmH2O, {0, 0, 0}, true, 1, 2},
     {Txt::Flow, Txt::LMin, {128, 0, 0}, true, 0, 3},
     {Txt::Leaks, Txt::LMin, {200, 13, 134}, false, 1, 3},
     {Txt::Volume, Txt::SessionMillilitres, {0, 128, 0}, false, 2, 3}}};

void paintGround(QPainter &painter, const Band &band, const QPen &gridPen)
{
    paintPlotGround(painter, band.area);
    painter.setPen(gridPen);
    for (const int value : band.grid)
        painter.drawLine(band.area.left(), band.y(value), band.area.right(), band.y(value));
}

void paintNumbers(QPainter &painter, const Band &plot, int right, const QColor &colour)
{
    painter.setPen(colour);
    for (const int value : plot.grid)
        painter.drawText(QRect(right - axisWidth, plot.y(value) - valueLine / 2, axisWidth - 4, valueLine),
                         Qt::AlignRight | Qt::AlignVCenter, QString::number(value));
}

void paintCurve(QPainter &painter, const Band &plot, const std::vector<Values> &points, std::size_t quantity)
{
    Trace trace;
    int x = plot.area.left();
    for (const Values &values : points) {
        trace.add(x, plot.y(values[quantity]));
        x += pixelsPerRecord;
    }
    trace.draw(painter, curves[quantity].colour);
}

/// Each column from its lowest to its highest value, and their middles joined.
void paintStrip(QPainter &painter, const Band &strip, const std::vector<Extremes> &columns,
                std::size_t quantity)
{
    QList<QLine> lines;
    int x = strip.area.left();
    std::optional<QPoint> before;
    for (const Extremes &column : columns) {
        const int top = strip.y(column.highest[quantity]), bottom = strip.y(column.lowest[quantity]);
        const QPoint middle(x, (top + bottom) / 2);
        lines.emplace_back(before.value_or(middle), middle);
        lines.emplace_back(x, top, x, bottom);
        before = middle;
        ++x;
    }
    painter.drawLines(lines);
}

void paintValue(QPainter &painter, const Band &plot, const History &history, std::size_t quantity)
{
    constexpr int numberWidth = 28;
    const Curve &curve = curves[quantity];
    QRect line(plot.area.right() + 7, plot.area.top() + curve.place * plot.area.height() / curve.places,
               columnWidth - 7, valueLine);
    painter.setFont(look::font(look::smallText, true));
    painter.drawText(line, Qt::AlignVCenter, text(curve.name));
    painter.setFont(look::font(look::smallText));
    const auto write = [&](const Values *values, const char *sign) {
        line.translate(0, valueLine);
        painter.drawText(QRect(line.topLeft(), QSize(numberWidth, valueLine)),
                         Qt::AlignRight | Qt::AlignVCenter,
                         values ? QString::number(std::lround((*values)[quantity])) : QStringLiteral("--"));
        painter.drawText(line.adjusted(numberWidth + 4, 0, 0, 0), Qt::AlignVCenter, text(curve.unit) + sign);
    };
    const std::optional<Extremes> &extremes = history.extremes();
    if (curve.showsExtremes) {
        write(extremes ? &extremes->highest : nullptr, " (+)");
        write(extremes ? &extremes->lowest : nullptr, " (-)");
    } else {
        write(extremes ? &history.points().back() : nullptr, "");
    }
}

MyButton *pictureButton(const char *name, const char *picture, Txt hint)
{
    auto *button = new MyButton;
    button->setObjectName(name);
    button->LoadButImage(picture);
    button->setToolTip(text(hint));
    button->setAccessibleName(text(hint));
    return button;
}

} // namespace

Page_RealCurveView::Page_RealCurveView(const CKestoAutoData &data, QWidget *parent)
    : Page_BaseView(data, parent), m_zoom(new QLabel),
      m_settings(pictureButton("curveSettings", "device-settings", Txt::Settings))
{
    setObjectName("realCurvePage");
    MyButton *zoom = pictureButton("curveZoom", "zoom", Txt::Zoom);
    MyButton *capture = pictureButton("curveCapture", "screenshot", Txt::RealCurveScreenshot);
    m_zoom->setObjectName("curveZoomText");
    m_zoom->setFont(look::font(look::smallText, true));
    showZoom();

    auto *column = new QVBoxLayout;
    column->addStrut(columnWidth);
    column->setSpacing(0);
    const std::pair<QWidget *, int> controls[] = {{zoom, 15}, {m_zoom, 2}, {m_settings, 20}, {capture, 20}};
    for (const auto &[control, gap] : controls) {
        column->addSpacing(gap);
        column->addWidget(control, 0, Qt::AlignHCenter);
    }
    column->addStretch();
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->addStretch(1);
    row->addLayout(column);

    connect(zoom, &MyButton::clicked, this, [this] {
        m_history.nextZoom();
        showZoom();
    });
    connect(m_settings, &MyButton::clicked, this, &Page_RealCurveView::settingsRequested);
    connect(capture, &MyButton::clicked, this, &Page_RealCurveView::captureRequested);
}

QPoint Page_RealCurveView::dialogCorner() const
{
    return mapToGlobal(layOut(size()).strips.front().area.topRight());
}

void Page_RealCurveView::showZoom()
{
    m_zoom->setText(formatText(Txt::RealCurveZoomFactor, m_history.zoom()));
}

void Page_RealCurveView::PreparePage()
{
    const int pixels = std::max(layOut(size()).upperPlot.area.width(), 1);
    m_history.restart(static_cast<std::size_t>((pixels - 1) / pixelsPerRecord + 1),
                      static_cast<std::size_t>(pixels));
    m_settings->setEnabled(m_data.currentSettings().IsBilevel());
    update();
}

void Page_RealCurveView::resizeEvent(QResizeEvent *)
{
    PreparePage();
}

void Page_RealCurveView::OnWorkerData(const WorkerResult &result)
{
    const auto *record = std::get_if<RealCurveRecord>(&result);
    if (!record)
        return;
    if (const auto values = decode(record->bytes, m_data.currentSettings().GetTheoreticalMaskLeakValue())) {
        m_history.add(*values);
        update();
    }
}

void Page_RealCurveView::paintEvent(QPaintEvent *event)
{
    Page_BaseView::paintEvent(event);
    const Layout layout = layOut(size());
    QPainter painter(this);
    painter.setFont(look::font(look::smallText));
    for (const Band &strip : layout.strips)
        paintGround(painter, strip, QPen(QColor(212, 212, 212), 1, Qt::DotLine));
    for (const Band *plot : {&layout.upperPlot, &layout.lowerPlot}) {
        paintGround(painter, *plot, QPen(QColor(192, 192, 192), 1, Qt::DashLine));
        paintNumbers(painter, *plot, plotsLeft, look::text);
    }
    // The volume has numbers of its own, in the colour of its curve.
    paintNumbers(painter, layout.volumePlot, plotsLeft - axisWidth, curves[Volume].colour);
    painter.setPen(look::text);
    painter.drawText(plotsLeft, height() - 12,
                     text(Txt::SerialNumber) + " : " + m_data.currentSettings().GetSerialNumber());
    for (std::size_t quantity = 0; quantity < QuantityCount; ++quantity) {
        painter.setPen(curves[quantity].colour);
        paintStrip(painter, layout.strips[quantity], m_history.columns(), quantity);
        paintCurve(painter, layout.plotOf(quantity), m_history.points(), quantity);
        paintValue(painter, layout.plotOf(quantity), m_history, quantity);
    }
}
