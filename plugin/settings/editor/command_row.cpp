#include "plugin/settings/editor/command_row.h"

#include <QBoxLayout>
#include <QPushButton>

QPushButton *makeCommand(Txt caption, const char *name, QWidget *dialog)
{
    auto *button = new QPushButton(text(caption), dialog);
    button->setObjectName(name);
    return button;
}

void addCommandRow(QBoxLayout &column, std::initializer_list<QPushButton *> commands, QWidget *buttonBox)
{
    auto *row = new QHBoxLayout;
    column.addLayout(row);
    row->setSpacing(buttonBox->layout()->spacing());
    for (QPushButton *command : commands)
        row->addWidget(command);
    row->addWidget(buttonBox, 1);
}
