#include "common/pdf_report/dialogs/pdf_options_dialog.h"

#include "common/controls/dialogs/text_check.h"
#include "common/controls/style/look.h"
#include "common/controls/widgets/number_box.h"
#include "common/controls/widgets/secret_field.h"
#include "common/foundation/texts/notifier.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>

namespace
{

QCheckBox *addSwitch(QFormLayout &form, const char *name, Txt caption, bool isOn)
{
    auto *box = new QCheckBox(text(caption));
    box->setObjectName(name);
    box->setChecked(isOn);
    form.addRow(box);
    return box;
}

NumberBox *addScale(QFormLayout &form, const char *name, Txt caption, int value, int least, int most)
{
    auto *field = new NumberBox;
    field->setObjectName(name);
    field->setRange(least, std::max(most, value)); // a larger one written into the file stays
    field->setValue(value);
    form.addRow(text(caption), field);
    return field;
}

} // namespace

CDlgPDFOptions::CDlgPDFOptions(QWidget *parent) : CQDVDialog(parent)
{
    setWindowTitle(text(Txt::PdfOptions));
    auto *form = new QFormLayout;
    form->setHorizontalSpacing(look::margin);
    form->setVerticalSpacing(look::gap);
    m_fillsPages = addSwitch(*form, "pageBreak", Txt::PdfNoOwnPageBreaks, m_options.PageBreak);
    m_landscape = addSwitch(*form, "landscape", Txt::PdfWaveformsInLandscape, m_options.WF_ORIENT);
    m_onlyWaveforms = addSwitch(*form, "onlyWaveforms", Txt::PdfOnlyWaveforms, m_options.ONLY_WF);
    m_greyCalendar = addSwitch(*form, "greyCalendar", Txt::PdfNightCalendarInGrey, m_options.NC_BW);
    m_flowMinutes = addScale(*form, "flowMinutes", Txt::PdfFlowMinutesPerPage, m_options.FL_SCALE, 0, 60);
    m_waveformHours =
        addScale(*form, "waveformHours", Txt::PdfWaveformHoursPerPage, m_options.WF_SCALE, 1, 24);

    m_password = new SecretField(m_options.password);
    m_password->setObjectName("password");
    form->addRow(text(Txt::Password), m_password);

    QVBoxLayout *column = columnWithMargins(this);
    column->addLayout(form);
    if (m_options.passwordIsUnreadable) {
        auto *warning = new QLabel(formatText(Txt::PdfPasswordUnreadable, CPDFOptions::path()));
        warning->setWordWrap(true);
        column->addWidget(warning);
    }
    column->addWidget(addButtons());
}

bool CDlgPDFOptions::takeBack()
{
    constexpr qsizetype longestPassword = 32;
    if (m_password->text().size() > longestPassword || !CPDFOptions::isPasswordPlain(m_password->text()))
        return refuseText(*m_password, text(Txt::PdfPasswordForm));
    m_options.PageBreak = m_fillsPages->isChecked();
    m_options.WF_ORIENT = m_landscape->isChecked();
    m_options.ONLY_WF = m_onlyWaveforms->isChecked();
    m_options.NC_BW = m_greyCalendar->isChecked();
    m_options.FL_SCALE = m_flowMinutes->wholeValue();
    m_options.WF_SCALE = m_waveformHours->wholeValue();
    m_options.password = m_password->text();
    m_options.passwordIsUnreadable = false;
    if (m_options.save())
        return true;
    Notifier::current().tell(formatText(Txt::AccessToFileIsDenied, CPDFOptions::path()));
    return false;
}
