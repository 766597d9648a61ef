#pragma once

#include "plugin/reports/pages/device_report_page.h"

class CNightCalendar;

/// Fills the calendar with the nights of the analysis period, and gives it the family's colour scale.
void UpdateNightCalendar(CNightCalendar &calendar, const PeriodAnalysis &analysis);

/// A page with the night calendar and a report about the nights that are selected in it.
class NightCalendarPage : public CKestoAutoReportChildWnd
{
    Q_OBJECT
public:
    void UpdateReport() override;
    void UpdateSelection(const Days &days) override;

protected:
    NightCalendarPage(PeriodAnalysis &analysis, QWidget *parent);

    CNightCalendar &calendar() const { return *m_calendar; }
    virtual void FillReport() = 0;

private:
    void takeCalendarSelection();

    CNightCalendar *m_calendar;
};
