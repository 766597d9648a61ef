#include "gearbase/dialogs/preferences/link_setup_dialog.h"

#include "common/controls/style/look.h"

#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QRadioButton>

CDlgRSLinkSetup::CDlgRSLinkSetup(QWidget *parent)
    : CQDVDialog(parent), m_connection(m_iniMgr.GetConnectionSection()),
      m_usb(new QRadioButton(text(Txt::LinkUsb))), m_bluetooth(new QRadioButton(text(Txt::Bluetooth))),
      m_usbSpeed(new QComboBox)
{
    setWindowTitle(text(Txt::SerialLinkSetup));
    m_usb->setObjectName("usb");
    m_bluetooth->setObjectName("bluetooth");
    m_usbSpeed->setObjectName("usbSpeed");
    m_usbSpeed->addItems({"921600", "460800", "230400", "115200", "57600", "38400"});
    m_usbSpeed->setCurrentIndex(m_usbSpeed->findText(m_connection.usbSpeed));
    connect(m_bluetooth, &QRadioButton::toggled, m_usbSpeed, &QWidget::setDisabled);
    m_usb->setChecked(m_connection.type == "USB");
    m_bluetooth->setChecked(m_connection.type == "BT");

    auto *box = new QGroupBox(text(Txt::SerialLinkSetup));
    auto *grid = new QGridLayout(box);
    grid->setHorizontalSpacing(look::margin);
    grid->setVerticalSpacing(look::margin);
    grid->setColumnStretch(0, 1);
    grid->addWidget(m_usb, 0, 0);
    grid->addWidget(new QLabel(text(Txt::Speed)), 0, 1);
    grid->addWidget(m_usbSpeed, 0, 2);
    grid->addWidget(m_bluetooth, 1, 0);

    auto *layout = columnWithMargins(this);
    layout->addWidget(box, 1);
    layout->addWidget(addButtons());
    setMinimumWidth(400);
}

void CDlgRSLinkSetup::ChangeSpeedOnly()
{
    m_usb->setEnabled(false);
    m_bluetooth->setEnabled(false);
}

int CDlgRSLinkSetup::GetSpeed() const
{
    return m_connection.type == "USB" ? m_connection.usbSpeed.toInt() : 0;
}

bool CDlgRSLinkSetup::SaveInConfigurationFile()
{
    return m_iniMgr.StoreConnectionSection(m_connection);
}

bool CDlgRSLinkSetup::takeBack()
{
    if (m_usb->isChecked() || m_bluetooth->isChecked()) // neither is, for a serial port that stays stored
        m_connection.type = m_usb->isChecked() ? "USB" : "BT";
    if (m_usbSpeed->currentIndex() >= 0) // a speed of the profile that is not offered stays
        m_connection.usbSpeed = m_usbSpeed->currentText();
    return true;
}
