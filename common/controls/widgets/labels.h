#pragma once

#include <QColor>
#include <QFont>
#include <QIcon>
#include <QWidget>

/// The title of a page: picture and large text in a rounded frame. It grows with its titles, never shrinks.
class CTitleCtrl : public QWidget
{
    Q_OBJECT
public:
    explicit CTitleCtrl(const QString &picture = {}, const QString &title = {}, QWidget *parent = nullptr);

    void SetTitle(const QString &title);
    const QString &title() const { return m_title; }
    int GetHeight() const { return sizeHint().height(); }
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QIcon m_picture;
    QString m_title;
    QSize m_widestTitle;
};

/// A blue text in one of three sizes that tells how large it is.
class CSmartText : public QWidget
{
    Q_OBJECT
public:
    explicit CSmartText(const QString &text = {}, QWidget *parent = nullptr);

    void ChangeText(const QString &text);
    const QString &text() const { return m_text; }
    /// 1 small, 2 normal, 3 heading; any other value keeps the present one.
    void ChangeFont(int kind);
    QSize GetControlSize() const { return sizeHint(); }
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QString m_text;
};

/// A framed message of one or two lines (it breaks at the first line feed), also used beside the mouse.
class MyStaticCtrl : public QWidget
{
    Q_OBJECT
public:
    explicit MyStaticCtrl(QWidget *parent = nullptr);

    void SetMessage(const QString &text);
    /// Also moves the label to point + offset, fits it to the text and shows it.
    void SetMessage(const QString &text, const QPoint &point, const QPoint &offset);
    const QString &message() const { return m_text; }
    void SetTextcolor(const QColor &color);
    void SetBackgroungColor(const QColor &color);
    /// Added to the size of the text when the label sizes itself.
    void SetMargin(int pixels);
    /// Distance of the text from the upper left corner.
    void SetPadding(int pixels);
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QStringList lines() const;

    QString m_text;
    QColor m_textColor, m_background;
    int m_margin = 0, m_padding = 2;
};
