#include "common/controls/widgets/secret_field.h"

SecretField::SecretField(const QString &text, QWidget *parent) : QLineEdit(text, parent)
{
    setEchoMode(Password);
    connect(this, &QLineEdit::textEdited, this, [this](QString typed) {
        while (typed.endsWith('\n') || typed.endsWith('\r'))
            typed.chop(1);
        if (typed != this->text())
            setText(typed);
    });
}
