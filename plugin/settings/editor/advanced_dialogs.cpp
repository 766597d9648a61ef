#include "plugin/settings/editor/advanced_dialogs.h"

#include "common/controls/style/look.h"
#include "plugin/settings/editor/command_row.h"
#include "plugin/settings/pages/value_bar.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QGroupBox>
#include <QPushButton>

#include <utility>

namespace
{

constexpr int columnWidth = 440;
constexpr std::size_t rowsOfAColumn = 16;

} // namespace

CDlgAdvancedSettings::CDlgAdvancedSettings(const CKestoAutoSettings &edited,
                                           const CKestoAutoSettings &defaults, QWidget *parent)
    : CQDVDialog(parent), m_edit(edited, defaults), m_taken(m_edit)
{
    setWindowTitle(text(Txt::AdvancedParameters));
    QVBoxLayout *layout = columnWithMargins(this);
    layout->setSpacing(look::gap);
    if (m_edit.hasDetectors())
        layout->addWidget(buildDetectors());
    auto *columns = new QHBoxLayout;
    columns->setSpacing(look::margin);
    layout->addLayout(columns, 1);
    const auto rows = m_edit.rows();
    for (std::size_t first = 0; first < rows.size(); first += rowsOfAColumn)
        columns->addWidget(buildColumn(rows.subspan(first, std::min(rowsOfAColumn, rows.size() - first))), 1);

    layout->addSpacing(look::gap);
    QPushButton *restore = makeCommand(Txt::Default, "default", this);
    addCommandRow(*layout, {restore}, addButtons());
    connect(restore, &QPushButton::clicked, this, [this] {
        m_edit.restoreDefaults();
        showRecord();
    });
    showRecord();
    okButton()->setFocus(); // not on a bar, where a stray key would edit
}

QWidget *CDlgAdvancedSettings::buildDetectors()
{
    auto *group = new QGroupBox(text(Txt::AdvancedAlgorithm));
    auto *line = new QHBoxLayout(group);
    line->setContentsMargins(look::margin, 4, look::margin, look::gap);
    line->setSpacing(2 * look::margin);
    for (const auto &detector : CKestoAutoSettings::detectors) {
        auto *box = new QCheckBox(text(detector.caption));
        box->setObjectName(detector.name);
        line->addWidget(box);
        connect(box, &QCheckBox::clicked, this, [this, bit = detector.bit](bool on) {
            m_edit.setDetector(bit, on);
            showRecord();
        });
        m_detectors.emplace_back(detector.bit, box);
    }
    line->addStretch();
    return group;
}

QWidget *CDlgAdvancedSettings::buildColumn(std::span<const AdvancedRow> rows)
{
    auto *column = new QWidget;
    auto *groups = new QVBoxLayout(column);
    groups->setContentsMargins({});
    groups->setSpacing(look::gap);
    groups->addStrut(columnWidth);
    QVBoxLayout *bars = nullptr;
    Txt title{};
    for (const AdvancedRow &row : rows) {
        if (std::exchange(title, row.group) != row.group) {
            auto *group = new QGroupBox(text(title));
            groups->addWidget(group);
            bars = new QVBoxLayout(group);
            bars->setContentsMargins(look::margin, 4, look::margin, look::gap);
            bars->setSpacing(3);
        }
        bars->addWidget(buildBar(row));
    }
    alignCaptions(*column);
    return column;
}

ValueBar *CDlgAdvancedSettings::buildBar(const AdvancedRow &row)
{
    auto *bar = new ValueBar(m_edit.caption(row));
    bar->setObjectName(row.name);
    bar->reserveText(QStringLiteral("000"));
    connect(bar, &ValueBar::taken, this, [this] { m_taken = m_edit; });
    connect(bar, &ValueBar::dragged, this, [this, bar, &row](int position) {
        if (bar->isBack(position))
            m_edit = m_taken;
        else
            m_edit.drag(row, position);
        showRecord();
    });
    connect(bar, &ValueBar::stepped, this, [this, &row](int direction) {
        m_edit.step(row, direction);
        showRecord();
    });
    m_bars.emplace_back(&row, bar);
    return bar;
}

void CDlgAdvancedSettings::showRecord()
{
    for (const auto &[detector, box] : m_detectors) {
        box->setChecked(m_edit.isOn(detector));
        box->setEnabled(m_edit.maySwitch(detector));
    }
    for (const auto &[row, bar] : m_bars)
        bar->showValue(m_edit.position(*row), m_edit.lowest(*row), m_edit.highest(*row), m_edit.dragStep(),
                       m_edit.valueText(*row));
    okButton()->setEnabled(m_edit.mayBeAccepted());
}
