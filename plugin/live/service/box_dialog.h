#pragma once

#include "common/controls/dialogs/dialog_base.h"

#include <QElapsedTimer>

class AccessoryConfig;
class QFormLayout;
class QLabel;
class QProgressBar;

/// The three sections that a communication box reports in turn. Accepted: the user wants to set up its WiFi,
/// which he can once that section has come.
class DlgTelvaCFG : public CQDVDialog
{
    Q_OBJECT
public:
    /// `accessory` answers the record as it is now; null when its window has gone.
    explicit DlgTelvaCFG(std::function<const AccessoryConfig *()> accessory, QWidget *parent = nullptr);

private:
    void UpdateFields();

    const std::function<const AccessoryConfig *()> m_accessory;
    QFormLayout *m_box, *m_radio, *m_modem, *m_wifi;
    QLabel *m_message;
    QProgressBar *m_progress;
    QElapsedTimer m_waited;
};
