#include "tests/support/gallery/example_charts.h"
#include "tests/support/gallery/gallery.h"

#include <QGridLayout>

namespace gallery
{

namespace
{

/// Charts of one size, in rows.
class Sheet : public QWidget
{
public:
    explicit Sheet(const QSize &chartSize, int columns = 1)
        : m_grid(new QGridLayout(this)), m_chartSize(chartSize), m_columns(columns)
    {
    }

    template <typename Graph>
    Graph *add(std::unique_ptr<Graph> graph)
    {
        graph->setFixedSize(m_chartSize);
        m_grid->addWidget(graph.get(), m_grid->count() / m_columns, m_grid->count() % m_columns);
        return graph.release();
    }

private:
    QGridLayout *m_grid;
    QSize m_chartSize;
    int m_columns;
};

QWidget *curveStyles()
{
    auto *sheet = new Sheet({760, 360});
    sheet->add(example::curveStyles());
    return sheet;
}

QWidget *anchoredCharts()
{
    auto *sheet = new Sheet({373, 133}, 2);
    for (auto &graph : example::anchored())
        sheet->add(std::move(graph));
    CGraph *captionUnder = sheet->add(std::move(example::anchored().front()));
    captionUnder->SetXCaptionUnderAxis();
    sheet->add(std::make_unique<CGraph>())->SetTitle("Events by pressure");
    return sheet;
}

QWidget *calendarCharts()
{
    auto *sheet = new Sheet({1000, 150});
    sheet->add(example::compliance(4))->SelectAllItems();
    sheet->add(example::compliance(90))->SelectItems(example::day(5), example::day(11));
    CCalendarGraph *titled = sheet->add(example::compliance(90));
    titled->SetTitle("Compliance");
    titled->AddSettingChange(example::day(4));

    auto year = example::compliance(365);
    const CCurve hours = year->chartData().curves.all().front();
    year->ResetGraph();
    year->AddCurve(hours);
    year->AddSettingChange(example::day(120));
    sheet->add(std::move(year))->SelectItems(example::day(200), example::day(230));
    return sheet;
}

QWidget *profileCharts()
{
    auto *sheet = new Sheet({1000, 125});
    for (auto &band : example::profiles(90))
        sheet->add(std::move(band))->SelectItems(example::day(5), example::day(18));
    return sheet;
}

QWidget *averageCharts()
{
    auto *sheet = new Sheet({900, 280});
    sheet->add(example::pressures(60));
    sheet->add(example::rates(21))->ShowBackupRateLegend();
    return sheet;
}

} // namespace

std::vector<Page> chartPages()
{
    return {{"curve-styles", curveStyles},
            {"anchored-charts", anchoredCharts},
            {"calendar-charts", calendarCharts},
            {"profile-charts", profileCharts},
            {"average-charts", averageCharts}};
}

} // namespace gallery
