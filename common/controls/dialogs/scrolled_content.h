#pragma once

#include <QPointer>
#include <QScrollArea>

/// What stands above a dialog's buttons. It is as large as it needs to be, and scrolls where the buttons
/// would otherwise leave the screen.
class ScrolledContent : public QScrollArea
{
public:
    /// Takes the dialog's layout over, with all that it holds.
    ScrolledContent(QLayout *content, QSize largest, QWidget *dialog);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

private:
    QSize withinScreen(QSize needed) const;
    void showFocused();
    bool eventFilter(QObject *object, QEvent *event) override;

    const QSize m_largest;
    QPointer<QWidget> m_pressed; ///< has the focus from the mouse
};
