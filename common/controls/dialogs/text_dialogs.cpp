#include "common/controls/dialogs/text_dialogs.h"

#include "common/controls/style/look.h"
#include "common/controls/widgets/secret_field.h"
#include "common/controls/widgets/text_fields.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QVBoxLayout>

namespace
{

/// A label over its field, the buttons below.
void arrange(QDialog &dialog, const QString &caption, QLineEdit &field, QDialogButtonBox &buttons)
{
    auto *label = new QLabel(caption);
    label->setTextFormat(Qt::PlainText);
    label->setBuddy(&field);
    auto *layout = columnWithMargins(&dialog);
    layout->setSpacing(look::gap);
    layout->addWidget(label);
    layout->addWidget(&field);
    layout->addSpacing(look::gap);
    layout->addWidget(&buttons);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    field.setObjectName("text");
    field.setMinimumWidth(300);
    field.selectAll();
    field.setFocus();
}

} // namespace

CDlgEdit::CDlgEdit(const QString &label, const QString &text, const TextLimits &limits, QWidget *parent)
    : CQDVDialog(parent), m_text(new CLocEdit), m_limits(limits)
{
    m_text->setText(text);
    arrange(*this, label, *m_text, *addButtons());
}

QString CDlgEdit::text() const
{
    return m_text->text();
}

bool CDlgEdit::takeBack()
{
    return checkText(*m_text, m_limits);
}

CEditPassWord::CEditPassWord(const QString &caption, QWidget *parent)
    : CQDVDialog(parent), m_text(new SecretField)
{
    setWindowTitle(caption);
    arrange(*this, text(Txt::Password), *m_text, *addButtons());
}

QString CEditPassWord::takeText()
{
    QString typed = m_text->text();
    m_text->clear();
    return typed;
}
