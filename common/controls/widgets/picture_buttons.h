#pragma once

#include "common/controls/widgets/painted_button.h"
#include "common/foundation/texts/texts.h"

#include <QColor>
#include <QIcon>

#include <optional>

/// The frames of a captioned button, by the width of an empty one. A longer caption widens the button.
enum class BUTTON_WIDTH { W38, W204, W348, W540, W160, W256, Flat90 };

/// A button with a picture, or with a caption and perhaps a picture in a frame.
/// Its states are painted; a selected button keeps the pressed look.
class MyButton : public PaintedButton
{
    Q_OBJECT
public:
    explicit MyButton(QWidget *parent = nullptr);
    /// A frame button; the picture is a name of resources/icons.
    MyButton(BUTTON_WIDTH width, const QString &caption, const QString &picture = {},
             QWidget *parent = nullptr);

    void CreateFrame(BUTTON_WIDTH width, const QString &caption, const QString &picture = {});
    /// Makes it a picture button as large as the picture. False, with nothing changed, for an unknown name.
    bool LoadButImage(const QString &picture, const QSize &size = {32, 32});
    void SetLabel(const QString &label);
    const QString &label() const { return m_label; }
    void SelLabelColor(const QColor &color);

    void Selected() { setSelected(true); }
    void DeSelected() { setSelected(false); }
    bool IsSelected() const { return m_selected; }
    void setSelected(bool selected);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

signals:
    /// Alt+S over a button without a frame: opens the functions for maintenance.
    void maintenanceKey();

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void keyReleaseEvent(QKeyEvent *event) override;

private:
    void paintGround(QPainter &painter) const;
    void paintContent(QPainter &painter) const;
    QSize contentSize() const;
    bool looksPressed() const { return m_selected || isDown(); }

    std::optional<BUTTON_WIDTH> m_frame;
    QString m_label;
    QColor m_labelColor;
    bool m_selected = false;
};

/// The button of one language of the program; hidden until its page shows it.
class CLanguageButton : public MyButton
{
    Q_OBJECT
public:
    CLanguageButton(Txt caption, const QString &flag, int primaryLanguage, int subLanguage, bool activated,
                    QWidget *parent = nullptr);

    quint16 GetLangID() const { return static_cast<quint16>(m_subLanguage << 10 | m_primaryLanguage); }
    bool IsActivated() const { return m_activated; }

private:
    int m_primaryLanguage, m_subLanguage;
    bool m_activated;
};

/// A small white box with a picture and a caption, as large as both need. It acts on the press.
class CSmartGfxButtonCtrl : public QWidget
{
    Q_OBJECT
public:
    CSmartGfxButtonCtrl(const QString &caption, const QString &picture, const QString &secondPicture = {},
                        QWidget *parent = nullptr);

    QSize GetControlSize() const { return sizeHint(); }
    QSize sizeHint() const override;

signals:
    void clicked();

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    QString m_caption;
    QIcon m_picture, m_secondPicture;
};
