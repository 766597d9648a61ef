#include "common/foundation/files/app_folders.h"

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

TEST(AppFolders, StayWhenAnUpdateReplacesTheRunningProgram)
{
    const TestHome home;
    const QString own = QCoreApplication::applicationFilePath(), copy = home.file("outdated");
    if (!own.endsWith("outdated")) {
        ASSERT_TRUE(QFile::copy(own, copy));
        return repeatTest(QProcessEnvironment::systemEnvironment(), copy);
    }
    const QString before = AppFolders::besideProgram("texts");
    EXPECT_EQ(before, QFileInfo(own).path() + "/texts");
    ASSERT_TRUE(QFile::remove(own));
    EXPECT_EQ(AppFolders::besideProgram("texts"), before);
}
