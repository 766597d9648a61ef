#include "common/pdf_report/reports/report_window.h"

#include "common/graphs/charts/graph.h"
#include "common/pdf_report/document/pdf_document.h"
#include "tests/support/gallery/example_report.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/patience.h"
#include "tests/support/pdf_reader.h"
#include "tests/support/recording_canvas.h"
#include "tests/support/test_home.h"

#include <QAbstractButton>
#include <QScrollBar>
#include <QSignalSpy>

#include <gtest/gtest.h>

namespace
{

using Kind = RecordingCanvas::Kind;

int addRows(ReportContent &report, const QString &title, int count)
{
    const int group = report.AddGroup(title + "title");
    for (int i = 0; i < count; ++i)
        report.AddItemToGroup(group, {QString("%1row%2;").arg(title).arg(i), "value", {}, {}});
    return group;
}

RecordingCanvas drawn(const ReportContent &report, double width, Medium medium = Medium::Screen)
{
    RecordingCanvas canvas(medium);
    report.Draw(canvas, width);
    return canvas;
}

CDoubleRect placeOf(const RecordingCanvas &canvas, const QString &text)
{
    for (const auto &call : canvas.of(Kind::Text))
        if (call.text == text)
            return call.area;
    ADD_FAILURE() << "not drawn: " << text.toStdString();
    return {};
}

TEST(ReportContent, NoTextLeavesTheWidthOrCoversAnother)
{
    ReportContent report;
    const example::Report filled(report);
    report.AddItemToGroup(0, {QString(150, 'c'), QString(150, 'v'), {}, {}});
    report.SetAllFont("Arial");
    for (const double width : {280, 420, 550}) {
        std::vector<QRectF> taken;
        const RecordingCanvas canvas = drawn(report, width);
        for (const auto &call : canvas.of(Kind::Text)) {
            if (call.box.GetFont() != "Arial")
                continue; // a chart's own
            const QRectF extent =
                layOutText(call.text, call.area, call.box, call.fit, RecordingCanvas::measure(call.box))
                    .extent;
            EXPECT_TRUE(extent.left() >= 0 && extent.right() <= width) << width << call.text.toStdString();
            for (const QRectF &other : taken)
                EXPECT_FALSE(other.intersects(extent)) << width << call.text.toStdString();
            taken.push_back(extent);
        }
        EXPECT_GT(taken.size(), 100u);
    }
}

TEST(ReportContent, AGraphStandsBesideTheRowsWhereBothFit)
{
    ReportContent report;
    CGraph graph;
    const int group = addRows(report, "a", 2);
    report.AddGraphToGroup(group, &graph, 280, 100);
    report.SetGroupAlignmentProperties(group, 1, 1);
    addRows(report, "b", 1);
    for (const auto &[width, isBeside] : {std::pair(400, true), std::pair(300, false)}) {
        const RecordingCanvas canvas = drawn(report, width);
        const CDoubleRect area = canvas.of(Kind::Clip).at(0).area;
        EXPECT_EQ(area.top < placeOf(canvas, "arow1;").top, isBeside);
        EXPECT_NEAR(area.Width(), isBeside ? 280 : 292, 0.01);
        EXPECT_GT(placeOf(canvas, "btitle").top, area.bottom);
    }
    EXPECT_THROW(report.AddPageBreak(2), std::invalid_argument);
}

TEST(ReportTable, HasItsWidthAndTheBordersThatItsMasksLeave)
{
    ReportContent report;
    Table table;
    report.AddTableToGroup(report.AddGroup(""), &table);
    table.SetTableDimension(2, 1);
    table.SetTableRect(0, 0, 400, 40);
    table.SetPDFRationW(1.25);
    table.FillRow(0, {"a", "bbbb"});
    table.SetCellBorder(0, 0, -4);
    table.SetCellBorder(1, 0, -13);
    const struct {
        Medium medium;
        double room, width;
    } cases[] = {{Medium::Screen, 500, 300}, {Medium::Paper, 500, 375}, {Medium::Paper, 208, 200}};
    for (const auto &[medium, room, width] : cases) {
        const double left = 4, middle = left + width / 2, right = left + width;
        const std::vector<QPointF> topLeftBottomRight{{left, 0},    {middle, 0}, {left, 0},  {left, 30},
                                                      {middle, 30}, {right, 30}, {right, 0}, {right, 30}};
        EXPECT_EQ(drawn(report, room, medium).of(Kind::Lines).at(0).points, topLeftBottomRight) << room;
    }
    EXPECT_THROW(table.FillRow(0, {"a", "b", "c"}), std::invalid_argument);
    EXPECT_THROW(table.SetCELLTextClr(0, 1, {}), std::invalid_argument);
    table.FillRow(0, {"x"});
    EXPECT_EQ(table.cellText(1, 0), "");
}

TEST(ReportOnPaper, BreaksPagesBetweenRowsOrGroupsAndPrintsEveryRowOnce)
{
    enum Second { Rows, TableRows, NewPage };
    const struct {
        const char *name;
        double y;
        bool keepWhole;
        int firstRows, secondRows;
        Second second;
        int pageOfFirst, pageOfSecond, pages;
    } cases[] = {{"broken", 0, false, 40, 40, Rows, 1, 1, 2},
                 {"kept whole", 0, true, 40, 40, Rows, 1, 2, 2},
                 {"taller than a page", 0, true, 40, 130, Rows, 1, 1, 3},
                 {"a table stays whole", 0, false, 40, 40, TableRows, 1, 2, 2},
                 {"a table taller than a page", 0, false, 40, 70, TableRows, 1, 1, 2},
                 {"a title stays with its row", 733, false, 2, 3, Rows, 2, 2, 2},
                 {"after a full page", PDFMmToPoint(297), false, 2, 3, Rows, 2, 2, 2},
                 {"breaks, the first at the top", 0, false, 2, 3, NewPage, 1, 2, 2}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        const TestHome home;
        ReportContent report;
        addRows(report, "a", c.firstRows);
        report.DrawSurroundingRect(addRows(report, "b", c.second == TableRows ? 0 : c.secondRows));
        Table table;
        if (c.second == TableRows) {
            table.SetTableDimension(1, c.secondRows);
            for (int i = 0; i < c.secondRows; ++i)
                table.FillRow(i, {QString("brow%1;").arg(i)});
            report.AddTableToGroup(1, &table);
        }
        for (int group = 0; c.second == NewPage && group < 2; ++group)
            report.AddPageBreak(group);

        CPDFOptions options;
        options.PageBreak = !c.keepWhole;
        ASSERT_TRUE(options.save());
        CPDFDocument document;
        ASSERT_TRUE(document.NewDocument(home.file("report.pdf")));
        double y = c.y;
        report.ExportPDF(document, y);
        report.DeleteAllItems();
        addRows(report, "c", 1);
        report.ExportPDF(document, y);
        document.Close();

        const PdfReader reader(home.file("report.pdf"));
        const QStringList pages = reader.pages();
        ASSERT_EQ(pages.size(), c.pages);
        EXPECT_TRUE(pages[c.pageOfFirst - 1].contains("atitle") &&
                    pages[c.pageOfFirst - 1].contains("arow0;"));
        EXPECT_TRUE(pages[c.pageOfSecond - 1].contains("btitle") &&
                    pages[c.pageOfSecond - 1].contains("brow0;"));
        const QString inside = reader.textIn(CPDFPageSize().printable().toRectF().toAlignedRect());
        for (const auto &[title, count] : {std::pair("a", c.firstRows), std::pair("b", c.secondRows)})
            for (int i = 0; i < count; ++i)
                EXPECT_EQ(inside.count(QString("%1row%2;").arg(title).arg(i)), 1) << title << i;
        EXPECT_GT(inside.indexOf("ctitle"), inside.lastIndexOf("brow"));
    }
}

TEST(ReportOnPaper, LosesNothingOfWhatIsTallerThanAPage)
{
    constexpr int count = 100;
    const auto lines = [](const QString &name) {
        QString text;
        for (int i = 0; i < count; ++i)
            text += QString("%1%2;\n").arg(name).arg(i);
        return text;
    };
    ReportContent report;
    report.AddItemToGroup(report.AddGroup("row"), {"caption", lines("value"), {}, {}});
    Table table;
    table.SetTableDimension(2, 1);
    table.FillRow(0, {"short", lines("cell")});
    table.SetLegend(lines("legend"));
    report.AddTableToGroup(report.AddGroup("table"), &table);
    struct : CGraph {
        void Draw(Canvas &canvas, const CDoubleRect &area, const ChartPage &) const override
        {
            canvas.text("axis", {area.left, area.bottom - 10, area.right, area.bottom}, {});
        }
    } graph;
    report.AddGraphToGroup(report.AddGroup("graph"), &graph, 280, 2000);

    const TestHome home;
    CPDFDocument document;
    ASSERT_TRUE(document.NewDocument(home.file("report.pdf")));
    double y = 0;
    report.ExportPDF(document, y);
    document.Close();

    const PdfReader reader(home.file("report.pdf"));
    const QString inside = reader.textIn(CPDFPageSize().printable().toRectF().toAlignedRect());
    EXPECT_EQ(inside.count("short"), 1);
    EXPECT_EQ(inside.count("axis"), 1);
    for (const char *name : {"value", "cell", "legend"})
        for (const QString &line : lines(name).split('\n', Qt::SkipEmptyParts))
            EXPECT_EQ(inside.count(line), 1) << line.toStdString();
    EXPECT_TRUE(reader.pages().last().contains("graph")) << "the title stays with it";
}

TEST(ReportWindow, KeepsItsPlaceThroughARefillAndPassesClicksOn)
{
    CReportWnd window;
    window.resize(400, 300);
    window.showWithdrawButton();
    addRows(window, "a", 80);
    window.show();
    QScrollBar &bar = *window.verticalScrollBar();
    ASSERT_TRUE(QTest::qWaitFor([&] { return bar.maximum() > 500; }, patience));
    bar.setValue(500);
    const int end = bar.maximum();
    const auto shown = [&] { return window.viewport()->grab({0, 0, 300, 200}).toImage(); };
    const QImage before = shown();

    window.DeleteAllItems();
    addRows(window, "a", 90);
    ASSERT_TRUE(QTest::qWaitFor([&] { return bar.maximum() > end; }, patience));
    EXPECT_EQ(bar.value(), 500);
    EXPECT_EQ(shown(), before);

    const QSignalSpy withdrawn(&window, &CReportWnd::withdrawClicked),
        menu(&window, &CReportWnd::rightClicked);
    QTest::mouseClick(window.findChild<QAbstractButton *>("withdraw"), Qt::LeftButton);
    QTest::mouseClick(window.widget(), Qt::LeftButton);
    QTest::mouseClick(window.widget(), Qt::RightButton);
    EXPECT_EQ(withdrawn.size(), 1);
    EXPECT_EQ(menu.size(), 1);

    window.DeleteAllItems();
    window.resize(1, 1);
    window.grab();
}

} // namespace
