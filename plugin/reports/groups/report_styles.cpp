#include "plugin/reports/groups/report_styles.h"

#include "common/graphs/charts/graph.h"
#include "gearbase/analysis/pages/report_page.h"
#include "gearbase/analysis/pages/report_writer.h"

#include <algorithm>
#include <cmath>

namespace
{

/// 1, 2 or 5 times a power of ten, so that no more than five steps reach the value.
double roundStep(double largest)
{
    const double power = std::pow(10, std::floor(std::log10(largest / 5)));
    for (const double factor : {1, 2, 5})
        if (5 * factor * power >= largest)
            return factor * power;
    return 10 * power;
}

} // namespace

CTextBox reportStyle::item()
{
    return {CKestoReportChildWnd::GetLanguageFont(), 8, BASIC_COLOR::DarkGrey, HAlign::Left, VAlign::Top};
}

CTextBox reportStyle::lead()
{
    CTextBox box = item();
    box.SetFontSize(9);
    box.SetFontStyle(CKestoReportChildWnd::emphasis());
    return box;
}

CTextBox reportStyle::keyCaption()
{
    CTextBox box = item();
    box.SetFontColor(reportAccentText());
    return box;
}

CTextBox reportStyle::keyValue()
{
    CTextBox box = keyCaption();
    box.SetFontSize(10);
    box.SetFontStyle(CKestoReportChildWnd::emphasis());
    return box;
}

void addLedRows(ReportWriter &writer, int group, const ReportRows &rows)
{
    const CTextBox lead = reportStyle::lead(), item = reportStyle::item();
    for (const ReportRow &row : rows)
        writer.addRow(group, row.caption, row.value, &row == &rows.front() ? lead : item);
}

void addListGroup(ReportWriter &writer, const QString &title, const ReportRows &rows)
{
    CReportWndItem item;
    item.SetTextProperties(reportStyle::item());
    item.valueBox.SetFontColor(BASIC_COLOR::Black);
    item.valueBox.SetFontStyle(CKestoReportChildWnd::emphasis());

    ReportContent &content = writer.content();
    const int group = content.AddGroup(title);
    content.SetTitleUnderline(group, true);
    content.SetGroupAlignmentProperties(group, 1, 0);
    for (const ReportRow &row : rows) {
        item.caption = row.caption;
        item.value = row.value;
        if (row == ReportRow())
            content.AddBlankItemToGroup(group, item);
        else
            content.AddItemToGroup(group, item);
    }
}

void setValueAxis(CGraph &graph, const QString &caption, double largest, int graduationsAStep)
{
    largest = std::max(1.0, largest - 1e-9);
    const double step = roundStep(largest);
    graph.SetYAxisRange(caption, 0, std::ceil(largest / step) * step, step / graduationsAStep,
                        step < 1 ? "%.1f" : "%.f");
}
