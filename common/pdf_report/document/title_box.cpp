#include "common/pdf_report/document/title_box.h"

CColor titleBoxGrey()
{
    return {235, 235, 235};
}

CColor reportAccent()
{
    return {0, 183, 240};
}

CColor reportAccentText()
{
    return {0, 110, 144};
}

double GetHeightTitleBox(Canvas &canvas, const QString &text, const CTextBox &box)
{
    return 1.5 * canvas.textSize(text, box).height();
}

void DrawTitleBox(Canvas &canvas, const QString &text, const CDoubleRect &area, CTextBox box,
                  const CColor &fill)
{
    canvas.save();
    canvas.setNoPen();
    canvas.setFill(fill);
    canvas.rectangle(area);
    canvas.restore();
    box.SetVAlign(VAlign::Centre);
    canvas.text(text, {area.left + titleBoxInset, area.top, area.right - titleBoxInset, area.bottom}, box);
}
