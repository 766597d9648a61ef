#include "app/patients/pages/patient_list_pdf.h"

#include "app/patients/registry/list_order.h"
#include "common/foundation/texts/texts.h"
#include "common/pdf_report/document/plain_sheet.h"

#include <algorithm>

namespace
{

using Line = std::array<QString, 5>;
constexpr std::array<double, 5> columnStarts{30, 200, 280, 380, 490};
constexpr double headerHeight = 15, columnGap = 4;

Line lineOf(const CPUIDIdentity &patient)
{
    const PatientCells cells = patientCells(patient);
    const auto cell = [&](PatientColumn column) { return cells[static_cast<std::size_t>(column)]; };
    return {(patient.lastName + ' ' + patient.firstName).simplified(), cell(PatientColumn::BirthDate),
            cell(PatientColumn::Device), patient.serialNumber, patient.puid};
}

CDoubleRect cellArea(const CPDFDocument &document, std::size_t column, double y, double height)
{
    const bool isLast = column + 1 == columnStarts.size();
    return {columnStarts[column], y,
            isLast ? document.GetPageSize().printable().right : columnStarts[column + 1] - columnGap,
            y + height};
}

double heightOf(CPDFDocument &document, const Line &line, const CTextBox &box)
{
    double height = 0;
    for (std::size_t i = 0; i < line.size(); ++i)
        height = std::max(
            height, document.canvas().textSize(line[i], box, cellArea(document, i, 0, 0).Width()).height());
    return height;
}

void drawLine(CPDFDocument &document, const Line &line, const CTextBox &box, double y, double height)
{
    for (std::size_t i = 0; i < line.size(); ++i)
        document.canvas().text(line[i], cellArea(document, i, y, height), box, Fit::Overflow);
}

void drawHeader(CPDFDocument &document, double &y)
{
    const Line captions{text(Txt::LastName) + ' ' + text(Txt::FirstName), text(Txt::DateOfBirth),
                        text(Txt::DeviceType), text(Txt::SerialNumber), text(Txt::PatientID)};
    drawLine(document, captions, sheetStyle(document, 7, TXT_FONT_STYLE::BoldItalic, BASIC_COLOR::DarkGrey),
             y, 0);
    y += headerHeight;
}

} // namespace

void DrawPatientList(const CPUIDFinder &registry, CPDFDocument &document, double &y, const Progress &progress)
{
    constexpr double lineGap = 4, leastRoom = 10;
    y = document.makeRoom(y, 3 * headerHeight);
    drawSheetTitle(document, text(Txt::ListOfPatients), y);
    drawHeader(document, y);
    const CTextBox box = sheetStyle(document, 7, TXT_FONT_STYLE::Bold, BASIC_COLOR::DarkBlue);
    const std::vector<CPUIDIdentity> &patients = registry.identities();
    for (std::size_t i = 0; i < patients.size() && progress(i, patients.size()); ++i) {
        const Line line = lineOf(patients[i]);
        const double height = heightOf(document, line, box);
        const int page = document.currentPage();
        y = document.makeRoom(y, std::max(height, leastRoom));
        if (document.currentPage() != page)
            drawHeader(document, y);
        drawLine(document, line, box, y, height);
        y += height + lineGap;
    }
}

bool PrintPatientList(const CPUIDFinder &registry, const QString &path, quint16 language,
                      const Progress &progress)
{
    CPDFDocument document(language);
    double y = 0;
    const auto draw = [&] { DrawPatientList(registry, document, y, progress); };
    return writeSheet(document, path, draw, progress.stop);
}

void showPrintedPatientList(const CPUIDFinder &registry, quint16 language, const Progress &progress)
{
    showTemporarySheet(
        [&](const QString &path) { return PrintPatientList(registry, path, language, progress); });
}
