#include "plugin/live/service/wifi_dialog.h"

#include "common/controls/dialogs/background_work.h"
#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/dialogs/wifi_chooser.h"
#include "common/controls/style/look.h"
#include "common/controls/widgets/secret_field.h"
#include "plugin/device/download/accessory_record.h"
#include "plugin/live/service/accessory_dialog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include <algorithm>

namespace
{

using enum WifiChoice::Security;

QString networkLabel()
{
    return text(Txt::NetworkName) + " (" + text(Txt::SSID) + ')';
}

WifiChoice::Security securityNamed(const QString &name)
{
    return WifiChoice::Security(
        std::max<qsizetype>(QStringList{"OPEN", "WPS", "WEP", "WPA", "WPA2"}.indexOf(name), 0));
}

/// Bytes of a name that were no UTF-8 have become replacement characters.
bool fits(const QString &text, qsizetype mostBytes)
{
    return text.toUtf8().size() <= mostBytes && std::ranges::none_of(text, [](QChar character) {
               return character == QChar::ReplacementCharacter ||
                      character.category() == QChar::Other_Control;
           });
}

} // namespace

decltype(DlgWIFICFG::networksAround) DlgWIFICFG::networksAround = [](const std::stop_token &stop) {
    CWIFIWrapper radio;
    return radio.ScanVisibleWIFINetwork(stop) ? radio.GetListWLAN() : std::vector<WifiNetwork>();
};

DlgWIFICFG::DlgWIFICFG(const AccessoryConfig &accessory, QWidget *parent) : CQDVDialog(parent)
{
    const auto &wifi = accessory.wifi;
    setWindowTitle(text(Txt::LabelWifi) + ' ' + text(Txt::Configuration_2417));
    auto *title =
        new QLabel(accessory.isBox() ? text(Txt::Accessory) + ' ' + text(Txt::LabelWifi) : accessory.name);
    title->setFont(look::font(look::headingText, true));
    auto *connection =
        new QLabel(networkLabel() + ": " + (wifi.ssid.isEmpty() ? text(Txt::Disconnected) : wifi.ssid));
    connection->setFont(look::font(10, true));
    auto *identity = new QFormLayout;
    showReported(*identity, {{Txt::LabelMac, macAddress(wifi.mac)}, {Txt::Version, wifi.version}});

    QVBoxLayout *column = columnWithMargins(this);
    column->addStrut(460);
    column->addWidget(title);
    column->addWidget(connection);
    column->addLayout(identity);
    column->addLayout(buildButtons());
    column->addWidget(m_fields = buildFields());
    column->addWidget(addButtons(Txt::Send_3085, Txt::Close));
    column->setSizeConstraint(QLayout::SetFixedSize);
    findChild<QPushButton *>("cancel")->setDefault(true);
    for (QWidget *later : std::initializer_list<QWidget *>{m_search, m_wps, m_erase, m_fields, okButton()})
        later->hide();
    okButton()->setEnabled(false);

    const auto security =
        wifi.security > Wps && wifi.security <= Wpa2 ? WifiChoice::Security(wifi.security) : Open;
    showChoice(
        {security, wifi.ssid,
         security == Wep ? QString::fromLatin1(wifi.password.toLatin1().toHex().toUpper()) : wifi.password});
    m_securityText->setText(accessory.GetSecurityText());
}

QLayout *DlgWIFICFG::buildButtons()
{
    auto *row = new QHBoxLayout;
    row->setSpacing(look::gap);
    const auto add = [&](Txt caption, const char *name, const std::function<void()> &action) {
        auto *button = new QPushButton(text(caption));
        button->setObjectName(name);
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, action);
        row->addWidget(button);
        return button;
    };
    m_quick = add(Txt::QuickSettings, "quick", [this] { chooseMode(true); });
    m_advanced = add(Txt::AdvancedSettings, "advanced", [this] { chooseMode(false); });
    m_search = add(Txt::NetworkSearch, "search", [this] { OnNetworkSearch(); });
    m_wps = add(Txt::WPSButton, "wps", [this] { OnWpsButton(); });
    m_erase = add(Txt::Erase, "erase", [this] { OnErase(); });
    return row;
}

QWidget *DlgWIFICFG::buildFields()
{
    auto *fields = new QWidget;
    m_form = new QFormLayout(fields);
    m_form->setContentsMargins({});
    const auto add = [this](const QString &label, auto *control, const char *name) {
        control->setObjectName(name);
        m_form->addRow(label, control);
        return control;
    };
    m_name = add(networkLabel(), new QLineEdit, "networkName");
    m_security = add(text(Txt::Security_2249), new QComboBox, "security");
    m_securityText = add(text(Txt::Security_2249), new QLabel, "securityText");
    m_key = add(text(Txt::Password), new SecretField, "key");
    const QCheckBox *showsKey = add({}, new QCheckBox(text(Txt::ShowPassword)), "showKey");
    connect(m_security, &QComboBox::currentIndexChanged, this, [this](int security) {
        m_name->setEnabled(security != Wps);
        m_key->setEnabled(security >= Wep);
    });
    for (const Txt name :
         {Txt::SecurityOpen, Txt::SecurityWps, Txt::SecurityWep, Txt::SecurityWpa, Txt::SecurityWpa2})
        m_security->addItem(text(name));

    connect(showsKey, &QCheckBox::toggled, this,
            [this](bool shows) { m_key->setEchoMode(shows ? QLineEdit::Normal : QLineEdit::Password); });
    connect(m_key, &QLineEdit::textEdited, this, &DlgWIFICFG::OnKeyUpdate);
    return fields;
}

WifiChoice DlgWIFICFG::choice() const
{
    const auto sent = [this](const QLineEdit *field) {
        return field->isEnabledTo(this) ? field->text() : QString();
    };
    return {WifiChoice::Security(m_security->currentIndex()), sent(m_name), sent(m_key)};
}

void DlgWIFICFG::showChoice(const WifiChoice &choice)
{
    m_security->setCurrentIndex(choice.security);
    m_name->setText(choice.name);
    m_key->setText(m_acceptedKey = choice.key);
}

void DlgWIFICFG::chooseMode(bool isQuick)
{
    m_isQuick = isQuick;
    m_search->show();
    m_search->setFocus();
    m_wps->setVisible(isQuick);
    m_quick->hide();
    m_advanced->hide();
    if (!isQuick)
        OnNetworkSearch();
}

void DlgWIFICFG::OnNetworkSearch()
{
    std::vector<WifiNetwork> networks;
    std::stop_source stop;
    workAside(
        this, [&] { networks = networksAround(stop.get_token()); }, [&] { stop.request_stop(); });
    if (stop.stop_requested()) {
        if (!m_isQuick && m_fields->isHidden()) { // the name can be typed
            showChoice({});
            ShowSettingsFields();
        }
        return;
    }
    if (networks.empty()) {
        MsgDlg(this).DoModal(Txt::Confirmation, Txt::InOrderToContinueYouShouldActivate);
        showChoice({});
        m_securityText->setText(text(Txt::SecurityUnknown));
        return m_isQuick ? reject() : ShowSettingsFields();
    }
    DlgWLANDiscover chooser(networks, this);
    chooser.exec();
    const QString name = chooser.GetSelectedNetwork(), security = chooser.GetAuthAlgo();
    if (name.isEmpty() && m_isQuick)
        return;
    showChoice({security.isEmpty() ? choice().security : securityNamed(security), name, {}});
    m_securityText->setText(security);
    ShowSettingsFields();
}

void DlgWIFICFG::ShowSettingsFields()
{
    m_form->setRowVisible(m_security, !m_isQuick);
    m_form->setRowVisible(m_securityText, m_isQuick);
    m_name->setReadOnly(m_isQuick);
    m_erase->setVisible(!m_isQuick);
    m_fields->show();
    okButton()->setEnabled(true);
    okButton()->show();
    okButton()->setDefault(true); // Return behind the key must not close the dialog
    okButton()->setFocus();       // and stays there when the key is greyed
    (m_name->text().isEmpty() ? m_name : m_key)->setFocus();
}

void DlgWIFICFG::OnWpsButton()
{
    if (!confirms(text(Txt::DoYouConfirmYourChoice)))
        return;
    showChoice({Wps, {}, {}});
    done(Accepted);
}

void DlgWIFICFG::OnKeyUpdate()
{
    const auto isDigit = [](QChar character) { return QStringView(u"0123456789ABCDEF").contains(character); };
    if (choice().security != Wep || std::ranges::all_of(m_key->text(), isDigit)) {
        m_acceptedKey = m_key->text();
        return;
    }
    m_key->setText(m_acceptedKey);
    refuse(m_key, text(Txt::AllowedCharactersForWEP) + ' ' + text(Txt::WepCharacters));
}

void DlgWIFICFG::OnErase()
{
    if (confirms(text(Txt::NetworkWillBeErased), text(Txt::DoYouWantToContinue)))
        done(Erase);
}

bool DlgWIFICFG::confirms(const QString &first, const QString &second)
{
    MsgDlg question(this);
    question.preferCancel();
    return question.DoModal(Txt::Confirmation, first, second, {}, Buttons::YesNo) == BoxResult::Yes;
}

bool DlgWIFICFG::refuse(QWidget *field, const QString &message)
{
    MsgDlg(this).DoModal(Txt::Warning, message, {}, {});
    field->setFocus();
    return false;
}

/// Everything that the device could refuse is checked here, before its old network is erased.
bool DlgWIFICFG::takeBack()
{
    if (!confirms(text(Txt::DoYouConfirmYourChoice)))
        return false;
    const auto [security, name, key] = choice();
    if (security != Wps && name.trimmed().isEmpty())
        return refuse(m_name, text(Txt::NetworkNeedsName));
    const bool isWepKey = (key.size() == 10 || key.size() == 26) &&
                          QByteArray::fromHex(key.toLatin1()).toHex().toUpper() == key;
    if (security == Wep && !isWepKey)
        return refuse(m_key, text(Txt::WepKeyForm));
    if (!fits(name, 32) || !fits(key, 63))
        return refuse(fits(name, 32) ? m_key : m_name, text(Txt::NetworkDoesNotFit));
    if (security >= Wpa && (name.isEmpty() || key.size() < 8))
        return refuse(m_key, text(Txt::WpaKeyForm));
    return true;
}
