#include "app/patients/pages/patient_list_pdf.h"

#include "common/pdf_report/document/pdf_document.h"
#include "tests/app/patients/shown_pages.h"
#include "tests/support/full_disk.h"
#include "tests/support/pdf_reader.h"

using PrintedList = ShownPages;

TEST_F(PrintedList, HasEveryPatientOnceAndTheHeaderOnEveryPage)
{
    for (const auto &[count, pageCount] : {std::pair(0, 1), std::pair(200, 4)}) {
        CPUIDFinder registry(root);
        for (int i = 0; i < count; ++i) {
            const QString name = i % 10 == 7 ? QString("Montgolfier ").repeated(10) : "Dupont";
            registry.AddIdentity(
                {QString("ID%1;").arg(i), QString("Marie%1;").arg(i), name, someBirthDate, {}, {}});
        }
        ASSERT_TRUE(PrintPatientList(registry, home.file("list.pdf"), InterfaceLanguage::English));
        const PdfReader reader(home.file("list.pdf"));
        EXPECT_EQ(reader.pages().size(), pageCount);
        const QString inside = reader.textIn(CPDFPageSize().printable().toRectF().toAlignedRect());
        EXPECT_EQ(inside.count("List of patients"), 1);
        EXPECT_EQ(inside.count("Serial number"), pageCount);
        EXPECT_EQ(inside.count("17/05/1960"), count);
        const QString names = reader.textIn({0, 0, 199, 752});
        for (int i = 0; i < count; ++i)
            EXPECT_TRUE(inside.count(QString("ID%1;").arg(i)) == 1 &&
                        names.contains(QString("Marie%1;").arg(i)))
                << i;
    }
}

TEST_F(PrintedList, IsNotWrittenWhenItsUserStopsIt)
{
    CPUIDFinder registry(root);
    for (int i = 0; i < 9; ++i)
        registry.AddIdentity({QString::number(i), "Marie", "Dupont", someBirthDate, {}, {}});
    std::stop_source cancel;
    std::pair<std::size_t, std::size_t> last;
    const auto stopAtFour = [&](std::size_t done, std::size_t total) {
        last = {done, total};
        if (done == 4)
            cancel.request_stop();
    };
    const QString path = home.file("list.pdf");
    EXPECT_FALSE(
        PrintPatientList(registry, path, InterfaceLanguage::English, {stopAtFour, cancel.get_token()}));
    EXPECT_EQ(last, std::pair(std::size_t{4}, std::size_t{9}));
    EXPECT_FALSE(QFile::exists(path));
    EXPECT_TRUE(told->messages().empty());
}

TEST_F(PrintedList, OpensFromTheIconUnlessItCouldNotBeWritten)
{
    ASSERT_TRUE(makePatient(root, "PAT1", "Παπαδοπούλου"));
    view.showPage(Page::Configuration);
    view.showPage(Page::PatientList);
    const QByteArray usualFolder = qgetenv("TMPDIR");
    qputenv("TMPDIR", QFile::encodeName(home.path()));
    {
        const FullDisk full(2000);
        click("print-list");
    }
    EXPECT_EQ(told->messages().size(), 1u);
    EXPECT_TRUE(told->opened().empty());
    EXPECT_TRUE(QDir(home.path()).entryList({"DSA*"}).isEmpty());

    click("print-list");
    qputenv("TMPDIR", usualFolder);
    ASSERT_EQ(told->opened().size(), 1u);
    EXPECT_TRUE(PdfReader(told->opened()[0]).text().contains("Παπαδοπούλου Marie"));
}
