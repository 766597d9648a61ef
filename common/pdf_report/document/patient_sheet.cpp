#include "common/controls/style/picture_file.h"
#include "common/foundation/files/profile_settings.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/patient/body_limits.h"
#include "common/foundation/patient/patient_record.h"
#include "common/foundation/texts/texts.h"
#include "common/foundation/values/device_values.h"
#include "common/graphs/canvas/text_layout.h"
#include "common/pdf_report/document/pdf_document.h"
#include "common/pdf_report/document/title_box.h"

#include <algorithm>

namespace
{

constexpr double spaceBelow = 10, photoSide = 100;

struct Row {
    QString label, value;
    double spacing = 0; ///< the space below it, in rows
};

void addIfSet(std::vector<Row> &rows, const QString &label, const QString &value, double spacing = 0)
{
    if (!value.isEmpty())
        rows.push_back({label, value, spacing});
}

void addPerson(std::vector<Row> &rows, const CSLDataPatientInfo &info)
{
    rows.push_back({text(Txt::LastName), info.lastName});
    addIfSet(rows, text(Txt::MaidenName), info.maidenName);
    rows.push_back({text(Txt::FirstName), info.firstName});
    addIfSet(rows, text(Txt::MiddleName), info.middleName);
    if (int age = 0; info.GetAge(age))
        rows.push_back({text(Txt::Age), formatText("%d %s", age, text(Txt::Years))});
    if (info.sex == Sex::Male || info.sex == Sex::Female)
        rows.push_back({text(Txt::Sex), text(info.sex == Sex::Male ? Txt::Male : Txt::Female)});

    const bool isUs = !usesMetricUnits();
    const QString weight = isUs ? CDM::ConvertKilogramsTolb(info.weight) + ' ' + text(Txt::Lb)
                                : formatText("%d %s", info.weight, text(Txt::Kg)),
                  height = isUs ? CDM::ConvertCentimetersToInches(info.height) + ' ' + text(Txt::In)
                                : formatText("%d %s", info.height, text(Txt::Cm));
    if (info.weight > 0)
        rows.push_back({text(Txt::Weight), weightLimits.allow(info.weight) ? weight : g_NoValueText});
    if (info.height > 0)
        rows.push_back({text(Txt::Height), heightLimits.allow(info.height) ? height : g_NoValueText});
    if (double index = 0; info.GetBMI(index))
        rows.push_back({text(Txt::BMI), formatText("%.2f %s", index, text(Txt::KgM)), 1});
    else if (info.weight > 0 && info.height > 0)
        rows.push_back({text(Txt::BMI), g_NoValueText, 1});
}

void addAddress(std::vector<Row> &rows, const PostalAddress &address, const QString &suffix)
{
    if (!address.line1.isEmpty())
        rows.push_back({text(Txt::Address_2447) + suffix, address.line1 + ' ' + address.line2});
    const QString state = address.state.isEmpty() ? QString() : '(' + address.state + ')';
    addIfSet(rows, text(Txt::Town) + suffix, (address.town + ' ' + state).trimmed());
    addIfSet(rows, text(Txt::Postcode_2449) + suffix, address.postcode);
    addIfSet(rows, text(Txt::Phone) + suffix, address.phone);
    addIfSet(rows, text(Txt::CellPhone) + suffix, address.cellPhone);
}

QString described(const CSLDataPhysician &physician)
{
    QStringList name{physician.Name, physician.Initials};
    if (const QString speciality = physician.GetSpecialityStr(); !speciality.isEmpty())
        name += '(' + speciality + ')';
    name.removeAll(QString());
    QStringList lines{name.join(' '), physician.City,
                      (physician.Phone1 + "   " + physician.Phone2).trimmed()};
    lines.removeAll(QString());
    return lines.join('\n');
}

std::vector<Row> sheetRows(const CSLDataPatient &patient)
{
    constexpr double smallGap = 0.33;
    const CSLDataPatientInfo &info = patient.info;
    std::vector<Row> rows;
    addPerson(rows, info);
    addAddress(rows, info.home, {});
    addAddress(rows, info.other, " [2]");
    addIfSet(rows, text(Txt::Email), info.email, smallGap);
    addIfSet(rows, text(Txt::SSN), info.socialSecurityNumber, smallGap);
    addIfSet(rows, text(Txt::Insurance), patient.insurance.name);
    addIfSet(rows, text(Txt::InsuranceNumber), info.insuranceNumber);
    addIfSet(rows, text(Txt::GroupNumber), info.groupNumber);
    addIfSet(rows, text(Txt::PolicyHolderName), info.policyHolderName);
    addIfSet(rows, text(Txt::Relationship), info.relationship, smallGap);
    const Txt places[] = {Txt::FirstPractitioner, Txt::SecondPractitioner, Txt::ThirdPractitioner};
    for (std::size_t i = 0; i < patient.physicians.size(); ++i)
        if (!patient.physicians[i].Name.isEmpty())
            rows.push_back({text(places[i]), described(patient.physicians[i]), 1});
    return rows;
}

CTextBox smallText(const QString &font, const CColor &color = BASIC_COLOR::Black)
{
    CTextBox box;
    box.SetFont(font, 7);
    box.SetFontColor(color);
    return box;
}

/// A block under a title box, written line by line over as many pages as it needs.
class TitledBlock
{
public:
    /// It never stands on a landscape page that something else has left.
    TitledBlock(CPDFDocument &document, double y) : m_document(document), m_y(y > 0 ? y - 4 : 0)
    {
        if (const CPDFPageSize page = document.GetPageSize(); page.width > page.height) {
            document.startPage(document.GetPageSize(0));
            m_y = 0;
        }
        m_page = document.GetPageSize().printable();
    }

    double left() const { return m_page.left + titleBoxInset; }
    double right() const { return m_page.right - titleBoxInset; }
    double y() const { return m_y; }

    /// Unless the options say otherwise, a block that fits a page moves there as a whole; `leading` is what
    /// always stays with the title.
    void start(Txt title, double height, double leading)
    {
        constexpr double gap = 4;
        Canvas &canvas = m_document.canvas();
        CTextBox box = smallText({}, reportAccentText());
        box.SetFontSize(9);
        box.SetFontStyle(TXT_FONT_STYLE::Bold);
        const double titleHeight = GetHeightTitleBox(canvas, text(title), box);
        const double whole = titleHeight + gap + height + spaceBelow;
        const bool staysWhole = !m_document.options().PageBreak && whole <= m_page.Height();
        m_y = m_document.makeRoom(m_y, staysWhole ? whole : titleHeight + gap + leading);
        DrawTitleBox(canvas, text(title), {m_page.left, m_y, m_page.right, m_y + titleHeight}, box);
        m_y += titleHeight + gap;
    }

    /// A new page when there is no room for that much.
    void need(double height) { m_y = m_document.makeRoom(m_y, height); }
    void advance(double height) { m_y += height; }
    void write(const QString &line, double x, const CTextBox &box)
    {
        m_document.canvas().text(line, {x, m_y, right(), m_y}, box, Fit::Overflow);
    }
    void writeLines(const QStringList &lines, double x, const CTextBox &box, double lineHeight)
    {
        for (const QString &line : lines) {
            need(lineHeight);
            write(line, x, box);
            advance(lineHeight);
        }
    }

private:
    CPDFDocument &m_document;
    double m_y;
    CDoubleRect m_page;
};

QStringList linesOf(Canvas &canvas, QString text, const CTextBox &box, double width)
{
    return wrappedLines(canvas, text.replace('\t', ' '), box, width);
}

/// The rows of the sheet with their values wrapped; the identifier and the photo stand at their right.
class Sheet
{
public:
    Sheet(const CSLDataPatient &patient, CPDFDocument &document, const QString &font, double y)
        : m_document(document), m_block(document, y), m_rows(sheetRows(patient)),
          m_label(smallText(font, BASIC_COLOR::DarkGrey)), m_value(smallText(font))
    {
        Canvas &canvas = document.canvas();
        m_line = canvas.textSize(" ", m_label).height();
        for (const Row &row : m_rows)
            m_valueX = std::max(m_valueX, m_block.left() + canvas.textSize(row.label, m_label).width() + 50);
        if (const QString file = patient.GetPatientPhotoFileName(); !file.isEmpty())
            m_photo.LoadPictureFile(file);

        const QString identifier = formatText("%s : %s", text(Txt::PatientID), patient.GetPUID());
        m_identifier = linesOf(canvas, identifier, m_label, (m_block.right() - m_valueX) / 2);
        const double identifierWidth = canvas.textSize(m_identifier.join('\n'), m_label).width();
        m_photoTop = (m_identifier.size() + 0.5) * m_line;
        m_cornerHeight = m_photoTop + (hasPhoto() ? photoSide : 0);
        const double cornerWidth = std::max(identifierWidth, hasPhoto() ? photoSide : 0) + spaceBelow;

        for (const Row &row : m_rows) {
            const double right = m_block.right() - (m_rowsHeight < m_cornerHeight ? cornerWidth : 0);
            m_values.push_back(linesOf(canvas, row.value, m_value, right - m_valueX));
            m_rowsHeight += m_values.back().size() * m_line + gapBelow(row);
        }
    }

    /// Answers the y below it.
    double draw()
    {
        m_block.start(Txt::PatientInformation, std::max(m_rowsHeight, m_cornerHeight), m_cornerHeight);
        const int firstPage = m_document.currentPage();
        const double cornerBottom = m_block.y() + m_cornerHeight;
        drawCorner(m_block.y());
        for (std::size_t i = 0; i < m_rows.size(); ++i) {
            m_block.need(m_values[i].size() * m_line);
            m_block.write(m_rows[i].label + " :", m_block.left(), m_label);
            m_block.writeLines(m_values[i], m_valueX, m_value, m_line);
            m_block.advance(gapBelow(m_rows[i]));
        }
        return std::max(m_block.y(), m_document.currentPage() == firstPage ? cornerBottom : 0) + spaceBelow;
    }

private:
    bool hasPhoto() const { return !m_photo.image().isNull(); }
    double gapBelow(const Row &row) const { return ((row.spacing + 1) * 1.5 - 1) * m_line; }

    void drawCorner(double top)
    {
        const double right = m_block.right();
        CTextBox flushRight = m_label;
        flushRight.SetHAlign(HAlign::Right);
        m_document.canvas().text(m_identifier.join('\n'), {m_valueX, top, right, top}, flushRight,
                                 Fit::Overflow);
        const QSizeF photo = QSizeF(m_photo.image().size()).scaled(photoSide, photoSide, Qt::KeepAspectRatio);
        m_document.canvas().image(m_photo.image(), {right - photo.width(), top + m_photoTop, right,
                                                    top + m_photoTop + photo.height()});
    }

    CPDFDocument &m_document;
    TitledBlock m_block;
    const std::vector<Row> m_rows;
    const CTextBox m_label, m_value;
    std::vector<QStringList> m_values;
    QStringList m_identifier;
    CAdvBitmap m_photo;
    double m_line = 0, m_valueX = 0, m_rowsHeight = 0;
    double m_photoTop = 0, m_cornerHeight = 0; ///< from the first row
};

} // namespace

void CSLDataPatient::ExportPDF(CPDFDocument &document, const QString &font, double &y) const
{
    y = Sheet(*this, document, font, y).draw();
}

void CSLDataPatient::ExportPDFNotes(CPDFDocument &document, const QString &font, double &y) const
{
    TitledBlock block(document, y);
    const CTextBox box = smallText(font);
    const double lineHeight = 1.2 * document.canvas().textSize(" ", box).height();
    const QStringList lines = linesOf(document.canvas(), GetFreeNotes(), box, block.right() - block.left());
    block.start(Txt::Notes, lines.size() * lineHeight, lineHeight);
    block.writeLines(lines, block.left(), box, lineHeight);
    y = block.y() + spaceBelow;
}
