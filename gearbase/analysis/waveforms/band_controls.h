#pragma once

#include "common/foundation/texts/texts.h"

#include <QWidget>

class MyButton;
class QComboBox;

/// The controls at the right end of a view's title band, in the order in which they are added.
class BandControls : public QWidget
{
public:
    explicit BandControls(QWidget *view);

    void add(QWidget *control, const QString &name);
    /// Both are hidden at first.
    QComboBox *addList(const QString &name, Txt purpose);
    MyButton *addButton(const QString &name, const QString &picture, Txt purpose);

    /// After the view's size or one of the controls has changed.
    void place();
    /// What they leave of the view to its title.
    QRect titleRoom() const;
};
