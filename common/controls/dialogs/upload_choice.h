#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "common/foundation/values/date_time.h"

class QButtonGroup;
class DateField;

/// Which sessions are sent to the data server.
enum class SVR_SENDING_MODE { SinceLastOnServer = 0, SinceDate = 1, All = 2 };

/// Asks which sessions are sent to the data server.
class CDlgSendToServer : public CQDVDialog
{
    Q_OBJECT
public:
    struct Sessions {
        QString lastOnServer;       ///< the date of the last session the server holds, as it is shown
        CMyOleDateTime first, last; ///< limits of the date, unless they are equal
        CMyOleDateTime proposed;
    };

    /// The choice is selected at first. Only a caller who starts with SinceLastOnServer offers that one.
    CDlgSendToServer(const Sessions &sessions, SVR_SENDING_MODE mode, QWidget *parent = nullptr);

    SVR_SENDING_MODE GetServerSendingMode() const;
    /// The date that goes with SinceDate.
    CMyOleDateTime chosenDate() const;

protected:
    bool takeBack() override;

private:
    QButtonGroup *m_modes;
    DateField *m_date;
};
