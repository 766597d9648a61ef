#include "common/foundation/files/folder_entries.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/storage/file_tools.h"
#include "tests/support/test_home.h"

#include <QDir>

#include <gtest/gtest.h>

TEST(FolderEntries, AreAllThereBesideANameThatIsNoText)
{
    const TestHome home;
    ASSERT_TRUE(QDir(home.path()).mkdir("sub") && QFile::link(home.file("sub"), home.file("link")));
    for (const char *name : {"DATA.RAM", ".hidden", "recu.txt"})
        writeWholeFile(home.file(name), "x");
    const std::filesystem::path folder = home.path().toStdString(), misnamed = folder / "re\xe7u.txt";
    std::filesystem::rename(folder / "recu.txt", misnamed);

    QStringList names;
    for (const FolderEntry &entry : entriesOf(home.path()).value_or(std::vector<FolderEntry>())) {
        names += entry.name;
        EXPECT_EQ(entry.isFolder, entry.name == "sub" || entry.isLink);
        EXPECT_EQ(entry.isLink, entry.name == "link");
        EXPECT_EQ(entry.misnamed.string(), entry.name.endsWith(".txt") ? misnamed.string() : "");
    }
    EXPECT_EQ(names, QStringList({".hidden", "DATA.RAM", "link", "re\uFFFDu.txt", "sub"}));
    EXPECT_EQ(findFileNoCase(home.path(), "data.ram"), home.file("DATA.RAM"));
    EXPECT_FALSE(entriesOf(home.file("absent")));
    std::filesystem::remove(misnamed); // Qt removes no file whose name is no text
}
