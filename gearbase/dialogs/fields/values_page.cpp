#include "gearbase/dialogs/fields/values_page.h"

#include "gearbase/dialogs/fields/number_field.h"

#include <QCheckBox>

#include <algorithm>

NumberField *ValuesPage::addNumber(const QString &name, const Value &value, Bounds bounds,
                                   QCheckBox *onlyWhile)
{
    auto *field =
        new NumberField(name, value.initial, static_cast<int>(QString::number(bounds.highest).size()));
    if (onlyWhile) {
        field->setEnabled(onlyWhile->isChecked());
        connect(onlyWhile, &QCheckBox::toggled, field, &QWidget::setEnabled);
    }
    addCheck([=, this] {
        return (onlyWhile && !onlyWhile->isChecked()) || checkRange(*field, bounds.lowest, bounds.highest);
    });
    m_stores.push_back([field, value, bounds] {
        const std::optional<int> typed = field->value();
        const bool isValid = typed && *typed >= qint64{bounds.lowest} && *typed <= qint64{bounds.highest};
        value.store(isValid ? *typed : value.initial); // not valid only when not checked
    });
    return field;
}

NumberField *ValuesPage::addNumber(const QString &name, const Value &value)
{
    return addNumber(name, value, {0, 999'999'999});
}

QCheckBox *ValuesPage::addSwitch(const QString &name, const QString &caption, const Value &value)
{
    auto *box = new QCheckBox(caption);
    box->setObjectName(name);
    bindSwitch(box, value);
    return box;
}

bool ValuesPage::takeBack()
{
    if (!m_wasShown)
        return true;
    if (!std::ranges::all_of(m_checks, [](const auto &passes) { return passes(); }))
        return false;
    for (const auto &store : m_stores)
        store();
    return true;
}

void ValuesPage::showEvent(QShowEvent *event)
{
    m_wasShown = true;
    CQDVPropPage::showEvent(event);
}
