#pragma once

#include "common/foundation/texts/texts.h"
#include "common/graphs/calendars/day_graph.h"
#include "common/graphs/waveforms/wave_view.h"
#include "gearbase/analysis/waveforms/memorised_views.h"
#include "gearbase/analysis/waveforms/waveform_window.h"

class BandControls;
class MyButton;
class QCheckBox;
class QComboBox;
class QScrollBar;

/// The larger view: a window of the waveforms at a chosen time scale, with cursor, scroll bar and memorised
/// views. Its signals are direct: what the page does about one is done when the view goes on. The wheel is
/// the page's.
class CZoomedBarTitledWaveForm : public CBarTitledWaveForm
{
    Q_OBJECT
public:
    enum class Controls { OffsetAndScale = 1, InvalidData = 2 };

    explicit CZoomedBarTitledWaveForm(QWidget *parent = nullptr);

    void SetTitle(const QString &title) override { SetTitle(title, Txt{}); }
    /// Txt{}: without the window's dates.
    void SetTitle(const QString &title, Txt datePattern);
    void AddZoomPageSize(const QString &caption, int samples, bool isDefault);
    /// The Y range of one channel is its own divided by the factor, plus the offset: its values stay true.
    void AddOffsetValue(const QString &caption, double offset, bool isDefault);
    void AddScaleFactor(const QString &caption, double factor, bool isDefault);
    /// 0 at first.
    void SetScaleOffsetSensibleChannel(int channel);
    /// OffsetAndScale at first.
    void SetWaveFormControlType(Controls controls);
    /// The rest lies under the pane.
    void SetGraphWidth(int pixels);
    QRect GetWorkingRect() const override;
    void showWithdrawButton();

    /// 0: all; the list of scales stays.
    void SetPageSize(int samples);
    /// Held within the list.
    void SetCurPageSizeId(int id);
    /// The chosen scale, around the cursor.
    void OnComboPageSizeChange();
    void OnMouseWheel(int delta);
    /// Arrows, Page Up and Down, Home and End; false for every other key.
    bool OnKeyDown(int key);
    /// The nearest sample; false without any.
    bool SetCenterPos(const CMyOleDateTime &time);
    void centreOn(int sample);

    void excludeInvalidData(bool exclude);
    bool excludesInvalidData() const { return m_Graph.IsDisableMaskON(); }
    bool IsDateEnabled(int sample) const { return m_Graph.IsDateEnabled(sample); }

    /// Nothing without samples.
    void memoriseView();
    void openMemorisedViews();
    const MemorisedViews &memorisedViews() const { return m_memorised; }
    /// For the view just memorised.
    void AddPDFSelectionSupp(const Days &days);
    /// Of the view about to be shown or printed.
    Days GetDisplayReportSelection() const { return m_chosenDays; }
    /// A page for each memorised view whose samples can be had. Then all is as before, also after an error:
    /// for that the present view is memorised for the time being, with both signals.
    void ExportPDFWithMemoSelection(CPDFDocument &document, double &y);

signals:
    void windowMoved();
    /// After windowMoved.
    void displayChanged();
    void viewMemorised();
    void memorisedViewChosen();
    void withdrawClicked();
    void printRequested();

protected:
    void DefineControlsRect() override;
    void AdjustControlsToData() override;
    void windowWasSet() override;
    void DrawTitledBar(QPainter &painter, const QRect &client) override;
    bool event(QEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    struct ValueRange {
        double min, max;
    };

    WaveformWindow shownWindow() const;
    void showWindow(const WaveformWindow &window);
    void moveWindow(void (WaveformWindow::*move)(int), int argument);
    void addChoice(QComboBox &list, const QString &caption, const QVariant &value, bool isDefault);
    void showControls();
    void applyOffsetAndScale();
    void restoreValueRange();

    Days presentDays();
    void bringDays(const Days &days);
    bool display(const MemorisedView &view);

    BandControls *m_band;
    QCheckBox *m_excludeInvalid;
    QComboBox *m_offsets, *m_factors, *m_timeScales;
    MyButton *m_withdraw;
    QScrollBar *m_scrollBar;

    QString m_plainTitle;
    Txt m_datePattern{};
    Controls m_controls = Controls::OffsetAndScale;
    std::optional<int> m_graphWidth;
    int m_scaledChannel = 0;
    std::optional<ValueRange> m_ownRange; // of that channel, while offset and factor act on it

    MemorisedViews m_memorised;
    Days m_chosenDays;
};
