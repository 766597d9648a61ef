#include "common/foundation/files/stored_file.h"

#include "tests/support/full_disk.h"
#include "tests/support/test_home.h"

#include <QDir>
#include <gtest/gtest.h>

TEST(StoredFile, KeepsTheOldContentWhenTheDiskIsFull)
{
    const TestHome home;
    writeWholeFile(home.file("a"), "old");
    for (const qsizetype size : {10, 100'000}) {
        const FullDisk disk(5);
        EXPECT_THROW(writeWholeFile(home.file("a"), QByteArray(size, 'x')), FileError) << size;
    }
    EXPECT_EQ(readWholeFile(home.file("a")), "old");
    EXPECT_EQ(QDir(home.path()).entryList(QDir::Files | QDir::Hidden), QStringList("a"));
}

TEST(StoredFile, IsMissingOnlyWhenTheSystemSaysSo)
{
    using enum FileError::Cause;
    const TestHome home;
    QDir().mkdir(home.file("folder"));
    QFile::link(home.file("loop"), home.file("loop")); // like a disk that does not answer
    for (const auto &[name, cause] :
         {std::pair("absent", Missing), {"absent/a", Missing}, {"folder", Denied}, {"loop", Denied}}) {
        try {
            readWholeFile(home.file(name));
            ADD_FAILURE() << name;
        } catch (const FileError &error) {
            EXPECT_EQ(error.cause, cause) << name;
        }
    }
}
