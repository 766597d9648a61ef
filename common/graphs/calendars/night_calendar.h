#pragma once

#include "common/graphs/calendars/day_graph.h"
#include "common/graphs/calendars/night_indicators.h"
#include "common/graphs/calendars/night_layout.h"
#include "common/graphs/calendars/night_rows.h"

class QInputEvent;
class QScrollBar;

/// A therapy period at a glance: a row for each night, with coloured blocks where the device was in use.
/// It needs a colour scale (SetXAxisRange, LoadShadingPalette). Paper shows the selected nights, else all.
class CNightCalendar : public DayGraph
{
    Q_OBJECT
public:
    explicit CNightCalendar(QWidget *parent = nullptr);
    /// With these nights, whatever the blocks are; SetYAxisRange does the same.
    CNightCalendar(const CMyOleDateTime &first, const CMyOleDateTime &last, QWidget *parent = nullptr);

    /// Removes blocks and indicators, too. The selection stays, and so does the view if the same nights
    /// return.
    void ResetGraph() override;
    /// In any order.
    void AddItem(const CNightCalendarItem &item);
    bool DataAvailable() const override { return m_rows.nights().has_value(); }
    /// The limits of the indicators' colours, and the title of the index's legend.
    void SetAnalyzeValues(const AnalyzeParameters &parameters, const QString &title);
    /// The leak flow is in hundredths of a litre a second.
    void CheckIndicators_byDay(const CMyOleDateTime &timeInNight, double iah, double leakFlow,
                               double pctOverLeakLimit, double pctUse);
    /// Of the dates on paper.
    void SetDaysFont(const QString &font) { m_paperDatesFont = font; }
    /// Of the blocks that begin in the night of that date. False, with both dates 0, when there are none.
    bool GetStartEndDateTime(const CMyOleDateTime &night, CMyOleDateTime &start, CMyOleDateTime &end) const;

    using DayGraph::SelectItems;
    /// Cut to the calendar's nights. Sends selectionChanged(): answer that with a list of days.
    void SelectItems(const CMyOleDateTime &first, const CMyOleDateTime &last,
                     bool ensureVisible = true) override;
    /// That night stands in the last row until somebody scrolls; without a call the latest one does.
    void OpenOn(const CMyOleDateTime &night);
    /// A night out of view becomes the top row, as far as the nights reach. Without effect until the
    /// calendar has been painted with data.
    void EnsureVisible(const CMyOleDateTime &night) override;
    int pageCount(const CDoubleRect &area) const override;

signals:
    /// By a click, by two dates or by SelectAllItems().
    void selectionChanged();
    void itemClicked(const CNightCalendarItem &item);
    void itemDoubleClicked(const CNightCalendarItem &item);
    /// On the symbol of a recording; the night's date at midnight.
    void symbolDoubleClicked(const CMyOleDateTime &night);
    void withdrawClicked();

protected:
    std::optional<DayRange> dayRange() const override;
    bool everyDayMeansAll() const override { return true; }
    void updateControls() override;
    bool drawContent(Canvas &canvas, const CDoubleRect &area, const ChartPage &page) const override;
    ChartPage screenPage() const override;

    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    /// Nothing while the calendar says "No data available".
    std::optional<NightLayout> layoutIn(const CDoubleRect &area, Medium medium, const ChartPage &page) const;
    std::optional<NightLayout> screenLayout() const;
    std::optional<CNightCalendarItem> itemAt(const QPointF &pixel) const;
    std::optional<int> nightAt(const QPointF &pixel, NightLayout::Column column) const;
    void updateScrollBar();
    /// By the wheel or a key, as the scroll bar has it.
    void scroll(QInputEvent *event);
    void jumpToOtherEnd();

    NightRows m_rows;
    NightIndicators m_indicators;
    QString m_paperDatesFont;
    QScrollBar *m_scrollBar;
    MyButton *m_withdrawButton, *m_scrollButton;
    /// The night wanted in the top row; without one, that of OpenOn() or the latest stands in the last row.
    std::optional<int> m_topNight, m_openingNight;
    bool m_seenWithData = false;
};
