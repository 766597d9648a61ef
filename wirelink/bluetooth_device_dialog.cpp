#include "wirelink/bluetooth_device_dialog.h"

#include "common/controls/lists/column_list.h"
#include "common/controls/style/icons.h"
#include "common/controls/style/look.h"
#include "wirelink/bluetooth_finder.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

namespace
{
constexpr int longerSearch = 3; // units more than the search at the start of the program
} // namespace

CDevConList::CDevConList(CBTFindThread &finder, QWidget *parent)
    : CQDVDialog(parent), m_finder(finder), m_list(new CMyCListCtrl), m_status(new QLabel),
      m_search(new QPushButton(text(Txt::Search_2143)))
{
    auto *title = new QLabel(text(Txt::DetectedBluetoothCORVANEDevices));
    title->setFont(look::font(look::headingText, true));
    m_list->setObjectName("list");
    m_list->setHeaderLabels({text(Txt::Name)});
    m_search->setObjectName("search");
    connect(m_list, &QTreeWidget::itemDoubleClicked, this, &CDevConList::accept);
    connect(m_list, &QTreeWidget::itemSelectionChanged, this,
            [this] { okButton()->setEnabled(!m_list->selectedItems().isEmpty()); });
    connect(m_search, &QPushButton::clicked, this, &CDevConList::search);
    connect(&m_finder, &CBTFindThread::searchEnded, this, &CDevConList::showDevices);

    auto *lastRow = new QHBoxLayout;
    lastRow->addWidget(m_search);
    lastRow->addStretch();
    lastRow->addWidget(addButtons());
    auto *layout = columnWithMargins(this);
    layout->addWidget(title);
    layout->addWidget(m_list, 1);
    layout->addWidget(statusPanel());
    layout->addLayout(lastRow);
    okButton()->setEnabled(false);
    resize(520, 440);
    m_list->setFocus();

    if (m_finder.InProgress())
        showSearching();
    else if (m_finder.devices().empty()) // the device may have been switched on after the program
        search();
    else
        showDevices(int(m_finder.devices().size()));
}

QWidget *CDevConList::statusPanel()
{
    auto *panel = new QFrame;
    panel->setFrameShape(QFrame::StyledPanel);
    panel->setAutoFillBackground(true);
    panel->setBackgroundRole(QPalette::Base);
    auto *picture = new QLabel;
    picture->setPixmap(icon("bluetooth-search").pixmap(look::largeIcon));
    m_status->setObjectName("status");
    m_status->setWordWrap(true);
    m_status->setMinimumHeight(3 * fontMetrics().lineSpacing()); // the longest text
    auto *layout = new QHBoxLayout(panel);
    layout->setSpacing(look::margin);
    layout->addWidget(picture);
    layout->addWidget(m_status, 1);
    return panel;
}

void CDevConList::search()
{
    if (const auto device = getSelectedDev(); device && m_finder.devices().size() > 1)
        m_chosenBefore = device->address;
    m_list->setFocus(); // from the disabled buttons it would go on to Cancel
    showSearching();
    m_finder.FindingBtDevices(longerSearch); // can end at once
}

void CDevConList::showSearching()
{
    m_list->clear();
    m_search->setEnabled(false);
    m_status->setText(text(Txt::SearchInProgress));
}

/// The device found last stands first. Selected is the one that the user has chosen, or the only one; -1:
/// there is no radio.
void CDevConList::showDevices(int found)
{
    m_list->clear();
    const auto &devices = m_finder.devices();
    for (int i = 0; i < int(devices.size()); ++i) {
        auto *item = new QTreeWidgetItem({devices[i].name});
        item->setData(0, Qt::UserRole, i);
        m_list->insertTopLevelItem(0, item);
        if (devices[i].address == m_chosenBefore)
            m_list->setCurrentItem(item);
    }
    if (devices.size() == 1)
        m_list->setCurrentItem(m_list->topLevelItem(0));
    m_search->setEnabled(true);
    m_status->setText(
        text(found < 0 ? Txt::BeforeBeingAbleToConnectADevice : Txt::PleaseChooseACORVANEDeviceNextWhere));
}

std::optional<BluetoothDevice> CDevConList::getSelectedDev() const
{
    const QList<QTreeWidgetItem *> selected = m_list->selectedItems();
    if (selected.isEmpty())
        return std::nullopt;
    return m_finder.devices().at(selected.first()->data(0, Qt::UserRole).toUInt());
}
