#pragma once

#include "common/graphs/titled/titled_view.h"

class QScrollArea;

/// A form with a title band and a rounded outline; it scrolls when it is larger than the window.
class CBarTitledViewFormView : public CBarTitledView
{
    Q_OBJECT
public:
    explicit CBarTitledViewFormView(const QString &title = {}, QWidget *parent = nullptr);

    /// The view owns the form.
    void setForm(QWidget *form);
    QRect GetWorkingRect() const override { return CBarTitledView::GetWorkingRect().adjusted(0, 0, -1, -1); }

protected:
    void DrawOutLine(QPainter &painter, const QRect &client) override;
    void DrawContent(QPainter &, const QRect &) override {}
    void resizeEvent(QResizeEvent *event) override;

private:
    QScrollArea *m_area;
};
