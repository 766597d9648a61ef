#include "common/graphs/calendars/night_calendar.h"

#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/analysis_thresholds.h"
#include "common/foundation/texts/interface_language.h"
#include "common/pdf_report/document/pdf_document.h"
#include "tests/support/gallery/believable_nights.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/recording_canvas.h"
#include "tests/support/test_home.h"

#include <QAbstractButton>
#include <QRegularExpression>
#include <QScrollBar>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <cmath>

namespace
{

using Kind = RecordingCanvas::Kind;
using Column = NightLayout::Column;

/// Days count from 1 March 2024, a Friday, and run on into April.
CMyOleDateTime march(int day, int hour = 0, int minute = 0)
{
    return CMyOleDateTime(2024, 3, 1, hour, minute, 0) + CMyOleDateTimeSpan(day - 1.0);
}

Days days(std::initializer_list<int> numbers)
{
    Days all;
    for (const int day : numbers)
        all.push_back(march(day));
    return all;
}

QStringList datesOn(const RecordingCanvas &canvas)
{
    const auto texts = canvas.texts();
    return QStringList(texts.begin(), texts.end()).filter(QRegularExpression("/20\\d\\d"));
}

/// A window of ten rows over 25 nights of use from 22:00 to 06:00, each valued with its day.
class NightCalendar : public testing::Test
{
protected:
    NightCalendar()
    {
        setPressureScale(calendar);
        fill(25);
        calendar.resize(800, 290);
        QObject::connect(&calendar, &CNightCalendar::selectionChanged, [this] { ++changes; });
    }

    void fill(int nights)
    {
        calendar.ResetGraph();
        for (int day = nights; day >= 1; --day)
            calendar.AddItem({march(day, 22), 8.0, static_cast<double>(day)});
    }
    void showFrom(int day)
    {
        calendar.show();
        calendar.grab();
        bar->setValue(day - 1);
    }
    NightLayout layout() const { return {calendar.GetDrawRect(), Medium::Screen, 8, {0, 9}}; }
    QPoint pixel(QPointF point) const { return (point * calendar.logicalDpiX() / 72).toPoint(); }
    QPoint at(int row, Column column) const
    {
        return pixel(layout().cell(layout().row(row), column).toRectF().center());
    }
    QPoint at(int row, double hour) const
    {
        return pixel({layout().x(hour), layout().row(row).toRectF().center().y()});
    }
    void click(QPoint point, Qt::KeyboardModifiers keys = {})
    {
        QTest::mouseClick(&calendar, Qt::LeftButton, keys, point);
    }
    RecordingCanvas drawn(Medium medium, ChartPage page = {}) const
    {
        RecordingCanvas canvas(medium);
        calendar.Draw(canvas, calendar.GetDrawRect(), page);
        return canvas;
    }
    /// The rectangles that stand around that point of a row.
    std::vector<RecordingCanvas::Call> under(const RecordingCanvas &canvas, QPointF point) const
    {
        auto found = canvas.of(Kind::Rectangle);
        std::erase_if(found, [&](const auto &call) {
            return call.area.Height() > 11 || !call.area.toRectF().contains(point);
        });
        return found;
    }
    bool allSelected() const
    {
        Days selected;
        bool all = false;
        calendar.GetSelectedOrderedItems(selected, all);
        return all;
    }

    TestHome home;
    CNightCalendar calendar;
    QScrollBar *bar = calendar.findChild<QScrollBar *>("nights-bar");
    int changes = 0;
};

TEST_F(NightCalendar, ClicksOnDatesSelectTheNightsOfAScrolledView)
{
    showFrom(4);
    click(at(2, Column::Date));
    click(at(4, Column::Date), Qt::ShiftModifier);
    click(at(9, Column::Date), Qt::ControlModifier);
    click(at(3, Column::Date), Qt::ControlModifier);
    EXPECT_EQ(calendar.GetSelectedItems(), days({6, 8, 13}));
    EXPECT_EQ(changes, 4);

    click(at(2, Column::Date), Qt::ShiftModifier);
    click(at(1, Column::Leak));
    click(at(1, 0.0));
    click(at(-3, Column::Date));
    QTest::mouseClick(&calendar, Qt::RightButton, {}, at(1, Column::Date));
    EXPECT_EQ(calendar.GetSelectedItems(), days({6, 8, 13}));
    EXPECT_EQ(changes, 4);

    click(at(-1, Column::Date));
    click(at(-1, Column::Date));
    EXPECT_EQ(calendar.GetSelectedCount(), 25);
    EXPECT_TRUE(allSelected());
    EXPECT_EQ(changes, 5);
    EXPECT_EQ(bar->value(), 3);

    fill(3);
    click(at(5, Column::Date)); // below the last night
    EXPECT_EQ(changes, 5);
}

TEST_F(NightCalendar, TheCallerSelectsByListInSilenceAndByTwoDatesWithASignal)
{
    calendar.SelectItems({march(5, 14), march(3), march(5), CMyOleDateTime::null()});
    EXPECT_EQ(calendar.GetSelectedItems(), days({3, 5}));
    CMyOleDateTime from, to;
    ASSERT_TRUE(calendar.GetRangeOfSelection(from, to, true));
    EXPECT_EQ(from, march(3, 12));
    EXPECT_EQ(to, CMyOleDateTime(2024, 3, 6, 11, 59, 59));
    ASSERT_TRUE(calendar.GetRangeOfSelection(from, to, false));
    EXPECT_EQ(to, march(5, 12));

    calendar.SelectItems(march(9), march(8));
    EXPECT_EQ(calendar.GetSelectedItems(), days({3, 5}));
    EXPECT_EQ(changes, 0);

    calendar.SelectItems(march(-40), march(90));
    EXPECT_EQ(calendar.GetSelectedCount(), 25);
    EXPECT_TRUE(allSelected());
    EXPECT_EQ(changes, 1);
    fill(26);
    EXPECT_EQ(calendar.GetSelectedCount(), 25);
    EXPECT_FALSE(allSelected());

    calendar.SelectItems(Days());
    EXPECT_FALSE(calendar.GetRangeOfSelection(from, to, true));
}

TEST_F(NightCalendar, BlocksAndSymbolsAnswerTheMouse)
{
    std::vector<double> clicked, doubleClicked;
    Days symbols;
    QObject::connect(&calendar, &CNightCalendar::itemClicked,
                     [&](const CNightCalendarItem &item) { clicked.push_back(item.GetValue()); });
    QObject::connect(&calendar, &CNightCalendar::itemDoubleClicked,
                     [&](const CNightCalendarItem &item) { doubleClicked.push_back(item.GetValue()); });
    QObject::connect(&calendar, &CNightCalendar::symbolDoubleClicked,
                     [&](const CMyOleDateTime &night) { symbols.push_back(night); });
    calendar.AddItem({march(7, 1), 1.0, 99}); // within the block of the 6th
    calendar.SetFlowHRLastDate({march(3, 23), march(8, 2)});
    showFrom(4);

    for (const double hour : {-2.2, -1.8, 1.5, 5.8, 6.2})
        click(at(2, hour));
    EXPECT_EQ(clicked, (std::vector<double>{6, 6, 6}));
    QTest::mouseDClick(&calendar, Qt::LeftButton, {}, at(9, 3.0));
    EXPECT_EQ(doubleClicked, std::vector<double>{13});
    for (const int row : {-1, 2, 3})
        QTest::mouseDClick(&calendar, Qt::LeftButton, {}, at(row, Column::Recording));
    EXPECT_EQ(symbols, days({7}));
}

TEST_F(NightCalendar, OpensOnTheLatestNightsAndScrolls)
{
    calendar.SelectItems(days({1, 2}));
    calendar.show();
    calendar.grab();
    EXPECT_EQ(bar->value(), 15);
    calendar.resize(800, 220);
    EXPECT_EQ(bar->value(), 20);
    calendar.resize(800, 290);

    auto *jump = calendar.findChild<QAbstractButton *>("scroll-nights");
    for (const auto &[from, to] : {std::pair(15, 0), {0, 15}, {7, 15}, {8, 0}}) {
        bar->setValue(from);
        QTest::mouseClick(jump, Qt::LeftButton);
        EXPECT_EQ(bar->value(), to) << from;
    }
    for (const auto &[day, position] : {std::pair(10, 0), {11, 10}, {25, 15}, {3, 2}}) {
        calendar.SelectItems(days({day}));
        EXPECT_EQ(bar->value(), position) << day;
    }
    QWheelEvent wheel(at(1, 0.0), {}, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(&calendar, &wheel);
    EXPECT_EQ(bar->value(), 5);
    QTest::keyClick(&calendar, Qt::Key_End);
    QTest::keyClick(&calendar, Qt::Key_Up);
    EXPECT_EQ(bar->value(), 14);
    bar->setValue(5);
    fill(25);
    EXPECT_EQ(bar->value(), 5);
    fill(10);
    EXPECT_FALSE(bar->isVisible() || jump->isVisible());
}

TEST_F(NightCalendar, OpensOnAnotherNightUntilSomebodyScrolls)
{
    calendar.OpenOn(march(20));
    calendar.show();
    calendar.grab();
    EXPECT_EQ(bar->value(), 10);
    bar->setValue(15);
    fill(25);
    EXPECT_EQ(bar->value(), 15);
}

TEST_F(NightCalendar, PaperShowsEachNightFromTheFirstToTheLastSelectedOnce)
{
    const struct {
        Days selected;
        int pages, nights;
        QString first;
    } cases[] = {
        {{}, 3, 25, "Fr\t01/03/2024"},
        {days({3, 12}), 1, 10, "Su\t03/03/2024"},
        {days({-5, 3, 13, 40}), 2, 11, "Su\t03/03/2024"},
        {days({40}), 3, 25, "Fr\t01/03/2024"},
    };
    for (const auto &c : cases) {
        calendar.SelectItems(c.selected);
        ASSERT_EQ(calendar.pageCount(calendar.GetDrawRect()), c.pages);
        QStringList dates;
        for (int page = 0; page < c.pages; ++page)
            dates += datesOn(drawn(Medium::Paper, {.page = page}));
        EXPECT_EQ(dates.removeDuplicates(), 0);
        EXPECT_EQ(dates.size(), c.nights);
        EXPECT_EQ(dates.first(), c.first);
    }
}

TEST_F(NightCalendar, TheWindowIsTheSameAfterAPrint)
{
    calendar.SetYAxisRange(march(1), march(150));
    calendar.SelectItems(days({20, 100}));
    showFrom(4);
    const QImage before = calendar.grab().toImage();

    const QTemporaryDir folder;
    CPDFDocument document;
    ASSERT_TRUE(document.NewDocument(folder.filePath("nights.pdf")));
    calendar.ExportPDF(document);
    EXPECT_EQ(document.currentPage(), 2);
    document.Close();

    EXPECT_EQ(calendar.grab().toImage(), before);
    click(at(0, Column::Date));
    EXPECT_EQ(calendar.GetSelectedItems(), days({4}));
}

TEST_F(NightCalendar, ABlockHasTheColourOfItsValueOrIsHatched)
{
    const auto ink = [&](int row, Medium medium, bool blackAndWhite) {
        const QPointF midnight(layout().x(0), layout().row(row).top + 5);
        const auto block = under(drawn(medium, {.blackAndWhite = blackAndWhite}), midnight).at(0);
        EXPECT_DOUBLE_EQ(block.area.left, layout().x(-2));
        return block.ink;
    };
    CColor ofNine;
    calendar.GetColorFromValue(9, ofNine);
    EXPECT_EQ(ink(8, Medium::Paper, false).fill, ofNine);
    EXPECT_EQ(ink(8, Medium::Screen, true).fill, ofNine);
    EXPECT_EQ(ink(3, Medium::Screen, false).fillKind, Fill::Solid);
    EXPECT_EQ(ink(2, Medium::Screen, false).fillKind, Fill::HatchedUp);

    const QRgb light = ink(3, Medium::Paper, true).fill.rgb(),
               darker = ink(9, Medium::Paper, true).fill.rgb();
    EXPECT_TRUE(qIsGray(light) && qIsGray(darker) && darker < light);
    EXPECT_EQ(ink(2, Medium::Paper, true).fillKind, Fill::HatchedDown);
    EXPECT_LT(ink(2, Medium::Paper, true).fill.rgb(), darker);
}

TEST_F(NightCalendar, IndicatorsStandInTheirNightUntilAReset)
{
    const auto colours = [&](int row, Column column) {
        std::vector<COLORREF> found;
        for (const auto &call :
             under(drawn(Medium::Screen), layout().cell(layout().row(row), column).toRectF().center()))
            found.push_back(call.ink.fill.GetCOLORREF());
        return found;
    };
    using Colours = std::vector<COLORREF>;
    constexpr COLORREF empty = 0xFFFFFF;
    calendar.CheckIndicators_byDay(march(2, 12), 1, 1, 1, 1);
    calendar.CheckIndicators_byDay(march(3), 25, 50, 1, 400);
    calendar.CheckIndicators_byDay(march(3, 12), std::nan(""), 10, 50, 40);
    calendar.SetAnalyzeValues(AnalyzeParameters(), "AHI");
    EXPECT_EQ(colours(1, Column::Index), Colours{NightIndicators::red});
    EXPECT_EQ(colours(1, Column::Leak), Colours{NightIndicators::blue});
    EXPECT_EQ(colours(1, Column::Use), (Colours{NightIndicators::green, empty}));
    EXPECT_EQ(colours(2, Column::Index), Colours{empty});
    EXPECT_EQ(colours(2, Column::Use), Colours{empty}); // filled to less than its middle
    EXPECT_EQ(under(drawn(Medium::Screen), {layout().x(-11), layout().row(1).top + 5}).size(), 0u);
    fill(25);
    EXPECT_EQ(colours(1, Column::Index), Colours{});
}

TEST_F(NightCalendar, EachNightHasTheSymbolOfItsOwnRecording)
{
    calendar.SetOxyDates(
        {{march(1, 22), "SPO2+CDX"}, {march(2, 22), "SPO2"}, {march(3, 1), "SPO2"}, {march(3, 22), ""}});
    calendar.SetFlowHRLastDate({march(2, 12), march(4, 12), march(11, 12)});
    calendar.AddSettingChange(march(6, 9));
    QStringList symbols;
    for (const auto &call : drawn(Medium::Screen).of(Kind::Symbol))
        symbols << QString::number(*layout().nightAt(call.area.top + 3) + 1) + ' ' + call.text;
    EXPECT_EQ(symbols, (QStringList{"1 night-polygraphy", "2 night-oximetry", "3 night-signals",
                                    "4 night-flow", "5 settings-changed"}));
    const auto texts = drawn(Medium::Paper).texts();
    EXPECT_EQ(std::vector(texts.end() - 5, texts.end() - 1), (std::vector<QString>{"CDX", "SPO", "HD", "V"}));
}

TEST_F(NightCalendar, TheWeekdayFollowsInJapaneseAndGoesInANarrowWindow)
{
    calendar.resize(500, 290);
    EXPECT_EQ(datesOn(drawn(Medium::Screen)).first(), "01/03/2024");

    const QString texts = AppFolders::besideProgram("GlossaJPN.tsv");
    writeWholeFile(texts, "id\tname\ttext\r\n");
    EXPECT_EQ(InterfaceLanguage::use(InterfaceLanguage::Japanese), InterfaceLanguage::Japanese);
    CNightCalendar japanese(march(4), march(5));
    setPressureScale(japanese);
    japanese.AddItem({march(1, 22), 8.0, 5});
    for (const auto &[medium, label] :
         {std::pair(Medium::Screen, "04/03/2024\t(Mo)"), {Medium::Paper, "Mo\t04/03/2024"}}) {
        RecordingCanvas canvas(medium);
        japanese.Draw(canvas, {0, 0, 700, 300});
        EXPECT_EQ(datesOn(canvas).first(), label);
    }
    QFile::remove(texts);
    InterfaceLanguage::use(InterfaceLanguage::English);
}

TEST_F(NightCalendar, SenselessInputNeitherHangsNorThrows)
{
    const auto saysNoData = [&] {
        return std::ranges::count(drawn(Medium::Screen).texts(), "No data available") == 1;
    };
    calendar.AddItem({march(2, 14), CMyOleDateTime(9999, 1, 1, 0, 0, 0), std::nan("")});
    EXPECT_EQ(datesOn(drawn(Medium::Screen)).size(), 10);
    for (const double step : {-1.0, 1e-9, 1e9}) {
        calendar.SetXAxisRange("", 4, 4, step, "%.f");
        calendar.LoadShadingPalette(BASIC_COLOR::Cyan, BASIC_COLOR::Red, 4, 4);
        drawn(Medium::Paper, {.page = -3, .blackAndWhite = true});
    }
    calendar.SetXAxisRange("", 4, 20, 0, "%.f");
    EXPECT_TRUE(saysNoData());

    setPressureScale(calendar);
    calendar.resize(1, 1);
    showFrom(1);
    click({0, 0});
    EXPECT_EQ(calendar.pageCount({0, 0, 1, 1}), 1);
    calendar.resize(800, 290);
    fill(0);
    calendar.SelectAllItems();
    EXPECT_TRUE(saysNoData());
    EXPECT_EQ(changes, 0);
}

} // namespace
