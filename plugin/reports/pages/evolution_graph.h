#pragma once

#include "plugin/reports/figures/period_analysis.h"
#include "plugin/reports/groups/evolution_bands.h"

#include <QWidget>

class CPDFDocument;
class MyButton;
class QScrollBar;

/// The course of a treatment day by day, in bands that share their days and one scroll bar.
class CGraphEvolutionTT : public QWidget
{
    Q_OBJECT
public:
    explicit CGraphEvolutionTT(const PeriodAnalysis &analysis, QWidget *parent = nullptr);

    /// From the next UpdateGraphs() on, the bands run from the first of them to the last; without any, over
    /// all days.
    void SelectItems(const Days &days) { m_days = days; }
    /// It opens on the latest days.
    void UpdateGraphs();
    /// From the current page on, ending on its last one; the window stays as it is. All days when the first
    /// is not set.
    void ExportPDF(CPDFDocument &document, const CMyOleDateTime &first, const CMyOleDateTime &last) const;
    /// The lowest in which the bands can be read.
    QSize minimumSizeHint() const override { return {0, 330}; }

signals:
    void withdrawClicked();

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    void markSelection();
    void placeBands(int bottom);
    void narrowDays();
    void arrange();
    void scrollBands(int days);

    const PeriodAnalysis &m_analysis;
    Days m_days;
    EvolutionBands m_bands;
    QScrollBar *m_scrollBar;
    MyButton *m_withdrawButton;
};
