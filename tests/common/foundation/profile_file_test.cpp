#include "common/foundation/profile_file.h"
#include "common/foundation/stored_file.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

TEST(ProfileFile, ChangingOneKeyLeavesEverythingElseAsItWas)
{
    const TestHome home;
    const QByteArray before = "; a comment\r\n[One]\r\nPath=C:\\a, b\r\nQuoted=\" x \"\r\n\r\n[Two]\r\nkey = 12 h\r\n";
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
