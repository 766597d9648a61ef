#include "plugin/live/service/calibration_dialog.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/style/look.h"
#include "common/controls/widgets/number_box.h"
#include "common/foundation/values/clock.h"

#include <QFormLayout>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>

using namespace std::chrono_literals;

namespace
{

using Values = CDlgCalibration::Values;

constexpr struct {
    const char *name;
    int _PARAM_MOTEUR::*value;
    DefaultSensorsValue::Range range;
} sensorValues[] = {
    {"pressureGain", &_PARAM_MOTEUR::pressureSensorGain, DefaultSensorsValue::GetPressureSensorGain()},
    {"pressureOffset", &_PARAM_MOTEUR::pressureSensorOffset, DefaultSensorsValue::GetPressureSensorOffset()},
    {"flowGain", &_PARAM_MOTEUR::flowSensorGain, DefaultSensorsValue::GetFlowSensorGain()},
    {"flowOffset", &_PARAM_MOTEUR::flowSensorOffset, DefaultSensorsValue::GetFlowSensorOffset()}};

bool showsMaskPressure = false; // outlives the dialog

Values readValues(CKestoAutoProtocol &protocol)
{
    const _PARAM_MOTEUR motor = protocol.ReadMotorParam();
    Values values;
    std::ranges::transform(sensorValues, values.begin(),
                           [&](const auto &sensor) { return motor.*sensor.value; });
    return values;
}

void writeValues(CKestoAutoProtocol &protocol, const Values &values)
{
    _PARAM_MOTEUR motor = protocol.ReadMotorParam();
    for (std::size_t i = 0; i < values.size(); ++i)
        motor.*sensorValues[i].value = values[i];
    protocol.WriteMotorParam(motor);
}

Values factoryValues()
{
    Values values;
    std::ranges::transform(sensorValues, values.begin(),
                           [](const auto &sensor) { return sensor.range.factory; });
    return values;
}

QLineEdit *addReading(QFormLayout &form, const char *name, Txt label)
{
    auto *field = new QLineEdit("--");
    field->setObjectName(name);
    field->setReadOnly(true);
    field->setAlignment(Qt::AlignRight);
    form.addRow(text(label), field);
    return field;
}

} // namespace

CDlgCalibration::CDlgCalibration(QWidget *parent) : TickingDialog(200ms, parent)
{
    setWindowTitle(text(Txt::SensorsCalibration));
    QVBoxLayout *column = columnWithMargins(this);
    auto *sensors = new QHBoxLayout;
    column->addLayout(sensors, 1);
    m_pressureForm = addSensor(*sensors, Txt::Pressure, 0);
    m_maskPressure = addReading(*m_pressureForm, "maskPressure", Txt::MaskPressureReading);
    m_pressureForm->setRowVisible(m_maskPressure, showsMaskPressure);
    QFormLayout *flow = addSensor(*sensors, Txt::Flow, 2);
    m_flow = addReading(*flow, "flow", Txt::LS);
    m_flowAMinute = addReading(*flow, "flowAMinute", Txt::CalibrationLpm);
    showHeld(factoryValues());

    auto *buttons = new QHBoxLayout;
    buttons->setSpacing(look::gap);
    column->addLayout(buttons);
    const auto addButton = [&](Txt caption, const char *name, const std::function<void()> &action) {
        auto *button = new QPushButton(text(caption));
        button->setObjectName(name);
        button->setAutoDefault(false); // Return only finishes a number
        connect(button, &QPushButton::clicked, this, action);
        buttons->addWidget(button);
    };
    addButton(Txt::AutomaticOffsets, "automaticOffsets", [this] { command([this] { calibrateOffsets(); }); });
    addButton(Txt::CalibrationDefault, "default", [this] {
        command([this] {
            write(factoryValues());
            Values held;
            exchange([&](CKestoAutoProtocol &protocol) { held = readValues(protocol); });
            showHeld(held);
        });
    });
    buttons->addStretch();
    addButton(Txt::CalibrationExit, "ok", [this] { accept(); });
    for (QWidget *control : findChildren<QWidget *>())
        control->installEventFilter(this);
    setMinimumWidth(520);
}

QFormLayout *CDlgCalibration::addSensor(QBoxLayout &row, Txt title, std::size_t firstValue)
{
    auto *box = new QGroupBox(text(title));
    auto *form = new QFormLayout(box);
    for (const std::size_t i : {firstValue, firstValue + 1}) {
        NumberBox *field = m_fields[i] = new NumberBox;
        field->setObjectName(sensorValues[i].name);
        field->setAlignment(Qt::AlignRight);
        if (i != firstValue)
            field->setButtonSymbols(QAbstractSpinBox::NoButtons);
        connect(field, &NumberBox::valueChanged, this, [this] { m_isEdited = true; });
        form->addRow(text(i == firstValue ? Txt::SensorGain : Txt::SensorOffset), field);
    }
    row.addWidget(box, 1);
    return form;
}

Values CDlgCalibration::shownValues() const
{
    Values values;
    std::ranges::transform(m_fields, values.begin(), &NumberBox::wholeValue);
    return values;
}

/// The offset of a faulty sensor lies outside its range, and is shown as it is. A field that holds its value
/// already keeps what is being typed into it.
void CDlgCalibration::showHeld(const Values &values)
{
    for (std::size_t i = 0; i < values.size(); ++i) {
        const DefaultSensorsValue::Range &range = sensorValues[i].range;
        m_fields[i]->setRange(std::min(range.minimum, values[i]), std::max(range.maximum, values[i]));
        if (m_fields[i]->wholeValue() != values[i])
            m_fields[i]->setValue(values[i]);
    }
    m_held = values;
    m_isEdited = false;
}

/// None when the device has not told: the last ones would pass for those of this moment.
void CDlgCalibration::showReadings(const std::optional<DEVICE_VAR> &readings)
{
    const auto show = [&](QLineEdit *field, auto value) {
        field->setText(readings ? QString::number(value(*readings), 'f', 2) : QStringLiteral("--"));
    };
    const auto flow = [](const DEVICE_VAR &measured) { return (measured.linearFlow - 300) / 100.0; };
    show(m_maskPressure, [](const DEVICE_VAR &measured) { return measured.maskPressure / 100.0; });
    show(m_flow, flow);
    show(m_flowAMinute, [&](const DEVICE_VAR &measured) { return 60 * flow(measured); });
}

void CDlgCalibration::readAtOpening()
{
    DEVICE_VAR readings;
    exchange([&](CKestoAutoProtocol &protocol) {
        readings = protocol.ReadDeviceVariable();
        m_atOpening = readValues(protocol);
    });
    showHeld(m_atOpening);
    showReadings(readings);
}

bool CDlgCalibration::refusesShownValues()
{
    if (std::apply(DefaultSensorsValue::CheckValues, shownValues()))
        return false;
    if (m_held)
        showHeld(*m_held);
    command([this] { context().tell(text(Txt::ValueNotAccepted)); });
    return true;
}

/// Errors of mere polling stay silent; that of an edit does not. After a failed write the device may hold
/// either value: it is asked.
void CDlgCalibration::tick()
{
    struct Result {
        bool isWritten = false;
        std::optional<Values> held;
        DEVICE_VAR readings;
    };
    if (const std::optional<Txt> failure = std::exchange(m_editFailure, {})) {
        command([&] { context().tellFailure(*failure); });
        return;
    }
    const auto edit = std::exchange(m_isEdited, false) ? std::optional(shownValues()) : std::nullopt;
    if (edit && refusesShownValues())
        return;
    const auto result = std::make_shared<Result>();
    poll(
        [edit, isUnknown = !m_held, result](CKestoAutoProtocol &protocol) {
            protocol.Echo();
            if (edit)
                writeValues(protocol, *edit);
            else if (isUnknown)
                result->held = readValues(protocol);
            result->isWritten = true;
            result->readings = protocol.ReadDeviceVariable();
            protocol.ReadDeviceVoltageReference();
        },
        [this, edit, result](const ProtocolException *error) {
            if (edit)
                m_held = result->isWritten ? edit : std::nullopt;
            else if (result->held && !m_isEdited)
                showHeld(*result->held);
            showReadings(error ? std::nullopt : std::optional(result->readings));
            if (error && edit && !result->isWritten)
                m_editFailure = error->message(); // no box here: a command may be waiting for this tick
        },
        edit ? Poll::Writes : Poll::Reads);
}

void CDlgCalibration::write(const Values &values)
{
    m_held.reset();
    m_editFailure.reset();
    change([&](CKestoAutoProtocol &protocol) { writeValues(protocol, values); });
    showHeld(values);
}

void CDlgCalibration::calibrateOffsets()
{
    CKestoAutoSettings state;
    exchange([&](CKestoAutoProtocol &protocol) { protocol.ReadDeviceCurrentConfiguration(state); });
    if (state.IsOnline()) {
        context().tell(text(Txt::SwitchOffBeforeOffsets));
        return exchange([](CKestoAutoProtocol &) { Clock::sleep(5s); });
    }
    SensorFaults faults;
    m_held.reset();
    change([&](CKestoAutoProtocol &protocol) { faults = protocol.AutoCalibration(); });
    MsgDlg(this).DoModal(
        Txt::Warning, text(faults.pressure ? Txt::PressureSensorFaulty : Txt::PressureSensorAdjusted), " ",
        text(faults.flow ? Txt::FlowSensorFaulty : Txt::FlowSensorAdjusted), Buttons::OkCancel);
    context().requireWindow();
    Values held;
    exchange([&](CKestoAutoProtocol &protocol) { held = readValues(protocol); });
    showHeld(held);
}

bool CDlgCalibration::takeBack()
{
    bool isRefused = false;
    return command([&] {
               m_isEdited = false;
               if (m_held != shownValues()) {
                   isRefused = refusesShownValues();
                   if (isRefused)
                       return;
                   write(shownValues());
               }
               if (m_held != m_atOpening &&
                   !context().ConfirmDeviceChange(text(Txt::WarningYouAreAboutToChangeDevice), " "))
                   write(m_atOpening);
           }) &&
           !isRefused;
}

void CDlgCalibration::keyPressEvent(QKeyEvent *event)
{
    if (event->key() != Qt::Key_Escape)
        TickingDialog::keyPressEvent(event);
}

/// The key P belongs to the dialog, wherever the focus is.
bool CDlgCalibration::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() != QEvent::KeyPress || static_cast<QKeyEvent *>(event)->key() != Qt::Key_P)
        return TickingDialog::eventFilter(watched, event);
    showsMaskPressure = !showsMaskPressure;
    m_pressureForm->setRowVisible(m_maskPressure, showsMaskPressure);
    return true;
}

void OnCalibration(CommandContext &context)
{
    CDlgCalibration(context.dialogParent()).runOn(context);
}
