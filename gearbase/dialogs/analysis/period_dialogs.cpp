#include "gearbase/dialogs/analysis/period_dialogs.h"

#include "common/controls/lists/column_list.h"
#include "common/controls/style/look.h"
#include "gearbase/data/download/device_settings.h"

#include <QGroupBox>
#include <QKeyEvent>
#include <QPushButton>
#include <QVBoxLayout>

#include <algorithm>

/// A titled list whose ticks show a CheckedRun, with the button that ticks all rows or none.
class CheckedRunList : public QGroupBox
{
public:
    CheckedRunList(Txt title, const QStringList &headers, const std::vector<QStringList> &rows,
                   CheckedRun preset)
        : QGroupBox(text(title)), m_rows(new CMyCListCtrl)
    {
        m_rows->setObjectName("rows");
        m_rows->setHeaderLabels(headers);
        for (const QStringList &cells : rows)
            (new QTreeWidgetItem(m_rows, cells))->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable);
        setRun(preset.presetFor(m_rows->topLevelItemCount()));
        m_rows->AdjustColonneWidth(9);
        m_rows->installEventFilter(this);
        connect(m_rows, &QTreeWidget::itemClicked, this, &CheckedRunList::click);

        auto *all = new QPushButton(text(Txt::SelectAllDeselectAll));
        all->setObjectName("selectAll");
        all->setAutoDefault(false);
        connect(all, &QPushButton::clicked, this, [this] {
            setRun(m_run.isEmpty() ? CheckedRun::all(m_rows->topLevelItemCount()) : CheckedRun{});
        });
        auto *layout = new QVBoxLayout(this);
        layout->setSpacing(look::gap);
        layout->addWidget(m_rows, 1);
        layout->addWidget(all, 0, Qt::AlignLeft);
    }

    CheckedRun run() const { return m_run; }

protected:
    /// The space bar clicks the current row.
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress || static_cast<QKeyEvent *>(event)->key() != Qt::Key_Space)
            return QGroupBox::eventFilter(watched, event);
        click(m_rows->currentItem());
        return true;
    }

private:
    void click(QTreeWidgetItem *item)
    {
        if (!item)
            return;
        CheckedRun run = m_run;
        run.click(m_rows->indexOfTopLevelItem(item));
        setRun(run);
    }

    void setRun(CheckedRun run)
    {
        m_run = run;
        for (int row = 0; row < m_rows->topLevelItemCount(); ++row)
            m_rows->topLevelItem(row)->setCheckState(0, run.contains(row) ? Qt::Checked : Qt::Unchecked);
    }

    CMyCListCtrl *m_rows;
    CheckedRun m_run;
};

namespace
{

const QString separator = QStringLiteral("\t"); // values may hold a colon

QStringList headersOf(const CKestoBaseSettings &settings)
{
    QString labels;
    settings.GetSettingsLabel(labels, separator);
    QStringList headers(text(Txt::Date));
    for (QString label : labels.split(separator)) {
        if (const qsizetype blank = label.lastIndexOf(' '); blank >= 0)
            label[blank] = '\n'; // in one line each, the columns would not fit a small screen
        headers += label;
    }
    return headers;
}

QStringList cellsOf(const CKestoBaseSettings &settings)
{
    QString values;
    settings.GetSettingsValue(values, separator);
    QStringList cells(settings.GetNCDate().Format(text(Txt::DatePattern)));
    for (const QString &value : values.split(separator))
        cells += value.isEmpty() ? "-" : value;
    return cells;
}

} // namespace

DlgAnalysisPeriodOnSettings::DlgAnalysisPeriodOnSettings(
    const std::vector<const CKestoBaseSettings *> &settings, CheckedRun preset, QWidget *parent)
    : CQDVDialog(parent)
{
    if (settings.empty())
        throw std::invalid_argument("There are no settings to choose a period from");
    setWindowTitle(text(Txt::AnalysisPeriodSelection));
    std::vector<QStringList> rows;
    for (const CKestoBaseSettings *record : settings) {
        m_nights.push_back(record->GetNCDate().GetTruncate('d'));
        rows.push_back(cellsOf(*record));
    }
    m_list = new CheckedRunList(Txt::SettingsList, headersOf(*settings.front()), rows, preset);
    auto *layout = columnWithMargins(this);
    layout->addWidget(m_list, 1);
    layout->addWidget(addButtons());
    resize(960, 420);
}

CheckedRun DlgAnalysisPeriodOnSettings::GetItemsChecked() const
{
    return m_list->run();
}

std::optional<DlgAnalysisPeriodOnSettings::Period> DlgAnalysisPeriodOnSettings::period() const
{
    const CheckedRun run = m_list->run();
    if (run.isEmpty())
        return {};
    const auto last = m_nights.begin() + run.last;
    const auto next = std::find_if(last, m_nights.end(), [&](const auto &night) { return night != *last; });
    return Period{m_nights[run.first],
                  next == m_nights.end() ? *last : *next - CMyOleDateTimeSpan(1, 0, 0, 0)};
}

SelectFLWDatesDlg::SelectFLWDatesDlg(const std::vector<CMyOleDateTime> &dates, CheckedRun preset,
                                     QWidget *parent)
    : CQDVDialog(parent)
{
    setWindowTitle(text(Txt::AnalysisPeriodSelection));
    std::vector<QStringList> rows;
    for (const CMyOleDateTime &date : dates)
        rows.push_back({date.Format(text(Txt::DateDashHourPattern))});
    m_list = new CheckedRunList(Txt::SelectDateWithFlow, {text(Txt::DateTime)}, rows, preset);
    auto *layout = columnWithMargins(this);
    layout->addWidget(m_list, 1);
    layout->addWidget(addButtons());
    resize(360, 420);
}

CheckedRun SelectFLWDatesDlg::GetItemsChecked() const
{
    return m_list->run();
}
