#include "common/controls/screen_reader/spoken_value.h"

#include <QAbstractSlider>
#include <QAccessibleWidget>

namespace
{

/// The bar as a number with arrows: of the toolkit's controls only that one has a text for its value.
class Bar : public QAccessibleWidget, public QAccessibleValueInterface, public QAccessibleTextInterface
{
public:
    explicit Bar(QAbstractSlider *bar) : QAccessibleWidget(bar, QAccessible::SpinBox) {}

    void *interface_cast(QAccessible::InterfaceType type) override
    {
        if (type == QAccessible::ValueInterface)
            return static_cast<QAccessibleValueInterface *>(this);
        if (type == QAccessible::TextInterface)
            return static_cast<QAccessibleTextInterface *>(this);
        return QAccessibleWidget::interface_cast(type);
    }

    QVariant currentValue() const override { return bar()->value() * unit(); }
    void setCurrentValue(const QVariant &value) override
    {
        bar()->setSliderPosition(qRound(value.toDouble() / unit()));
    }
    QVariant minimumValue() const override { return bar()->minimum() * unit(); }
    QVariant maximumValue() const override { return bar()->maximum() * unit(); }
    QVariant minimumStepSize() const override { return bar()->singleStep() * unit(); }

    using QAccessibleWidget::text;
    QString text(int start, int end) const override { return shown().mid(start, end - start); }
    int characterCount() const override { return int(shown().size()); }
    QString attributes(int, int *start, int *end) const override
    {
        *start = 0;
        *end = characterCount();
        return {};
    }
    // There is no cursor in it, and nothing to select.
    int cursorPosition() const override { return 0; }
    void setCursorPosition(int) override {}
    void selection(int, int *start, int *end) const override { *start = *end = 0; }
    int selectionCount() const override { return 0; }
    void addSelection(int, int) override {}
    void removeSelection(int) override {}
    void setSelection(int, int, int) override {}
    QRect characterRect(int) const override { return rect(); }
    int offsetAtPoint(const QPoint &) const override { return 0; }
    void scrollToSubstring(int, int) override {}

private:
    QAbstractSlider *bar() const { return static_cast<QAbstractSlider *>(object()); }
    QString shown() const
    {
        const auto *value = dynamic_cast<const SpokenValue *>(object());
        return value ? value->shownValue() : QString();
    }
    /// What a count of one is in the shown number: 0.1 for a pressure in tenths.
    double unit() const
    {
        const double number = shown().section(' ', 0, 0).toDouble();
        return number != 0 && bar()->value() != 0 ? number / bar()->value() : 1;
    }
};

} // namespace

QAccessibleInterface *newSpokenValue(QWidget *control)
{
    auto *bar = qobject_cast<QAbstractSlider *>(control);
    return dynamic_cast<SpokenValue *>(bar) ? new Bar(bar) : nullptr;
}
