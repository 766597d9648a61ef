#pragma once

#include "common/graphs/charts/graph.h"
#include "gearbase/analysis/pages/report_writer.h"

#include <QStringList>

#include <string>

/// A report as text: a line for each row, with "|" between its cells.
struct WrittenReport {
    ReportContent content;
    ReportWriter writer{content};

    std::string titles() const
    {
        QStringList titles{content.reportData().title};
        for (const ReportGroup &group : content.reportData().groups)
            titles << group.title.section(" (", 0, 0) + (group.graphs.empty() ? "" : "*");
        return titles.join('|').toStdString();
    }
    std::string rows(const QString &title) const
    {
        QStringList lines;
        const auto add = [&](QStringList cells) {
            for (QString &cell : cells)
                cell = cell.simplified();
            while (!cells.isEmpty() && cells.back().isEmpty())
                cells.removeLast();
            if (!cells.isEmpty())
                lines << cells.join('|');
        };
        for (const ReportGroup &group : content.reportData().groups) {
            if (group.title.section(" (", 0, 0) != title)
                continue;
            for (const auto &entry : group.entries) {
                if (const auto *item = std::get_if<CReportWndItem>(&entry)) {
                    add(QStringList(item->caption) + item->value.split('\t'));
                    continue;
                }
                const Table &table = *std::get<const Table *>(entry);
                for (int row = 0; row < table.rowCount(); ++row) {
                    QStringList cells;
                    for (int column = 0; column < table.columnCount(); ++column)
                        cells << table.cellText(column, row);
                    add(cells);
                }
                add({table.legend()});
            }
        }
        return lines.join('\n').toStdString();
    }
    /// The points of a group's graph that are not 0, as "x:y", with "|" between its curves.
    std::string graph(const QString &title) const
    {
        QStringList curves;
        for (const ReportGroup &group : content.reportData().groups) {
            if (group.title.section(" (", 0, 0) != title)
                continue;
            for (const CCurve &curve : group.graphs.at(0).graph->chartData().curves.all()) {
                QStringList points;
                for (const CCurveItem &item : curve.items())
                    if (item.GetY() != 0)
                        points << QString::number(item.GetX()) + ':' + QString::number(item.GetY(), 'f', 1);
                curves << points.join(' ');
            }
        }
        return curves.join('|').toStdString();
    }
};
