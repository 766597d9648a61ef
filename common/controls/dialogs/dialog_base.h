#pragma once

#include "common/foundation/texts/texts.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QPointer>
#include <QTimer>

class QLineEdit;
class QPushButton;
class QTabWidget;
class QVBoxLayout;
class ScrolledContent;

/// The base of all dialogs. Labels show plain text only, Escape and the close button cancel, Return presses
/// the button with the focus. Its last row, the buttons, stays on the screen: what does not fit above it
/// scrolls. exec() answers Accepted or Rejected.
class CQDVDialog : public QDialog
{
    Q_OBJECT
public:
    explicit CQDVDialog(QWidget *parent = nullptr);

    /// Closes only when takeBack() agrees.
    void accept() override;
    void setVisible(bool visible) override;
    void SetBackgroungColor(const QColor &color);

protected:
    /// The buttons "ok" and "cancel", connected, for the end of the dialog's layout. OK is the default
    /// button; Txt{} leaves a button out.
    QDialogButtonBox *addButtons(Txt ok = Txt::OK, Txt cancel = Txt::Cancel);
    /// Of addButtons(). While it is disabled, nothing accepts the dialog.
    QPushButton *okButton() const { return m_okButton; }
    /// Reads the controls. False: the dialog stays open, with the focus on the field that is wrong.
    virtual bool takeBack() { return true; }
    /// Tells the user when the field holds no number within the limits, and puts the focus there.
    bool checkRange(QLineEdit &field, quint32 minimum, quint32 maximum);

    bool event(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void moveEvent(QMoveEvent *event) override;

private:
    void regainSize();
    void keepButtonsOnScreen();
    void returnToScreen();

    QPushButton *m_okButton = nullptr;
    QPointer<ScrolledContent> m_content; ///< since the first show
    QSize m_neededSize;                  ///< when it was shown last
    QTimer m_settling;                   ///< runs while the window manager may still change the place
};

/// One page of a CQDVPropSheet.
class CQDVPropPage : public QWidget
{
    Q_OBJECT
public:
    explicit CQDVPropPage(const QString &caption, QWidget *parent = nullptr);

    const QString &caption() const { return m_caption; }
    /// Reads the controls; a page that was never shown gives back what it was given.
    virtual bool takeBack() { return true; }

protected:
    bool checkRange(QLineEdit &field, quint32 minimum, quint32 maximum);

private:
    QString m_caption;
};

/// A dialog of several pages. OK asks them in order; the first that refuses comes to the front.
class CQDVPropSheet : public CQDVDialog
{
    Q_OBJECT
public:
    explicit CQDVPropSheet(const QString &caption, QWidget *parent = nullptr, int firstPage = 0);

    /// The sheet owns the page.
    void AddPage(CQDVPropPage *page);

protected:
    bool takeBack() override;

private:
    QTabWidget *m_pages;
    QDialogButtonBox *m_buttons;
    int m_firstPage;
};

/// Gives a dialog or a page its layout: one column, with the margins and gaps that all of them have.
QVBoxLayout *columnWithMargins(QWidget *dialogOrPage);

/// A name from a user or file as the caption of a button or tab, where "&" would mark a shortcut.
QString plainCaption(QString name);
