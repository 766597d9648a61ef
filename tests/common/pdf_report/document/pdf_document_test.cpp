#include "common/foundation/files/profile_settings.h"
#include "common/pdf_report/document/pdf_document.h"

#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/values/clock.h"
#include "common/pdf_report/document/temporary_pdf.h"
#include "tests/support/full_disk.h"
#include "tests/support/pdf_reader.h"
#include "tests/support/test_home.h"

#include <QFileInfo>

#include <gtest/gtest.h>

#include <limits>

namespace
{

constexpr auto othersMayRead = QFile::ReadGroup | QFile::ReadOther;

class PdfDocument : public testing::Test
{
protected:
    void write(const QString &line, const CTextBox &box = {}, quint16 language = InterfaceLanguage::English)
    {
        CPDFDocument document(language);
        ASSERT_TRUE(document.NewDocument(path));
        document.canvas().text(line, {30, 30, 560, 50}, box);
        document.Close();
    }

    QByteArray complaintsOfReader() const
    {
        QProcess process;
        process.start("pdftotext", {path, "-"});
        process.waitForFinished();
        return process.readAllStandardError();
    }

    TestHome home;
    const QString path = home.file("report.pdf");
    const PdfReader reader{path};
};

TEST_F(PdfDocument, NamesTheCareProviderBelowItsFirstPage)
{
    QImage logo(60, 30, QImage::Format_RGB32);
    logo.fill(Qt::red);
    ASSERT_TRUE(logo.save(home.file("logo.png")));
    for (const auto &[file, corner] : {std::pair{"logo.png", Qt::red}, {"gone.png", Qt::white}}) {
        ASSERT_TRUE(CIniMgr::saveProviderData({home.file(file), "Home Care", {}, "1 Main Street\nLille"}));
        write("text");
        EXPECT_TRUE(reader.text().simplified().endsWith("Home Care 1 Main Street, Lille")) << file;
        EXPECT_EQ(reader.picture().pixelColor(80, 812), corner) << file;
    }
}

TEST_F(PdfDocument, PrintsEveryScriptInEveryFace)
{
    const QString names = "Zoë Ελένη 山田 김민준";
    for (const char *face : {"Arial", "Roboto", "MS Mincho"}) {
        CTextBox box;
        box.SetFont(face);
        write(names, box);
        EXPECT_TRUE(reader.text().simplified().contains(names)) << face;
        EXPECT_TRUE(reader.fonts().contains("Mincho") && reader.fonts().contains("Nanum")) << face;
        EXPECT_EQ(complaintsOfReader(), "") << face;
    }
    write(u"Zoe\u0308\x01\U0010FFFD!"_qs);
    EXPECT_TRUE(reader.text().contains("Zoë ?!"));
    EXPECT_FALSE(reader.fonts().contains("Mincho") || reader.fonts().contains("Nanum"));
    write("Smith", {}, 1041);
    EXPECT_FALSE(reader.fonts().contains("Roboto"));
}

TEST_F(PdfDocument, CanBeSearchedOnceAnArchiveHasConvertedIt)
{
    const QString names = "Zoë Łucja Ελένη Юлия 山田 김민준", archived = home.file("archived.pdf");
    write(names);
    QProcess converter;
    converter.start("gs", {"-q", "-dBATCH", "-dNOPAUSE", "-dPDFA=2", "-sDEVICE=pdfwrite",
                           "-sColorConversionStrategy=RGB", "-sOutputFile=" + archived, path});
    if (!converter.waitForStarted())
        GTEST_SKIP() << "Left out: Ghostscript is not installed";
    converter.waitForFinished();
    EXPECT_TRUE(PdfReader(archived).text().simplified().contains(names))
        << PdfReader(archived).text().toStdString();
}

TEST_F(PdfDocument, DrawsRareCharactersAndWordsFromRightToLeft)
{
    CTextBox large;
    large.SetFontSize(72);
    const auto inkIn = [&](const QImage &page, int left, int right) {
        int ink = 0;
        for (int x = left; x < right; ++x)
            for (int y = 0; y < 150; ++y)
                ink += qGray(page.pixel(x, y)) < 128;
        return ink;
    };
    write("\U00020B9FT", large); // in Japanese names; one size wide
    EXPECT_TRUE(reader.textIn({100, 0, 100, 150}).trimmed() == "T" && !reader.text().contains('?'));
    EXPECT_GT(inkIn(reader.picture(), 30, 100), 300);

    write("ם י", large); // a square letter, then a small one, which belongs to its left
    const QImage page = reader.picture();
    EXPECT_GT(inkIn(page, 60, 130), 2 * inkIn(page, 30, 60));
    EXPECT_GT(inkIn(page, 30, 60), 0);
}

TEST_F(PdfDocument, DrawsEveryShapeAndLeavesOutSenselessOnes)
{
    CPDFDocument document;
    ASSERT_TRUE(document.NewDocument(path));
    Canvas &canvas = document.canvas();
    const double nan = std::numeric_limits<double>::quiet_NaN();
    canvas.setPen(BASIC_COLOR::Black, -1, 500, 0.5);
    canvas.lines({QLineF(0, 0, nan, 100)});
    canvas.polyline({{5, 5}});
    canvas.polygon({{0, 0}, {100, nan}, {100, 100}});
    canvas.rectangle({0, 0, nan, 100});
    canvas.text("x", {nan, 0, 100, 100}, {});
    canvas.image({}, {0, 0, 10, 10});
    canvas.symbol("no-such-picture", {0, 0, 10, 10});
    EXPECT_TRUE(document.isBlank());

    canvas.setNoPen();
    canvas.setFill(CColor(255, 255, 0));
    canvas.save();
    canvas.clip({10, 10, 30, 50});
    canvas.rectangle({10, 10, 50, 50});
    canvas.setFill(CColor(0, 0, 0));
    canvas.restore();
    canvas.ellipse({60, 10, 100, 50});
    canvas.polygon({{110, 10}, {150, 10}, {110, 50}});
    canvas.setBlend(Blend::Multiply);
    canvas.setFill(CColor(0, 255, 255));
    canvas.rectangle({10, 30, 30, 50}, 2);
    canvas.setBlend(Blend::Normal);
    canvas.gradient({160, 10, 200, 50}, CColor(0, 0, 200), CColor(0, 0, 100));
    QImage photo(5, 2, QImage::Format_ARGB32); // its lines are padded once they have three bytes a pixel
    photo.fill(Qt::transparent);
    for (int x = 0; x < 5; ++x)
        photo.setPixelColor(x, 1, Qt::red);
    canvas.image(photo, {210, 10, 250, 50});
    canvas.setPen(CColor(0, 0, 255), 4, 10, 10);
    canvas.polyline({{260, 30}, {300, 30}});
    canvas.setNoPen();
    canvas.setFill(CColor(0, 0, 0), Fill::HatchedUp);
    canvas.rectangle({330, 10, 370, 50});
    canvas.symbol("print-list", {420, 10, 460, 50});
    CTextBox turned;
    turned.SetOrientation(TXT_ORIENTATION::Degrees90);
    canvas.text("MMMMMMMMMM", {500, 10, 520, 110}, turned);
    canvas.save();
    canvas.clip({0, 0, 1, 1}); // left open, as after an exception
    document.Close();

    const QImage page = reader.picture();
    const std::pair<QPoint, QRgb> expected[] = {
        {{20, 20}, 0xFFFF00},  {{40, 20}, 0xFFFFFF},  {{20, 40}, 0x00FF00},  {{80, 30}, 0xFFFF00},
        {{62, 12}, 0xFFFFFF},  {{115, 15}, 0xFFFF00}, {{145, 45}, 0xFFFFFF}, {{180, 30}, 0x000096},
        {{230, 12}, 0xFFFFFF}, {{230, 48}, 0xFF0000}, {{265, 30}, 0x0000FF}, {{275, 30}, 0xFFFFFF}};
    for (const auto &[point, color] : expected)
        EXPECT_EQ(page.pixel(point) & 0xFFFFFF, color) << point.x() << ',' << point.y();
    const auto hasInk = [&](const QRect &area) {
        const QImage part = page.copy(area);
        QImage white = part;
        white.fill(Qt::white);
        return part != white;
    };
    EXPECT_TRUE(hasInk({335, 15, 10, 10}) && !hasInk({372, 10, 40, 40}));
    EXPECT_TRUE(hasInk({420, 10, 40, 40}));
    EXPECT_TRUE(hasInk({505, 32, 10, 10}) && !hasInk({520, 10, 40, 100}));
    EXPECT_TRUE(hasInk({540, 755, 40, 20})); // the page number
}

TEST_F(PdfDocument, TurnsAndNumbersItsPages)
{
    Clock::set({2024, 3, 9, 10, 0, 0});
    CPDFDocument document;
    document.SetAppVersion("3.1.0");
    document.SetHeaderString("Doe", " - ", "Jane");
    EXPECT_FALSE(document.NewDocument(home.file("missing/report.pdf")));
    EXPECT_THROW(document.AddPages(1), CPDFException);
    ASSERT_TRUE(document.NewDocument(path));
    document.startPage(CPDFPageSize::landscape());
    const double top = CPDFPageSize().top;
    EXPECT_EQ(document.makeRoom(0, 5000), top);
    EXPECT_EQ(document.makeRoom(400, 100), 400);
    EXPECT_EQ(document.currentPage(), 1);
    EXPECT_EQ(document.makeRoom(400, 110), top);
    document.canvas().text("second", {30, 30, 200, 50}, {});
    document.startPage({});
    document.GotoPage(1);
    document.canvas().text("first", {700, 30, 800, 50}, {});
    document.Close();
    document.Close();
    Clock::reset();

    const QStringList pages = reader.pages();
    ASSERT_EQ(pages.size(), 3);
    EXPECT_EQ(pages[0].simplified().replace(" / ", "/"), "first Doe - Jane 1/3 KVO 3.1.0 - 09/03/2024");
    EXPECT_EQ(pages[1].simplified().replace(" / ", "/"), "second Doe - Jane 2/3 KVO 3.1.0 - 09/03/2024");
    EXPECT_GT(reader.picture(1).width(), reader.picture(2).width());
}

TEST_F(PdfDocument, KeepsTheOldFileWhenTheNewOneIsNotComplete)
{
    writeWholeFile(path, "old");
    {
        CPDFDocument abandoned;
        ASSERT_TRUE(abandoned.NewDocument(path));
    }
    {
        const FullDisk full(500);
        EXPECT_THROW(write("new"), CPDFException);
    }
    EXPECT_EQ(readWholeFile(path), "old");
}

TEST_F(PdfDocument, IsGivenUpBeforeAnyPageAndWhileItCloses)
{
    write("old");
    const QByteArray old = readWholeFile(path);
    for (const int refused : {1, 2, 3, 4, 5}) {
        int asked = 0;
        CPDFDocument document;
        ASSERT_TRUE(document.NewDocument(path));
        document.askBetweenPages([&] { return ++asked < refused; });
        const auto print = [&] {
            document.AddPages(2);
            document.Close();
        };
        EXPECT_THROW(print(), PdfGivenUp) << refused;
        EXPECT_EQ(asked, refused);
        EXPECT_EQ(readWholeFile(path), old);
    }
}

TEST_F(PdfDocument, OpensOnlyWithItsPassword)
{
    CPDFOptions options;
    options.password = " s3cret; ";
    ASSERT_TRUE(options.save());
    EXPECT_FALSE(readWholeFile(CPDFOptions::path()).contains("s3cret"));
    EXPECT_FALSE(QFile::permissions(CPDFOptions::path()) & othersMayRead);
    write("Jane Doe");
    EXPECT_TRUE(reader.pages().isEmpty());
    EXPECT_TRUE(PdfReader(path, options.password).text().contains("Jane Doe"));

    writeWholeFile(CPDFOptions::path(), "[Settings]\nPDF_PWD=4G1\n");
    ASSERT_TRUE(CPDFOptions().save());
    EXPECT_THROW(CPDFDocument().NewDocument(path), CPDFException);
}

TEST_F(PdfDocument, OnlyAPasswordClosesTheOptionsToOtherLogins)
{
    writeWholeFile(AppFolders::profile(), "");
    for (const QFile::Permissions readers : {othersMayRead, QFile::Permissions(QFile::ReadGroup)}) {
        QFile::setPermissions(AppFolders::profile(), QFile::ReadOwner | QFile::WriteOwner | readers);
        for (const QString password : {"", "s3cret", "", "s3cret", "s3cret", ""}) {
            CPDFOptions options;
            options.password = password;
            ASSERT_TRUE(options.save());
            EXPECT_EQ(QFile::permissions(CPDFOptions::path()) & othersMayRead,
                      password.isEmpty() ? readers : QFile::Permissions())
                << readers << ' ' << password.toStdString();
        }
    }
}

TEST_F(PdfDocument, ReadsSenselessScalesAsTheUsualOnes)
{
    const struct {
        int stored, flow, waveforms;
    } cases[] = {{-1, 15, 16}, {0, 0, 16}, {1, 1, 1}, {10'000, 10'000, 10'000}, {10'001, 15, 16}};
    for (const auto &[stored, flow, waveforms] : cases) {
        writeWholeFile(CPDFOptions::path(),
                       QString("[Settings]\nFL_SCALE=%1\nWF_SCALE=%1").arg(stored).toUtf8());
        EXPECT_EQ(CPDFOptions().FL_SCALE, flow);
        EXPECT_EQ(CPDFOptions().WF_SCALE, waveforms);
    }
}

TEST_F(PdfDocument, ATemporaryOneIsItsOwnersAloneAndGoesWithTheNextPrintOrStart)
{
    for (const auto &later : std::initializer_list<std::function<void()>>{
             removeFormerTemporaryPdfs, [] { QFile::remove(temporaryPdfPath("list")); }}) {
        const QString temporary = temporaryPdfPath("list");
        CPDFDocument document;
        ASSERT_TRUE(document.NewDocument(temporary));
        document.Close();
        EXPECT_GT(QFileInfo(temporary).size(), 0);
        EXPECT_FALSE(QFile::permissions(temporary) & othersMayRead);

        later();
        EXPECT_TRUE(QFile::exists(temporary)) << "a viewer may be about to open it";
        QFile file(temporary);
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        file.setFileTime(QDateTime::currentDateTime().addDays(-1), QFileDevice::FileModificationTime);
        file.close();
        later();
        EXPECT_FALSE(QFile::exists(temporary));
    }
}

} // namespace
