#include "gearbase/dialogs/device/clock_dialog.h"

#include "common/controls/dates/date_fields.h"
#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/style/look.h"
#include "common/foundation/values/calendar_day.h"
#include "gearbase/dialogs/fields/month_calendar.h"

#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QTimer>

SetHourDlg::SetHourDlg(const CMyOleDateTime &preset, bool twelveHours, QWidget *parent)
    : CQDVDialog(parent), m_dateTime(Calendar::reaches(calendarDay(preset)) ? preset : Clock::now()),
      m_runningTime(m_dateTime), m_twelveHours(twelveHours), m_calendar(new Calendar),
      m_time(new TimeField("time")), m_pcClock(new QLabel)
{
    setWindowTitle(text(Txt::DateHourDevice));
    m_calendar->setObjectName("calendar");
    m_calendar->SetDateProg(calendarDay(m_dateTime));

    auto *layout = columnWithMargins(this);
    auto *content = new QGridLayout;
    layout->addLayout(content);
    content->setSpacing(look::margin);
    content->addWidget(m_calendar, 0, 0, 3, 1);
    content->addWidget(buildTime(), 0, 1);
    content->addWidget(buildPcClock(), 1, 1);
    content->setRowStretch(2, 1);
    content->setColumnMinimumWidth(1, 220);
    layout->addWidget(addButtons());
    layout->setSizeConstraint(QLayout::SetFixedSize);
}

QWidget *SetHourDlg::buildTime()
{
    auto *box = new QGroupBox(text(Txt::Time));
    auto *layout = new QGridLayout(box);
    layout->setSpacing(look::gap);
    m_time->setFont(look::font(look::headingText));
    m_time->setTime({m_dateTime.GetHour(), m_dateTime.GetMinute()});
    layout->addWidget(m_time, 0, 0, 1, 2);
    for (const bool twelve : {true, false}) {
        auto *mode = new QRadioButton(text(twelve ? Txt::ClockTwelveHours : Txt::ClockTwentyFourHours));
        mode->setObjectName(twelve ? "twelveHours" : "twentyFourHours");
        mode->setChecked(twelve == m_twelveHours);
        connect(mode, &QRadioButton::clicked, this, [this, twelve] { setTwelveHours(twelve); });
        layout->addWidget(mode, 1, twelve ? 0 : 1);
    }
    setTwelveHours(m_twelveHours);
    return box;
}

QWidget *SetHourDlg::buildPcClock()
{
    auto *box = new QGroupBox;
    auto *take = new QPushButton(text(Txt::PCDateHour));
    take->setObjectName("takePcClock");
    take->setAutoDefault(false);
    connect(take, &QPushButton::clicked, this, &SetHourDlg::takePcClock);
    m_pcClock->setObjectName("pcClock");
    m_pcClock->setAlignment(Qt::AlignCenter);
    auto *layout = new QVBoxLayout(box);
    layout->setSpacing(look::gap);
    layout->addWidget(m_pcClock);
    layout->addWidget(take);

    auto *timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, &SetHourDlg::showPcClock);
    timer->start(std::chrono::seconds(1));
    showPcClock();
    return box;
}

void SetHourDlg::setTwelveHours(bool on)
{
    m_twelveHours = on;
    m_time->setTwelveHours(on);
}

bool SetHourDlg::localeHasTwelveHours() const
{
    return locale().timeFormat(QLocale::ShortFormat).contains("AP", Qt::CaseInsensitive);
}

void SetHourDlg::showPcClock()
{
    m_pcClock->setText(Clock::now().Format(localeHasTwelveHours() ? text(Txt::DateHour12Pattern) + " %p"
                                                                  : text(Txt::DateDashHourPattern)));
}

void SetHourDlg::takePcClock()
{
    m_dateTime = Clock::now();
    m_runningTime = RunningTime(m_dateTime);
    m_twelveHours = localeHasTwelveHours();
    done(Accepted);
}

bool SetHourDlg::takeBack()
{
    const std::optional<QTime> time = m_time->time();
    if (!time) {
        MsgDlg(this).DoModal(Txt::Warning, Txt::IncorrectDateHour);
        m_time->setFocus();
        return false;
    }
    const QDate day = m_calendar->GetDateProg();
    const CMyOleDateTime chosen(day.year(), day.month(), day.day(), time->hour(), time->minute(), 0);
    const bool isLeft = *time == QTime(m_dateTime.GetHour(), m_dateTime.GetMinute());
    m_runningTime =
        RunningTime(isLeft ? m_runningTime.now() + (chosen - m_dateTime.GetTruncate('M')) : chosen);
    m_dateTime = chosen;
    return true;
}
