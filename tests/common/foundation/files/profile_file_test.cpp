#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/stored_file.h"
#include "tests/support/test_home.h"

#include <QDir>
#include <QStringEncoder>

#include <gtest/gtest.h>

#include <thread>

#include <unistd.h>

TEST(ProfileFile, ChangingOneKeyLeavesEverythingElseAsItWas)
{
    const TestHome home;
    const QByteArray before =
        "; a comment\r\n[One]\r\nPath=C:\\a, b\r\nQuoted=\" x \"\r\n\r\n[Two]\r\nkey = 12 h\r\n";
    writeWholeFile(home.file("a.ini"), before);
    ProfileFile profile(home.file("a.ini"));
    EXPECT_EQ(profile.text("one", "PATH"), "C:\\a, b");
    EXPECT_EQ(profile.text("One", "Quoted"), " x ");
    EXPECT_EQ(profile.number("Two", "key"), 12);
    EXPECT_EQ(profile.number("Two", "absent", 7), 7);

    EXPECT_TRUE(profile.setText("One", "Address", "line 1\r\nline 2"));
    QByteArray expected = before;
    expected.replace("\r\n\r\n[Two]", "\r\nAddress=line 1\xE2\x80\xA8line 2\r\n\r\n[Two]");
    EXPECT_EQ(readWholeFile(home.file("a.ini")), expected);
    EXPECT_EQ(ProfileFile(home.file("a.ini")).text("One", "Address"), "line 1\nline 2");
    EXPECT_TRUE(profile.remove("One", "Address"));
    EXPECT_EQ(readWholeFile(home.file("a.ini")), before);
}

TEST(ProfileFile, EveryValueComesBack)
{
    const TestHome home;
    ProfileFile profile(home.file("a.ini"));
    for (const QString value :
         {"a=b;c", " blanks ", "\"quoted\"", "'", "\"", "[x]", "é€\n\n", "; no comment"}) {
        EXPECT_TRUE(profile.setText("S", "Key", value));
        EXPECT_EQ(profile.text("S", "Key"), value);
        EXPECT_EQ(ProfileFile(home.file("a.ini")).text("S", "Key"), value);
    }
    EXPECT_TRUE(profile.setText("S", "Key", ""));
    EXPECT_EQ(profile.text("S", "Key", "default"), "default");
    EXPECT_TRUE(profile.contains("S", "Key"));
    EXPECT_TRUE(profile.removeSection("s"));
    EXPECT_EQ(readWholeFile(home.file("a.ini")), "");
}

TEST(ProfileFile, ReadsWhatOtherSystemsWrote)
{
    const TestHome home;
    const auto utf16 = [](QStringConverter::Encoding encoding) {
        return QByteArray(
            QStringEncoder(encoding, QStringConverter::Flag::WriteBom)(u"[S]\r\nName=René\r\n"));
    };
    const std::pair<QByteArray, const char *> cases[] = {{utf16(QStringConverter::Utf16LE), "René"},
                                                         {utf16(QStringConverter::Utf16BE), "René"},
                                                         {"[S]\nName=Ren\xE9\n", "René"},
                                                         {"[S]\nName=Ren\xE9", "René"},
                                                         {"[S]\nName=5 \x80\r\n", "5 €"},
                                                         {"\xEF\xBB\xBF[S]\r\nName=Ren\xC3\xA9", "René"},
                                                         {"[S]\nname=first\nName=second", "first"}};
    for (const auto &[content, name] : cases) {
        writeWholeFile(home.file("a.ini"), content);
        ProfileFile profile(home.file("a.ini"));
        EXPECT_EQ(profile.text("S", "Name"), name) << content.toStdString();
        EXPECT_TRUE(profile.setText("S", "Other", "1"));
        EXPECT_EQ(ProfileFile(home.file("a.ini")).text("S", "Name"), name) << content.toStdString();
    }
}

TEST(ProfileFile, ReadsAnOlderProgramsNamesInTheLanguageOfTheComputer)
{
    const TestHome home;
    const QByteArray before = qgetenv("LC_ALL");
    const struct {
        const char *locale, *codePage;
        QString name;
    } cases[] = {{"pl_PL.UTF-8", "windows-1250", "Gołąb-Wójcik"},
                 {"el_GR.UTF-8", "windows-1253", "Παπαδοπούλου"},
                 {"ru_RU.UTF-8", "windows-1251", "Щербаков"},
                 {"tr_TR.UTF-8", "windows-1254", "Işık Şahin"},
                 {"lt_LT", "windows-1257", "Žukauskienė"},
                 {"ja_JP.UTF-8", "windows-932", "表 直美"},
                 {"zh_TW.UTF-8", "windows-950", "許淑芬"},
                 {"ja_JP.UTF-8", "windows-1252", "André"},
                 {"de_DE@euro", "windows-1252", "Müßig 5 €"},
                 {"C.UTF-8", "windows-1252", "René"},
                 {"ru_RU.UTF-8", "UTF-8", "René Щ"}};
    for (const auto &[locale, codePage, name] : cases) {
        qputenv("LC_ALL", locale);
        writeWholeFile(home.file("a.ini"),
                       "[S]\r\nName=" + QByteArray(QStringEncoder(codePage)(name)) + "\r\n");
        EXPECT_EQ(ProfileFile(home.file("a.ini")).text("S", "Name"), name) << locale;
    }
    before.isNull() ? qunsetenv("LC_ALL") : qputenv("LC_ALL", before);
}

TEST(ProfileFile, StaysWithTheGroupThatSharesIt)
{
    const TestHome home;
    const QString path = home.file("a.ini");
    writeWholeFile(path, "[S]\r\nName=old");
    constexpr gid_t group = 1234;
    if (::chown(QFile::encodeName(path), uid_t(-1), group) != 0)
        GTEST_SKIP() << "only root gives a file to a group in which he is not";
    EXPECT_TRUE(ProfileFile(path).setText("S", "Name", "new"));
    EXPECT_EQ(QFileInfo(path).groupId(), group);
}

TEST(ProfileFile, SaysWhenNothingWasSavedAndSavesItWithTheNextChange)
{
    const TestHome home;
    ProfileFile profile(home.file("absent/a.ini"));
    EXPECT_FALSE(profile.setText("S", "a", "1"));
    QDir().mkpath(home.file("absent"));
    {
        ProfileFile::Changes changes(profile);
        EXPECT_TRUE(profile.setText("S", "b", "2"));
        EXPECT_THROW(readWholeFile(profile.path()), FileError) << "gathered, not written";
    }
    EXPECT_EQ(readWholeFile(profile.path()), "[S]\r\na=1\r\nb=2\r\n");

    QDir().mkpath(home.file("unreadable.ini"));
    EXPECT_FALSE(ProfileFile(home.file("unreadable.ini")).setText("S", "a", "1"));
}

TEST(ProfileFile, TwoProgramsSeeAndKeepEachOthersKeys)
{
    const TestHome home;
    writeWholeFile(home.file("a.ini"), "[S]\r\nErase=1\r\nWidth=1\r\n");
    ProfileFile one(home.file("a.ini")), other(home.file("a.ini"));
    {
        const ProfileFile::Changes changes(one);
        one.setNumber("S", "Width", 9);
        other.setNumber("S", "Erase", 2);
    }
    EXPECT_EQ(readWholeFile(one.path()), "[S]\r\nErase=2\r\nWidth=9\r\n");
    EXPECT_EQ(other.number("S", "Width"), 9);
    other.setNumber("S", "Width", 1);
    one.setNumber("S", "Width", 9); // what it wrote last, but no longer what the file holds
    EXPECT_EQ(other.number("S", "Width"), 9);
}

TEST(ProfileFile, TwoThreadsLoseNothing)
{
    const TestHome home;
    const auto write = [&](const QString &section) {
        for (int i = 0; i < 50; ++i)
            appProfile().setNumber(section, QString::number(i), i);
    };
    std::thread other(write, "A");
    write("B");
    other.join();
    const ProfileFile stored(appProfile().path());
    EXPECT_EQ(stored.keys("A").size(), 50U);
    EXPECT_EQ(stored.keys("B").size(), 50U);
}
