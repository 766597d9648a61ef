#include "plugin/settings/pages/circuit_page.h"

#include "common/controls/dialogs/dialog_base.h"
#include "common/controls/dialogs/mask_chooser.h"
#include "common/controls/style/look.h"
#include "common/controls/widgets/group_check.h"
#include "common/controls/widgets/labelled_slider.h"
#include "common/foundation/values/device_values.h"
#include "common/foundation/values/typed_numbers.h"

#include <QAbstractSpinBox>
#include <QBoxLayout>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

/// A number with two arrows that, unlike a spin box, keeps no value and bounds none: the rules do.
class LeakField : public QAbstractSpinBox
{
public:
    explicit LeakField(std::function<void(int direction)> step) : m_step(std::move(step)) {}

    void showValue(int value)
    {
        m_shown = QString::number(value);
        lineEdit()->setText(m_shown);
    }
    /// To the nearest litre. Nothing when the text is still the one shown, or no number.
    std::optional<int> typed() const
    {
        const std::optional<double> number = readNumber(text());
        return number && text() != m_shown ? std::optional(CDM::Round(*number)) : std::nullopt;
    }

    void stepBy(int steps) override
    {
        if (steps != 0)
            m_step(steps > 0 ? 1 : -1);
    }
    QValidator::State validate(QString &, int &) const override { return QValidator::Acceptable; }

protected:
    StepEnabled stepEnabled() const override { return StepUpEnabled | StepDownEnabled; }

private:
    std::function<void(int)> m_step;
    QString m_shown;
};

CKestoDLGCircuitMask::CKestoDLGCircuitMask(SettingsEdit &edit, QWidget *parent) : CKestoDLGBase(edit, parent)
{
    QVBoxLayout *column = columnWithMargins(this);
    column->setSpacing(look::gap);
    auto *top = new QHBoxLayout;
    top->setSpacing(look::margin);
    column->addLayout(top);
    top->addWidget(circuit(), 1);
    top->addWidget(maskLeak(), 1);
    if (m_edit.offersHumidifier())
        column->addWidget(accessory(Txt::Humidifier, "humidifier", Group::Humidifier, Value::Humidifier, {}));
    if (m_edit.offersHeatedTube())
        column->addWidget(accessory(Txt::HeatedTube, "heatedTube", Group::HeatedTubeGroup, Value::HeatedTube,
                                    text(Txt::HeatedTubeAutomatic)));
    column->addStretch();
}

void CKestoDLGCircuitMask::finishInput()
{
    if (const auto leak = m_leak->typed())
        m_edit.set(Value::MaskLeak, *leak);
    emit edited();
}

QWidget *CKestoDLGCircuitMask::circuit()
{
    using Circuit = SettingsEdit::Circuit;
    QWidget *choices = radios({{text(Txt::Tube15mm), int(Circuit::Tube15mm), "tube15mm"},
                               {text(Txt::Tube22mm), int(Circuit::Tube22mm), "tube22mm"},
                               {text(Txt::CircuitSelect), int(Circuit::Specific), "specificCircuit"}},
                              {[this] { return int(m_edit.circuit()); },
                               [this](int chosen) { m_edit.setCircuit(Circuit(chosen)); }});
    whenShown([specific = choices->findChild<QRadioButton *>("specificCircuit")] {
        specific->setEnabled(specific->isChecked());
    });
    const Box circuit = box(Txt::PatientCircuit, "circuitGroup", Group::Circuit);
    circuit.rows->addWidget(choices);
    return circuit.frame;
}

QWidget *CKestoDLGCircuitMask::maskLeak()
{
    const auto types = [] {
        return std::vector<Entry>{{text(Txt::OwnMaskEntry), 0},
                                  {text(Txt::MaskEntryA), 1},
                                  {text(Txt::MaskEntryB), 2},
                                  {text(Txt::MaskEntryC), 3}};
    };
    QComboBox *type =
        list("maskType", types,
             {[this] { return m_edit.maskType(); }, [this](int chosen) { m_edit.setMaskType(chosen); }});
    type->setAccessibleName(text(Txt::TheoriticalMaskLeak));

    m_leak = new LeakField([this](int direction) {
        finishInput();
        m_edit.step(Value::MaskLeak, direction);
        emit edited();
    });
    m_leak->setObjectName("leak");
    m_leak->setAccessibleName(text(Txt::TheoriticalMaskLeak));
    m_leak->setFixedWidth(72);
    connect(m_leak, &QAbstractSpinBox::editingFinished, this, &CKestoDLGCircuitMask::finishInput);
    whenShown([this] { m_leak->showValue(m_edit.value(Value::MaskLeak)); });

    auto *chooser = new QPushButton(QStringLiteral("..."));
    chooser->setObjectName("chooseMask");
    chooser->setToolTip(text(Txt::MaskSelection));
    chooser->setProperty("pictureOnly", true); // narrow
    connect(chooser, &QPushButton::clicked, this, &CKestoDLGCircuitMask::chooseMask);

    const Box mask = box(Txt::TheoriticalMaskLeak, "maskLeakGroup", Group::MaskLeakGroup);
    auto *line = new QHBoxLayout;
    mask.rows->addLayout(line);
    line->addWidget(type, 1);
    line->addWidget(m_leak);
    line->addWidget(new QLabel(text(Txt::LeakUnit)));
    line->addWidget(chooser);
    return mask.frame;
}

void CKestoDLGCircuitMask::chooseMask()
{
    CDlgMask chooser(this);
    if (chooser.exec() != QDialog::Accepted)
        return;
    m_edit.setLeakOfChosenMask(chooser.GetLeak());
    emit edited();
}

QWidget *CKestoDLGCircuitMask::accessory(Txt title, const QString &name, Group group, Value level,
                                         const QString &highest)
{
    auto *slider = new MySlider;
    slider->setObjectName(name);
    slider->setAccessibleName(text(title));
    slider->setRange(m_edit.range(level).lowest, m_edit.range(level).highest);
    slider->setEndLabels(text(Txt::OFF), highest);
    slider->setTickPosition(QSlider::TicksAbove);
    slider->setTickInterval(1);
    slider->setPageStep(1);
    connect(slider, &QSlider::valueChanged, this, [this, level](int chosen) {
        m_edit.set(level, chosen);
        emit edited();
    });
    whenShown([this, slider, level] {
        const QSignalBlocker filling(slider);
        slider->setValue(m_edit.value(level));
    });
    const Box accessory = box(title, name + "Group", group);
    accessory.rows->addWidget(slider);
    return accessory.frame;
}
