#include "gearbase/dialogs/device/patient_block_dialog.h"

#include "common/controls/dialogs/text_check.h"
#include "common/controls/widgets/text_fields.h"

#include <QFormLayout>
#include <QGroupBox>
#include <QVBoxLayout>

namespace
{

QLineEdit *addField(QFormLayout &form, const char *name, Txt label, const QString &text)
{
    auto *field = new CMyEdit;
    field->setObjectName(name);
    field->setText(text);
    form.addRow(::text(label), field);
    return field;
}

} // namespace

PatientInformationsDlg::PatientInformationsDlg(const Names &names, QWidget *parent)
    : CQDVDialog(parent), m_names(names)
{
    constexpr int narrowestForm = 420;
    setWindowTitle(text(Txt::PatientInformation));
    auto *box = new QGroupBox(text(Txt::PatientInformation));
    box->setMinimumWidth(narrowestForm);
    auto *form = new QFormLayout(box);
    m_lastName = addField(*form, "lastName", Txt::LastName, names.lastName);
    m_firstName = addField(*form, "firstName", Txt::FirstName, names.firstName);
    m_specialist = addField(*form, "specialist", Txt::SleepSpecialist, names.specialist);
    m_generalPractitioner =
        addField(*form, "generalPractitioner", Txt::GeneralPractitioner, names.generalPractitioner);

    auto *layout = columnWithMargins(this);
    layout->addWidget(box, 1);
    layout->addWidget(addButtons());
}

bool PatientInformationsDlg::takeBack()
{
    constexpr int longestFirstName = 20, longestName = 30;
    if (!checkText(*m_lastName, {longestName}) || !checkText(*m_firstName, {longestFirstName}) ||
        !checkText(*m_specialist, {longestName}) || !checkText(*m_generalPractitioner, {longestName}))
        return false;
    const auto typed = [](const QLineEdit *field) { return field->text().trimmed(); };
    m_names = {typed(m_lastName), typed(m_firstName), typed(m_generalPractitioner), typed(m_specialist)};
    return true;
}
