#pragma once

#include "common/graphs/titled/titled_view.h"

/// A white panel with a title band and rounded corners; its content is laid out in the working area.
class TitledPanel : public CBarTitledView
{
    Q_OBJECT
public:
    explicit TitledPanel(const QString &title, QWidget *parent = nullptr);

protected:
    void DrawOutLine(QPainter &painter, const QRect &client) override;
    void DrawContent(QPainter &, const QRect &) override {}
};
