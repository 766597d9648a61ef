#pragma once

#include "common/controls/widgets/wheel_turn.h"
#include "common/graphs/titled/titled_view.h"
#include "gearbase/analysis/recording/signal_drawing.h"
#include "gearbase/data/recording/display_layout.h"

#include <QPixmap>

class BandControls;
class MyButton;
class QComboBox;
class QScrollBar;
class RecordingAnalysis;

/// A stretch of a recording's signals under a title band, with the values under the mouse.
/// It keeps no pointer to a channel, event or zone.
class SignalsView : public CBarTitledView
{
    Q_OBJECT
public:
    /// The application's one layout.
    static CDisplayPresentation *const m_pPresentation;

    /// Also after every change of the recording or the layout. Null: the view is empty and reads no data.
    virtual void setRecording(RecordingAnalysis *recording);
    /// Any stretch with the view's channels, under its title.
    void print(Canvas &canvas, CDoubleRect area, SignalStretch stretch) const;
    const SignalStretch &stretch() const { return m_stretch; }

signals:
    void channelsRequested();
    void automaticAnalysisRequested();

protected:
    SignalsView(SignalScope scope, QWidget *parent);

    RecordingAnalysis *recording() const { return m_recording; }
    BandControls &band() const { return *m_band; }
    const SignalRows &rows() const { return m_rows; }
    void showStretch(SignalStretch stretch);
    /// Only with a recording. Its places are points in the working area.
    SignalDrawing drawing() const;
    QPointF pointOf(const QPointF &pixel) const;
    /// What changes with the mouse; the signals below are drawn only when they change.
    virtual void drawMarks(Canvas &canvas, const SignalDrawing &drawing) const = 0;

    void DrawOutLine(QPainter &painter, const QRect &client) override;
    void DrawTitledBar(QPainter &painter, const QRect &client) override;
    void DrawContent(QPainter &painter, const QRect &working) override;
    bool event(QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    QString titleOf(SignalStretch stretch) const;
    QString descriptionAt(const QPointF &point) const;

    const SignalScope m_scope;
    BandControls *m_band;
    RecordingAnalysis *m_recording = nullptr;
    SignalRows m_rows;
    SignalStretch m_stretch;
    QPixmap m_picture; ///< null when out of date
    std::optional<QPointF> m_mouse;
};

/// One page of a recording. The user turns it, and marks events and zones on it.
class PVarnSignalsView : public SignalsView
{
    Q_OBJECT
public:
    explicit PVarnSignalsView(QWidget *parent = nullptr);

    void setRecording(RecordingAnalysis *recording) override;
    /// Moved to lie within the recording. Its duration becomes the layout's.
    void showPage(SignalStretch page);
    void centreOn(double second);
    void turnWheel(const QWheelEvent &event);
    QRect GetWorkingRect() const override;

signals:
    void pageMoved();

protected:
    void drawMarks(Canvas &canvas, const SignalDrawing &drawing) const override;
    void resizeEvent(QResizeEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void wheelEvent(QWheelEvent *event) override { turnWheel(*event); }
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    struct Press {
        double x, second;
        int channel;
    };

    void moveBy(double pages)
    {
        showPage({stretch().start + pages * stretch().duration, stretch().duration});
    }
    void clearSelection();
    void removeSelected();
    void dragTo(const QPointF &place);
    std::optional<int> channelFor(SignalStretch part, int draggedChannel) const;
    void offerToMark(SignalStretch part, int draggedChannel, const QPoint &globalPlace);

    QComboBox *m_durations;
    QScrollBar *m_scrollBar;
    WheelTurn m_wheel;
    std::optional<Press> m_press;
    std::optional<SignalStretch> m_dragged;
    std::optional<Event> m_selectedEvent;
    std::optional<int> m_selectedZone;
};

/// The whole recording with a mark on the page, which a click moves.
class WholeNightView : public SignalsView
{
    Q_OBJECT
public:
    /// The page's view must live as long.
    explicit WholeNightView(PVarnSignalsView &page, QWidget *parent = nullptr);

    void setRecording(RecordingAnalysis *recording) override;
    void reportPanelShown(bool shown);

signals:
    void withdrawClicked();

protected:
    void drawMarks(Canvas &canvas, const SignalDrawing &drawing) const override;
    void wheelEvent(QWheelEvent *event) override { m_page.turnWheel(*event); }
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;

private:
    PVarnSignalsView &m_page;
    MyButton *m_withdraw;
};
