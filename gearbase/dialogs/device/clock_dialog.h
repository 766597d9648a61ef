#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "common/foundation/values/date_time.h"

class Calendar;
class QLabel;
class TimeField;

/// Asks for a date and a time, for the clock of a device or for a planned change of its settings.
class SetHourDlg : public CQDVDialog
{
    Q_OBJECT
public:
    /// A preset that is not set, or that the calendar does not reach, gives way to the PC's date and time.
    SetHourDlg(const CMyOleDateTime &preset, bool twelveHours, QWidget *parent = nullptr);

    /// To the minute; with its seconds when the PC's time was taken.
    CMyOleDateTime dateTime() const { return m_dateTime; }
    /// By how much a clock is to be ahead of the PC's: it goes on while this dialog and the next are open. A
    /// time that was left as it came has gone on, too.
    CMyOleDateTimeSpan aheadOfPc() const { return m_aheadOfPc; }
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
    CMyOleDateTimeSpan m_aheadOfPc;
    bool m_twelveHours;
    Calendar *m_calendar;
    TimeField *m_time;
    QLabel *m_pcClock;
};
