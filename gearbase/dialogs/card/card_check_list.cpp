#include "gearbase/dialogs/card/card_check_list.h"

#include "common/controls/dialogs/dialog_base.h"
#include "common/controls/style/look.h"
#include "common/controls/widgets/picture_buttons.h"
#include "gearbase/data/card/settings_card.h"
#include "gearbase/data/download/device_settings.h"

#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QScrollArea>

#include <algorithm>
#include <array>

namespace
{

constexpr UPLOAD_ITEM targetItem{0}, settingsItem{2};
constexpr int highestSettings = 180;
constexpr QColor willBeWritten(231, 185, 138);

/// The groups of a card's mask that mark an item as to be written.
std::uint16_t groupsOf(UPLOAD_ITEM item)
{
    using Settings = CKestoBaseSettings;
    constexpr std::array<std::uint16_t, 6> groups{0,
                                                  Settings::NewPatient,
                                                  Settings::sharedGroups | Settings::HcPlus,
                                                  Settings::BluetoothGroup,
                                                  Settings::ModemGroup,
                                                  Settings::TimeShiftGroup};
    const auto index = static_cast<std::size_t>(item);
    return index < groups.size() ? groups[index] : 0;
}

void fill(QLabel &cell, const QColor &colour)
{
    cell.setStyleSheet(QString("background: %1; border-radius: %2px; padding: 6px 12px;")
                           .arg(colour.name())
                           .arg(look::radius));
}

QLabel *newCell(const QString &name)
{
    auto *cell = new QLabel;
    cell->setObjectName(name);
    cell->setTextFormat(Qt::PlainText);
    return cell;
}

} // namespace

CMgrFormUpldCheckList::CMgrFormUpldCheckList(std::shared_ptr<CDeviceSDcard> card,
                                             std::shared_ptr<CKestoBaseSettings> settings, QWidget *parent)
    : QFrame(parent), m_card(std::move(card)), m_settings(std::move(settings))
{
    if (!m_card || !m_settings)
        throw std::invalid_argument("A check list needs a card and its settings");
    setStyleSheet(
        QString("CMgrFormUpldCheckList { background: %1; border: 1px solid %2; border-radius: %3px; }")
            .arg(look::panel.name(), look::border.name())
            .arg(look::panelRadius));
    const bool isMaintenance = m_card->GetCardType() == SDCARD_CARD_TYPE::Maintenance;
    auto *title = new QLabel(text(isMaintenance ? Txt::MaintenanceCard : Txt::PatientCard));
    title->setFont(look::font(look::headingText, true));

    auto *layout = columnWithMargins(this);
    layout->addWidget(title);
    auto *grid = new QGridLayout;
    layout->addLayout(grid);
    grid->setSpacing(look::gap);
    grid->setColumnMinimumWidth(0, 180);
    grid->setColumnStretch(1, 1);
    for (int position = 0; position < m_card->getNBItems(); ++position)
        addRow(*grid, position);
    layout->addStretch(1);
    layout->addLayout(buildButtons());
    showItems();
}

QSize CMgrFormUpldCheckList::sizeHint() const
{
    constexpr int roomyWidth = 849;
    return QFrame::sizeHint().expandedTo({roomyWidth, 0});
}

void CMgrFormUpldCheckList::addRow(QGridLayout &grid, int position)
{
    const QString number = QString::number(position);
    const Row row{newCell("label" + number), newCell("item" + number)};
    fill(*row.label, look::headerRow);
    grid.addWidget(row.label, position, 0);
    grid.addWidget(m_card->getItem(position) == settingsItem ? buildSettingsArea(row.value) : row.value,
                   position, 1);
    grid.setRowMinimumHeight(position, look::buttonHeight); // set on a cell, it would let its lines be cut
    m_rows.push_back(row);
    if (m_card->getItem(position) == targetItem)
        return;
    auto *edit = new QPushButton(text(Txt::Edit));
    edit->setObjectName("edit" + number);
    edit->setAutoDefault(true); // Return presses it
    edit->setCursor(Qt::PointingHandCursor);
    connect(edit, &QPushButton::clicked, this, [this, position] {
        m_card->ModifyItem(position, m_settings.get());
        showItems();
    });
    grid.addWidget(edit, position, 2, Qt::AlignVCenter);
}

/// A whole prescription has more lines than a small screen has room for.
QWidget *CMgrFormUpldCheckList::buildSettingsArea(QLabel *lines)
{
    m_settingsArea = new QScrollArea;
    m_settingsArea->setObjectName("settingsLines");
    m_settingsArea->setFrameShape(NoFrame);
    m_settingsArea->setWidgetResizable(true);
    m_settingsArea->setWidget(lines);
    return m_settingsArea;
}

QLayout *CMgrFormUpldCheckList::buildButtons()
{
    auto *reset = new MyButton(BUTTON_WIDTH::W256, text(Txt::ResetSettings), "reset-settings");
    reset->setObjectName("reset");
    connect(reset, &QAbstractButton::clicked, this, [this] {
        m_card->ClearMask(0xFFFF);
        showItems();
    });
    auto *write = new MyButton(BUTTON_WIDTH::W256, text(Txt::WriteOnMemoryCard), "write-card");
    write->setObjectName("write");
    connect(write, &QAbstractButton::clicked, this, &CMgrFormUpldCheckList::writeRequested);
    auto *row = new QHBoxLayout;
    row->setSpacing(look::margin);
    row->addStretch(1);
    row->addWidget(reset);
    row->addWidget(write);
    m_write = write;
    row->addStretch(1);
    return row;
}

void CMgrFormUpldCheckList::showItems()
{
    m_write->setEnabled(m_card->GetMask() != 0);
    for (int position = 0; position < m_card->getNBItems(); ++position) {
        const UPLOAD_ITEM item = m_card->getItem(position);
        QString label, value = text(Txt::UnchangedOnDevice);
        m_card->UpdateDisplayItem(position, m_settings.get(), label, value);
        if (item == settingsItem)
            m_settings->GetMainSettingsString(value, m_card->GetMask());
        const Row &row = m_rows[position];
        row.label->setText(label);
        row.value->setText(value.remove('\r').trimmed());
        fill(*row.value, m_card->GetMask() & groupsOf(item) ? willBeWritten : look::question);
        if (item == settingsItem)
            m_settingsArea->setFixedHeight(
                std::clamp(row.value->sizeHint().height(), look::buttonHeight, highestSettings));
    }
}
