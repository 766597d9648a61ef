#include "common/controls/dates/marked_calendar.h"
#include "common/controls/lists/column_list.h"
#include "common/controls/lists/paged_list.h"
#include "common/controls/lists/tree_list.h"
#include "common/controls/style/look.h"
#include "common/controls/widgets/alphabet_bar.h"
#include "common/foundation/values/clock.h"
#include "common/graphs/titled/titled_form.h"
#include "tests/support/gallery/gallery.h"

#include <QCalendarWidget>
#include <QGridLayout>
#include <QHeaderView>
#include <QListWidget>
#include <QTableWidget>

namespace gallery
{

namespace
{

QGridLayout *grid(QWidget *page)
{
    auto *layout = new QGridLayout(page);
    layout->setContentsMargins(24, 24, 24, 24);
    layout->setSpacing(look::margin);
    return layout;
}

QWidget *pagedList()
{
    const std::vector<CSmartList2ColumnAttrib> columns{
        {text(Txt::Name), 220}, {text(Txt::DateOfBirth), 120}, {text(Txt::Address_2025), 260}};
    auto *list = new CSmartList2Ctrl(columns, 12, "patients");
    list->AddExtraIcon("copy-patients", false, Txt::ListOfPatients);
    list->AddExtraIcon("delete", true);
    const char *names[] = {"Martin Sophie", "Müller Anna", "Παπαδόπουλος Γιώργος", "山田 太郎",
                           "Wolfeschlegelsteinhausenbergerdorff Hubert"};
    for (int i = 0; i < 31; ++i) {
        CSmartList2Row row(unsigned(i), QString::number(i));
        const CMyOleDateTime birth(1940 + i, 1 + i % 12, 1 + i % 28, 0, 0, 0);
        row.AddCell(CSmartList2Cell(names[i % 5]));
        row.AddCell({birth.Format(text(Txt::DatePattern)), birth});
        row.AddCell(CSmartList2Cell("12 rue des Lilas, 38000 Grenoble"));
        list->AddRow(std::move(row));
    }
    list->SortColumn(1);
    list->SetSelectedRow("3");
    auto *page = new QWidget;
    auto *layout = grid(page);
    auto *letters = new CSmartList2SortCtrl;
    letters->SetInitialState(13);
    layout->addWidget(letters, 0, 0);
    layout->addWidget(list, 0, 1, Qt::AlignTop);
    return page;
}

QWidget *nights(int style)
{
    auto *list = new COxyPeriodsListTreeNavCtrl(style);
    list->SetColumns({text(Txt::Start), text(Txt::End), text(Txt::Duration)});
    for (const char *day : {"29/03/2023", "30/03/2023", "31/03/2023"}) {
        list->AddRoot(day, day);
        list->AddDetail(day, "1", {"22:10", "01:05", "2 h 55"}, false);
        list->AddDetail(day, "2", {"01:20", "06:40", "5 h 20"}, day == QString("31/03/2023"));
    }
    list->Build(true);
    list->SetComboLabel(text(Txt::Date));
    list->setMinimumWidth(340);
    return list;
}

QWidget *treeLists()
{
    auto *page = new QWidget;
    auto *layout = grid(page);
    QWidget *unfolded = nights(CListTreeNavCtrl::Plain);
    unfolded->findChild<QTreeWidget *>()->expandAll();
    layout->addWidget(unfolded, 0, 0);
    layout->addWidget(nights(CListTreeNavCtrl::FirstLastButtons | CListTreeNavCtrl::RootCombo |
                             CListTreeNavCtrl::OrderByTitle),
                      0, 1);
    return page;
}

CSmartCalendar *markedCalendar()
{
    auto *calendar = new CSmartCalendar;
    calendar->AddSymbolType("notes");
    calendar->AddSymbolType("checked");
    const auto today = Clock::now();
    for (const int day : {2, 9, 10})
        calendar->AddSymbolPos(0, CMyOleDateTime(today.GetYear(), today.GetMonth(), day, 0, 0, 0));
    calendar->AddSymbolPos(1, CMyOleDateTime(today.GetYear(), today.GetMonth(), 10, 0, 0, 0));
    return calendar;
}

QWidget *calendars()
{
    auto *view = new CBarTitledViewFormView(text(Txt::TreatmentHistory));
    auto *list = new CMyCListCtrl;
    list->setStyleSheet("border: none"); // the form has a frame
    list->setHeaderLabels({"Date", "Origin", "Sessions"});
    for (int i = 1; i < 8; ++i)
        new QTreeWidgetItem(
            list, {QString("0%1/03/2023").arg(i), i % 3 ? "USB" : "Memory card", QString::number(i * 7)});
    list->AdjustColonneWidth(24);
    list->setCurrentItem(list->topLevelItem(2));
    view->setForm(list);
    view->setMinimumWidth(380);
    auto *page = new QWidget;
    auto *layout = grid(page);
    layout->addWidget(markedCalendar(), 0, 0);
    layout->addWidget(view, 0, 1);
    layout->addWidget(new QCalendarWidget, 1, 0);
    return page;
}

/// The system's plain lists, in the look of the program.
QWidget *plainLists()
{
    auto *page = new QWidget;
    auto *layout = grid(page);
    auto *table = new QTableWidget(4, 3);
    table->setHorizontalHeaderLabels({"Parameter", "Value", "Unit"});
    table->verticalHeader()->hide();
    table->setTabKeyNavigation(false);
    for (int i = 0; i < 4; ++i)
        table->setItem(i, 0, new QTableWidgetItem("Pressure"));
    table->item(1, 0)->setCheckState(Qt::Checked);
    table->item(2, 0)->setCheckState(Qt::Unchecked);
    table->setCurrentCell(0, 0);
    table->setMinimumWidth(340);
    layout->addWidget(table, 0, 0);
    auto *list = new QListWidget;
    list->addItems({"Last 7 days", "Last month", "Last 3 months"});
    list->setCurrentRow(1);
    layout->addWidget(list, 0, 1);
    return page;
}

} // namespace

std::vector<Page> listPages()
{
    return {{"paged-list", pagedList},
            {"tree-lists", treeLists},
            {"calendars", calendars},
            {"plain-lists", plainLists}};
}

} // namespace gallery
