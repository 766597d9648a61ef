#pragma once

#include "common/foundation/texts/texts.h"

#include <QButtonGroup>
#include <QGroupBox>

class QRadioButton;

/// A titled group of choices, one below the other. Each has a number; at first none is chosen.
class ChoiceBox : public QGroupBox
{
public:
    explicit ChoiceBox(const QString &title, QWidget *parent = nullptr);

    QRadioButton *add(Txt caption, const QString &name, int id);
    /// A number that no choice has changes nothing.
    void choose(int id);
    /// -1: none.
    int chosen() const { return m_choices.checkedId(); }

    QSize minimumSizeHint() const override;

private:
    QButtonGroup m_choices;
};
