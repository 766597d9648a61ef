#include "app/shell/identity_band.h"

#include "app/patients/registry/patient_registry.h"
#include "common/controls/style/icons.h"
#include "common/controls/style/look.h"
#include "common/controls/widgets/picture_buttons.h"
#include "common/foundation/patient/patient_record.h"

#include <QHBoxLayout>
#include <QImageReader>
#include <QPainter>

#include <algorithm>
#include <vector>

namespace
{

constexpr int foldedHeight = 32, fullHeight = 130;
// Columns: photo, texts with their values, buttons with the physicians below them.
constexpr int texts = 120, values = 230, right = 400;
constexpr QRect photoSquare{7, 7, 96, 96};
constexpr int gap = 10, foldButton = 40;

QFont nameFont()
{
    return look::font(look::smallText, true);
}

QString joined(std::initializer_list<QString> parts)
{
    QString all;
    for (const QString &part : parts)
        all += part.isEmpty() || all.isEmpty() ? part : ' ' + part;
    return all;
}

QString ageText(int years)
{
    return QString("%1 %2").arg(years).arg(text(Txt::Years));
}

QString physicianText(const CSLDataPhysician &physician)
{
    const QString name = physician.GetPhysicianTitleAndNameStr();
    if (name.isEmpty())
        return {};
    const QString phone =
        physician.Phone1.isEmpty() ? QString() : " (" + text(Txt::Phone) + " : " + physician.Phone1 + ')';
    const QString speciality = physician.GetSpecialityStr();
    return (speciality.isEmpty() ? name : speciality + " : " + name) + phone;
}

/// On a line by its middle, shortened where it would leave the column.
int drawLine(QPainter &painter, int left, int end, int middle, const QString &line)
{
    const QFontMetrics metrics = painter.fontMetrics();
    const QString fitting = metrics.elidedText(line, Qt::ElideRight, end - left - gap);
    painter.drawText(QRect(left, middle - 10, end - left, 20), Qt::AlignLeft | Qt::AlignVCenter, fitting);
    return left + metrics.horizontalAdvance(fitting);
}

} // namespace

CIdentityPanel::CIdentityPanel(QWidget *parent)
    : QWidget(parent), m_edit(new MyButton(this)), m_delete(new MyButton(this)), m_notes(new MyButton(this)),
      m_history(new MyButton(this))
{
    setFont(look::font(look::smallText));
    const auto set = [this](MyButton *button, const char *name, const QString &picture,
                            void (CIdentityPanel::*request)()) {
        button->setObjectName(name);
        button->LoadButImage(picture, {20, 20});
        connect(button, &MyButton::clicked, this, request);
    };
    set(m_edit, "editPatient", "edit-patient", &CIdentityPanel::editRequested);
    set(m_delete, "deletePatient", "delete", &CIdentityPanel::deleteRequested);
    set(m_notes, "notes", "notes", &CIdentityPanel::notesRequested);
    set(m_history, "history", "treatment-history", &CIdentityPanel::historyRequested);
    languageChanged();
    showButtons();
}

void CIdentityPanel::languageChanged()
{
    m_edit->SetLabel(text(Txt::Modify));
    m_delete->SetLabel(text(Txt::Delete));
    m_notes->SetLabel(text(Txt::Notes));
    m_history->SetLabel(text(Txt::TreatmentHistory));
    placeButtons();
}

bool CIdentityPanel::SetIdentity(const CPUIDIdentity &identity, const CSLDataPatient &patient)
{
    const bool isUsable = !patient.isUnreadable() && patient.GetPUID() == identity.puid;
    m_person = {};
    m_photo = {};
    m_person.identifier = identity.puid;
    int age = 0;
    if (!isUsable) {
        m_person.name = joined({identity.lastName, identity.firstName});
        if (identity.hasBirthDate() && identity.birthDate.GetAge(age))
            m_person.age = ageText(age);
    } else {
        const CSLDataPatientInfo &info = patient.info;
        m_person.name = joined({info.lastName, info.firstName, info.middleName});
        m_person.address = {info.home.line1, info.home.line2,
                            joined({info.home.state, info.home.postcode, info.home.town})};
        m_person.phone = info.home.phone;
        if (CPUIDIdentity::of(patient).hasBirthDate() && info.GetAge(age))
            m_person.age = ageText(age);
        if (double index = 0; info.GetBMI(index) && index > 0)
            m_person.bodyMass = formatText("%s %.2f %s", text(Txt::BMI), index, text(Txt::KgM));
        for (std::size_t i = 0; i < m_person.physicians.size(); ++i)
            m_person.physicians[i] = physicianText(patient.physicians[i]);
        loadPhoto(patient.GetPatientPhotoFileName());
    }
    if (m_person.name.isEmpty())
        m_person.name = identity.puid;
    showButtons();
    update();
    return isUsable;
}

void CIdentityPanel::clear()
{
    m_person = {};
    m_photo = {};
    showButtons();
    update();
}

void CIdentityPanel::ShowButtons(bool shown)
{
    m_buttonsShown = shown;
    showButtons();
}

void CIdentityPanel::setFolded(bool folded)
{
    m_folded = folded;
    placeButtons();
    update();
}

void CIdentityPanel::showButtons()
{
    const bool hasPatient = !m_person.name.isEmpty();
    setAccessibleName(m_person.name);
    for (MyButton *button : {m_edit, m_delete, m_history})
        button->setVisible(hasPatient && m_buttonsShown);
    m_notes->setVisible(hasPatient);
    placeButtons();
}

/// A long name moves them aside as far as the band has room.
void CIdentityPanel::placeButtons()
{
    std::vector<MyButton *> buttons{m_edit, m_delete, m_notes, m_history};
    std::erase_if(buttons, [](const MyButton *button) { return button->isHidden(); });
    int farthest = width() - foldButton;
    for (const MyButton *button : buttons)
        farthest -= button->width() + gap;
    const int nameWidth = QFontMetrics(nameFont()).horizontalAdvance(m_person.name) + 1; // it is rounded
    m_buttonsLeft = std::min(farthest, std::max(right - gap, nameLeft() + nameWidth + gap));

    int left = m_buttonsLeft;
    for (MyButton *button : buttons) {
        button->move(left, (foldedHeight - button->height()) / 2);
        left += button->width() + gap;
    }
}

int CIdentityPanel::nameLeft() const
{
    return m_folded ? gap : texts;
}

void CIdentityPanel::resizeEvent(QResizeEvent *)
{
    placeButtons();
}

/// Read no larger than it is shown, whatever the camera made.
void CIdentityPanel::loadPhoto(const QString &path)
{
    if (path.isEmpty())
        return;
    QImageReader reader(path);
    reader.setAutoTransform(true);
    const QSize wanted = photoSquare.size() * 2;
    if (const QSize size = reader.size(); size.width() > wanted.width() || size.height() > wanted.height())
        reader.setScaledSize(size.scaled(wanted, Qt::KeepAspectRatio).expandedTo({1, 1}));
    m_photo = QPixmap::fromImage(reader.read());
}

QRect CIdentityPanel::photoFrame(const QSize &picture)
{
    const auto margin = [](int shorter, int longer) {
        const float missing = 1.0F - static_cast<float>(shorter) / static_cast<float>(longer);
        return static_cast<int>(missing * static_cast<float>(photoSquare.width()) * 0.5F);
    };
    if (picture.width() > picture.height()) {
        const int above = margin(picture.height(), picture.width());
        return photoSquare.adjusted(0, above, 0, -above);
    }
    if (picture.height() > picture.width()) {
        const int beside = margin(picture.width(), picture.height());
        return photoSquare.adjusted(beside, 0, -beside, 0);
    }
    return photoSquare;
}

void CIdentityPanel::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), look::panel);
    if (!m_person.name.isEmpty()) {
        paintPerson(painter);
        if (!m_folded)
            paintPhoto(painter);
    }
    painter.fillRect(0, height() - 1, width(), 1, look::border);
}

void CIdentityPanel::paintPerson(QPainter &painter) const
{
    painter.setPen(look::text);
    painter.setFont(nameFont());
    drawLine(painter, nameLeft(), m_buttonsLeft, foldedHeight / 2, m_person.name);
    if (m_folded)
        return;
    painter.setFont(font());
    for (int i = 0; i < 3; ++i)
        drawLine(painter, texts, right, 36 + 15 * i, m_person.address[static_cast<std::size_t>(i)]);
    for (int i = 0; i < 3; ++i)
        drawLine(painter, right, width(), 47 + 25 * i, m_person.physicians[static_cast<std::size_t>(i)]);

    const auto drawValue = [&](int middle, Txt label, const QString &value) {
        painter.setPen(look::mutedText);
        drawLine(painter, texts, values, middle, text(label));
        painter.setPen(look::text);
        return drawLine(painter, values, right, middle, value);
    };
    drawValue(84, Txt::PatientID, m_person.identifier);
    int end = values - gap;
    if (!m_person.age.isEmpty())
        end = drawValue(99, Txt::Age, m_person.age);
    drawLine(painter, end + gap, right, 99, m_person.bodyMass);
    if (!m_person.phone.isEmpty())
        drawValue(114, Txt::Phone, m_person.phone);
}

void CIdentityPanel::paintPhoto(QPainter &painter) const
{
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    if (!m_photo.isNull()) {
        painter.drawPixmap(photoFrame(m_photo.size()), m_photo);
        return;
    }
    painter.setPen(look::softBorder);
    painter.drawRect(photoSquare.adjusted(-1, -1, 0, 0));
    painter.setOpacity(0.4);
    icon("patient").paint(&painter, photoSquare.adjusted(20, 20, -20, -20));
}

CIdentityWnd::CIdentityWnd(QWidget *parent) : QWidget(parent), m_panel(new CIdentityPanel)
{
    setObjectName("identityBand");
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    auto *toggle = new MyButton;
    toggle->setObjectName("fold");
    toggle->LoadButImage("toggle-identity", {20, 20});
    toggle->setAccessibleName(text(Txt::ShowOrHidePatientDetails));
    connect(toggle, &MyButton::clicked, this, [this] { setFolded(height() >= fullHeight); });

    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(m_panel);
    auto *corner = new QHBoxLayout(m_panel);
    corner->setContentsMargins(0, 2, 4, 0);
    corner->addWidget(toggle, 0, Qt::AlignTop | Qt::AlignRight);
    setFolded(true);
}

void CIdentityWnd::setFolded(bool folded)
{
    setFixedHeight(folded ? foldedHeight : fullHeight);
    m_panel->setFolded(folded);
}
