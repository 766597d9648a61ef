#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/stored_file.h"
#include "tests/support/test_home.h"

#include <QDir>
#include <QStringEncoder>

#include <gtest/gtest.h>

#include <thread>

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
