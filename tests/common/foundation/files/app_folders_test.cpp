#include "common/foundation/files/app_folders.h"

#include "common/foundation/files/stored_file.h"
#include "tests/support/repeated_test.h"
#include "tests/support/test_home.h"

#include <QFile>
#include <QFileInfo>
#include <gtest/gtest.h>

TEST(AppFolders, OnlyTheUserMayReadTheFolderThatTheProgramMakesForItself)
{
    const TestHome home;
    const auto canOthersRead = [] {
        return QFileInfo(AppFolders::home()).permissions().testAnyFlags(QFile::ReadGroup | QFile::ReadOther);
    };
    qputenv("KVO_HOME", home.file("named").toUtf8());
    EXPECT_TRUE(canOthersRead());

    const QByteArray dataFolder = qgetenv("XDG_DATA_HOME");
    qputenv("XDG_DATA_HOME", home.file("user/data").toUtf8());
    qunsetenv("KVO_HOME");
    EXPECT_TRUE(AppFolders::home().startsWith(home.path()));
    EXPECT_FALSE(canOthersRead());
    dataFolder.isNull() ? qunsetenv("XDG_DATA_HOME") : qputenv("XDG_DATA_HOME", dataFolder);
}

TEST(AppFolders, AnOldProfileBesideTheProgramIsTakenOverUnlessThereIsANewerOne)
{
    const TestHome home;
    if (!isRunBy(home.file("installed")))
        return;
    const QString old = AppFolders::besideProgram("oldmain.ini");
    writeWholeFile(old, "old");
    EXPECT_FALSE(AppFolders::takeOverOldProfile()) << "somebody has named another folder";

    qunsetenv("KVO_HOME");
    qputenv("XDG_DATA_HOME", home.file("data").toUtf8());
    const QString newer = AppFolders::profile();
    writeWholeFile(newer, "newer");
    EXPECT_FALSE(AppFolders::takeOverOldProfile());
    QFile::remove(newer);
    EXPECT_TRUE(AppFolders::takeOverOldProfile());
    EXPECT_EQ(AppFolders::profile(), AppFolders::besideProgram("kvomain.ini"));
    EXPECT_EQ(readWholeFile(AppFolders::profile()), "old");
    EXPECT_FALSE(QFile::exists(old));
}

TEST(AppFolders, StayWhenAnUpdateReplacesTheRunningProgram)
{
    const TestHome home;
    if (!isRunBy(home.file("outdated")))
        return;
    const QString own = QCoreApplication::applicationFilePath();
    const QString before = AppFolders::besideProgram("texts");
    EXPECT_EQ(before, QFileInfo(own).path() + "/texts");
    ASSERT_TRUE(QFile::remove(own));
    EXPECT_EQ(AppFolders::besideProgram("texts"), before);
}
