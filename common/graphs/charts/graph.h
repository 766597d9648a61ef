#pragma once

#include "common/graphs/canvas/canvas.h"
#include "common/graphs/charts/chart_layout.h"

#include <QPointer>
#include <QWidget>

class CPDFDocument;
class MyButton;

/// The base of all charts, and itself a chart of curves over two axes. A thin window over ChartData:
/// the same Draw serves the screen, a report and a PDF page, and leaves the window as it is.
class CGraph : public QWidget
{
    Q_OBJECT
public:
    explicit CGraph(QWidget *parent = nullptr);

    /// Removes the curves and the changes of settings. Ranges set by the caller stay.
    virtual void ResetGraph();
    void AddCurve(CCurve curve);
    virtual bool DataAvailable() const;
    const ChartData &chartData() const { return m_data; }

    /// With both ends 0, or a date that is not set, the range follows the curves.
    void SetXAxisRange(const QString &caption, double min, double max, double step, const QString &format);
    void SetYAxisRange(const QString &caption, double min, double max, double step, const QString &format);
    void SetXAxisRange(const CMyOleDateTime &first, const CMyOleDateTime &last);
    void SetYAxisRange(const CMyOleDateTime &first, const CMyOleDateTime &last);
    void SetXAxisRange(const QString &caption, const CMyOleDateTime &first, const CMyOleDateTime &last);
    void SetYAxisRange(const QString &caption, const CMyOleDateTime &first, const CMyOleDateTime &last);

    void LoadStandardPalette();
    void LoadShadingPalette(const CColor &low, const CColor &high, int a, int b);
    void LoadShadingPalette(const CColor &low, const CColor &middle, const CColor &high, int a, int b);
    InRange GetColorFromValue(double value, CColor &out) const;
    CColor GetColor(int index) const { return m_data.palette.GetColor(index); }

    /// These three take times within the night; noon of the night's date is right for every chart.
    void AddSettingChange(const CMyOleDateTime &time);
    void SetFlowHRLastDate(const std::vector<CMyOleDateTime> &times);
    void SetOxyDates(const std::map<CMyOleDateTime, QString> &statusByTime);
    bool SettingsHaveBeenChanged(const CMyOleDateTime &day) const;

    void SetTitle(const QString &title, const QString &font = "Roboto", double size = 10,
                  TXT_FONT_STYLE style = TXT_FONT_STYLE::Bold);
    void SetTitleFont(const QString &font);
    void SetTitleColor(const CColor &color);
    void SetTitleClipRect(double left, double top, double right, double bottom);
    void SetTitleDrawBorder(bool band);
    void SetDrawFrame(bool drawn);
    void SetCorvaneFrameRectangle();
    void SetCurvesLegendsFont(const QString &font, double size, TXT_FONT_STYLE style);
    /// In pixels, on screen only.
    void SetTranslateLegende(int x, int y);

    void SetXAxisCaption(const QString &caption);
    void SetYAxisCaption(const QString &caption);
    void SetCaptionStyle(TXT_FONT_STYLE style);
    void SetXCaptionUnderAxis();
    void SetXAxisLimited(bool limited);
    /// A size of 0 keeps the present one.
    void SetXAxisFont(const QString &font, double size = 0);
    void SetYAxisFont(const QString &font, double size = 0);
    void SetXAxisColor(const CColor &color);
    void SetYAxisColor(const CColor &color);
    void SetXAxisLimitsColor(const CColor &color);
    void SetDrawAxis(bool x, bool y);
    void SetDrawGrids(bool horizontal, bool vertical);
    void SetGridLineWidth(double width, double dashOn = 0, double dashOff = 0);
    /// These four are kept, and change no drawing.
    void ReverseXAxis(bool reversed) { m_data.x.reversed = reversed; }
    void ReverseYAxis(bool reversed) { m_data.y.reversed = reversed; }
    void SetXAxisGraduationIterator(double value) { m_data.x.graduationIterator = value; }
    void SetYAxisGraduationIterator(double value) { m_data.y.graduationIterator = value; }
    /// That chart lends this one its X scale and its number of pages.
    void SetParentGraph(const CGraph *graph);

    /// A button whose menu says whether the chart is printed.
    void ShowOptions(bool shown);
    bool CanShowOptions() const { return m_showOptions; }
    void SetPrint(bool printed) { m_print = printed; }
    bool CanPrint() const { return m_print; }

    /// On paper; at least 1.
    virtual int pageCount(const CDoubleRect &area) const;
    /// White ground, content or "No data available", frame, title. Nothing on paper unless CanPrint().
    virtual void Draw(Canvas &canvas, const CDoubleRect &area, const ChartPage &page = {}) const;
    /// From the current page on; ends on the chart's last. Throws CPDFException.
    void ExportPDF(CPDFDocument &document) const;
    void ExportPDF(CPDFDocument &document, const CDoubleRect &area) const;
    /// The whole window, in points.
    CDoubleRect GetDrawRect() const;

signals:
    void rightClicked();

protected:
    /// After each change and resize, and when the window is shown: bars, buttons and their signals.
    /// An override calls this one, which looks after the options button.
    virtual void updateControls();
    /// What stands inside the frame, clipped to the area; only called when DataAvailable().
    /// False, with nothing drawn, when the ranges do not allow a chart.
    virtual bool drawContent(Canvas &canvas, const CDoubleRect &area, const ChartPage &page) const;
    /// What the window shows now: a chart that scrolls gives its position.
    virtual ChartPage screenPage() const { return {}; }
    /// Where curves stand; nothing when the ranges do not allow a chart.
    virtual std::optional<ChartLayout> chartLayout(const CDoubleRect &area, Medium medium,
                                                   const ChartPage &page) const;

    /// Follows every change of m_data or of a derived chart's own: updateControls(), then update().
    void changed();
    const CGraph *parentGraph() const { return m_parentGraph; }
    /// Replaces the layout's X scale by the parent graph's, if there is one.
    void borrowXScale(ChartLayout &layout, const ChartPage &page) const;
    /// From the window's pixels to points, and back.
    QPointF toPoints(const QPointF &pixel) const;
    QRect toPixels(const CDoubleRect &area) const;

    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void showEvent(QShowEvent *event) override;
    /// The right button gives rightClicked().
    void mousePressEvent(QMouseEvent *event) override;

    ChartData m_data;

private:
    void openOptions();

    QPointer<const CGraph> m_parentGraph;
    MyButton *m_optionsButton = nullptr;
    bool m_showOptions = false, m_print = true;
};
