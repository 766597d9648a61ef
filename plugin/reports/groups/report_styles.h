#pragma once

#include "common/graphs/canvas/text_box.h"
#include "common/pdf_report/document/title_box.h"
#include "plugin/reports/figures/report_texts.h"

class CGraph;
class ReportWriter;

/// Colours and text styles that the reports share.
namespace reportStyle
{

inline const CColor accent = reportAccent();
inline const CColor pressure{0, 0, 255};
inline const CColor leak{200, 13, 134};
inline const CColor limitLeak{255, 0, 0};
inline const CColor obstructiveApnoeas{79, 129, 189};
inline const CColor obstructiveHypopnoeas{149, 179, 215};
inline const CColor centralApnoeas{240, 108, 10};
inline const CColor centralHypopnoeas{250, 192, 144};
inline const CColor snores{255, 0, 255};
inline const CColor runs{0, 230, 0};

CTextBox item();
/// The first item of a group.
CTextBox lead();
CTextBox keyCaption();
CTextBox keyValue();

} // namespace reportStyle

/// With their summary lines; the first row stands out.
void addLedRows(ReportWriter &writer, int group, const ReportRows &rows);
/// A group of rows with their captions in black, without summary lines.
void addListGroup(ReportWriter &writer, const QString &title, const ReportRows &rows);

/// From 0 to the round value that holds the largest one, at least to 1, in at most five steps, each of
/// which has so many graduations.
void setValueAxis(CGraph &graph, const QString &caption, double largest, int graduationsAStep = 1);
