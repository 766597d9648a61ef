#include "gearbase/dialogs/fields/choice_box.h"

#include "common/controls/style/look.h"

#include <QRadioButton>
#include <QVBoxLayout>

ChoiceBox::ChoiceBox(const QString &title, QWidget *parent) : QGroupBox(title, parent)
{
    (new QVBoxLayout(this))->setSpacing(look::gap);
}

QRadioButton *ChoiceBox::add(Txt caption, const QString &name, int id)
{
    auto *choice = new QRadioButton(text(caption));
    choice->setObjectName(name);
    m_choices.addButton(choice, id);
    layout()->addWidget(choice);
    return choice;
}

void ChoiceBox::choose(int id)
{
    if (QAbstractButton *choice = m_choices.button(id))
        choice->setChecked(true);
}

/// As wide as its title, too, which stands a little inwards.
QSize ChoiceBox::minimumSizeHint() const
{
    const int titleWidth = fontMetrics().horizontalAdvance(title()) + 2 * look::margin;
    return QGroupBox::minimumSizeHint().expandedTo({titleWidth, 0});
}
