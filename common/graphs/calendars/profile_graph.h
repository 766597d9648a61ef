#pragma once

#include "common/graphs/calendars/calendar_graph.h"

/// One band of a treatment's course: daily values, with legends at the right. It has no scroll bar: its owner
/// keeps one for all bands, which need the same SetXAxisRange for that. Paper shows the selected days.
class CProfileGraph : public CCalendarGraph
{
    Q_OBJECT
public:
    explicit CProfileGraph(QWidget *parent = nullptr);

    /// Also takes title and range of days away; the values run from 0 to 20 again.
    void ResetGraph() override;
    /// Days scrolled. Selecting days that are out of view changes it, too.
    int firstDay() const;
    /// Sends no signal.
    void setFirstDay(int days) { scrollTo(days); }

signals:
    /// After each change and resize: the slots of the view, and whether the period fills them.
    void daysInView(int days, bool scrolls);

protected:
    void updateControls() override;

private:
    void setDefaults();
};
