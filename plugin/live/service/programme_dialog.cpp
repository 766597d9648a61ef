#include "plugin/live/service/programme_dialog.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/style/look.h"
#include "gearbase/dialogs/fields/number_field.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>

CDlgSpeedProg::CDlgSpeedProg(QWidget *parent)
    : CQDVDialog(parent), m_cycle(new QCheckBox(text(Txt::ProgrammeCycle))), m_series(new QLineEdit)
{
    auto *box = new QGroupBox(text(Txt::ProgrammeData));
    auto *grid = new QGridLayout(box);
    grid->setSpacing(look::gap);
    for (int i = 0; const char *name : {"start", "arrival", "step", "hold"}) {
        const Row row = m_rows[i] = {new QLabel, new QLabel, new NumberField(name, 0, i == Hold ? 1 : 3)};
        row.field->setFixedWidth(60);
        grid->addWidget(row.label, i, 0);
        grid->addWidget(row.field, i, 1);
        grid->addWidget(row.unit, i++, 2);
    }
    grid->addWidget(new QLabel(text(Txt::ProgrammeOr)), FieldCount, 0, 1, 3, Qt::AlignHCenter);
    grid->addWidget(new QLabel(text(Txt::ProgrammeSeriesHelp)), FieldCount + 1, 0, 1, 3);
    auto *paste = new QPushButton(text(Txt::ProgrammePaste));
    paste->setAutoDefault(false);
    grid->addWidget(m_series, FieldCount + 2, 0, 1, 2);
    grid->addWidget(paste, FieldCount + 2, 2);
    m_cycle->setObjectName("cycle");
    m_series->setObjectName("series");
    paste->setObjectName("paste");

    connect(m_series, &QLineEdit::textChanged, this, [this](const QString &series) {
        for (const Row &row : m_rows)
            row.field->setEnabled(series.isEmpty());
    });
    connect(paste, &QPushButton::clicked, this, [this] {
        m_series->clear();
        m_series->paste();
        m_cycle->setChecked(true);
    });

    QVBoxLayout *column = columnWithMargins(this);
    column->addWidget(m_cycle);
    column->addWidget(box, 1);
    column->addWidget(addButtons(Txt::OK, Txt::ProgrammeCancel));
}

void CDlgSpeedProg::SetParameters(bool isPressure, int lowest, int highest, int step)
{
    const bool isOtherKind = std::exchange(m_isPressure, isPressure) != isPressure;
    m_lowest = lowest;
    m_highest = highest;
    const Txt unit = isPressure ? Txt::ProgrammeMmH2O : Txt::ProgrammeHertz;
    const std::tuple<Txt, Txt, int> rows[FieldCount] = {
        {isPressure ? Txt::ProgrammeStartPressure : Txt::StartSpeed, unit, lowest},
        {isPressure ? Txt::ArrivalPressure : Txt::ArrivalSpeed, unit, highest},
        {Txt::ProgrammeStep, unit, step},
        {isPressure ? Txt::PressureHoldTime : Txt::SpeedHoldTime, Txt::ProgrammeSeconds, 1}};
    for (const Field field : {Start, Arrival, Step, Hold}) {
        const auto &[label, unitOfRow, proposed] = rows[field];
        m_rows[field].label->setText(text(label));
        m_rows[field].unit->setText(text(unitOfRow));
        if (isOtherKind || value(field) == 0)
            m_rows[field].field->setText(QString::number(proposed));
    }
    setWindowTitle(text(isPressure ? Txt::PressureProgramming : Txt::SpeedProgramming));
}

SetPointProgramme CDlgSpeedProg::programme() const
{
    return {m_steps, m_cycle->isChecked(), std::chrono::steady_clock::now()};
}

int CDlgSpeedProg::value(Field field) const
{
    return m_rows[field].field->value().value_or(0);
}

bool CDlgSpeedProg::refuse(QWidget *field, const QString &message)
{
    MsgDlg(this).DoModal(Txt::Warning, message, {}, {});
    field->setFocus();
    return false;
}

bool CDlgSpeedProg::takeBack()
{
    m_steps.clear();
    if (!m_series->text().isEmpty()) {
        const auto steps = SetPointProgramme::series(m_series->text(), m_lowest, m_highest);
        if (!steps)
            return refuse(m_series, formatText(Txt::SeriesRefused, m_lowest, m_highest));
        m_steps = *steps;
        return true;
    }
    for (const Row &row : m_rows)
        if (isBrokenNumber(row.field->text()))
            return refuse(row.field, text(Txt::PleaseEnterAWholeNumber));
    const auto isOutside = [this](Field field) {
        return value(field) < m_lowest || value(field) > m_highest;
    };
    const qint64 distance = std::abs(qint64{value(Arrival)} - value(Start));
    const std::tuple<bool, Field, Txt> checks[] = {
        {isOutside(Start), Start, Txt::StartRefused},
        {isOutside(Arrival), Arrival, Txt::ArrivalRefused},
        {distance == 0, Arrival, Txt::ArrivalEqualsStart},
        {value(Hold) <= 0, Hold, Txt::HoldTimeRefused},
        {value(Step) <= 0 || value(Step) > distance, Step, Txt::StepRefused}};
    for (const auto &[isWrong, field, message] : checks)
        if (isWrong)
            return refuse(m_rows[field].field, formatText(message, m_lowest, m_highest));
    constexpr quint32 longestHold = 9; // seconds
    if (!checkRange(*m_rows[Hold].field, 1, longestHold))
        return false;
    m_steps =
        SetPointProgramme::ramp(value(Start), value(Arrival), value(Step), std::chrono::seconds(value(Hold)));
    return true;
}
