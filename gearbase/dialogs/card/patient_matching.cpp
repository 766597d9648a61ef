#include "gearbase/dialogs/card/patient_matching.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/style/icons.h"
#include "common/controls/style/look.h"
#include "common/controls/widgets/text_fields.h"
#include "common/foundation/texts/text_comparison.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QFormLayout>
#include <QHash>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QSignalBlocker>
#include <QVBoxLayout>

namespace
{

/// The controls with a picture at their right, the buttons below.
void arrange(CQDVDialog &dialog, QLayout *controls, const QString &picture, QWidget *buttons)
{
    constexpr int pictureSize = 96;
    dialog.setWindowTitle(text(Txt::KVO));
    dialog.SetBackgroungColor(look::question);
    auto *image = new QLabel;
    image->setPixmap(icon(picture).pixmap(QSize(pictureSize, pictureSize), dialog.devicePixelRatio()));
    auto *content = new QHBoxLayout;
    content->setSpacing(2 * look::margin);
    content->addLayout(controls, 1);
    content->addWidget(image, 0, Qt::AlignVCenter);

    auto *layout = columnWithMargins(&dialog);
    buttons->setParent(nullptr); // Tab follows the order in which widgets come into the window
    layout->addLayout(content, 1);
    layout->addWidget(buttons);
}

/// Chooses nobody unseen: the keys that would go through the names open the list, with one of them marked.
class PatientChoice : public QComboBox
{
public:
    void showPopup() override
    {
        QComboBox::showPopup();
        if (currentIndex() < 0) // Return would take the first one all the same
            view()->setCurrentIndex(model()->index(0, modelColumn()));
    }

protected:
    void keyPressEvent(QKeyEvent *event) override
    {
        switch (event->key()) {
        case Qt::Key_Up:
        case Qt::Key_Down:
        case Qt::Key_PageUp:
        case Qt::Key_PageDown:
            return showPopup();
        default:
            QComboBox::keyPressEvent(event);
        }
    }
};

} // namespace

CMgrComplianceDlg::CMgrComplianceDlg(QWidget *parent)
    : CQDVDialog(parent), m_new(new QRadioButton(text(Txt::NewPatientProfile))),
      m_existing(new QRadioButton(text(Txt::SelectAnExistingPatientInList))), m_list(new PatientChoice)
{
    constexpr int narrowestList = 360;
    m_new->setObjectName("newPatient");
    m_existing->setObjectName("existingPatient");
    for (QRadioButton *button : {m_new, m_existing})
        button->setFont(look::font(look::headingText, true));
    m_list->setObjectName("patients");
    m_list->setEditable(true);
    m_list->setInsertPolicy(QComboBox::NoInsert);
    m_list->setCompleter(nullptr);
    m_list->setMinimumWidth(narrowestList);

    auto *controls = new QVBoxLayout;
    controls->setSpacing(look::margin);
    controls->addStretch(1);
    controls->addWidget(m_new);
    controls->addWidget(m_existing);
    controls->addWidget(m_list);
    controls->addStretch(1);
    QDialogButtonBox *buttons = addButtons();
    arrange(*this, controls, "change-patient", buttons);
    m_new->setFocus();

    connect(m_new, &QRadioButton::clicked, this, [this] { choose(Mode::NewPatient); });
    connect(m_existing, &QRadioButton::clicked, this, [this] { choose(Mode::ExistingPatient); });
    connect(m_list, &QComboBox::activated, this, [this](int index) {
        m_lastChosen = m_shown[static_cast<std::size_t>(index)];
        updateOk();
    });
    connect(m_list->lineEdit(), &QLineEdit::textEdited, this, &CMgrComplianceDlg::showMatches);
    connect(buttons, &QDialogButtonBox::rejected, this, [this] {
        m_mode = Mode::Cancelled;
        done(Rejected);
    });
}

void CMgrComplianceDlg::showEvent(QShowEvent *event)
{
    if (m_mode == Mode::None) {
        QHash<QString, int> bearers;
        for (const Patient &patient : m_patients)
            ++bearers[patient.displayName];
        for (Patient &patient : m_patients)
            if (bearers[patient.displayName] > 1)
                patient.displayName += " (" + patient.puid + ')';
        showMatches({});
        m_list->lineEdit()->setPlaceholderText(text(Txt::SelectPatient));
        m_new->setChecked(true);
        choose(Mode::NewPatient);
    }
    CQDVDialog::showEvent(event);
}

void CMgrComplianceDlg::choose(Mode mode)
{
    m_mode = mode;
    m_list->setEnabled(mode == Mode::ExistingPatient);
    if (m_list->isEnabled()) {
        m_list->setFocus();
        m_list->lineEdit()->selectAll();
    }
    updateOk();
}

void CMgrComplianceDlg::updateOk()
{
    okButton()->setEnabled(m_mode == Mode::NewPatient || m_list->currentIndex() >= 0);
}

/// Lists the patients whose names begin with what was typed, and behind them the one chosen last.
void CMgrComplianceDlg::showMatches(const QString &typed)
{
    const NameBeginning name(typed);
    m_shown.clear();
    for (std::size_t i = 0; i < m_patients.size(); ++i)
        if (i != m_lastChosen && name.isOf(m_patients[i].displayName))
            m_shown.push_back(i);
    if (m_lastChosen)
        m_shown.push_back(*m_lastChosen);
    QStringList names;
    for (const std::size_t i : m_shown)
        names += m_patients[i].displayName;

    // Changing the list also changes the text that is being typed.
    const QSignalBlocker blocker(m_list);
    const int cursor = m_list->lineEdit()->cursorPosition();
    m_list->clear();
    m_list->addItems(names);
    m_list->setCurrentIndex(-1);
    m_list->setEditText(typed);
    m_list->lineEdit()->setCursorPosition(cursor);
    updateOk();
}

bool CMgrComplianceDlg::takeBack()
{
    if (const int index = m_list->currentIndex(); index >= 0)
        m_puid = m_patients[m_shown[static_cast<std::size_t>(index)]].puid;
    return true;
}

CNewPatientFastDlg::CNewPatientFastDlg(QWidget *parent) : CQDVDialog(parent)
{
    constexpr int narrowestField = 260;
    auto *title = new QLabel(text(Txt::NewPatientProfile));
    title->setFont(look::font(look::headingText, true));
    title->setContentsMargins(0, 0, 0, look::gap);
    auto *form = new QFormLayout;
    form->setSpacing(look::gap);
    form->addRow(title);
    const auto addField = [&](const char *name, const QString &label) {
        auto *field = new CMyEdit;
        field->setObjectName(name);
        field->setMinimumWidth(narrowestField);
        form->addRow(label, field);
        return field;
    };
    m_lastName = addField("lastName", text(Txt::LastName));
    m_firstName = addField("firstName", text(Txt::FirstName));
    m_maidenName = addField("maidenName", '(' + text(Txt::MaidenName) + ')');
    m_middleName = addField("middleName", '(' + text(Txt::MiddleName) + ')');
    m_puid = addField("patientId", text(Txt::PatientID));
    arrange(*this, form, "new-patient", addButtons());
    m_lastName->setFocus();
}

void CNewPatientFastDlg::SetLastName(const QString &name)
{
    m_lastName->setText(name);
}

void CNewPatientFastDlg::SetFirstName(const QString &name)
{
    m_firstName->setText(name);
}

void CNewPatientFastDlg::SetMaidenName(const QString &name)
{
    m_maidenName->setText(name);
}

void CNewPatientFastDlg::SetMiddleName(const QString &name)
{
    m_middleName->setText(name);
}

void CNewPatientFastDlg::SetPatientID(const QString &puid)
{
    m_puid->setText(puid);
}

QString CNewPatientFastDlg::GetLastName() const
{
    return m_lastName->text().trimmed();
}

QString CNewPatientFastDlg::GetFirstName() const
{
    return m_firstName->text().trimmed();
}

QString CNewPatientFastDlg::GetMaidenName() const
{
    return m_maidenName->text().trimmed();
}

QString CNewPatientFastDlg::GetMiddleName() const
{
    return m_middleName->text().trimmed();
}

QString CNewPatientFastDlg::GetPatientID() const
{
    return m_puid->text().trimmed();
}

void CNewPatientFastDlg::goToPatientID()
{
    m_puid->setFocus();
    m_puid->selectAll();
}

bool CNewPatientFastDlg::takeBack()
{
    if (!GetLastName().isEmpty())
        return true;
    const QString replacement = GetPatientID() + " (" + text(Txt::PatientID) + ')';
    if (MsgDlg(this).DoModal(Txt::Warning, text(Txt::CautionPatientNameNotEntered),
                             text(Txt::FollowingStringWillBeUsedAsName) + ' ' + replacement, {},
                             Buttons::OkCancel) != BoxResult::Ok) {
        m_lastName->setFocus();
        return false;
    }
    m_lastName->setText(GetPatientID());
    return true;
}
