#pragma once

#include "plugin/live/signals/polygraph_block.h"
#include "plugin/live/signals/recording_page.h"

#include <QTimer>

#include <deque>

class QLabel;

/// The polygraph of either family: a strip chart that moves on by a block every ten seconds, below a line
/// that tells how the recording fares.
class Page_RLTView : public RecordingPage
{
    Q_OBJECT
public:
    explicit Page_RLTView(const CKestoAutoData &data, QWidget *parent = nullptr);

    /// Begins with an empty chart. The device's clock is ahead of the computer's by `clockOffset`.
    void StartAcquisition(const CMyOleDateTimeSpan &clockOffset);
    void OnWorkerData(const WorkerResult &result) override;
    void left() override;
    bool hasSignals() const { return !m_blocks.empty(); }

signals:
    void settingsRequested();

protected:
    RecordingLayout recordingLayout() const override;
    QString presetName() const override;
    void recordingChanged() override;
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    /// False: the page is gone or has been left.
    bool askAboutJump();
    void takeBlock(PolygraphBlock block, const BlockStep &step);
    void WriteBlock(const RecordedBlock &bytes);
    QString statusText() const;
    void showStatus();

    QLabel *m_status;
    QTimer m_blink;
    bool m_showsStatusText = true; ///< every other second
    CMyOleDateTimeSpan m_clockOffset;
    std::deque<PolygraphBlock> m_blocks;
    std::optional<int> m_lastCounter; ///< none: the next block counts as the first
    bool m_hasLostData = false;
    bool m_asksAboutJump = false;
};

using Page_PairoRLTView = Page_RLTView;
