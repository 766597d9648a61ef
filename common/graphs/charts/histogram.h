#pragma once

#include "common/graphs/canvas/canvas.h"

#include <QStringList>

#include <optional>

struct HistoAxis {
    int min, max, step;
};

/// In the units of the axes; the base is usually the minimum of the Y axis.
struct HistoBar {
    int left, right, value, base;
    COLORREF color;
};

/// Labels of the X axis stand half a class right of their tick and are divided before they are printed.
/// The pen is in pixels; 0 draws thin outlines and leaves the values above the bars out.
struct HistoStyle {
    CTextBox font;
    int classWidth = 1, xDivisor = 1, penWidth = 1;
};

/// Bars over two axes, painted without a window. The area, in points, is the plot: the labels of the axes
/// stand outside it. Nothing is drawn for an empty area or a flat axis.
class Histo
{
public:
    /// The bars and the Y axis that they stand against.
    struct Series {
        HistoAxis axis{0, 0, 0};
        std::vector<HistoBar> bars;
        std::optional<int> cap;
        /// Values are printed times this, with one decimal.
        std::optional<double> factor;
    };

    /// The hatched rectangles lie over the bars.
    Histo(HistoAxis x, HistoAxis y, std::vector<HistoBar> bars, std::vector<HistoBar> hatched = {});

    /// A higher value is labelled ">cap" by the plain display and that with two axes; -1 is no cap.
    void SetYMaxValueDisplay(int cap);

    void Display(Canvas &canvas, const CDoubleRect &area, const HistoStyle &style) const;
    /// With a text at each end of the X axis, and without hatching.
    void Display(Canvas &canvas, const CDoubleRect &area, const HistoStyle &style, const QString &left,
                 const QString &right) const;
    /// With a text under each bar in place of the numbers, and without hatching.
    void Display(Canvas &canvas, const CDoubleRect &area, const HistoStyle &style,
                 const QStringList &labels) const;

protected:
    HistoAxis m_x;
    Series m_series;
    std::vector<HistoBar> m_hatched;
};

/// A histogram with a second series against a Y axis on the right. Each class is shared by two bars.
class Histov2 : public Histo
{
public:
    using Histo::Histo;

    void SetSecondYAxis(HistoAxis axis, std::vector<HistoBar> bars);
    void SetYMaxValueDisplay2(int cap);
    void DisplayDoubleYAxis(Canvas &canvas, const CDoubleRect &area, const HistoStyle &style) const;

private:
    Series m_second;
};

/// A histogram whose values are printed times a power of ten, with one decimal, unless both exponents are 0.
class NewHisto : public Histo
{
public:
    NewHisto(int xExponent, int yExponent, HistoAxis x, HistoAxis y, std::vector<HistoBar> bars);
};
