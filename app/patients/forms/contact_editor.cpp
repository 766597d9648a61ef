#include "app/patients/forms/contact_editor.h"

#include "app/patients/forms/birth_date.h"
#include "app/patients/forms/photo_button.h"
#include "app/patients/forms/practitioner_choice.h"
#include "app/patients/registry/patient_folder.h"
#include "common/controls/style/look.h"
#include "common/controls/style/picture_file.h"
#include "common/controls/widgets/picture_buttons.h"
#include "common/controls/widgets/text_fields.h"
#include "common/foundation/texts/notifier.h"

#include <QComboBox>
#include <QFileDialog>
#include <QFormLayout>
#include <QGroupBox>
#include <QGuiApplication>
#include <QLabel>

#include <algorithm>

namespace
{

constexpr int widest = 1060; // pixels
constexpr int rowGap = 6;
constexpr int postcodeLength = 10;
constexpr int phoneLength = 30, idLength = 30; // people write them with blanks

QLabel *label(const QString &caption)
{
    auto *result = new QLabel(caption);
    result->setTextFormat(Qt::PlainText);
    QPalette colors = result->palette();
    colors.setColor(QPalette::WindowText, look::mutedText);
    result->setPalette(colors);
    return result;
}

template <typename Layout>
Layout *spaced(Layout *layout)
{
    layout->setContentsMargins(12, 6, 12, 12);
    layout->setHorizontalSpacing(look::gap);
    layout->setVerticalSpacing(rowGap);
    return layout;
}

/// Fields with their labels before them, two to a row.
class PairGrid
{
public:
    explicit PairGrid(QWidget *panel) : m_grid(spaced(new QGridLayout(panel)))
    {
        m_grid->setColumnStretch(1, 1);
        m_grid->setColumnStretch(3, 1);
    }

    void add(Txt caption, QWidget *field, bool isWide)
    {
        if (isWide && m_column > 0)
            nextRow();
        m_grid->addWidget(label(text(caption)), m_row, m_column);
        m_grid->addWidget(field, m_row, m_column + 1, 1, isWide ? 3 : 1);
        m_column += isWide ? 4 : 2;
        if (m_column == 4)
            nextRow();
    }
    /// A row of its own, whose long labels do not widen those of the others.
    void add(QLayout *line)
    {
        m_grid->addLayout(line, m_row, 0, 1, 4);
        nextRow();
    }
    /// What is left of the height stays empty.
    void end() { m_grid->setRowStretch(m_row + 1, 1); }

private:
    void nextRow()
    {
        ++m_row;
        m_column = 0;
    }

    QGridLayout *m_grid;
    int m_row = 0, m_column = 0;
};

auto of(QString CSLDataPatientInfo::*text)
{
    return [text](PatientContact &contact) -> QString & { return contact.info.*text; };
}

auto of(PostalAddress CSLDataPatientInfo::*address, QString PostalAddress::*text)
{
    return [=](PatientContact &contact) -> QString & { return contact.info.*address.*text; };
}

auto of(QString CSLDataInsuranceInfo::*text)
{
    return [text](PatientContact &contact) -> QString & { return contact.insurance.*text; };
}

} // namespace

CPatientContactInfoEdit::CPatientContactInfoEdit(PatientContact contact, const QString &photo,
                                                 bool metricUnits, QWidget *parent)
    : QScrollArea(parent), m_contact(std::move(contact)), m_givenPhysicians(m_contact.physicians),
      m_metricUnits(metricUnits), m_photo(new PhotoButton)
{
    auto *form = new QWidget;
    auto *layout = new QGridLayout(form);
    layout->setContentsMargins(look::margin, look::gap, look::margin, look::margin);
    layout->setSpacing(look::margin);
    layout->addWidget(buildIdentity(), 0, 0, 1, 2);
    layout->addWidget(buildAddress(Txt::HomeAddress, "home", &CSLDataPatientInfo::home), 1, 0);
    layout->addWidget(buildAddress(Txt::AddressWorkOther, "other", &CSLDataPatientInfo::other), 1, 1);
    layout->addWidget(buildPractitioners(), 2, 0, 1, 2);
    layout->addWidget(buildInsurance(), 3, 0, 1, 2);
    layout->setRowStretch(4, 1);
    form->setMaximumWidth(widest);

    for (Entry &entry : m_entries) {
        entry.show(m_contact);
        entry.shown = entry.read();
    }
    if (!photo.isEmpty())
        m_photo->load(photo);

    setAlignment(Qt::AlignHCenter | Qt::AlignTop);
    setFrameShape(QFrame::NoFrame);
    setWidgetResizable(true);
    setWidget(form);
    form->setAutoFillBackground(false);
    viewport()->setAutoFillBackground(false);
    setFocusPolicy(Qt::NoFocus);
}

// Sections

QWidget *CPatientContactInfoEdit::buildIdentity()
{
    using Info = CSLDataPatientInfo;
    auto *panel = new QGroupBox;
    auto *layout = new QHBoxLayout(panel);
    layout->setSpacing(look::margin);
    m_photo->setObjectName("photo");
    connect(m_photo, &QAbstractButton::clicked, this, &CPatientContactInfoEdit::choosePicture);
    layout->addWidget(m_photo, 0, Qt::AlignTop);
    const auto column = [layout](int stretch) {
        auto *form = spaced(new QFormLayout);
        form->setContentsMargins(0, 0, 0, 0);
        layout->addLayout(form, stretch);
        return form;
    };

    QFormLayout *names = column(4);
    for (const Field &field : {Field{"lastName", Txt::LastName, 30, of(&Info::lastName)},
                               Field{"maidenName", Txt::MaidenName, 30, of(&Info::maidenName)},
                               Field{"firstName", Txt::FirstName, 20, of(&Info::firstName)},
                               Field{"middleName", Txt::MiddleName, 20, of(&Info::middleName)}})
        names->addRow(label(text(field.label)), addText(field));

    QFormLayout *person = column(3);
    person->addRow(label(text(Txt::DateOfBirth)), addBirthDate());
    person->addRow(label(text(Txt::Sex)),
                   addChoice(
                       "sex", {Txt::Unknown_2083, Txt::Male, Txt::Female},
                       [](PatientContact & contact) -> auto & { return contact.info.sex; }));
    person->addRow(
        label(text(Txt::MaritalStatus)),
        addChoice(
            "maritalStatus",
            {Txt::Unknown_2083, Txt::Single, Txt::Married, Txt::Separated, Txt::Divorced, Txt::Widowed},
            [](PatientContact & contact) -> auto & { return contact.info.maritalStatus; }));

    QFormLayout *measures = column(3);
    for (const BodyMeasure &measure : bodyMeasures(m_metricUnits))
        measures->addRow(label(text(measure.label)), addMeasure(measure));
    measures->addRow(label(text(Txt::SSN)),
                     addText({"socialSecurityNumber", Txt::SSN, idLength, of(&Info::socialSecurityNumber)}));
    CBlueEdit *identifier = addText(
        {"puid", Txt::PatientID, 0, [](PatientContact &contact) -> QString & { return contact.puid; }});
    // Seen whole, whatever its neighbours need: by itself a field has room for one character.
    const QFontMetrics metrics = identifier->fontMetrics();
    identifier->setMinimumWidth(identifier->minimumSizeHint().width() - metrics.maxWidth() +
                                metrics.horizontalAdvance("PAT00000000 "));
    measures->addRow(label(text(Txt::PatientID)), identifier);
    return panel;
}

QWidget *CPatientContactInfoEdit::buildAddress(Txt title, const QString &name,
                                               PostalAddress CSLDataPatientInfo::*address)
{
    using Info = CSLDataPatientInfo;
    auto *panel = new QGroupBox(text(title));
    PairGrid grid(panel);
    const auto add = [&](const char *field, Txt caption, int limit, QString PostalAddress::*value,
                         bool isWide = false) {
        grid.add(caption, addText({name + '.' + field, caption, limit, of(address, value)}), isWide);
    };
    add("line1", Txt::Address_2025, 40, &PostalAddress::line1, true);
    add("line2", Txt{}, 40, &PostalAddress::line2, true);
    add("state", Txt::State, 2, &PostalAddress::state);
    add("postcode", Txt::Postcode_2008, postcodeLength, &PostalAddress::postcode);
    add("town", Txt::Town, 30, &PostalAddress::town);
    add("country", Txt::Country, 20, &PostalAddress::country);
    add("phone", Txt::Phone, phoneLength, &PostalAddress::phone);
    add("cellPhone", Txt::CellPhone, phoneLength, &PostalAddress::cellPhone);
    if (address == &Info::home) {
        grid.add(Txt::Email, addText({"email", Txt::Email, 50, of(&Info::email)}), true);
        auto *hours = new QHBoxLayout;
        hours->setSpacing(look::gap);
        for (const Field &field :
             {Field{"bestHourToCall", Txt::BestHourToCall, 11, of(&Info::bestHourToCall)},
              Field{"bestHourToVisit", Txt::BestHourToVisit, 11, of(&Info::bestHourToVisit)}}) {
            hours->addWidget(label(text(field.label)));
            hours->addWidget(addText(field), 1);
        }
        grid.add(hours);
    }
    grid.end();
    return panel;
}

QWidget *CPatientContactInfoEdit::buildPractitioners()
{
    auto *panel = new QGroupBox(text(Txt::Practitioners));
    auto *grid = spaced(new QGridLayout(panel));
    grid->setHorizontalSpacing(look::margin);
    for (int slot = 0; slot < 3; ++slot)
        buildPractitioner(slot, *grid);
    return panel;
}

void CPatientContactInfoEdit::buildPractitioner(int slot, QGridLayout &grid)
{
    using Physician = CSLDataPhysician;
    const QString name = QString("practitioner%1.").arg(slot + 1);
    int row = 0;
    const auto addRow = [&](Txt caption, std::initializer_list<std::pair<QWidget *, int>> widgets) {
        if (slot == 0) // for all three
            grid.addWidget(label(text(caption)), row, 0);
        auto *line = new QHBoxLayout;
        line->setSpacing(4);
        for (const auto &[widget, stretch] : widgets)
            line->addWidget(widget, stretch);
        grid.addLayout(line, row++, slot + 1);
    };
    const QString heading =
        text(std::array{Txt::FirstPractitioner, Txt::SecondPractitioner, Txt::ThirdPractitioner}[slot]);
    const auto named = [&](auto *control, Txt caption) {
        control->setAccessibleName(heading + ", " + text(caption)); // the captions stand in the first column
        return control;
    };
    const auto edit = [&](const char *field, Txt caption, int limit, QString Physician::*value) {
        return named(
            addText({name + field, caption, limit,
                     [=](PatientContact &contact) -> QString & { return contact.physicians[slot].*value; }},
                    slot),
            caption);
    };
    const auto button = [&](const char *picture, Txt toolTip) {
        auto *result = new MyButton;
        result->LoadButImage(picture, {20, 20});
        result->setObjectName(name + picture);
        result->setToolTip(text(toolTip));
        return named(result, toolTip);
    };

    auto *title = new QLabel(heading);
    title->setFont(look::font(10, true));
    MyButton *choose = button("choose-practitioner", Txt::ChooseInList);
    MyButton *clear = button("clear-practitioner", Txt::ClearPractitioner);
    connect(choose, &QAbstractButton::clicked, this, [this, slot] { choosePractitioner(slot); });
    connect(clear, &QAbstractButton::clicked, this, [this, slot] { showPractitioner(slot, {}); });
    addRow(Txt{}, {{title, 1}, {choose, 0}, {clear, 0}});

    addRow(Txt::Speciality,
           {{addChoice(
                 name + "speciality", {Txt::GeneralPractitioner, Txt::Pneumologist, Txt::SleepSpecialist},
                 [slot](PatientContact & contact) -> auto & { return contact.physicians[slot].Speciality; },
                 slot, 1),
             1}});
    addRow(Txt::Name,
           {{addChoice(
                 name + "title", {Txt::NoTitle, Txt::Dr, Txt::Pr},
                 [slot](PatientContact & contact) -> auto & { return contact.physicians[slot].Title; }, slot),
             0},
            {edit("name", Txt::Name, 30, &Physician::Name), 3},
            {edit("initials", Txt::Name, 20, &Physician::Initials), 1}});
    addRow(Txt::Hospital, {{edit("hospital", Txt::Hospital, 30, &Physician::Hospital), 1}});
    addRow(Txt::Address_2025, {{edit("address", Txt::Address_2025, 40, &Physician::Address), 1}});
    addRow(Txt{}, {{edit("more", Txt::Address_2025, 40, &Physician::More), 1}});
    QWidget *state = edit("state", Txt::State, 2, &Physician::State);
    addRow(Txt::State, {{state, 1},
                        {label(text(Txt::Postcode_2008)), 0},
                        {edit("postcode", Txt::Postcode_2008, postcodeLength, &Physician::ZipCode), 2}});
    addRow(Txt::Town, {{edit("town", Txt::Town, 30, &Physician::City), 1}});
    addRow(Txt::Country, {{edit("country", Txt::Country, 20, &Physician::Country), 1}});
    addRow(Txt::Phone, {{edit("phone1", Txt::Phone, phoneLength, &Physician::Phone1), 1}});
    addRow(Txt::Phone, {{edit("phone2", Txt::Phone, phoneLength, &Physician::Phone2), 1}});
    addRow(Txt::Fax, {{edit("fax", Txt::Fax, phoneLength, &Physician::Fax), 1}});
    addRow(Txt::Email, {{edit("email", Txt::Email, 50, &Physician::Email), 1}});
    grid.setColumnStretch(slot + 1, 1);
}

QWidget *CPatientContactInfoEdit::buildInsurance()
{
    using Info = CSLDataPatientInfo;
    using Insurance = CSLDataInsuranceInfo;
    auto *panel = new QGroupBox(text(Txt::Insurance));
    auto *halves = new QHBoxLayout(panel);
    halves->setContentsMargins(0, 0, 0, 0);
    const std::vector<Field> left{
        {"insurance.name", Txt::Name, 30, of(&Insurance::name), true},
        {"insurance.line1", Txt::Address_2025, 40, of(&Insurance::address1), true},
        {"insurance.line2", Txt{}, 40, of(&Insurance::address2), true},
        {"insurance.state", Txt::State, 2, of(&Insurance::state)},
        {"insurance.postcode", Txt::Postcode_2008, postcodeLength, of(&Insurance::postcode)},
        {"insurance.town", Txt::Town, 30, of(&Insurance::town)},
        {"insurance.country", Txt::Country, 20, of(&Insurance::country)}};
    const std::vector<Field> right{
        {"insurance.phone", Txt::Phone, phoneLength, of(&Insurance::phone)},
        {"insurance.fax", Txt::Fax, phoneLength, of(&Insurance::fax)},
        {"insurance.email", Txt::Email, 50, of(&Insurance::email), true},
        {"insurance.web", Txt::Web, 40, of(&Insurance::web), true},
        {"insuranceNumber", Txt::InsuranceNumber, idLength, of(&Info::insuranceNumber)},
        {"groupNumber", Txt::GroupNumber, 10, of(&Info::groupNumber)},
        {"policyHolderName", Txt::PolicyHolderName, 30, of(&Info::policyHolderName)},
        {"relationship", Txt::Relationship, 10, of(&Info::relationship)}};
    for (const std::vector<Field> *fields : {&left, &right}) {
        auto *half = new QWidget;
        halves->addWidget(half, fields == &left ? 2 : 3); // the right one has the longer captions
        PairGrid grid(half);
        for (const Field &field : *fields)
            grid.add(field.label, addText(field), field.isWide);
        grid.end();
    }
    return panel;
}

// Controls

void CPatientContactInfoEdit::addEntry(Entry entry)
{
    m_entries.push_back(std::move(entry));
}

CBlueEdit *CPatientContactInfoEdit::addEdit(const QString &name)
{
    auto *edit = new CBlueEdit;
    edit->setObjectName(name);
    edit->setMinimumWidth(40);
    if (name != "puid") { // mostly left as it is proposed
        connect(edit, &CBlueEdit::keyMoved, this, [this, edit](int key) { moveFocus(edit, key); });
        m_ring.push_back(edit);
    }
    return edit;
}

CBlueEdit *CPatientContactInfoEdit::addText(const Field &field, int practitioner)
{
    CBlueEdit *edit = addEdit(field.name);
    const auto show = [edit, field](PatientContact &contact) {
        edit->setText(field.value(contact));
        edit->setCursorPosition(0);
    };
    const auto store = [field](PatientContact &contact, const QString &typed) {
        field.value(contact) = typed.trimmed();
    };
    addEntry({show, [edit] { return edit->text(); }, store, practitioner, {}, {field.name, field.limit}});
    return edit;
}

/// A height or weight with its unit.
QWidget *CPatientContactInfoEdit::addMeasure(const BodyMeasure &measure)
{
    CBlueEdit *edit = addEdit(measure.name);
    addEntry({[=](PatientContact &contact) { edit->setText(measure.text(contact.info.*measure.value)); },
              [edit] { return edit->text(); },
              [measure](PatientContact &contact, const QString &typed) {
                  contact.info.*measure.value = measure.read(typed).value_or(0);
              }});
    // A rounded one is shown as soon as the field is left. 70 inches stay 70, though, and do not become 70.1.
    if (m_metricUnits)
        connect(edit, &QLineEdit::editingFinished, this, [edit, measure] {
            if (const std::optional<int> kept = measure.read(edit->text()))
                edit->setText(measure.text(*kept));
        });

    auto *row = new QWidget;
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(edit);
    QLabel *shownUnit = label(text(measure.unit.name));
    shownUnit->setMinimumWidth(20); // the fields end in one line
    layout->addWidget(shownUnit);
    return row;
}

CBlueEdit *CPatientContactInfoEdit::addBirthDate()
{
    m_birthDate = addEdit("birthDate");
    QString order = text(Txt::DatePattern);
    m_birthDate->setPlaceholderText(order.replace("%d", "dd").replace("%m", "mm").replace("%Y", "yyyy"));
    // What was understood is shown as soon as the field is left.
    connect(m_birthDate, &QLineEdit::editingFinished, this, [edit = m_birthDate] {
        if (const auto date = readBirthDate(edit->text()))
            edit->setText(birthDateText(*date));
    });
    addEntry(
        {[this](PatientContact &contact) { m_birthDate->setText(birthDateText(contact.info.birthDate)); },
         [this] { return m_birthDate->text(); },
         [](PatientContact &contact, const QString &typed) {
             contact.info.birthDate = readBirthDate(typed).value_or(CMyOleDateTime::invalid());
         }});
    return m_birthDate;
}

/// A list whose first text stands for the value `first`. A practitioner's 0 selects nothing.
template <typename Value>
QComboBox *CPatientContactInfoEdit::addChoice(const QString &name, const std::vector<Txt> &texts, Value value,
                                              int practitioner, int first)
{
    auto *list = new QComboBox;
    list->setObjectName(name);
    for (const Txt id : texts)
        list->addItem(text(id));
    const auto show = [=](PatientContact &contact) {
        const int stored = static_cast<int>(value(contact));
        const bool isNothing = stored == 0 && practitioner >= 0;
        list->setCurrentIndex(isNothing || stored - first >= list->count() ? -1 : stored - first);
    };
    const auto store = [=](PatientContact &contact, const QString &index) {
        auto &stored = value(contact);
        stored = static_cast<std::remove_reference_t<decltype(stored)>>(index.toInt() + first);
    };
    addEntry({show, [list] { return QString::number(list->currentIndex()); }, store, practitioner});
    return list;
}

void CPatientContactInfoEdit::moveFocus(const CBlueEdit *from, int key)
{
    const bool isShifted = QGuiApplication::keyboardModifiers() & Qt::ShiftModifier;
    const bool isForward = key == Qt::Key_Down || (key == Qt::Key_Return && !isShifted);
    const int count = static_cast<int>(m_ring.size());
    const int position = static_cast<int>(std::ranges::find(m_ring, from) - m_ring.begin());
    CBlueEdit *next = m_ring[(position + (isForward ? 1 : count - 1)) % count];
    next->setFocus();
    ensureWidgetVisible(next);
}

void CPatientContactInfoEdit::setIdentifier(const QString &puid)
{
    findChild<QLineEdit *>("puid")->setText(puid);
}

void CPatientContactInfoEdit::goToField(const QString &name)
{
    if (auto *field = findChild<QLineEdit *>(name)) {
        field->setFocus();
        field->selectAll();
        ensureWidgetVisible(field);
    }
}

// Values

PatientContact CPatientContactInfoEdit::GetData() const
{
    PatientContact contact = m_contact;
    for (const Entry &entry : m_entries)
        if (entry.isChanged())
            entry.store(contact, entry.read());
    return contact;
}

PatientContact CPatientContactInfoEdit::appliedTo(PatientContact contact) const
{
    const PatientContact shown = GetData();
    for (const Entry &entry : m_entries) {
        if (entry.practitioner < 0 && entry.isChanged())
            entry.store(contact, entry.read());
        else if (entry.practitioner >= 0 && (entry.isChanged() || isReplaced(entry.practitioner)))
            contact.physicians[entry.practitioner] = shown.physicians[entry.practitioner];
    }
    return contact;
}

bool CPatientContactInfoEdit::hasChanges() const
{
    return m_contact.physicians != m_givenPhysicians || !m_picture.isEmpty() ||
           std::ranges::any_of(m_entries, &Entry::isChanged);
}

bool CPatientContactInfoEdit::isBirthDateValid() const
{
    const QString shown = m_birthDate->text();
    return shown == birthDateText(m_contact.info.birthDate) || readBirthDate(shown).has_value();
}

std::optional<BodyMeasure> CPatientContactInfoEdit::wrongMeasure() const
{
    for (const BodyMeasure &measure : bodyMeasures(m_metricUnits)) {
        const QString typed = findChild<QLineEdit *>(measure.name)->text();
        if (!measure.read(typed) && typed != measure.text(m_contact.info.*measure.value))
            return measure;
    }
    return std::nullopt;
}

std::optional<CPatientContactInfoEdit::LimitedField> CPatientContactInfoEdit::overfilledField() const
{
    for (const Entry &entry : m_entries) {
        // A longer text that came from elsewhere can be corrected without being cut.
        const int limit = std::max(entry.field.limit, static_cast<int>(entry.shown.trimmed().size()));
        if (entry.field.limit > 0 && entry.isChanged() && entry.read().trimmed().size() > limit)
            return LimitedField{entry.field.name, limit};
    }
    return std::nullopt;
}

void CPatientContactInfoEdit::choosePractitioner(int slot)
{
    if (const auto practitioner = ChoosePractitioner(this))
        showPractitioner(slot, *practitioner);
}

void CPatientContactInfoEdit::showPractitioner(int slot, const CSLDataPhysician &practitioner)
{
    m_contact.physicians[slot] = practitioner;
    for (Entry &entry : m_entries) {
        if (entry.practitioner != slot)
            continue;
        entry.show(m_contact);
        entry.shown = entry.read();
    }
}

void CPatientContactInfoEdit::choosePicture()
{
    const QString file = QFileDialog::getOpenFileName(this, text(Txt::AllPicturesFiles), {},
                                                      pictureFilter({"bmp", "gif", "jpg", "jpeg"}));
    if (file.isEmpty())
        return;
    if (!canBePatientPhoto(file))
        Notifier::current().tell(formatText(Txt::PhotoOfOtherKind, file));
    else if (m_photo->load(file))
        m_picture = file;
    else
        Notifier::current().tell(formatText(Txt::UnableToOpenFile, file));
}
