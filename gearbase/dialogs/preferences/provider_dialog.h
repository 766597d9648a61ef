#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "common/foundation/files/profile_settings.h"

class CMyEdit;
class LogoView;
class QPlainTextEdit;
class QPushButton;

/// Edits what screens and prints say of the care provider. A new logo is copied into a folder of the program
/// when the dialog is accepted.
class CSetProviderDataDlg : public CQDVDialog
{
    Q_OBJECT
public:
    CSetProviderDataDlg(const CIniMgr::Provider &provider, const QString &logoFolder,
                        QWidget *parent = nullptr);

    const CIniMgr::Provider &provider() const { return m_provider; }

protected:
    bool takeBack() override;

private:
    QWidget *buildDescription();
    QWidget *buildLogo();
    void browse();
    void showLogo(const QString &path);
    bool copyLogo();

    CIniMgr::Provider m_provider;
    const QString m_logoFolder;
    QString m_logoFile; ///< as chosen; empty for none

    CMyEdit *m_name;
    QLineEdit *m_technician;
    QPlainTextEdit *m_address;
    LogoView *m_logo;
    QPushButton *m_browse, *m_erase;
};
