#pragma once

#include "common/controls/dialogs/dialog_base.h"

/// What program this is, for whom and from whom. Accepted: the user wants to read the manual.
class CAboutDlg : public CQDVDialog
{
    Q_OBJECT
public:
    struct Texts {
        QString version;
        QString udi;    ///< unique device identification
        QString system; ///< operating system and its version
    };

    explicit CAboutDlg(const Texts &texts, QWidget *parent = nullptr);
};
