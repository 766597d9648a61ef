#include "common/controls/lists/paged_rows.h"

#include <gtest/gtest.h>

namespace
{

PagedRows numberedRows(int count, int linesPerPage)
{
    PagedRows rows(linesPerPage);
    for (int i = 1; i <= count; ++i)
        rows.add(CSmartList2Row(i, QString::number(i)));
    return rows;
}

std::string order(const std::vector<CSmartList2Cell> &cells)
{
    PagedRows rows(22);
    for (const CSmartList2Cell &cell : cells) {
        CSmartList2Row row(0, cell.GetCellStr());
        row.AddCell(cell);
        rows.add(row);
    }
    rows.sort(0);
    std::string texts;
    for (const CSmartList2Row &row : rows.rows())
        texts += row.GetRowID().toStdString() + ' ';
    return texts;
}

} // namespace

TEST(PagedRows, PageAndSelectionFollowTheRows)
{
    PagedRows rows = numberedRows(23, 22);
    rows.showPage(7);
    EXPECT_EQ(rows.page(), 1);
    EXPECT_EQ(rows.lineCount(), 1);
    rows.remove("23");
    EXPECT_EQ(rows.page(), 0);
    EXPECT_EQ(rows.lineCount(), 22);

    rows.select("22");
    EXPECT_EQ(rows.selectedLine(), 21);
    EXPECT_FALSE(rows.selectNext()) << "the last row of the last page";
    rows.add(CSmartList2Row(23, "23"));
    EXPECT_TRUE(rows.selectNext());
    EXPECT_EQ(rows.selectedId(), "23");
    EXPECT_TRUE(rows.selectPrevious());
    EXPECT_EQ(rows.page(), 0);
    EXPECT_EQ(rows.selectedId(), "22");

    rows.clear();
    EXPECT_EQ(rows.selectedId(), "") << "no row, no selection";
    EXPECT_EQ(rows.lineCount(), 0);
    EXPECT_FALSE(rows.selectNext());
    rows.add(CSmartList2Row(22, "22"));
    EXPECT_EQ(rows.selectedLine(), 0) << "back after a refill";
    rows.select({});
    EXPECT_EQ(rows.selectedLine(), -1);
    EXPECT_FALSE(rows.selectPrevious());
}

TEST(PagedRows, SortsByValueAndLeavesWhatHasNone)
{
    const auto date = [](const char *text, int day) {
        return CSmartList2Cell(text, CMyOleDateTime(2023, 1, day, 0, 0, 0));
    };
    const auto span = [](const char *text, int days) {
        return CSmartList2Cell(text, CMyOleDateTimeSpan(days));
    };
    const CSmartList2Cell noDate("none", CMyOleDateTime::invalid());

    EXPECT_EQ(order({{"b"}, {"B"}, {"ab"}, {"a"}}), "B a ab b ");
    EXPECT_EQ(order({{"3", 3}, {"2a", 2}, {"2b", 2}, {"1a", 1}, {"1b", 1}}), "1a 1b 2b 2a 3 ");
    EXPECT_EQ(order({{"10", 10}, {"9", 9}, {"-1", -1}}), "-1 9 10 ");
    EXPECT_EQ(order({span("1 d", 1), span("0.5 d", 0)}), "0.5 d 1 d ");
    EXPECT_EQ(order({date("10", 10), date("9", 9), date("31", 31)}), "9 10 31 ");
    EXPECT_EQ(order({date("5", 5), noDate, date("4", 4), date("3", 3)}), "5 none 3 4 ");
    EXPECT_EQ(order({date("5", 5), {"text"}, date("4", 4)}), "5 text 4 ")
        << "another kind has no place either";
}

TEST(PagedRows, LongTextsAreCutUntilTheyFit)
{
    const QFontMetrics metrics{QFont()};
    const QString longText(300, 'm');
    for (const int width : {100, 5, 0}) {
        const QString shortened = shortenedText(longText, width, metrics);
        EXPECT_TRUE(shortened.isEmpty() || metrics.horizontalAdvance(shortened) < width);
        EXPECT_EQ(shortened.endsWith(".."), width == 100);
    }
    EXPECT_EQ(shortenedText("Ann", 100, metrics), "Ann");
}
