#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "common/controls/dialogs/wifi_scan.h"

class AccessoryConfig;
class QComboBox;
class QFormLayout;
class QLabel;

/// The network that a device is to join. The key is a secret: it stands in no message.
struct WifiChoice {
    enum Security { Open, Wps, Wep, Wpa, Wpa2 } security = Open;
    QString name, key; ///< a WEP key in hexadecimal digits
};

/// Chooses that network, quickly from those around or with every field open. It sends nothing itself.
/// exec() answers Accepted, Rejected or Erase.
class DlgWIFICFG : public CQDVDialog
{
    Q_OBJECT
public:
    static constexpr int Erase = Accepted + 1;
    /// Searches for the networks around, on a thread of its own; tests put their own in.
    static std::function<std::vector<WifiNetwork>(const std::stop_token &)> networksAround;

    explicit DlgWIFICFG(const AccessoryConfig &accessory, QWidget *parent = nullptr);

    WifiChoice choice() const;

protected:
    bool takeBack() override;

private:
    QWidget *buildFields();
    QLayout *buildButtons();
    void showChoice(const WifiChoice &choice);
    void chooseMode(bool isQuick);
    void OnNetworkSearch();
    void ShowSettingsFields();
    void OnWpsButton();
    void OnErase();
    void OnKeyUpdate();
    /// Yes costs the device the network that it has: Return answers No.
    bool confirms(const QString &first, const QString &second = {});
    bool refuse(QWidget *field, const QString &message);

    bool m_isQuick = false;
    QString m_acceptedKey;
    QWidget *m_fields;
    QFormLayout *m_form;
    QLineEdit *m_name, *m_key;
    QComboBox *m_security;
    QLabel *m_securityText;
    QPushButton *m_quick, *m_advanced, *m_search, *m_wps, *m_erase;
};
