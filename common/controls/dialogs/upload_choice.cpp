#include "common/controls/dialogs/upload_choice.h"

#include "common/controls/dates/date_fields.h"
#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/style/look.h"
#include "common/foundation/values/calendar_day.h"

#include <QButtonGroup>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QRadioButton>

CDlgSendToServer::CDlgSendToServer(const Sessions &sessions, SVR_SENDING_MODE mode, QWidget *parent)
    : CQDVDialog(parent), m_modes(new QButtonGroup(this)), m_date(new DateField("date"))
{
    auto *title = new QLabel(text(Txt::SendComplianceDataToTheDataServer));
    title->setFont(look::font(look::headingText, true));
    const bool serverHasSessions = mode == SVR_SENDING_MODE::SinceLastOnServer;
    QString sinceLast = text(Txt::FromLastSessionRecordedOnTheData);
    if (serverHasSessions)
        sinceLast += ' ' + sessions.lastOnServer;
    int id = 0;
    for (const QString &caption : {sinceLast, text(Txt::From_3112), text(Txt::AllSessions_3113)}) {
        auto *button = new QRadioButton(plainCaption(caption));
        button->setObjectName("mode" + QString::number(id));
        m_modes->addButton(button, id++);
    }
    m_modes->button(0)->setEnabled(serverHasSessions);
    m_modes->button(int(mode))->setChecked(true);

    if (!(sessions.first == sessions.last))
        m_date->setDateRange(calendarDay(sessions.first), calendarDay(sessions.last));
    m_date->setDate(calendarDay(sessions.proposed));
    const auto chooseSinceDate = [this] { m_modes->button(1)->setChecked(true); };
    connect(m_date, &DateField::dateEntered, this, chooseSinceDate);
    connect(m_date, &QLineEdit::textEdited, this, chooseSinceDate);

    auto *layout = new QGridLayout(this);
    layout->setContentsMargins(look::margin, look::margin, look::margin, look::margin);
    layout->setVerticalSpacing(look::gap);
    layout->addWidget(title, 0, 0, 1, 3);
    layout->setRowMinimumHeight(1, look::gap);
    layout->addWidget(m_modes->button(0), 2, 0, 1, 3);
    layout->addWidget(m_modes->button(1), 3, 0);
    layout->addWidget(m_date, 3, 1);
    layout->addWidget(m_modes->button(2), 4, 0, 1, 3);
    layout->setRowMinimumHeight(5, look::gap);
    layout->addWidget(addButtons(Txt::Send_3114), 6, 0, 1, 3);
    layout->setColumnStretch(2, 1);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    m_modes->checkedButton()->setFocus(); // in the date, an arrow key would choose
}

SVR_SENDING_MODE CDlgSendToServer::GetServerSendingMode() const
{
    return SVR_SENDING_MODE(m_modes->checkedId());
}

CMyOleDateTime CDlgSendToServer::chosenDate() const
{
    return startOfDay(m_date->date().value_or(QDate()));
}

bool CDlgSendToServer::takeBack()
{
    if (GetServerSendingMode() != SVR_SENDING_MODE::SinceDate || m_date->date())
        return true;
    MsgDlg(this).DoModal(Txt::Warning,
                         m_date->isOutsideRange() ? Txt::NoDataAvailable : Txt::IncorrectDateHour);
    m_date->setFocus();
    return false;
}
