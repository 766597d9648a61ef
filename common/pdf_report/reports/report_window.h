#pragma once

#include "common/pdf_report/reports/report_content.h"

#include <QScrollArea>
#include <QTimer>

#include <memory>

class MyButton;
class ReportLayout;

/// A report on the screen. It is laid out when control returns to the event loop, so a refill neither
/// flickers nor moves the scroll bar.
class CReportWnd : public QScrollArea, public ReportContent
{
    Q_OBJECT
public:
    explicit CReportWnd(QWidget *parent = nullptr);
    ~CReportWnd() override;

    /// At the top left, above the report.
    void showWithdrawButton(bool shown = true);

signals:
    void withdrawClicked();
    void rightClicked();

protected:
    void contentChanged() override;
    void resizeEvent(QResizeEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;

private:
    class Sheet;

    const ReportLayout &reportLayout();
    void fitSheet();
    void paintSheet(const QRect &area);
    double pixelsPerPoint() const { return logicalDpiY() / 72.0; }

    MyButton *m_withdrawButton;
    QTimer m_refit;
    std::unique_ptr<ReportLayout> m_layout;
};
