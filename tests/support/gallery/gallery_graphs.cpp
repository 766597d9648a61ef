#include "common/controls/style/icons.h"
#include "common/controls/style/look.h"
#include "common/graphs/canvas/branded_frame.h"
#include "common/graphs/canvas/painter_canvas.h"
#include "common/graphs/canvas/text_group.h"
#include "tests/support/gallery/gallery.h"

#include <QApplication>
#include <QDir>
#include <QGridLayout>
#include <QLabel>
#include <QPainter>

#include <cmath>

namespace gallery
{

namespace
{

/// What charts are drawn with, on the screen.
class CanvasSample : public QWidget
{
public:
    CanvasSample() { setFixedSize(820, 560); }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), Qt::white);
        {
            PainterCanvas canvas(painter, {20, 20});
            drawShapes(canvas);
            drawTexts(canvas);
        }
        TextItemGroup group;
        group.SetTextItemGroupTitle(TextItem("Data available", look::font(10, true), Qt::AlignLeft, {10, 6}));
        group.AddTextItem(TextItem("Sessions: 31", look::font(), Qt::AlignLeft, {10, 36}));
        group.AddTextItem(TextItem("From 01/03/2023 to 31/03/2023", look::font(), Qt::AlignLeft, {10, 56}));
        group.Display(painter, QRect(QPoint(560, 440), group.GetTextExtent(painter)), true,
                      BorderStyle::Soft);
    }

private:
    static void drawShapes(Canvas &canvas)
    {
        canvas.setPen(BASIC_COLOR::Grey);
        canvas.rectangle({0, 0, 240, 120});
        canvas.lines({{0, 40, 240, 40}, {0, 80, 240, 80}});
        std::vector<QPointF> wave;
        for (int x = 0; x <= 240; x += 2)
            wave.emplace_back(x, 60 - 45 * std::sin(x / 12.0) * std::exp(-x / 160.0));
        canvas.setPen(BASIC_COLOR::DarkBlue, 1.5);
        canvas.polyline(wave);
        canvas.setPen(BASIC_COLOR::Orange, 1, 4, 3);
        canvas.polyline({{0, 100}, {240, 20}});

        canvas.setNoPen();
        for (int i = 0; i < 12; ++i) {
            canvas.setFill(i % 2 ? BASIC_COLOR::LightSteelBlue : BASIC_COLOR::DarkBlue);
            canvas.rectangle({260 + i * 10.3, 120 - 8.0 * (i % 5 + 3), 260 + (i + 1) * 10.3, 120});
        }
        canvas.setPen(BASIC_COLOR::DarkGrey);
        double x = 0;
        for (const Fill fill : {Fill::None, Fill::Solid, Fill::HatchedUp, Fill::HatchedDown}) {
            canvas.setFill(BASIC_COLOR::LightSteelBlue, fill);
            canvas.rectangle({x, 140, x + 50, 180}, x == 0 ? 8 : 0);
            canvas.ellipse({x, 190, x + 50, 230});
            x += 60;
        }
        canvas.polygon({{270, 140}, {300, 180}, {240, 180}});
        canvas.gradient({320, 140, 380, 230}, CColor(175, 211, 217), CColor(144, 173, 178));
        DrawCorvaneRect(canvas, {400, 140, 560, 230}, BASIC_COLOR::Blue);
        canvas.symbol("night-oximetry", {420, 160, 436, 176});
        canvas.setBlend(Blend::Multiply);
        canvas.setFill(BASIC_COLOR::Yellow);
        canvas.setNoPen();
        canvas.rectangle({360, 200, 430, 220});
    }

    static void drawTexts(Canvas &canvas)
    {
        CTextBox box("Roboto", 10, BASIC_COLOR::NearBlack, HAlign::Centre, VAlign::Centre);
        box.SetBkColor(BASIC_COLOR::PaleBlueGrey);
        canvas.text("Centred", {0, 250, 120, 280}, box);
        canvas.text("Too long for its small box", {130, 250, 230, 280}, box);
        box.SetHighLight(true);
        canvas.text("Highlight", {240, 250, 340, 280}, box);
        box.RemoveBkColor();
        box.SetHAlign(HAlign::Left);
        box.SetVAlign(VAlign::Top);
        canvas.text("A longer text is broken at its blanks when the box has room for two lines or more.",
                    {0, 290, 150, 340}, box, Fit::Wrap);
        canvas.text("Pressure\t12.5\tcmH2O", {170, 290, 400, 310}, box);
        box.SetFontStyle(TXT_FONT_STYLE::Bold);
        canvas.text("Παπαδόπουλος, 山田太郎, Müller", {170, 310, 400, 330}, box);
        box.SetFont("MS Mincho", 12);
        canvas.text("治療レポート", {170, 328, 400, 350}, box);
        box.SetFont("Arial", 9);
        box.SetOrientation(TXT_ORIENTATION::Degrees90);
        canvas.text("Upwards", {450, 245, 470, 315}, box);
        box.SetOrientation(TXT_ORIENTATION::Degrees270);
        canvas.text("Downwards", {480, 245, 500, 315}, box);
    }
};

QWidget *canvas()
{
    return new CanvasSample;
}

QWidget *pictures()
{
    auto *page = new QWidget;
    auto *grid = new QGridLayout(page);
    grid->setContentsMargins(24, 24, 24, 24);
    const QStringList names = QDir(":/icons").entryList();
    constexpr int columns = 10;
    for (int i = 0; i < names.size(); ++i) {
        const QString name = names[i].section('.', 0, 0);
        auto *label = new QLabel;
        label->setPixmap(icon(name).pixmap(QSize(32, 32), qApp->devicePixelRatio()));
        label->setToolTip(name);
        grid->addWidget(label, i / columns, i % columns, Qt::AlignCenter);
    }
    return page;
}

} // namespace

std::vector<Page> graphPages()
{
    return {{"canvas", canvas}, {"pictures", pictures}};
}

} // namespace gallery
