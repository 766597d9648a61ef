#include "common/foundation/files/stored_file.h"

#include "common/foundation/files/pending_file.h"
#include "tests/support/full_disk.h"
#include "tests/support/named_files.h"
#include "tests/support/synced_paths.h"
#include "tests/support/test_home.h"

#include <QDir>
#include <gtest/gtest.h>

#include <fcntl.h>

namespace
{
thread_local int refusals = 0;
}

/// Some servers replace no file that another program has open.
extern "C" __attribute__((visibility("default"))) int rename(const char *from, const char *to) noexcept
{
    if (refusals == 0)
        return ::renameat(AT_FDCWD, from, AT_FDCWD, to);
    --refusals;
    errno = EACCES;
    return -1;
}

TEST(StoredFile, KeepsTheOldContentWhenTheDiskIsFull)
{
    const TestHome home;
    writeWholeFile(home.file("a"), "old");
    for (const qsizetype size : {10, 100'000}) {
        const FullDisk disk(5);
        try {
            writeWholeFile(home.file("a"), QByteArray(size, 'x'));
            ADD_FAILURE() << size;
        } catch (const FileError &error) {
            EXPECT_EQ(error.cause, FileError::Cause::DiskFull);
            EXPECT_EQ(error.path, home.file("a"));
        }
    }
    EXPECT_EQ(readWholeFile(home.file("a")), "old");
    EXPECT_EQ(QDir(home.path()).entryList(QDir::Files | QDir::Hidden), QStringList("a"));
}

TEST(StoredFile, IsOnTheDiskUnderItsName)
{
    const TestHome home;
    const SyncedPaths synced;
    writeWholeFile(home.file("a"), "new");
    ASSERT_GE(synced.paths().size(), 2);
    EXPECT_NE(synced.paths().front(), home.path());
    EXPECT_FALSE(synced.paths().at(synced.paths().size() - 2).isEmpty()) << "once more when it had its name";
    EXPECT_EQ(synced.paths().back(), home.path());

    const SyncedPaths refusing(EINVAL); // a file system that cannot do it
    EXPECT_NO_THROW(writeWholeFile(home.file("a"), "newer"));
    for (const int error : {EIO, ETIMEDOUT}) { // a broken disk, a server that does not answer any more
        const SyncedPaths broken(error);
        EXPECT_THROW(writeWholeFile(home.file("a"), "newest"), FileError);
    }
    EXPECT_EQ(readWholeFile(home.file("a")), "newer");
}

TEST(StoredFile, ANewOneReplacesNone)
{
    const TestHome home;
    {
        PendingFile slow(home.file("a"), "slow");
        PendingFile(home.file("a"), "fast").commitNew();
        EXPECT_THROW(slow.commitNew(), FileError);
    }
    EXPECT_EQ(readWholeFile(home.file("a")), "fast");
    EXPECT_EQ(QDir(home.path()).entryList(QDir::Files | QDir::Hidden), QStringList("a"));
}

TEST(StoredFile, TakesItsPlaceOnAServerOnceNobodyReadsTheOldOne)
{
    const TestHome home;
    const NamedFiles server;
    writeWholeFile(home.file("a"), "old");
    refusals = 3;
    writeWholeFile(home.file("a"), "new");
    EXPECT_EQ(readWholeFile(home.file("a")), "new");

    QFile::link(home.file("a"), home.file("link"));
    writeWholeFile(home.file("link"), "newer");
    EXPECT_EQ(readWholeFile(home.file("a")), "newer") << "a link stays one";
    EXPECT_EQ(QDir(home.path()).entryList(QDir::Files | QDir::Hidden), (QStringList{"a", "link"}));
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

TEST(StoredFile, TellsWhyItCannotBeCreated)
{
    const TestHome home;
    try {
        writeWholeFile(home.file("absent/a"), "new");
        ADD_FAILURE();
    } catch (const FileError &error) {
        EXPECT_EQ(error.cause, FileError::Cause::Denied);
        EXPECT_EQ(error.what(), (home.file("absent/a") + ": " + qt_error_string(ENOENT)).toStdString());
    }
}
