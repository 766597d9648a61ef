#include "common/controls/lists/paged_list.h"

#include <benchmark/benchmark.h>

#include <random>

namespace
{

std::vector<CSmartList2Row> patients(int count, int differentTowns)
{
    std::mt19937 random(1);
    std::vector<CSmartList2Row> rows;
    for (int i = 0; i < count; ++i) {
        CSmartList2Row row(i, QString::number(i));
        row.AddCell({QString("Name %1 %2").arg(random()).arg(i)});
        row.AddCell({QString("Town %1").arg(random() % differentTowns)});
        rows.push_back(row);
    }
    return rows;
}

/// Fills the list, keeps every second row, sorts by a column; painted each time.
void openFilterAndSort(benchmark::State &state)
{
    const int column = int(state.range(0));
    const std::vector<CSmartList2Row> rows = patients(10000, int(state.range(1)));
    for (auto _ : state) {
        CSmartList2Ctrl list({{"Name", 200}, {"Town", 200}}, 22, "patients");
        list.show();
        for (const CSmartList2Row &row : rows)
            list.AddRow(row);
        list.InitPage();
        list.grab();
        list.SortColumn(column);
        list.grab();
        list.EraseAllRows();
        for (std::size_t i = 0; i < rows.size(); i += 2)
            list.AddRow(rows[i]);
        list.InitPage();
        list.grab();
    }
}
BENCHMARK(openFilterAndSort)
    ->ArgNames({"column", "towns"})
    ->Args({0, 100})
    ->Args({1, 100})
    ->Args({1, 5000})
    ->Unit(benchmark::kMillisecond);

} // namespace
