#include "common/pdf_report/dialogs/report_dialog.h"

#include "common/controls/dates/period_combo.h"
#include "common/controls/style/look.h"

#include <QBoxLayout>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTreeWidget>

#include <algorithm>

namespace
{

enum Column { Caption, Period };
const QString allDataCode = QStringLiteral("*0"), memorisedCode = QStringLiteral("S0");

PRINT_ITEM_TYPE typeOf(const QTreeWidgetItem &row)
{
    return static_cast<PRINT_ITEM_TYPE>(row.data(Caption, Qt::UserRole).toInt());
}

/// Empty for an item without a period of its own.
QString periodOf(const QTreeWidgetItem &row)
{
    return row.data(Period, Qt::UserRole).toString();
}

bool hasOwnPeriod(PRINT_ITEM_TYPE type)
{
    using enum PRINT_ITEM_TYPE;
    return type == WaveFormReport || type == Waveforms || type == Flow;
}

QPushButton *plainButton(const char *name, Txt caption)
{
    auto *button = new QPushButton(text(caption));
    button->setObjectName(name);
    button->setAutoDefault(false);
    return button;
}

} // namespace

DlgEditionReport::DlgEditionReport(const QString &family, const CMyOleDateTime &first,
                                   const CMyOleDateTime &last, QWidget *parent)
    : CQDVDialog(parent), m_family(family), m_first(first), m_last(last)
{
    setWindowTitle(text(Txt::PrintReport));
    QVBoxLayout *column = columnWithMargins(this);
    auto *grid = new QGridLayout;
    grid->setSpacing(look::gap);
    addModelRow(*grid);
    addItemList(*grid);
    column->addLayout(grid, 1);
    column->addWidget(addButtons(Txt::Print));

    showModel(m_manager.currentModel(m_family));
    connect(m_items, &QTreeWidget::itemChanged, this, &DlgEditionReport::updateControls);
    connect(m_items, &QTreeWidget::currentItemChanged, this, &DlgEditionReport::updateControls);
    m_items->setFocus();
}

void DlgEditionReport::addModelRow(QGridLayout &grid)
{
    m_models = new QComboBox;
    m_models->setObjectName("model");
    m_models->setEditable(true);
    m_models->setInsertPolicy(QComboBox::NoInsert);
    m_models->setCompleter(nullptr); // a new name may be the beginning of an old one
    // Typing an old name to save over it must not load that model when the field is left.
    disconnect(m_models->lineEdit(), &QLineEdit::editingFinished, m_models, nullptr);
    m_models->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    m_models->setMinimumContentsLength(24);
    connect(m_models, &QComboBox::textActivated, this, &DlgEditionReport::chooseModel);
    QPushButton *save = plainButton("saveModel", Txt::SaveReportModel);
    connect(save, &QPushButton::clicked, this, &DlgEditionReport::saveModel);

    auto *row = new QHBoxLayout;
    row->addWidget(new QLabel(text(Txt::ReportModel)));
    row->addWidget(m_models, 1);
    grid.addLayout(row, 0, 0);
    grid.addWidget(save, 0, 1);
}

void DlgEditionReport::addItemList(QGridLayout &grid)
{
    m_items = new QTreeWidget;
    m_items->setObjectName("items");
    m_items->setColumnCount(2);
    m_items->setHeaderHidden(true);
    m_items->setRootIsDecorated(false);
    m_items->setAllColumnsShowFocus(true);
    m_items->header()->setSectionResizeMode(Caption, QHeaderView::ResizeToContents);
    m_items->setMinimumHeight(static_cast<int>(ReportModel::standard().items.size()) * look::rowHeight +
                              look::gap);

    m_up = plainButton("up", Txt::Up);
    m_down = plainButton("down", Txt::Down);
    connect(m_up, &QPushButton::clicked, this, [this] { moveItem(-1); });
    connect(m_down, &QPushButton::clicked, this, [this] { moveItem(1); });

    m_period = new CComboPeriod;
    m_period->setObjectName("period");
    m_period->ShowHidePeriod(true, 'S');
    connect(m_period, &QComboBox::currentIndexChanged, this,
            [this] { setPeriod(*m_items->currentItem(), m_period->GetPeriod()); });
    m_periodPanel = new QWidget;
    QSizePolicy keepsItsRoom = m_periodPanel->sizePolicy();
    keepsItsRoom.setRetainSizeWhenHidden(true);
    m_periodPanel->setSizePolicy(keepsItsRoom);
    auto *period = new QHBoxLayout(m_periodPanel);
    period->setContentsMargins({});
    period->addWidget(new QLabel(text(Txt::Period)));
    period->addWidget(m_period, 1);

    grid.addWidget(m_items, 1, 0, 3, 1);
    grid.addWidget(m_up, 1, 1);
    grid.addWidget(m_down, 2, 1);
    grid.addWidget(m_periodPanel, 4, 0);
    grid.setRowStretch(3, 1);
    grid.setColumnStretch(0, 1);
}

void DlgEditionReport::showModel(const ReportModel &model)
{
    const QSignalBlocker blocker(m_items);
    m_items->clear();
    for (const auto &[type, isPrinted] : model.items) {
        auto *row = new QTreeWidgetItem(m_items, {text(ReportModel::caption(type))});
        row->setData(Caption, Qt::UserRole, static_cast<int>(type));
        row->setCheckState(Caption, isPrinted ? Qt::Checked : Qt::Unchecked);
        if (hasOwnPeriod(type))
            setPeriod(*row, allDataCode);
    }
    m_items->setCurrentItem(m_items->topLevelItem(0));

    m_models->clear();
    for (const ReportModel &stored : m_manager.models(m_family))
        m_models->addItem(stored.name);
    m_models->setCurrentIndex(m_models->findText(model.name));
    updateControls();
}

void DlgEditionReport::chooseModel(const QString &name)
{
    for (const ReportModel &model : m_manager.models(m_family)) {
        if (model.name == name) {
            m_manager.setCurrentModel(m_family, name);
            showModel(model);
        }
    }
}

ReportModel DlgEditionReport::shownModel() const
{
    ReportModel model{modelName(), {}};
    for (int i = 0; i < m_items->topLevelItemCount(); ++i) {
        const QTreeWidgetItem &row = *m_items->topLevelItem(i);
        model.items.push_back({typeOf(row), row.checkState(Caption) == Qt::Checked});
    }
    return model;
}

void DlgEditionReport::saveModel()
{
    const ReportModel model = shownModel();
    if (!m_manager.saveModel(m_family, model)) {
        m_models->setFocus();
        return;
    }
    if (m_models->findText(model.name, Qt::MatchFixedString) < 0)
        m_models->addItem(model.name);
    m_models->setCurrentIndex(m_models->findText(model.name, Qt::MatchFixedString));
}

void DlgEditionReport::moveItem(int step)
{
    const int from = m_items->indexOfTopLevelItem(m_items->currentItem());
    // The neighbour jumps over it, so that it stays the current row.
    m_items->insertTopLevelItem(from, m_items->takeTopLevelItem(from + step));
    updateControls();
}

void DlgEditionReport::setPeriod(QTreeWidgetItem &row, const QString &code)
{
    const QSignalBlocker blocker(m_items);
    row.setData(Period, Qt::UserRole, code);
    row.setText(Period, text(analysisPeriods[findPeriod(code).value()].label));
    row.setForeground(Period, look::mutedText);
}

void DlgEditionReport::updateControls()
{
    const QTreeWidgetItem *current = m_items->currentItem();
    const int place = m_items->currentIndex().row();
    m_up->setEnabled(place > 0);
    m_down->setEnabled(current && place < m_items->topLevelItemCount() - 1);
    const QString code = current ? periodOf(*current) : QString();
    const QSignalBlocker blocker(m_period);
    m_period->SelectPeriod(code);
    m_periodPanel->setVisible(!code.isEmpty());
    okButton()->setEnabled(!GetItemToPrint().empty());
}

QString DlgEditionReport::modelName() const
{
    return m_models->currentText().trimmed();
}

bool DlgEditionReport::isStoredModel() const
{
    const auto isAsProposed = [](const PrintItem &item) {
        return item.periodKind == PrintItem::noPeriod || item.periodKind == PrintItem::allData;
    };
    return std::ranges::all_of(GetItemToPrint(), isAsProposed) &&
           std::ranges::count(m_manager.models(m_family), shownModel()) > 0;
}

std::vector<PrintItem> DlgEditionReport::GetItemToPrint() const
{
    std::vector<PrintItem> ticked;
    for (int i = 0; i < m_items->topLevelItemCount(); ++i) {
        const QTreeWidgetItem &row = *m_items->topLevelItem(i);
        if (row.checkState(Caption) != Qt::Checked)
            continue;
        PrintItem &item = ticked.emplace_back(PrintItem{typeOf(row), m_first, m_last});
        const QString code = periodOf(row);
        if (code == memorisedCode) {
            item.periodKind = PrintItem::memorisedSelection;
        } else if (code == allDataCode) {
            item.periodKind = PrintItem::allData;
        } else if (const auto period = findPeriod(code)) {
            item.periodKind = PrintItem::lastPeriod;
            // Days stand at their midnight: cut to a single one, hours would have no length left.
            const AnalysisPeriod &chosen = analysisPeriods[*period];
            const CMyOleDateTime earliest = m_first - CMyOleDateTimeSpan(chosen.type == 'H' ? 1 : 0, 0, 0, 0);
            item.first = periodStart(chosen, earliest, m_last, false).value_or(m_first);
        }
    }
    return ticked;
}
