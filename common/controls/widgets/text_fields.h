#pragma once

#include <QLineEdit>

/// A text field of one line. Line feeds become blanks, double quotes and marks that nobody sees are dropped,
/// however the text arrives.
class CMyEdit : public QLineEdit
{
    Q_OBJECT
public:
    explicit CMyEdit(QWidget *parent = nullptr);

    /// What is left of a text that is typed, pasted, dropped or set.
    virtual QString filtered(const QString &text) const;

protected:
    void keyPressEvent(QKeyEvent *event) override;
};

/// A text field that drops refused characters: its text becomes a file name or a command to a device.
/// Digits and unaccented letters are never refused, control characters always.
class CLocEdit : public CMyEdit
{
    Q_OBJECT
public:
    using CMyEdit::CMyEdit;

    void setRefused(const QString &characters);
    void setDigitsOnly(bool on);
    /// Counts what is left after filtering; 0 is no limit.
    void setMaximumLength(int characters);

    QString filtered(const QString &text) const override;

private:
    void filterAgain() { setText(filtered(text())); }

    QString m_refused;
    bool m_digitsOnly = false;
    int m_maximumLength = 0;
};

/// A text field of a grid, whose owner follows the focus and may move it by key.
class CBlueEdit : public CMyEdit
{
    Q_OBJECT
public:
    explicit CBlueEdit(QWidget *parent = nullptr);

    /// On: Tab does not move the focus by itself, keyMoved() leaves that to the owner. Off at first.
    void setOwnerMovesFocus(bool on) { m_ownerMovesFocus = on; }

signals:
    /// The field got the focus or was clicked.
    void focused();
    /// Qt::Key_Tab, Key_Backtab, Key_Return, Key_Up or Key_Down.
    void keyMoved(int key);

protected:
    void focusInEvent(QFocusEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool next) override;

private:
    bool m_ownerMovesFocus = false;
};
