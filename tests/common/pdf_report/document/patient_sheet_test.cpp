#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/patient_record.h"
#include "common/pdf_report/document/pdf_document.h"
#include "tests/support/pdf_reader.h"
#include "tests/support/test_home.h"

#include <QDir>
#include <QRegularExpression>

#include <gtest/gtest.h>

namespace
{

class PatientSheet : public testing::Test
{
protected:
    PatientSheet()
    {
        patient.info.lastName = "Lefèvre";
        patient.info.firstName = "Zoë";
        QDir().mkpath(patient.folder());
    }

    void fillEverything()
    {
        CSLDataPatientInfo &info = patient.info;
        info.maidenName = "Παπαδοπούλου";
        info.middleName = "山田 김민준";
        info.birthDate = {1960, 5, 17, 0, 0, 0};
        info.sex = Sex::Female;
        info.weight = 70;
        info.height = 175;
        info.home = {QString("Rue des Lilas ").repeated(12),
                     "Bât. C",
                     "54000",
                     "Nancy",
                     "Lorraine",
                     "",
                     "0311",
                     "0622"};
        info.other = {"Quai Bleu", "", "29200", "", "Finistère", "", "0233", "0744"};
        info.email = "zoe@example.org";
        info.socialSecurityNumber = "2600554";
        patient.insurance.name = "Mutuelle";
        info.insuranceNumber = "I-1";
        info.groupNumber = "G-2";
        info.policyHolderName = "Paul";
        info.relationship = "Spouse";
        patient.physicians[1].Name = "Leroy";
        CSLDataPhysician &third = patient.physicians[2];
        third.Name = "Morel";
        third.Initials = "A.";
        third.Speciality = Speciality::Pneumologist;
        third.City = "Metz";
        third.Phone2 = "0355";
    }

    /// Sheet, notes and the word END below them; answers the text inside the margins.
    QString print(double y = 0, const CPDFPageSize &firstPage = {})
    {
        CPDFDocument document;
        EXPECT_TRUE(document.NewDocument(home.file("sheet.pdf")));
        document.startPage(firstPage);
        document.canvas().lines({QLineF(0, 0, 1, 1)});
        patient.ExportPDF(document, "Arial", y);
        patient.ExportPDFNotes(document, "Arial", y);
        y = document.makeRoom(y, 10);
        document.canvas().text("END", {30, y, 100, y + 10}, {});
        document.Close();
        return reader.textIn(CPDFPageSize().printable().toRectF().toAlignedRect()).simplified();
    }

    TestHome home;
    CSLDataPatient patient{"PAT7", home.path()};
    const PdfReader reader{home.file("sheet.pdf")};
};

TEST_F(PatientSheet, HasOnlyTheRowsThatAreKnown)
{
    writeWholeFile(patient.folder() + "/photo.jpg", "no picture");
    EXPECT_EQ(print().toStdString(),
              "Patient information Last name : Lefèvre Patient ID : PAT7 First name : Zoë Notes END");

    fillEverything();
    const QString all = print();
    for (const char *rows :
         {"Maiden Name : Παπαδοπούλου First name : Zoë Middle Name : 山田 김민준 Age :",
          "years Sex : Female Weight : 70 kg Height : 175 cm BMI : 22.86 kg/m² Address : Rue",
          "Bât. C Town : Nancy (Lorraine) Postcode : 54000 Phone : 0311 Cell Phone : 0622 Address [2] : Quai "
          "Bleu "
          "Town [2] : (Finistère) Postcode [2] : 29200 Phone [2] : 0233 Cell Phone [2] : 0744 "
          "Email : zoe@example.org SSN : 2600554 Insurance : Mutuelle Insurance Number : I-1 Group Number : "
          "G-2 "
          "Policy Holder Name : Paul Relationship : Spouse Second practitioner : Leroy "
          "Third practitioner : Morel A. (Pneumologist) Metz 0355"})
        EXPECT_TRUE(all.contains(rows)) << rows << '\n' << all.toStdString();

    appProfile().setText("UI", "Units", "US");
    EXPECT_TRUE(print().contains(QRegularExpression("Weight : 154[.0-9]* lb Height : 6[89][.0-9]* in")));

    patient.info.weight = 815; // as earlier versions stored what was typed with a decimal mark
    EXPECT_TRUE(
        print().contains(QRegularExpression("Weight : -- Height : 6[89][.0-9]* in BMI : -- Address")));
    patient.info.height = 18;
    EXPECT_TRUE(print().contains("Weight : -- Height : -- BMI : -- Address"));
}

TEST_F(PatientSheet, KeepsItsTextsAwayFromThePhotoAndThePhotosProportions)
{
    QImage photo(40, 30, QImage::Format_RGB32);
    photo.fill(Qt::green);
    photo.save(patient.folder() + "/photo.bmp");
    patient.info.home.line1 = QString("Rue des Lilas ").repeated(12);
    EXPECT_EQ(print().count("Lilas"), 12);
    const QImage page = reader.picture();
    QRect green;
    for (int y = 0; y < 300; ++y)
        for (int x = 400; x < page.width(); ++x)
            if (page.pixelColor(x, y) == Qt::green)
                green |= QRect(x, y, 1, 1);
    EXPECT_NEAR(green.width(), 100, 2);
    EXPECT_NEAR(green.height(), 75, 2);
    EXPECT_FALSE(reader.textIn({0, 0, 595, 140}).contains("Notes"));
}

TEST_F(PatientSheet, GoesOnOverPages)
{
    fillEverything();
    QString notes;
    for (int i = 0; i < 2200; ++i)
        notes += QString("word%1;").arg(i) + (i % 100 == 99 ? "\r\n" : "\t");
    patient.SetFreeNotes(notes);
    const struct {
        double y;
        bool fillsPages, afterLandscape;
        int pageOfTitle;
    } cases[] = {{0, false, false, 1},
                 {600, false, false, 2},
                 {600, true, false, 1},
                 {100, true, true, 2},
                 {PDFMmToPoint(297), true, false, 2}};
    for (const auto &[y, fillsPages, afterLandscape, pageOfTitle] : cases) {
        SCOPED_TRACE(y);
        CPDFOptions options;
        options.PageBreak = fillsPages;
        ASSERT_TRUE(options.save());
        const QString all = print(y, afterLandscape ? CPDFPageSize::landscape() : CPDFPageSize());
        EXPECT_TRUE(reader.pages().value(pageOfTitle - 1).contains("Patient information"));
        EXPECT_TRUE(all.endsWith("Metz 0355 Notes " + notes.simplified() + " END"));
    }
}

} // namespace
