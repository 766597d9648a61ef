#include "plugin/live/service/box_dialog.h"

#include "common/controls/style/look.h"
#include "plugin/device/download/accessory_record.h"
#include "plugin/live/service/accessory_dialog.h"

#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QTimer>

using namespace std::chrono_literals;

namespace
{
constexpr int usualWait = 185; // seconds
}

DlgTelvaCFG::DlgTelvaCFG(std::function<const AccessoryConfig *()> accessory, QWidget *parent)
    : CQDVDialog(parent), m_accessory(std::move(accessory)), m_box(new QFormLayout),
      m_message(new QLabel(text(Txt::FetchingConfiguration))), m_progress(new QProgressBar)
{
    const QString name = text(Txt::LabelTelva) + (m_accessory()->isTelvaPlus ? "+" : "");
    setWindowTitle(name + ' ' + text(Txt::Configuration_2417));
    auto *title = new QLabel(name);
    title->setFont(look::font(look::headingText, true));
    auto *sections = new QHBoxLayout;
    for (const auto &[form, caption] :
         {std::pair{&m_radio, Txt::LabelCordix}, {&m_modem, Txt::LabelModem}, {&m_wifi, Txt::LabelWifi}}) {
        auto *box = new QGroupBox(text(caption));
        *form = new QFormLayout(box);
        sections->addWidget(box, 1);
    }
    m_progress->setRange(0, usualWait);
    m_progress->setTextVisible(false);
    auto *foot = new QHBoxLayout;
    foot->addWidget(m_message);
    foot->addWidget(m_progress, 1);
    foot->addWidget(addButtons(Txt::Configuration_2030, Txt::Close));
    findChild<QPushButton *>("cancel")->setDefault(true);

    QVBoxLayout *column = columnWithMargins(this);
    column->addWidget(title);
    column->addLayout(m_box);
    column->addLayout(sections, 1);
    column->addLayout(foot);

    m_waited.start();
    auto *refresh = new QTimer(this);
    connect(refresh, &QTimer::timeout, this, &DlgTelvaCFG::UpdateFields);
    refresh->start(250ms);
    UpdateFields();
}

void DlgTelvaCFG::UpdateFields()
{
    const AccessoryConfig *box = m_accessory();
    if (!box)
        return reject();
    showReported(*m_box, {{Txt::Version, box->displayedVersion}});
    showReported(*m_radio,
                 {{Txt::LabelQorm, macAddress(box->ble.qorm)},
                  {Txt::LabelQbx, macAddress(box->ble.qbx)},
                  {Txt::LabelOximeterMac, macAddress(box->ble.secondOximeterMac)},
                  {Txt::ConnectionState, AccessoryConfig::GetConnectionStatusText(box->ble.connection)}});
    showReported(*m_modem, {{Txt::NetworkQuality, box->modem.networkQuality},
                            {Txt::NetworkError, box->modem.errorRate},
                            {Txt::SerialNumber, box->modem.serialNumber},
                            {Txt::LabelImei, box->modem.imei}});
    showReported(*m_wifi, {{Txt::LabelMac, box->wifi.mac},
                           {Txt::Security_3117, box->hasWiFi ? box->GetSecurityText() : QString()},
                           {Txt::SSID, box->wifi.ssid}});
    const bool isComplete = !box->isBox() || box->hasWiFi;
    m_progress->setValue(static_cast<int>(std::min<qint64>(m_waited.elapsed() / 1000, usualWait)));
    m_progress->setHidden(isComplete);
    m_message->setHidden(isComplete);
    okButton()->setEnabled(isComplete);
}
