#pragma once

#include "common/graphs/canvas/color.h"

#include <QString>

#include <array>
#include <map>
#include <vector>

class AnalyzeParameters;

/// The three figures beside each night of the night calendar (index, leak, share of use): their colour
/// classes, and the legends that explain them.
class NightIndicators
{
public:
    static constexpr COLORREF green = 0x80EBD4, blue = 0xE3AB89, orange = 0x62AEFF, red = 0x0000FF;

    struct Figures {
        double index;        ///< events an hour
        double leakFlow;     ///< hundredths of a litre a second
        double overLeakTime; ///< percent
        double use;          ///< percent
    };
    struct Legend {
        struct Entry {
            COLORREF color;
            QString text;
        };
        std::vector<Entry> entries;
        QString title;
    };

    NightIndicators();

    void setLimits(const AnalyzeParameters &parameters, const QString &indexTitle);
    void set(int night, const Figures &figures) { m_nights[night] = figures; }
    /// The limits stay.
    void clear() { m_nights.clear(); }
    /// Null for a night without figures.
    const Figures *of(int night) const;

    /// The one of the two leak figures that the parameters ask for.
    double shownLeak(const Figures &figures) const;
    COLORREF GetIAHColor(double index) const;
    COLORREF GetDisplayLeakColor(double shownLeak) const;
    static COLORREF GetF95Color(double leakFlow);
    COLORREF GetPCTOVLLColor(double overLeakTime) const;
    static COLORREF useColor(double use);

    /// Both for index, leak and use, in this order.
    std::array<QString, 3> columnHeads() const;
    std::array<Legend, 3> legends() const;

private:
    Legend leakLegend() const;

    std::map<int, Figures> m_nights;
    QString m_indexTitle;
    double m_indexLow = 0, m_indexHigh = 0, m_overLeakLow = 0, m_overLeakHigh = 0;
    bool m_leakAsFlow = false;
    unsigned m_leakPercentile = 0;
};
