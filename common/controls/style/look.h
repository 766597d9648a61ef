#pragma once

#include <QColor>
#include <QFont>
#include <QString>

#include <span>

class QApplication;
class QPainter;
class QRect;

/// Colours, sizes and fonts of all windows, by what they are for.
namespace look
{

// Surfaces
inline constexpr QColor window{228, 233, 235};
inline constexpr QColor panel{255, 255, 255};
inline constexpr QColor alternateRow{246, 249, 251};
inline constexpr QColor disabledPanel{240, 243, 245};
inline constexpr QColor headerRow{236, 241, 243};
inline constexpr QColor question{191, 215, 219};

// Lines
inline constexpr QColor border{174, 189, 196};
inline constexpr QColor softBorder{208, 218, 223};

// Texts
inline constexpr QColor text{33, 46, 56};
inline constexpr QColor mutedText{92, 107, 117};
inline constexpr QColor disabledText{150, 162, 170};
inline constexpr QColor textOnAccent{255, 255, 255};

// The system's blue: default buttons, focus, selection, links
inline constexpr QColor accent{31, 95, 168};
inline constexpr QColor accentHover{43, 112, 190};
inline constexpr QColor accentPressed{22, 74, 134};
inline constexpr QColor hover{232, 240, 249};
inline constexpr QColor selection{205, 223, 243};
inline constexpr QColor progress{134, 181, 228}; ///< the percentage is written on it

// Title bands, from top to bottom
inline constexpr QColor bandTop{175, 211, 217};
inline constexpr QColor bandBottom{144, 173, 178};
inline constexpr QColor bandText{18, 48, 66};

// What a message means
inline constexpr QColor good{35, 134, 84};
inline constexpr QColor caution{176, 112, 0};
inline constexpr QColor bad{190, 42, 34};

// Pixels
inline constexpr int controlHeight = 28;
inline constexpr int buttonHeight = 30;
inline constexpr int rowHeight = 26;
inline constexpr int bandHeight = 30;
inline constexpr int radius = 4;
inline constexpr int panelRadius = 8;
inline constexpr int gap = 8;
inline constexpr int margin = 16;
inline constexpr int smallIcon = 16;
inline constexpr int icon = 24;
inline constexpr int largeIcon = 40;

/// One family for screen and paper, with its files for PDF.
struct FontFamily {
    QString name;
    QString regular, bold, italic, boldItalic;

    const QString &file(bool isBold, bool isItalic) const
    {
        return isBold ? (isItalic ? boldItalic : bold) : (isItalic ? italic : regular);
    }
};

/// All families. Characters that one lacks are taken from the next.
std::span<const FontFamily> fontFamilies();
/// The family that stands for a face name ("Arial", "Verdana", "Roboto", "MS Mincho" ...).
const FontFamily &fontFamily(const QString &face);

/// The fonts of windows, in points; bold for headings.
QFont font(double points = 10, bool bold = false);
inline constexpr double smallText = 9;
inline constexpr double headingText = 12;
inline constexpr double titleText = 16;

/// A rounded panel that fills `area`. The painter goes on drawing smoothly.
void paintPanel(QPainter &painter, const QRect &area, const QColor &line = softBorder,
                const QColor &ground = panel);
/// A band behind a title.
void paintBand(QPainter &painter, const QRect &area);

/// Palette, font and style of the whole program; called once at its start.
void setUp(QApplication &application);

} // namespace look
