#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "common/foundation/values/clock.h"

class Calendar;
class QLabel;
class TimeField;

/// Goes on from the moment at which it was chosen, whatever is done to the PC's clock.
class RunningTime
{
public:
    explicit RunningTime(const CMyOleDateTime &chosen) : m_chosen(chosen) {}
    CMyOleDateTime now() const { return m_chosen + (Clock::uptime() - m_chosenAt); }

private:
    CMyOleDateTime m_chosen;
    CMyOleDateTimeSpan m_chosenAt = Clock::uptime();
};

/// Asks for a date and a time, for the clock of a device or for a planned change of its settings.
class SetHourDlg : public CQDVDialog
{
    Q_OBJECT
public:
    /// A preset that is not set, or that the calendar does not reach, gives way to the PC's date and time.
    SetHourDlg(const CMyOleDateTime &preset, bool twelveHours, QWidget *parent = nullptr);

    /// To the minute; with its seconds when the PC's time was taken.
    CMyOleDateTime dateTime() const { return m_dateTime; }
    /// For a clock that is to be set: the time goes on while this dialog and the next are open, also one that
    /// was left as it came.
    RunningTime runningTime() const { return m_runningTime; }
    bool getAMPM() const { return m_twelveHours; }

protected:
    bool takeBack() override;

private:
    QWidget *buildTime();
    QWidget *buildPcClock();
    void setTwelveHours(bool on);
    bool localeHasTwelveHours() const;
    void showPcClock();
    void takePcClock();

    CMyOleDateTime m_dateTime;
    RunningTime m_runningTime;
    bool m_twelveHours;
    Calendar *m_calendar;
    TimeField *m_time;
    QLabel *m_pcClock;
};
