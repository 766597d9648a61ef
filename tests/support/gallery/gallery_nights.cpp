#include "common/foundation/texts/texts.h"
#include "common/graphs/calendars/night_calendar.h"
#include "common/graphs/canvas/painter_canvas.h"
#include "common/graphs/charts/histogram.h"
#include "tests/support/gallery/believable_nights.h"
#include "tests/support/gallery/gallery.h"

#include <QPainter>

namespace gallery
{

namespace
{

constexpr COLORREF blue = 0xFF0000, red = 0x0000FF, orange = 0x0080FF, green = 0x008000;

std::vector<HistoBar> bars(int first, int width, const std::vector<int> &values, COLORREF color)
{
    std::vector<HistoBar> all;
    for (const int value : values) {
        all.push_back({first, first + width, value, 0, color});
        first += width;
    }
    return all;
}

/// The distributions of one session, as the pages of sessions show them.
class Histograms : public QWidget
{
public:
    Histograms() { setFixedSize(960, 400); }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), Qt::white);
        PainterCanvas canvas(painter);
        const auto box = [](int column, int row) {
            return CDoubleRect(30 + column * 235, 20 + row * 145, 215 + column * 235, 125 + row * 145);
        };
        const HistoStyle classes, hours{{}, 0, 60, 1};
        const HistoAxis percent{0, 101, 10}, night{0, 420, 60};

        Histo({3, 21, 1}, percent, bars(3, 1, {0, 2, 5, 9, 17, 28, 21, 11, 4, 2, 1}, blue))
            .Display(canvas, box(0, 0), classes, "<4", ">20");
        Histo leaks(night, {0, 153, 10}, bars(0, 60, {18, 22, 47, 131, 35, 21, 24}, red));
        leaks.SetYMaxValueDisplay(120);
        leaks.Display(canvas, box(1, 0), hours);
        Histov2 cycles(night, percent, bars(0, 60, {92, 81, 64, 58, 77, 100, 95}, orange));
        cycles.SetSecondYAxis({0, 31, 10}, bars(0, 60, {17, 15, 14, 14, 16, 18, 19}, blue));
        cycles.DisplayDoubleYAxis(canvas, box(2, 0), hours);

        Histo({4, 31, 1}, {0, 610, 50}, bars(10, 1, {560, 540, 510, 480, 470, 430, 400, 360, 310}, green))
            .Display(canvas, box(0, 1), classes, "3<", ">30");
        Histo({0, 5, 1}, {0, 41, 5}, bars(0, 1, {12, 31, 22, 8, 3}, orange), bars(0, 1, {4, 9, 12, 2}, 0))
            .Display(canvas, box(1, 1), classes);
        NewHisto(0, -1, night, {0, 151, 10}, bars(0, 60, {62, 85, 104, 121, 97, 88, 73}, blue))
            .Display(canvas, box(2, 1), hours);
    }
};

QWidget *nights(QSize size, int count)
{
    auto *calendar = new CNightCalendar;
    calendar->setMinimumSize(size);
    setPressureScale(*calendar);
    addBelievableNights(*calendar, count);
    const CMyOleDateTime first(2024, 1, 1, 0, 0, 0);
    calendar->SelectItems(first + CMyOleDateTimeSpan(count - 9.0), first + CMyOleDateTimeSpan(count - 3.0));
    return calendar;
}

QWidget *bilevelNights()
{
    auto *calendar = static_cast<CNightCalendar *>(nights({580, 400}, 14));
    calendar->SetXAxisRange(text(Txt::RespiratoryRateBpm), 5, 30, 1, "%.f");
    calendar->LoadShadingPalette(BASIC_COLOR::Cyan, BASIC_COLOR::Yellow, BASIC_COLOR::Red, 5, 30);
    return calendar;
}

} // namespace

std::vector<Page> nightPages()
{
    return {{"night-calendar",
             [] {
                 return nights({700, 450}, 120);
             }},
            {"night-calendar-large",
             [] {
                 return nights({1000, 750}, 120);
             }},
            {"night-calendar-narrow", bilevelNights},
            {"histograms", []() -> QWidget * { return new Histograms; }}};
}

} // namespace gallery
