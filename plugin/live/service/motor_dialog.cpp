#include "plugin/live/service/motor_dialog.h"

#include "common/controls/style/look.h"
#include "common/foundation/values/clock.h"
#include "gearbase/dialogs/fields/number_field.h"
#include "plugin/live/service/motor_readings.h"
#include "plugin/live/service/programme_dialog.h"
#include "plugin/settings/pages/value_bar.h"

#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QScopeGuard>

using namespace std::chrono_literals;

namespace
{

int prescribedPressure(const CKestoAutoSettings &settings)
{
    return settings.IsBilevel() ? settings.GetPairoConsPressure() : settings.GetConsPressure();
}

void writePressure(CKestoAutoProtocol &protocol, CKestoAutoSettings &settings, int pressure)
{
    settings.SetConsPressure(pressure);
    if (settings.IsBilevel())
        settings.SetPairoConsPressure(pressure);
    protocol.WriteConfiguration(settings);
}

} // namespace

CKestoAutoDlgMotorParam::CKestoAutoDlgMotorParam(const CKestoAutoSettings &current,
                                                 const CKestoAutoSettings &defaults, QWidget *parent)
    : TickingDialog(100ms, parent), m_atOpening(current), m_settings(current), m_defaults(defaults)
{
    setWindowTitle(text(Txt::BlowerTitle));
    QVBoxLayout *column = columnWithMargins(this);
    column->addLayout(buildFields());
    column->addWidget(buildSetPoint());
    column->addWidget(m_readings = new MotorReadings(current.IsBilevel()), 1);
    column->addLayout(buildButtons());
    showParameters({});
}

QLayout *CKestoAutoDlgMotorParam::buildFields()
{
    constexpr int rows = 7;
    auto *grid = new QGridLayout;
    grid->setHorizontalSpacing(look::gap);
    grid->setVerticalSpacing(4);
    for (int i = 0; const MotorField &described : motorFields()) {
        NumberField *field = m_fields.emplace_back(new NumberField(described.name, 0, described.digits));
        field->setFixedWidth(60);
        connect(field, &QLineEdit::textChanged, this, &CKestoAutoDlgMotorParam::markChanges);
        grid->addWidget(new QLabel(text(described.label)), i % rows, 2 * (i / rows), Qt::AlignRight);
        grid->addWidget(field, i % rows, 2 * (i / rows) + 1);
        ++i;
    }
    return grid;
}

QWidget *CKestoAutoDlgMotorParam::buildSetPoint()
{
    auto *box = new QWidget;
    auto *row = new QHBoxLayout(box);
    row->setContentsMargins({});
    row->setSpacing(look::gap);
    const auto add = [row](auto *control, const char *name, int stretch = 0) {
        control->setObjectName(name);
        row->addWidget(control, stretch);
        return control;
    };
    m_caption = add(new QLabel, "setPointKind");
    m_caption->setFont(look::font(10, true));
    m_caption->setMinimumWidth(130);
    m_speedKind = add(new QRadioButton(text(Txt::BlowerSpeedKind)), "speed");
    m_pressureKind = add(new QRadioButton(text(Txt::BlowerPressureKind)), "pressure");
    row->addSpacing(look::margin);
    m_lowest = add(new QLabel, "lowest");
    m_bar = add(new ValueBar({}), "bar", 1); // its text is the upper end
    m_bar->dropCaption();
    m_bar->reserveText("000.0");
    m_setPoint = add(new QLineEdit, "setPoint");
    m_setPoint->setMaxLength(5);
    m_setPoint->setFixedWidth(60);
    m_setPoint->setAlignment(Qt::AlignRight);
    m_mode = add(new QComboBox, "mode");
    m_mode->addItems(
        {text(Txt::SetPointStandard), text(Txt::SetPointDynamic), text(Txt::SetPointProgrammed)});
    m_send = add(makeButton(Txt::SendSetPoint, "", [this] { sendSetPoint(); }), "sendSetPoint");

    for (QRadioButton *kind : {m_speedKind, m_pressureKind})
        connect(kind, &QRadioButton::clicked, this, &CKestoAutoDlgMotorParam::setUpRange);
    connect(m_mode, &QComboBox::activated, this, &CKestoAutoDlgMotorParam::chooseMode);
    connect(m_bar, &ValueBar::dragged, this, [this](int value) {
        const int rest = value % step();
        moveSetPoint(value - rest + (rest >= 3 ? step() : 0));
    });
    connect(m_bar, &ValueBar::stepped, this, [this](int direction) {
        moveSetPoint((direction > 0 ? m_position + step() : m_position - 1) / step() * step());
    });
    return box;
}

QLayout *CKestoAutoDlgMotorParam::buildButtons()
{
    auto *row = new QHBoxLayout;
    row->setSpacing(look::gap);
    row->addWidget(makeButton(Txt::BlowerStart, "start", [this] { switchBlower(true); }));
    row->addWidget(makeButton(Txt::BlowerStop, "stop", [this] { switchBlower(false); }));
    row->addSpacing(look::margin);
    row->addWidget(makeButton(Txt::BlowerRead, "read", [this] { read(); }));
    row->addWidget(makeButton(Txt::BlowerDefaults, "default", [this] { showDefaults(); }));
    row->addWidget(makeButton(Txt::BlowerWrite, "write", [this] { write(); }));
    row->addWidget(addButtons(Txt::OK, Txt::BlowerLeave), 1);
    return row;
}

QPushButton *CKestoAutoDlgMotorParam::makeButton(Txt caption, const char *name,
                                                 const std::function<void()> &work)
{
    auto *button = new QPushButton(text(caption));
    button->setObjectName(name);
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, [this, work] { command(work); });
    return button;
}

// Parameters

/// A field without a number that the motor takes is -1, which no range holds.
_PARAM_MOTEUR CKestoAutoDlgMotorParam::typedParameters() const
{
    _PARAM_MOTEUR motor;
    for (auto field = m_fields.begin(); const MotorField &described : motorFields()) {
        const std::optional<int> typed = (*field++)->value();
        motor.*described.value = typed && described.accepts(*typed) ? *typed : -1;
    }
    motor.setpointType = m_pressureKind->isChecked() ? 1 : 0;
    return motor;
}

void CKestoAutoDlgMotorParam::showParameters(const _PARAM_MOTEUR &motor)
{
    for (auto field = m_fields.begin(); const MotorField &described : motorFields())
        (*field++)->setText(QString::number(motor.*described.value));
    (motor.setpointType & 1 ? m_pressureKind : m_speedKind)->setChecked(true);
    markChanges();
    setUpRange();
}

void CKestoAutoDlgMotorParam::markChanges()
{
    for (auto field = m_fields.begin(); const MotorField &described : motorFields()) {
        const QString style = (*field)->value() == m_loaded.*described.value ? "" : "color: #c81414";
        if ((*field)->styleSheet() != style)
            (*field)->setStyleSheet(style);
        ++field;
    }
}

void CKestoAutoDlgMotorParam::readAtOpening()
{
    m_deviceSetPointType = -1; // no set point goes out while it is unknown
    command([this] { read(); });
}

void CKestoAutoDlgMotorParam::read()
{
    _PARAM_MOTEUR motor;
    DEVICE_VAR readings;
    exchange([&](CKestoAutoProtocol &protocol) {
        motor = protocol.ReadMotorParam();
        readings = protocol.ReadDeviceVariable();
    });
    m_loaded = motor;
    m_deviceSetPointType = motor.setpointType & 1;
    showParameters(motor);
    m_readings->add(readings);
}

bool CKestoAutoDlgMotorParam::write()
{
    const _PARAM_MOTEUR motor = typedParameters();
    for (auto field = m_fields.begin(); const MotorField &described : motorFields()) {
        if (!described.accepts(motor.*described.value)) {
            context().tell(text(isBrokenNumber((*field)->text()) ? Txt::PleaseEnterAWholeNumber
                                                                 : Txt::ValueNotAccepted));
            (*field)->setFocus();
            return false;
        }
        ++field;
    }
    m_deviceSetPointType = -1; // unknown until it has been read back
    change([&](CKestoAutoProtocol &protocol) {
        protocol.WriteMotorParam(motor);
        Clock::sleep(500ms);
    });
    read();
    context().confirm(text(Txt::BlowerWritten));
    return true;
}

void CKestoAutoDlgMotorParam::showDefaults()
{
    m_loaded = typedParameters();
    _PARAM_MOTEUR motor{.setpointType = 1};
    for (const MotorField &described : motorFields())
        motor.*described.value = m_settings.IsBilevel() ? described.bilevelDefault : described.autoDefault;
    showParameters(motor);
}

bool CKestoAutoDlgMotorParam::takeBack()
{
    bool isWritten = false;
    command([&] {
        switchBlower(false);
        isWritten = write();
    });
    return isWritten;
}

// Set points

int CKestoAutoDlgMotorParam::step() const
{
    return m_range.isPressure ? 5 : std::array{10, 5, 1}.at(m_mode->currentIndex());
}

/// A programme ends with the kind of set point that it was made for.
void CKestoAutoDlgMotorParam::setUpRange()
{
    const _PARAM_MOTEUR motor = typedParameters();
    const bool wasPressure = std::exchange(m_range, {motor, m_defaults}).isPressure;
    if (wasPressure != m_range.isPressure)
        endProgramme();
    m_caption->setText(text(m_range.isPressure ? Txt::PressureSetPoint : Txt::SpeedSetPoint));
    m_lowest->setText(m_range.text(m_range.lowest));
    showSetPoint(m_range.setPointFor(prescribedPressure(m_settings), motor.motorMaxFreq));
}

void CKestoAutoDlgMotorParam::showSetPoint(int setPoint)
{
    m_position = setPoint;
    m_bar->showValue(setPoint, m_range.lowest, m_range.highest, step(), m_range.text(m_range.highest));
    m_bar->setSpokenValue(m_range.text(setPoint));
    m_setPoint->setText(m_range.text(setPoint));
}

void CKestoAutoDlgMotorParam::moveSetPoint(int setPoint)
{
    showSetPoint(std::max(m_range.lowest, std::min(setPoint, m_range.highest)));
    m_isMoved = m_mode->currentIndex() == Dynamic;
}

std::optional<int> CKestoAutoDlgMotorParam::checkedPressure(std::optional<int> setPoint)
{
    const _PARAM_MOTEUR motor = typedParameters();
    const bool isOtherKind = motor.setpointType != m_deviceSetPointType;
    if (const auto pressure =
            setPoint && !isOtherKind ? m_range.pressureFor(*setPoint, motor.motorMaxFreq) : std::nullopt)
        return pressure;
    endProgramme();
    command([&] { context().tell(text(isOtherKind ? Txt::ApplyParametersFirst : Txt::ValueNotAccepted)); });
    return {};
}

void CKestoAutoDlgMotorParam::sendSetPoint()
{
    const std::optional<int> setPoint = m_range.setPointOf(m_setPoint->text());
    const std::optional<int> pressure = checkedPressure(setPoint);
    if (!pressure)
        return;
    CKestoAutoSettings settings = m_settings;
    change([&](CKestoAutoProtocol &protocol) {
        protocol.ReadDeviceCurrentConfiguration(settings);
        writePressure(protocol, settings, *pressure);
        Clock::sleep(100ms);
    });
    m_settings = settings;
    showSetPoint(*setPoint);
}

void CKestoAutoDlgMotorParam::switchBlower(bool on)
{
    if (on)
        m_readings->clearTraces();
    else
        endProgramme();
    change([on](CKestoAutoProtocol &protocol) {
        CKestoAutoSettings settings;
        protocol.ReadDeviceCurrentConfiguration(settings);
        if (on && settings.IsOnline())
            return;
        settings.SetOnline(on);
        protocol.WriteConfiguration(settings);
    });
    m_settings.SetOnline(on);
}

void CKestoAutoDlgMotorParam::chooseMode(int mode)
{
    if (mode != Programmed)
        return endProgramme();
    if (!m_programmeDialog)
        m_programmeDialog = new CDlgSpeedProg(this);
    m_programmeDialog->SetParameters(m_range.isPressure, m_range.lowest, m_range.highest, step());
    m_programmeDialog->move(pos() + QPoint(72, 75));
    if (m_programmeDialog->exec() == Accepted) {
        m_programme = m_programmeDialog->programme();
        m_mode->setCurrentIndex(Programmed); // the one before may have ended meanwhile
        m_send->setEnabled(false);
    }
    // An OK that was refused has emptied the programme.
    if (!m_programme.IsRunning() || !m_programmeDialog->programme().IsRunning())
        endProgramme();
}

void CKestoAutoDlgMotorParam::endProgramme()
{
    m_programme.ResetProg();
    m_send->setEnabled(true);
    if (m_mode->currentIndex() == Programmed)
        m_mode->setCurrentIndex(Standard);
}

/// A dragged set point goes out with a tick, too: the bar must not lose the mouse to a waiting box.
void CKestoAutoDlgMotorParam::tick()
{
    struct Result {
        CKestoAutoSettings settings;
        DEVICE_VAR readings;
    };
    const auto due = m_programme.GetNextValue(std::chrono::steady_clock::now());
    std::optional<int> pressure;
    if (std::exchange(m_isMoved, false) || due) {
        pressure = checkedPressure(due ? due->value : m_position);
        if (!pressure)
            return;
        showSetPoint(due ? due->value : m_position);
        if (!m_programme.IsRunning())
            endProgramme();
    }
    const auto result = std::make_shared<Result>(Result{m_settings, {}});
    poll(
        [due, pressure, result](CKestoAutoProtocol &protocol) {
            if (pressure && (!due || due->position == SetPointProgramme::VALUE_POSITION::First))
                protocol.ReadDeviceCurrentConfiguration(result->settings);
            if (due)
                result->settings.SetOnline(true);
            if (pressure)
                writePressure(protocol, result->settings, *pressure);
            result->readings = protocol.ReadDeviceVariable();
        },
        [this, result](const ProtocolException *error) {
            if (error)
                return endWith(std::make_exception_ptr(*error));
            m_settings = result->settings;
            m_readings->add(result->readings);
        },
        pressure ? Poll::Writes : Poll::Reads);
}

void CKestoAutoDlgMotorParam::oweTest() const
{
    const int before = prescribedPressure(m_atOpening);
    const bool isAsBefore =
        m_settings.IsOnline() == m_atOpening.IsOnline() && prescribedPressure(m_settings) == before;
    if (!isAsBefore && !context().owed)
        context().owed = {Txt::BlowerTestAtTheEnd, QString::number(before / 10.0, 'f', 1)};
}

void OnMotorParameters(CommandContext &context)
{
    CKestoAutoDlgMotorParam dialog(context.data.currentSettings(), context.data.defaultSettings(),
                                   context.dialogParent());
    const auto rest = qScopeGuard([&dialog] { dialog.oweTest(); });
    try {
        dialog.runOn(context);
    } catch (const ProtocolException &error) {
        if (isLinkFailure(error))
            throw;
        context.tellFailure(error.message());
        context.shell.endDeviceSession();
        throw LinkHold::Cancelled();
    }
}
