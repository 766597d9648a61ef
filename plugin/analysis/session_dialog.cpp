#include "plugin/analysis/session_dialog.h"

#include "common/controls/lists/column_list.h"
#include "common/controls/style/look.h"
#include "common/graphs/canvas/painter_canvas.h"
#include "common/graphs/charts/histogram.h"
#include "plugin/analysis/session_facts.h"
#include "plugin/device/sessions/device_session.h"
#include "plugin/reports/figures/settings_rows.h"

#include <QHBoxLayout>
#include <QPainter>

#include <algorithm>
#include <cmath>

namespace
{

/// Percent of the time in each class.
class ShareChart : public QWidget
{
public:
    explicit ShareChart(TimeShares shares) : m_shares(std::move(shares)) { setMinimumSize(480, 300); }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setPen(look::border);
        painter.setBrush(look::panel);
        painter.drawRect(rect().adjusted(0, 0, -1, -1));
        painter.setPen(look::text);
        if (m_shares.percent.empty()) {
            painter.drawText(rect(), Qt::AlignCenter, text(Txt::NoDataAvailable));
            return;
        }
        const QRect inner = rect().adjusted(look::gap, look::gap, -look::gap, -look::gap);
        painter.drawText(inner, Qt::AlignLeft | Qt::AlignTop, text(Txt::PercentOfTime));
        painter.drawText(inner, Qt::AlignHCenter | Qt::AlignBottom, m_shares.quantity);

        const QRect plot = inner.adjusted(28, 36, -look::gap, -44);
        const double x = 72.0 / logicalDpiX(), y = 72.0 / logicalDpiY();
        PainterCanvas canvas(painter);
        draw(canvas, {plot.left() * x, plot.top() * y, plot.right() * x, plot.bottom() * y});
    }

private:
    void draw(Canvas &canvas, const CDoubleRect &area) const
    {
        constexpr int step = 10;
        constexpr COLORREF color = 0x00F0B700; // the light blue of the reports
        std::vector<HistoBar> bars;
        QStringList labels;
        int level = m_shares.firstClass, highest = 0;
        for (const double percent : m_shares.percent) {
            bars.push_back({level, level + 1, static_cast<int>(std::lround(percent)), 0, color});
            highest = std::max(highest, bars.back().value);
            labels += QString::number(level++);
        }
        labels.front() = '<' + labels[1];
        labels.back() = '>' + labels[labels.size() - 2];
        Histo({m_shares.firstClass, level, 1}, {0, (highest / step + 1) * step + 1, step}, std::move(bars))
            .Display(canvas, area, {}, labels);
    }

    const TimeShares m_shares;
};

void addRows(CMyCListCtrl &list, const ReportRows &rows)
{
    for (const auto &[caption, value] : rows)
        new QTreeWidgetItem(&list, {caption, value});
}

} // namespace

SessionDialog::SessionDialog(const DeviceSession &session, const CKestoAutoSettings &present, QWidget *parent)
    : CQDVDialog(parent)
{
    setWindowTitle(text(Txt::Session));
    auto *facts = new CMyCListCtrl;
    facts->setObjectName("sessionFacts");
    facts->setColumnCount(2);
    facts->setHeaderHidden(true);
    facts->setMinimumWidth(420);
    addRows(*facts, sessionRows(session, present));
    (new QTreeWidgetItem(facts, {text(Txt::Settings)}))->setFont(0, look::font(10, true));
    addRows(*facts, settingsRows(session.GetSettings(), SettingsVariant::History, present));
    facts->AdjustColonneWidth(look::margin);

    auto *row = new QHBoxLayout;
    row->setSpacing(look::margin);
    row->addWidget(facts, 2);
    row->addWidget(new ShareChart(timeShares(session)), 3);
    auto *layout = columnWithMargins(this);
    layout->addLayout(row, 1);
    layout->addWidget(addButtons(Txt::Close, Txt{}));
    resize(980, 640);
}
