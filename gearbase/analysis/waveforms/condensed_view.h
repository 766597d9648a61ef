#pragma once

#include "common/graphs/waveforms/wave_view.h"

#include <QPointer>

#include <map>

class BandControls;
class CZoomedBarTitledWaveForm;
class MyButton;
class QComboBox;
class QLabel;

/// The condensed view: all samples, with a marker on those of the larger view, which it steers by mouse and
/// keys. Both views hold the same time stamps.
class CTabloidBarTitledWaveForm : public CBarTitledWaveForm
{
    Q_OBJECT
public:
    explicit CTabloidBarTitledWaveForm(int height = 150, int otherHeight = 100, QWidget *parent = nullptr);

    /// Stands before the list of signals.
    void SetLegendTitle(const QString &title);
    /// Of the button that changes the height; shown at first.
    void SetButtonVisibility(bool visible);
    /// The curve channels that this entry of the list shows; the first entry is chosen. Add the channels
    /// before.
    void AddSelectableSignal(const QString &caption, std::vector<int> curves);

    /// From now on the marker follows that view.
    void SetSlaveZoomedGraph(CZoomedBarTitledWaveForm *larger);
    void SynchronizeWithSlaveWF();

    /// The page lays the view out: it answers resizeClicked with switchHeight().
    int currentHeight() const { return m_height; }
    void switchHeight();
    QSize sizeHint() const override;

signals:
    void resizeClicked();

protected:
    void DefineControlsRect() override;
    void AdjustControlsToData() override { SynchronizeWithSlaveWF(); }
    void DrawTitledBar(QPainter &painter, const QRect &client) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void showSignal(int entry);
    void showButtonPicture();

    BandControls *m_band;
    QLabel *m_legendTitle;
    QComboBox *m_signals;
    MyButton *m_resize;

    int m_height, m_otherHeight;
    std::vector<std::vector<int>> m_curvesOfSignals;
    std::map<int, int> m_importanceOfCurves; // when they are shown
    QPointer<CZoomedBarTitledWaveForm> m_larger;
    bool m_steering = false; // the press began on the curves
};
