#include "common/foundation/files/app_folders.h"

#include "tests/support/test_home.h"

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
