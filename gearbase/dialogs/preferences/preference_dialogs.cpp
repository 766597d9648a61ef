#include "gearbase/dialogs/preferences/preference_dialogs.h"

#include "common/controls/dialogs/text_check.h"
#include "common/controls/style/look.h"
#include "common/controls/widgets/text_fields.h"
#include "common/foundation/values/date_time.h"
#include "gearbase/data/download/device_settings.h"
#include "gearbase/dialogs/fields/choice_box.h"

#include <QComboBox>
#include <QEvent>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>

#include <algorithm>
#include <cstdlib>

namespace
{

QLabel *newNote(Txt note)
{
    auto *label = new QLabel(text(note));
    label->setWordWrap(true);
    return label;
}

constexpr int longestShift = 48; // quarters of an hour

} // namespace

// Units

CSetSizeAndWeightUnitsDlg::CSetSizeAndWeightUnitsDlg(bool standard, QWidget *parent)
    : CQDVDialog(parent), m_units(new ChoiceBox(text(Txt::PleaseChooseUnitsForHeightAndWeight)))
{
    setWindowTitle(text(Txt::Units));
    m_units->add(Txt::CmKg, "standard", true);
    m_units->add(Txt::InLb, "imperial", false);
    m_units->choose(standard);
    auto *layout = columnWithMargins(this);
    layout->addWidget(m_units, 1);
    layout->addWidget(addButtons());
    setMinimumWidth(360);
}

bool CSetSizeAndWeightUnitsDlg::IsStdUnits() const
{
    return m_units->chosen() != 0;
}

CSetPressureUnitsDlg::CSetPressureUnitsDlg(CPAP_PRESSURE_UNIT unit, QWidget *parent)
    : CQDVDialog(parent), m_units(new ChoiceBox(text(Txt::PressureUnit)))
{
    setWindowTitle(text(Txt::Units));
    m_units->add(Txt::PressureUnitChoiceCmH2O, "cmH2O", int(CPAP_PRESSURE_UNIT::CmH2O))->setChecked(true);
    m_units->add(Txt::HPa, "hPa", int(CPAP_PRESSURE_UNIT::HPa));
    m_units->choose(int(unit));
    auto *layout = columnWithMargins(this);
    layout->addWidget(m_units, 1);
    layout->addWidget(addButtons());
    setMinimumWidth(280);
}

CPAP_PRESSURE_UNIT CSetPressureUnitsDlg::GetUnits() const
{
    return static_cast<CPAP_PRESSURE_UNIT>(m_units->chosen());
}

// Patient reference

CSetReferenceDlg::CSetReferenceDlg(const QString &reference, QWidget *parent)
    : CQDVDialog(parent), m_reference(new CMyEdit)
{
    setWindowTitle(text(Txt::NewPatient));
    QString heading = text(Txt::NewPatientAndCompleteReconfigurationOfThe);
    if (heading.endsWith('.'))
        heading.chop(1);
    m_reference->setObjectName("reference");
    m_reference->setText(reference);

    auto *box = new QGroupBox(heading);
    auto *content = new QVBoxLayout(box);
    content->setSpacing(look::margin);
    auto *row = new QHBoxLayout;
    row->setSpacing(look::gap);
    row->addWidget(new QLabel(text(Txt::PatientReference)));
    row->addWidget(m_reference);
    row->addWidget(new QLabel('(' + text(Txt::MaximumEightCharacters) + ')'));
    content->addLayout(row);
    content->addWidget(newNote(Txt::AllTheDataWillBeErasedAnd));
    content->addWidget(newNote(Txt::IfYouProgramOtherSettingsOnThe));
    auto *layout = columnWithMargins(this);
    layout->addWidget(box, 1);
    layout->addWidget(addButtons());
    setMinimumWidth(520);
    m_reference->setFocus();
}

QString CSetReferenceDlg::GetReference() const
{
    return m_reference->text().trimmed();
}

bool CSetReferenceDlg::takeBack()
{
    constexpr int longest = 8;
    return checkText(*m_reference, {.longest = longest, .isForDevice = true});
}

// Time shift

CSetTimeShiftDlg::CSetTimeShiftDlg(std::int8_t shift, QWidget *parent)
    : CQDVDialog(parent), m_sign(new QComboBox), m_amount(new QComboBox)
{
    setWindowTitle(text(Txt::TimeShift));
    m_sign->setObjectName("sign");
    m_sign->addItems({"-", "+"});
    m_sign->setCurrentIndex(shift >= 0);
    m_amount->setObjectName("amount");
    for (int quarters = 1; quarters <= longestShift; ++quarters)
        m_amount->addItem(CMyOleDateTimeSpan(0, 0, 15 * quarters, 0).Format("%H:%M"));
    const int quarters = std::min(std::abs(shift), longestShift);
    m_amount->setCurrentIndex((quarters ? quarters : longestShift) - 1);

    auto *box = new QGroupBox(text(Txt::TimeShift));
    auto *row = new QHBoxLayout(box);
    row->addWidget(m_sign);
    row->addWidget(m_amount, 1);
    auto *layout = columnWithMargins(this);
    layout->addWidget(box, 1);
    layout->addWidget(addButtons());
    setMinimumWidth(280);
}

std::int8_t CSetTimeShiftDlg::GetTimeShift() const
{
    const int quarters = m_amount->currentIndex() + 1;
    return static_cast<std::int8_t>(m_sign->currentIndex() ? quarters : -quarters);
}

// Target device

CTargetDlg::CTargetDlg(DeviceType preset, QWidget *parent)
    : CQDVDialog(parent), m_types(new ChoiceBox(text(Txt::DeviceType)))
{
    setWindowTitle(text(Txt::MaintenanceCard));
    for (const DeviceType type :
         {DeviceType::Auto2700, DeviceType::Bilevel2710, DeviceType::Bilevel2720, DeviceType::Auto2730}) {
        const int id = static_cast<int>(type);
        QRadioButton *choice = m_types->add(DeviceTypeToIDS(type), "type" + QString::number(id), id);
        choice->installEventFilter(this);
        connect(choice, &QRadioButton::toggled, this, [this] { okButton()->setEnabled(true); });
    }
    auto *layout = columnWithMargins(this);
    layout->addWidget(m_types, 1);
    layout->addWidget(addButtons());
    setMinimumWidth(320);
    okButton()->setEnabled(false);
    m_types->choose(static_cast<int>(preset));
}

DeviceType CTargetDlg::GetDeviceType() const
{
    return static_cast<DeviceType>(m_types->chosen());
}

bool CTargetDlg::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() != QEvent::MouseButtonDblClick)
        return CQDVDialog::eventFilter(watched, event);
    static_cast<QAbstractButton *>(watched)->setChecked(true);
    accept();
    return true;
}
