#pragma once

#include "common/graphs/calendars/day_graph.h"
#include "common/graphs/calendars/day_layout.h"

class QScrollBar;

/// Values over a run of days, one slot for each. Clicks select days; days that do not fit scroll, or are
/// squeezed into the plot by the zoom button. On paper they go on over pages.
class CCalendarGraph : public DayGraph
{
    Q_OBJECT
public:
    explicit CCalendarGraph(QWidget *parent = nullptr);
    CCalendarGraph(double yMin, double yMax, const CMyOleDateTime &firstDay, const CMyOleDateTime &lastDay,
                   QWidget *parent = nullptr);

    /// Also switches the zoom off: all days of the next filling are in view.
    void ResetGraph() override;
    void ShowNumberOnHAxis(bool numbers);
    void ShowDateOnHAxis(bool dates) { ShowNumberOnHAxis(!dates); }
    void ShowSettingsChangedSymbol(SettingsSymbols where);
    void SetLanguage(quint16 language);
    /// The ends of the range, set or computed; the date 0 without one.
    void GetFirstDateItem(CMyOleDateTime &day) const;
    void GetLastDateItem(CMyOleDateTime &day) const;

    /// A day that is out of view becomes the first in view, as far as the days scroll.
    void EnsureVisible(const CMyOleDateTime &day) override;
    int pageCount(const CDoubleRect &area) const override;
    /// What the window shows now, in points; nothing while it has no data.
    std::optional<DayLayout> screenLayout() const;

signals:
    /// The selection has changed already. A click beside the days clears it, and gives a day behind the
    /// range or the date 0.
    void dayClicked(const CMyOleDateTime &day);

protected:
    std::optional<DayRange> dayRange() const override;
    void updateControls() override;
    bool drawContent(Canvas &canvas, const CDoubleRect &area, const ChartPage &page) const override;
    ChartPage screenPage() const override { return {0, m_scrolled, false}; }
    std::optional<ChartLayout> chartLayout(const CDoubleRect &area, Medium medium,
                                           const ChartPage &page) const override;
    void scrollTo(int days);

    bool event(QEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;

    DayStyle m_style;

private:
    std::optional<DayLayout> layoutOfDays(const CDoubleRect &area, Medium medium,
                                          const ChartPage &page) const;
    std::optional<int> dayAt(const QPointF &pixel) const;
    void placeControls();
    void placeScrollBar(const std::optional<DayLayout> &layout);
    void toggleZoom();

    QScrollBar *m_scrollBar;
    MyButton *m_zoomButton;
    int m_scrolled = 0;
    /// Asked for while the window was hidden, and so without its final size.
    std::optional<CMyOleDateTime> m_dayToShow;
};
