#pragma once

#include "common/graphs/canvas/text_box.h"

#include <QWidget>

class QPainter;

/// A window with a title band; derived views paint the area below it.
class CBarTitledView : public QWidget
{
    Q_OBJECT
public:
    static constexpr int m_snBarHeight = 30;
    static constexpr int m_snMargin = 2;

    explicit CBarTitledView(const QString &title = {}, double fontSize = 12,
                            TXT_FONT_STYLE style = TXT_FONT_STYLE::Bold, HAlign h = HAlign::Left,
                            VAlign v = VAlign::Centre, QWidget *parent = nullptr);

    const QString &title() const { return m_title; }
    virtual void SetTitle(const QString &title);
    /// The band with the margin below it; the working area starts there, also without a title.
    virtual int GetBarHeight() const { return m_snBarHeight + m_snMargin; }
    virtual QRect GetWorkingRect() const;

protected:
    virtual void DrawOutLine(QPainter &painter, const QRect &client);
    virtual void DrawTitledBar(QPainter &painter, const QRect &client);
    virtual void DrawContent(QPainter &painter, const QRect &working) = 0;
    void paintEvent(QPaintEvent *event) override;

private:
    QString m_title;
    CTextBox m_titleBox;
};
