#pragma once

#include "common/controls/dialogs/dialog_base.h"

#include <functional>
#include <vector>

class NumberField;
class QCheckBox;

/// A page whose numbers and switches stand for values of a record. At OK the numbers are checked in the order
/// in which they were added, and only then is anything stored. A page that was never shown does neither.
class ValuesPage : public CQDVPropPage
{
public:
    using CQDVPropPage::CQDVPropPage;

    bool takeBack() override;

protected:
    /// What a control starts with, and the way back into the record.
    struct Value {
        template <typename Number>
        Value(Number &member)
            : initial(member), store([&member](qint64 value) { member = static_cast<Number>(value); })
        {
        }
        template <typename Record, typename Number>
        Value(Record &record, Number (Record::*get)() const, void (Record::*set)(Number))
            : initial((record.*get)()),
              store([&record, set](qint64 value) { (record.*set)(static_cast<Number>(value)); })
        {
        }

        qint64 initial;
        std::function<void(qint64)> store;
    };
    struct Bounds {
        quint32 lowest, highest;
    };

    /// With `onlyWhile`, the field is enabled and checked only while that box is ticked.
    NumberField *addNumber(const QString &name, const Value &value, Bounds bounds,
                           QCheckBox *onlyWhile = nullptr);
    /// Takes any number that is not negative.
    NumberField *addNumber(const QString &name, const Value &value);
    void addCheck(std::function<bool()> passes) { m_checks.push_back(std::move(passes)); }
    QCheckBox *addSwitch(const QString &name, const QString &caption, const Value &value);
    /// For anything that can be ticked. A switch that the user leaves alone keeps its value, also an odd one.
    template <typename Control>
    void bindSwitch(Control *control, const Value &value)
    {
        control->setChecked(value.initial != 0);
        m_stores.push_back([control, value] {
            const bool isAsBefore = control->isChecked() == (value.initial != 0);
            value.store(isAsBefore ? value.initial : qint64{control->isChecked()});
        });
    }

    void showEvent(QShowEvent *event) override;

private:
    std::vector<std::function<bool()>> m_checks;
    std::vector<std::function<void()>> m_stores;
    bool m_wasShown = false;
};
