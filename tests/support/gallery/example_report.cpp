#include "tests/support/gallery/example_report.h"

#include "common/pdf_report/document/title_box.h"
#include "tests/support/gallery/example_charts.h"

namespace example
{

namespace
{

CTextBox style(double size = 8, const CColor &color = BASIC_COLOR::DarkGrey)
{
    CTextBox box("Roboto", size, color, HAlign::Left, VAlign::Top);
    box.SetFontStyle(size > 8 ? TXT_FONT_STYLE::Bold : TXT_FONT_STYLE::Normal);
    return box;
}

} // namespace

Report::Report(ReportContent &content) : m_content(content), m_graphs(anchored())
{
    content.SetTitle("Statistical Report");
    addStatistics();
    addPolygraphy();
}

Report::~Report() = default;

int Report::addRows(const QString &title, const Texts &rows)
{
    const int group = m_content.AddGroup(title);
    m_content.SetTitleUnderline(group, true);
    for (const auto &row : rows) {
        const CTextBox box = style(&row == &rows.front() && rows.size() > 1 ? 9 : 8);
        m_content.AddItemToGroup(group, {row[0], row[1], box, box});
    }
    return group;
}

Table &Report::addTable(int group, const Texts &rows, double width, double height)
{
    Table &table = m_tables.emplace_back();
    m_content.AddTableToGroup(group, &table);
    table.SetTableDimension(static_cast<int>(rows[0].size()), static_cast<int>(rows.size()));
    table.SetTableRect(0, 0, width, height);
    table.SetPDFRationW(1.25);
    for (int row = 0; row < table.rowCount(); ++row)
        table.FillRow(row, rows[row]);
    return table;
}

void Report::addStatistics()
{
    addRows("", {{"Analysis period", " 28 Selected day (s) / 30 days  01/06/2022 - 30/06/2022"}});
    addRows("Latest settings for the period", {{"Mode", "A-PAP"},
                                               {"Max. pressure", "14.0 cmH2O"},
                                               {"Min. pressure", "6.0 cmH2O"},
                                               {"Theoritical mask leak", "36 l/min"},
                                               {"Humidifier", "Level 4"}});

    const int main = addRows("Main Elements (excluding ramp)", {});
    m_content.DrawSurroundingRect(main);
    Table &elements = addTable(main,
                               {{"AHI total= OA+CA+OH+CH", "3.4 evts/h"},
                                {"Usage duration (h/d)", "6 h 42"},
                                {"P.90%", "11.5 cmH2O"},
                                {"% of time over the limit leak", "2.1% (8 min/d)"}},
                               470, 68);
    elements.SetCellNoBorder();
    elements.SetOneColumnTextProperties(1, style(10), BASIC_COLOR::White);
    elements.SetAllCellTextClr(reportAccentText());

    Table &compliance =
        addTable(addRows("Compliance information", {}),
                 {{"Usage duration (h/d) / Period", "6 h 15", "Total usage time / Period", "187 h 36"},
                  {"Usage under the limit leak (h/d)", "6 h 34", "Days with usage", "28 (93.3%)"},
                  {"Duration in ramp (h/d)", "0 h 18", "Usage duration (h/d) / Days with usage", "6 h 42"},
                  {"Longest usage", "9 h 05", "% of days with usage >= 4 h", "86.7%"}},
                 470, 44);
    compliance.SetCellNoBorder();
    compliance.SetCELLTextProperties(1, 0, style(10, reportAccentText()));

    const int leaks = addRows("Unintentional leaks", {{"L.90%", "14 l/min"},
                                                      {"Aver.", "5 l/min"},
                                                      {"Max.", "62 l/min"},
                                                      {"% of time over", " "},
                                                      {"the limit leak", "2.1%"}});
    m_content.SetGroupAlignmentProperties(leaks, 2, 1);
    m_content.AddGraphToGroup(leaks, m_graphs.at(1).get(), 280, 100);

    const int pressure = addRows("Pressure", {{"P.90%", "11.5 cmH2O"}, {"Aver.", "9.1 cmH2O"}});
    m_content.AddGraphToGroup(pressure, m_graphs.at(0).get(), 280, 100);
    m_content.AddGraphToGroup(pressure, m_graphs.at(2).get(), 280, 100);
}

void Report::addPolygraphy()
{
    const int detected = addRows("Detected events", {{"", "Index\tCount\tMin. (s)\tMax. (s)\tAver. (s)"},
                                                     {"OBS AH", "12.4\t87"},
                                                     {"OBS Apnoeas", "8.1\t57\t10.0\t42.5\t17.3"},
                                                     {"CNT Apnoeas", "0.4\t3\t10.5\t14.0\t12.1"}});
    m_content.SetGroupAlignmentProperties(detected, 5, 0);
    addRows("Conclusion",
            {{"Moderate residual events in the supine position, mostly in the second half of the night. "
              "Raise the minimum pressure to 8 cmH2O and see the patient again in three months.",
              ""}});

    const CColor header(102, 221, 255);
    const int scored = addRows("Respiratory events", {});
    m_content.AddPageBreak(scored);
    Table &events = addTable(scored,
                             {{"Index (evts/h)", " ", "obstructive", "mixed", "central", "Not", "total"},
                              {" ", " ", " ", " ", " ", "qualified", " "},
                              {"Apnoeas", " ", "8.1 (57)", "0.3 (2)", "0.4 (3)", "0.0 (0)", "8.8 (62)"},
                              {" ", "with desat", "6.0 (42)", "0.1 (1)", "0.1 (1)", "0.0 (0)", "6.3 (44)"}},
                             450, 68);
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 7; ++column)
            events.SetCellBorder(column, row,
                                 ~((row % 2 ? Table::Top : Table::Bottom) | (column == 0 ? Table::Right : 0) |
                                   (column == 1 ? Table::Left : 0)));
    events.SetOneRowTextProperties(0, {}, header);
    events.SetOneRowTextProperties(1, {}, header);
    events.SetLegend("index= # events/analyze duration, desaturation criteria = 3%");

    Texts byPressure{{"P.cmH2O", "<=4"}, {"OBS APN", " "}, {"Not Q HYP", " "}};
    for (int pressure = 5; pressure <= 20; ++pressure) {
        byPressure[0].push_back(pressure < 20 ? QString::number(pressure) : ">=20");
        byPressure[1].push_back(QString::number(90.0 / pressure, 'f', 1));
        byPressure[2].push_back(pressure < 15 ? "0.3" : " ");
    }
    addTable(addRows("Respiratory events index versus Pressure", {}), byPressure, 450, 64)
        .SetOneRowTextProperties(0, {}, header);
}

} // namespace example
