#pragma once

#include "plugin/live/pages/live_page.h"
#include "plugin/live/signals/real_curves.h"

class MyButton;
class QLabel;

/// Frequency, pressure, flow, leak and volume of a running bilevel device: five slow strips above two plots,
/// with the values beside them.
class Page_RealCurveView : public Page_BaseView
{
    Q_OBJECT
public:
    explicit Page_RealCurveView(const CKestoAutoData &data, QWidget *parent = nullptr);

    void OnWorkerData(const WorkerResult &result) override;
    /// Empties plots and strips.
    void PreparePage() override;
    const real_curve::History &history() const { return m_history; }
    /// The upper right corner of the strips, on the screen: a window there hides the least of the plots.
    QPoint dialogCorner() const;

signals:
    void settingsRequested();
    void captureRequested();

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    void showZoom();

    real_curve::History m_history;
    QLabel *m_zoom;
    MyButton *m_settings;
};
