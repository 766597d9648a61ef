#include "common/controls/dialogs/wifi_chooser.h"

#include "common/controls/lists/column_list.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QVBoxLayout>

DlgWLANDiscover::DlgWLANDiscover(const std::vector<WifiNetwork> &networks, QWidget *parent)
    : CQDVDialog(parent), m_list(new CMyCListCtrl)
{
    m_list->setObjectName("list");
    m_list->setHeaderLabels({text(Txt::SSID), text(Txt::Security_3117), text(Txt::NetworkQuality)});
    for (const WifiNetwork &network : networks)
        if (network.ssid.toUtf8().size() >= 2) // shorter names stand for hidden networks
            new QTreeWidgetItem(m_list,
                                {network.ssid, network.security, QString::number(network.quality) + '%'});
    m_list->AdjustColonneWidth(20);
    connect(m_list, &QTreeWidget::itemDoubleClicked, this, &DlgWLANDiscover::accept);

    auto *layout = columnWithMargins(this);
    layout->addWidget(m_list, 1);
    QDialogButtonBox *buttons = addButtons(Txt{}, Txt::Next);
    buttons->findChild<QPushButton *>("cancel")->setDefault(true);
    layout->addWidget(buttons);
    resize(500, 340);
}

QString DlgWLANDiscover::selectedText(int column) const
{
    const QList<QTreeWidgetItem *> selected = m_list->selectedItems();
    return selected.isEmpty() ? QString() : selected.first()->text(column);
}
